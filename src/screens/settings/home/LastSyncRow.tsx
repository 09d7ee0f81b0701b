// When the last sync completed, and what has kept it from completing since.
import { format } from 'date-fns';
import { StyleSheet, Text } from 'react-native';
import { ResendVerificationEmailButton } from '../../../components/buttons/ResendVerificationEmailButton';
import { Touchable } from '../../../components/buttons/Touchable';
import { LocalFlagMarker } from '../../../components/display/LocalFlagMarker';
import { useMinuteClock } from '../../../components/hooks/useMinuteClock';
import { usePalette } from '../../../components/hooks/usePalette';
import { useShownSync } from '../../../components/hooks/useShownSync';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { typography } from '../../../ground/theme/themeTokens';
import { useSupportSessionStore } from '../../../stores/auth/useSupportSessionStore';
import {
  pullRefusalMessage,
  resendVerificationShown,
  syncTrouble,
  useSyncStore,
} from '../../../stores/useSyncStore';
import { CardRow } from '../CardRow';
import { agoText } from './agoText';

/** Each part follows the sync by itself: of most syncs only the time is new. */
export function LastSyncRow() {
  // Four children share this one card. Each selects its own slice of the sync state, so this
  // component holds none of it and needs only the palette.
  const palette = usePalette();
  return (
    <CardRow icon="sync-outline">
      <Text style={[typography.body, { color: palette.text }]}>Last sync</Text>
      <LastSyncTime />
      <IncompleteNote />
      <PullRefusal />
      <DroppedDataNotice />
    </CardRow>
  );
}

/**
 * The same timestamp gives both lines: the calendar text and, below it, the age. Without a
 * timestamp the first line reads "Never" and the second is left out.
 */
function LastSyncTime() {
  const lastSyncTimestamp = useShownSync((sync) => sync.lastSyncTimestamp);
  const now = useMinuteClock(lastSyncTimestamp);
  const palette = usePalette();
  // Tested for truth, so a missing timestamp never reaches the Date constructor or the formatters.
  const lastSync = lastSyncTimestamp ? new Date(lastSyncTimestamp) : null;
  // Text in single quotes inside the pattern is literal. 10:05 in the morning of 2 March 2026,
  // local time, gives "Monday, March, 2nd at 10:05 AM."
  return (
    <>
      <Text style={[typography.subhead, { color: palette.textSecondary }]}>
        {lastSync ? format(lastSync, "EEEE, MMMM, do 'at' h:mm a'.'") : 'Never'}
      </Text>
      {lastSync ? (
        <Text testID="last-synced-relative" style={[typography.caption1, { color: palette.textSecondary }]}>
          {`Last synced ${agoText(lastSync, now)}`}
        </Text>
      ) : null}
    </>
  );
}

function IncompleteNote() {
  // A refusal takes precedence: with 3 incomplete tables and a refusal this is false, and
  // PullRefusal speaks instead. The promise of automatic retries would contradict it.
  const isShown = useShownSync((sync) => sync.incompleteTables > 0 && !sync.pullRefusal);
  // Stale data drops the "no action needed" sentence, because StaleBanner asks the user to act at
  // the same time.
  const isDataStale = useShownSync((sync) => sync.isDataStale);
  const palette = usePalette();
  // Returns only after the hooks above, which React needs called in the same order on each render.
  if (!isShown) return null;
  return (
    <Text testID="sync-incomplete-note" style={[typography.caption1, { color: palette.warningTextOnTint }]}>
      {`Some data is still catching up.${isDataStale ? '' : ' Later syncs keep retrying it — no action needed.'}`}
    </Text>
  );
}

function PullRefusal() {
  const { pullRefusal, pullRefusalEmail, pullRefusalLinkSent } = useShownSync(syncTrouble);
  const isSupportSession = useSupportSessionStore((state) => state.sessionId !== null);
  const palette = usePalette();
  if (!pullRefusal) return null;
  // Decided once and used twice: the message is worded with it, and the button is drawn by it.
  // Computing it separately could let the text mention a button that isn't there.
  const offersResend = resendVerificationShown(pullRefusal, pullRefusalLinkSent, isSupportSession);
  return (
    <>
      <Text testID="sync-pull-refusal" style={[typography.caption1, { color: palette.errorTextStrong }]}>
        {pullRefusalMessage(pullRefusal, pullRefusalEmail, pullRefusalLinkSent, offersResend)}
      </Text>
      {offersResend ? <ResendVerificationEmailButton email={pullRefusalEmail} align="start" /> : null}
    </>
  );
}

function DroppedDataNotice() {
  const hasDroppedClinicalData = useShownSync((sync) => sync.hasDroppedClinicalData);
  const text = useShownSync((sync) => sync.droppedClinicalDataText);
  const dismissDroppedClinicalData = useSyncStore((state) => state.dismissDroppedClinicalData);
  const palette = usePalette();
  // Needs both the dropped data and the flag. The flag is read plainly during render, so a change
  // to it shows only when this component renders again.
  if (!hasDroppedClinicalData || !featureFlagService.isEnabled('enableDroppedClinicalDataNotice'))
    return null;
  return (
    <>
      <LocalFlagMarker flag="enableDroppedClinicalDataNotice" style={styles.marker} />
      <Touchable
        testID="sync-dropped-data-notice"
        accessibilityRole="button"
        accessibilityLabel={`${text} Tap to dismiss.`}
        onPress={() => void dismissDroppedClinicalData()}
      >
        <Text style={[typography.caption1, { color: palette.errorTextStrong }]}>{text}</Text>
      </Touchable>
    </>
  );
}

const styles = StyleSheet.create({ marker: { alignSelf: 'flex-start' } });
