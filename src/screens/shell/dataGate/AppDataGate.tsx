// Covers the app while the open account's database isn't ready, so that nobody touches screens without data. A quick
// opening shows nothing; a slow or failed one offers ways out, none of which deletes anything.
import { StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { SmallButton } from '../../../components/buttons/SmallButton';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { useAccessibilityAnnouncement } from '../../../components/page/useAccessibilityAnnouncement';
import { hasHeldDeviceFullRetry, isDeviceFullMessage } from '../../../database/custody/deviceFullNotice';
import { NARROW_MAX_WIDTH } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { DeviceFullNotice } from '../notices/DeviceFullNotice';
import { KeptDataSignOutButton } from '../notices/KeptDataSignOutButton';
import { KEPT_DATA_SEND_LABEL, SIGN_OUT_LABEL, showsKeptDataSignOut } from '../notices/keptDataTexts';
import {
  openingTitle,
  SIGN_OUT_QUEUED_TEXT,
  SLOW_OPEN_TEXT,
  SLOW_SWITCH_TEXT,
  SLOW_TITLE,
} from './dataGateTexts';
import { type DataGateView, useDataGate } from './useDataGate';

/**
 * Draws what `useDataGate` returns: a blank cover, the reason the database did not open, or a
 * spinner with the waiting text. The ways out stand below the last two when `showsActions` is set.
 * The parts get the whole view object, so they keep no state of their own.
 */
export function AppDataGate() {
  const gate = useDataGate();
  const palette = usePalette();
  // Stands before the early return, since hooks must run in the same order on every render. The
  // blank cover therefore goes through it too, with a null announcement as long as there is no
  // news.
  useAccessibilityAnnouncement(gate.announcement);
  // The blank cover lasts only while there is nothing to say. A stop message or a queued sign-out
  // ends it at once, even within the first 400 ms.
  if (gate.phase === 'covering' && !gate.stopMessage && !gate.isSignOutQueued) {
    // Has no background, so the screen beneath stays visible, but it fills the window and takes
    // the touches meant for that screen.
    return <View testID="app-data-gate" aria-modal style={StyleSheet.absoluteFill} />;
  }
  return (
    <View
      testID="app-data-gate"
      role="dialog"
      accessibilityLabel={openingTitle(gate.isFastSwitch)}
      aria-modal
      style={[StyleSheet.absoluteFill, styles.screen, { backgroundColor: palette.background }]}
    >
      <View style={styles.content}>
        {gate.stopMessage ? (
          <StopMessage {...gate} stopMessage={gate.stopMessage} />
        ) : (
          <>
            <Spinner
              testID="app-data-gate-spinner"
              accessibilityLabel="Opening your data"
              size="large"
              color={palette.primary}
            />
            <Waiting {...gate} />
          </>
        )}
        {gate.showsActions ? <Actions {...gate} /> : null}
      </View>
    </View>
  );
}

/**
 * The gate passes `stopMessage` a second time, after its null check, which narrows the type to a
 * string here. A full device gets its own notice and returns before the send status is reached.
 */
function StopMessage({ stopMessage, sendStatus }: DataGateView & { readonly stopMessage: string }) {
  const palette = usePalette();
  if (isDeviceFullMessage(stopMessage)) return <DeviceFullNotice />;
  return (
    <>
      <Text testID="app-data-gate-stop" role="alert" style={[styles.text, { color: palette.text }]}>
        {stopMessage}
      </Text>
      {sendStatus ? (
        <Text testID="app-data-gate-send-status" style={[styles.text, { color: palette.textSecondary }]}>
          {sendStatus}
        </Text>
      ) : null}
    </>
  );
}

/**
 * Also drawn in the covering phase when a sign-out is queued; it then shows the ordinary opening
 * text. The seconds stand inside that text, as in "(3s)", but on a line of their own once the
 * phase is slow, because the slow texts have no place for them.
 */
function Waiting({ phase, isFastSwitch, seconds }: DataGateView) {
  const palette = usePalette();
  const isSlow = phase === 'slow';
  const slowText = isFastSwitch ? SLOW_SWITCH_TEXT : SLOW_OPEN_TEXT;
  return (
    <>
      <Text accessibilityRole="header" style={[styles.title, { color: palette.text }]}>
        {isSlow ? SLOW_TITLE : openingTitle(isFastSwitch)}
      </Text>
      <Text style={[styles.text, { color: palette.textSecondary }]}>
        {isSlow ? slowText : `This usually takes a few seconds. (${seconds}s)`}
      </Text>
      {isSlow ? <Text style={[styles.text, { color: palette.textSecondary }]}>{`(${seconds}s)`}</Text> : null}
    </>
  );
}

/**
 * A fast switch gets no "Try again": `mayOpen` refuses to open anything while one runs, so the
 * button would do nothing. `gate.isSending` disables it during a send, but sending stays possible
 * during a retry only if a stop message is still shown.
 */
function Actions(gate: DataGateView) {
  const isDeviceFull = isDeviceFullMessage(gate.stopMessage);
  // True when the device is full and a retry is already held for that case; the general button is
  // then left out, so that there aren't two.
  const noticeRetries = isDeviceFull && hasHeldDeviceFullRetry();
  return (
    <View style={styles.actions}>
      {gate.isFastSwitch || noticeRetries ? null : (
        <PrimaryActionButton
          testID="app-data-gate-try-again"
          label="Try again"
          disabled={gate.isSending}
          loading={gate.isTryingAgain}
          onPress={gate.tryAgain}
        />
      )}
      {gate.offersSend ? (
        <SmallButton
          testID="app-data-gate-send-support"
          label={KEPT_DATA_SEND_LABEL}
          accessibilityHint="Sends a copy of the data on this device to Brevan support. Nothing is deleted."
          loading={gate.isSending}
          onPress={gate.send}
        />
      ) : null}
      <SignOut {...gate} isDeviceFull={isDeviceFull} />
    </View>
  );
}

/**
 * The order of the checks decides. A full device skips the kept-data button even if
 * `showsKeptDataSignOut` would accept its message. After that, a queued sign-out replaces the
 * button with text, so it can't be asked for twice. What remains is the plain button, which opens
 * the accounts list and signs nobody out by itself.
 */
function SignOut(gate: DataGateView & { readonly isDeviceFull: boolean }) {
  const palette = usePalette();
  if (!gate.isDeviceFull && showsKeptDataSignOut(gate.stopMessage)) return <KeptDataSignOutButton />;
  if (gate.isSignOutQueued) {
    return (
      <Text testID="app-data-gate-sign-out-queued" style={[styles.text, { color: palette.text }]}>
        {SIGN_OUT_QUEUED_TEXT}
      </Text>
    );
  }
  return (
    <SmallButton
      testID="app-data-gate-sign-out"
      label={SIGN_OUT_LABEL}
      accessibilityHint="Opens your accounts on this device, where you can sign out."
      onPress={gate.signOut}
    />
  );
}

const styles = StyleSheet.create({
  screen: { alignItems: 'center', justifyContent: 'center', padding: spacing.lg },
  content: { width: '100%', maxWidth: NARROW_MAX_WIDTH, gap: spacing.md },
  title: { ...typography.title2, textAlign: 'center' },
  text: { ...typography.body, textAlign: 'center' },
  actions: { gap: spacing.smd, marginTop: spacing.sm },
});
