// The server session of the open account died. The user keeps working on the device's own data and is asked to sign in
// again as the same person.
import { useEffect, useState } from 'react';
import { AppState, StyleSheet, Text, View } from 'react-native';
import { useDeadSessionState } from '../../../components/hooks/useDeadSessionState';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { lightTheme, typography } from '../../../ground/theme/themeTokens';
import type { DeadSessionMode } from '../../../services/auth/identity/deadSessionMode';
import { syncService } from '../../../services/sync/syncService';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { BannerButton, BannerRow, bannerText } from './BannerRow';

/**
 * The longest delay `setTimeout` can hold, as it is kept in a signed 32-bit number: 2147483647 ms,
 * a little under 25 days. A longer delay would overflow and fire almost at once.
 */
const MAX_TIMER_MS = 2 ** 31 - 1;

export function DeadSessionBanner({ ownsTopInset }: { readonly ownsTopInset: boolean }) {
  const mode = useDeadSessionState();
  useExpiry(mode?.expiresAt ?? null);
  const { isBusy, failure, signIn } = useSignInAgain(mode);
  // Comes after the hooks, which have to run in the same order on every render. Without a mode
  // they get null and do nothing.
  if (!mode) return null;
  return (
    <BannerRow testID="dead-session-banner" color={lightTheme.errorTextStrong} ownsTopInset={ownsTopInset}>
      <View style={styles.texts}>
        <Text role="alert" style={[bannerText, styles.title]}>
          {`Sign in as ${mode.owner} to sync. Unsynced changes stay on this device.`}
        </Text>
        <Text style={[bannerText, typography.caption1]}>{failure ?? lastSyncedText()}</Text>
      </View>
      <BannerButton
        label={isBusy ? 'Signing in…' : 'Sign in'}
        accessibilityLabel={`Sign in as ${mode.owner}`}
        busy={isBusy}
        onPress={signIn}
      />
    </BannerRow>
  );
}

function lastSyncedText(): string {
  // A missing timestamp becomes NaN and so an invalid date, which the check below turns into "not
  // known". Passing null to `Date` would give 1970 instead.
  const lastSync = new Date(syncService.getLastSyncTimestamp() ?? Number.NaN);
  return Number.isNaN(lastSync.getTime())
    ? 'Last synced: not known'
    : `Last synced ${lastSync.toLocaleString()}`;
}

/** A failure belongs to the record it happened in. */
function useSignInAgain(mode: DeadSessionMode | null) {
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<{ readonly of: DeadSessionMode; readonly text: string } | null>(
    null,
  );
  const signIn = async () => {
    if (!mode) return;
    setIsBusy(true);
    // Removes the earlier failure, so the line shows the last sync again while the new attempt
    // runs.
    setFailure(null);
    try {
      await useAuthStore.getState().reauthDeadSession();
    } catch (error) {
      // Something thrown that isn't an `Error` has no dependable message, so it gets a fixed text.
      const text = error instanceof Error ? errorMessage(error) : 'Could not sign in. Please try again.';
      setFailure({ of: mode, text });
    } finally {
      setIsBusy(false);
    }
  };
  // Compares by identity: once the hook gives another mode object, the old failure text is no
  // longer shown, without an effect to clear it.
  return { isBusy, failure: failure?.of === mode ? failure?.text : null, signIn: () => void signIn() };
}

/** Timers stand still while the machine sleeps, so every return to the app looks at the clock too. */
function useExpiry(expiresAt: number | null): void {
  useEffect(() => {
    if (expiresAt === null) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const check = () => {
      // A return to the app can call `check` while a timer is pending. Clearing first keeps it to
      // one timer at a time.
      clearTimeout(timer);
      // Worked out from the clock each time. With 30 days left (2592000000 ms) the timer is cut to
      // 2147483647 ms; when it fires, 444516353 ms remain and `check` sets another.
      const remainingMs = expiresAt - Date.now();
      if (remainingMs <= 0) useAuthStore.getState().requireReauthentication();
      else timer = setTimeout(check, Math.min(remainingMs, MAX_TIMER_MS));
    };
    // The record may have expired already, so the first look doesn't wait for a timer.
    check();
    const subscription = AppState.addEventListener('change', (state) => {
      if (state === 'active') check();
    });
    // Ends the timer and the listener when `expiresAt` changes or the banner unmounts, so an old
    // expiry can't demand a new sign-in.
    return () => {
      clearTimeout(timer);
      subscription.remove();
    };
  }, [expiresAt]);
}

const styles = StyleSheet.create({
  texts: { flex: 1, gap: 2 },
  title: { fontWeight: '600' },
});
