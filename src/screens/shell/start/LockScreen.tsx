// Unlocks a locked session with biometrics, or leads to the PIN, the password or a sign-out.

import { useCallback, useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { usePalette } from '../../../components/hooks/usePalette';
import { commitTypedText } from '../../../components/page/focusHandoff';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { alertOverLock } from '../../../ground/platform/ask';
import { lockReasonMessage } from '../../../ground/platform/deviceLockService';
import { hasUnsavedWork } from '../../../ground/platform/unsavedForms';
import { NARROW_MAX_WIDTH } from '../../../ground/theme/layoutConstants';
import { spacing } from '../../../ground/theme/themeTokens';
import { triggerDeviceJobsPoll } from '../../../services/accounts/deviceJobs/deviceJobsService';
import { biometryIconName, biometryLabel } from '../../../services/auth/unlock/biometryTexts';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { ScreenIntro } from '../../signIn/ScreenIntro';
import { TextButton } from '../../signIn/TextButton';
import { AccountErrorArea } from '../notices/AccountErrorArea';
import { RemovedAccessBanner } from '../notices/RemovedAccessBanner';

const UNSAVED_QUESTION =
  'The locked screen has changes that have not been saved. They will be lost when you sign out; unlocking it keeps them.';

export function LockScreen() {
  const { biometryType, isBiometricEnabled, isPinEnabled, lockReason, error } = useAuthStore();
  const palette = usePalette();
  // Needs both the user's setting and a biometry type known for the device. If either is missing,
  // the password becomes the main button, and the PIN link isn't drawn here.
  const offersBiometrics = isBiometricEnabled && biometryType !== null;
  const biometry = biometryLabel(biometryType);
  const { isUnlocking, unlock } = useBiometricUnlock(offersBiometrics);

  // Runs once per mount, not again when an error or the lock reason changes.
  useEffect(() => {
    triggerDeviceJobsPoll('lock-screen');
    analyticsService.trackScreen('BiometricLock');
  }, []);

  return (
    <SafeAreaView style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScrollView contentContainerStyle={styles.scroll}>
        <View style={styles.column}>
          <RemovedAccessBanner />
          <ScreenIntro
            icon="lock-closed-outline"
            heading="Session Locked"
            subtitle={[
              lockReasonMessage(lockReason),
              offersBiometrics ? `Use ${biometry} to continue` : 'Sign in to continue',
            ]}
          />
          <AccountErrorArea error={error} />
          {offersBiometrics ? (
            <>
              <PrimaryActionButton
                label={`Unlock with ${biometry}`}
                icon={biometryIconName(biometryType)}
                accessibilityHint={`Double tap to unlock the app using ${biometry}`}
                loading={isUnlocking}
                onPress={unlock}
                style={styles.primary}
              />
              {isPinEnabled ? <TextButton label="Use PIN instead" onPress={usePinInstead} /> : null}
              <TextButton label="Sign in with password" onPress={signInWithPassword} />
            </>
          ) : (
            <PrimaryActionButton
              label="Sign in with password"
              icon="key-outline"
              onPress={signInWithPassword}
              style={styles.primary}
            />
          )}
          <TextButton
            label="Sign Out"
            accessibilityLabel="Sign out of the app"
            destructive
            onPress={askToSignOut}
          />
        </View>
      </ScrollView>
    </SafeAreaView>
  );
}

/** Prompts once by itself as the screen appears. */
function useBiometricUnlock(isOffered: boolean) {
  // Drives the button's loading state, for the prompt that comes by itself as well as for one the
  // user starts.
  const [isUnlocking, setIsUnlocking] = useState(false);
  // A ref, because it must outlast renders without causing one. It keeps a cancelled prompt from
  // coming straight back: after the first, only the button asks again.
  const hasPrompted = useRef(false);
  // Reads the store when called and so needs no dependencies. Its identity stays the same, and the
  // effect below doesn't rerun because of it.
  const unlock = useCallback(async () => {
    // Takes away the message of the last attempt, so that what is on the screen afterwards belongs
    // to this one.
    useAuthStore.getState().clearError();
    setIsUnlocking(true);
    try {
      await useAuthStore.getState().unlockWithBiometric();
    } finally {
      // Also reached when the unlock throws; otherwise the button would go on loading and couldn't
      // be used for another try.
      setIsUnlocking(false);
    }
  }, []);
  useEffect(() => {
    // If the biometry type becomes known only after the screen has appeared, the effect runs again
    // at that point and prompts then. Until then hasPrompted stays false.
    if (!isOffered || hasPrompted.current) return;
    // Set before the prompt starts, not after it ends, so a rerun while the prompt is open can't
    // start a second one.
    hasPrompted.current = true;
    void unlock();
  }, [isOffered, unlock]);
  return { isUnlocking, unlock: () => void unlock() };
}

function usePinInstead(): void {
  const { clearError, setUnlockMethod } = useAuthStore.getState();
  // An error from a failed biometric attempt would otherwise carry over to the PIN screen, which
  // shows the same store error.
  clearError();
  setUnlockMethod('pin');
}

/**
 * Serves both password buttons, the link beneath the biometrics and the main button when there are
 * none.
 */
function signInWithPassword(): void {
  const { clearError, signInWithPasswordFromLock } = useAuthStore.getState();
  clearError();
  signInWithPasswordFromLock();
}

function askToSignOut(): void {
  // Checked at each press rather than as the screen renders, so the question fits the state of the
  // forms at that moment.
  const question = hasUnsavedWork() ? UNSAVED_QUESTION : 'Are you sure you want to sign out?';
  // The alert has to appear over the lock, which covers the rest of the app. Nothing happens to
  // the session until the destructive button is pressed.
  alertOverLock('Sign Out', question, [
    { text: 'Cancel', style: 'cancel' },
    { text: 'Sign Out', style: 'destructive', onPress: () => void signOut() },
  ]);
}

async function signOut(): Promise<void> {
  // Before the account is looked through for work that isn't sent.
  commitTypedText();
  // A sign-out that fails leaves the user on this screen, so the error goes into the store, from
  // where AccountErrorArea shows it. The caller doesn't wait for this function, so a rejection
  // would otherwise go unhandled.
  try {
    await useAuthStore.getState().logout();
  } catch (error) {
    useAuthStore.setState({ error: errorMessage(error) });
  }
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  scroll: { flexGrow: 1, justifyContent: 'center', padding: spacing.lg },
  column: {
    width: '100%',
    maxWidth: NARROW_MAX_WIDTH,
    alignSelf: 'center',
    alignItems: 'center',
    gap: spacing.sm,
  },
  primary: { alignSelf: 'stretch', marginVertical: spacing.md },
});
