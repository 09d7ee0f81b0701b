// Asks for the PIN: at a cold start it opens the remembered account, in the lock overlay it unlocks the running session.
import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, type TextInput, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { Spinner } from '../../../components/display/Spinner';
import { KeyboardAvoidingContainer } from '../../../components/fields/KeyboardAvoidingContainer';
import { PinSlots } from '../../../components/fields/PinSlots';
import { PIN_LENGTH } from '../../../components/fields/pinValue';
import { useDebouncedValue } from '../../../components/hooks/useDebouncedValue';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { usePalette } from '../../../components/hooks/usePalette';
import { usePinAutoSubmit } from '../../../components/hooks/usePinAutoSubmit';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { logger } from '../../../ground/logger/logger';
import { lockReasonMessage } from '../../../ground/platform/deviceLockService';
import { NARROW_MAX_WIDTH } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { triggerDeviceJobsPoll } from '../../../services/accounts/deviceJobs/deviceJobsService';
import { supportSessionParties } from '../../../services/accounts/records/supportSession';
import { deviceIdentities } from '../../../services/accounts/signIn/deviceIdentities';
import { PIN_ATTEMPT_LIMIT } from '../../../services/accounts/signIn/wrongPins';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useSupportSessionStore } from '../../../stores/auth/useSupportSessionStore';
import { ScreenIntro } from '../../signIn/ScreenIntro';
import { AccountErrorArea } from '../notices/AccountErrorArea';
import { RemovedAccessBanner } from '../notices/RemovedAccessBanner';
import { PinAlternatives } from './PinAlternatives';

/** A check that takes longer says that it runs. */
const SLOW_CHECK_MS = 500;
/** Whoever sets a PIN sets it for the others too. */
const SHARED_PIN = 'This computer has one PIN for everybody who uses it.';

const log = logger.child('EnterPinScreen');

export function EnterPinScreen() {
  const { isLoading, error, pinLoginAttempts, isAuthenticated, lockReason } = useAuthStore();
  // A switch that goes on behind the lock opens somebody else's account.
  const openEmail = useAuthStore(({ isSwitchingEnv, userEmail }) => (isSwitchingEnv ? null : userEmail));
  // A support session shows the customer's account; the PIN is that of whoever worked here before, or of the engineer.
  const priorEmail = useSupportSessionStore(({ priorUserEmail }) => priorUserEmail);
  // The first address that exists wins. With a prior sam@…, an engineer kit@… and an open ada@…,
  // Sam is named; without Sam it is Kit, and Ada only outside a support session.
  const pinEmail = priorEmail ?? supportSessionParties()?.engineerEmail ?? openEmail;
  // Counts people, not accounts, and is 0 until the identities are loaded, so the notice about the
  // shared PIN appears only once more than one person is known.
  const people = useLoaded('EnterPinScreen', deviceIdentities).value?.size ?? 0;
  const palette = usePalette();
  const { pin, setPin, submit, isChecking, field } = usePinEntry();
  // The last argument switches the automatic submit off while a sign-in or a check is running, so
  // the digits still in the field aren't sent a second time.
  const cancelAutoSubmit = usePinAutoSubmit(pin, submit, !isLoading && !isChecking);
  // The debounced value follows isChecking 500 ms late in both directions. A check that ends after
  // 300 ms shows no spinner; one that ends after 700 ms shows it from 500 on, and the second
  // condition removes it at 700 instead of 1200.
  const isSlow = useDebouncedValue(isChecking, SLOW_CHECK_MS) && isChecking;
  // At a cold start no session is running that could have been locked, so there is no reason to
  // give.
  const reason = isAuthenticated ? lockReasonMessage(lockReason) : null;

  useEffect(() => {
    triggerDeviceJobsPoll('lock-screen');
    analyticsService.trackScreen('EnterPin');
  }, []);

  // Enter may come while an automatic submit is still pending. That one has to be cancelled first,
  // or the same PIN could be sent twice and a wrong one would cost two attempts.
  const submitAtOnce = () => {
    cancelAutoSubmit();
    void submit();
  };
  return (
    <KeyboardAvoidingContainer style={[styles.screen, { backgroundColor: palette.background }]}>
      <SafeAreaView style={styles.screen}>
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.scroll}>
          <View style={styles.column}>
            <RemovedAccessBanner />
            <ScreenIntro
              icon="keypad-outline"
              heading="Enter Your PIN"
              subtitle={[reason, pinEmail, people > 1 ? SHARED_PIN : null]}
            />
            <PinSlots
              ref={field}
              value={pin}
              onChangeValue={setPin}
              onSubmitEditing={submitAtOnce}
              editable={!isLoading}
              autoFocus
              accessibilityLabel="Enter 4-digit PIN"
              accessibilityHint="Enter your 4-digit PIN to sign in"
              testID="pin-input"
              style={styles.field}
            />
            <AccountErrorArea error={error} />
            {pinLoginAttempts > 0 && !error ? (
              <Text style={[styles.line, { color: palette.errorTextStrong }]}>
                {remainingText(PIN_ATTEMPT_LIMIT - pinLoginAttempts)}
              </Text>
            ) : null}
            {isLoading || isSlow ? <Spinner accessibilityLabel="Signing in" color={palette.primary} /> : null}
            <PinAlternatives />
          </View>
        </ScrollView>
      </SafeAreaView>
    </KeyboardAvoidingContainer>
  );
}

/**
 * With 4 left it reads "4 attempts remaining", with 1 "1 attempt remaining". The screen shows it
 * only when there is no error text.
 */
function remainingText(remaining: number): string {
  return `${remaining} attempt${remaining === 1 ? '' : 's'} remaining`;
}

/**
 * Holds the digits and runs the check for both Enter and the automatic submit, so the same guards
 * apply to either way in.
 */
function usePinEntry() {
  const [pin, setPin] = useState('');
  const field = useRef<TextInput>(null);
  const [isChecking, setIsChecking] = useState(false);

  // The event callback lets a delayed automatic submit work with the digits and flags of the
  // latest render, not those from when it was scheduled.
  const submit = useEventCallback(async () => {
    // Read from the store at the moment of submitting, so the choice between unlocking and logging
    // in fits the session as it is now.
    const { isLoading, isAuthenticated, loginWithPin, unlockWithPin } = useAuthStore.getState();
    // An incomplete PIN, a sign-in that is running or a check that hasn't ended makes this a
    // silent no-op; the digits stay in the field.
    if (pin.length !== PIN_LENGTH || isLoading || isChecking) return;
    setIsChecking(true);
    field.current?.blur();
    log.info('EnterPinScreen: submitting PIN', { unlockMode: isAuthenticated });
    try {
      // An authenticated session is only unlocked; without one the PIN has to open the remembered
      // account.
      await (isAuthenticated ? unlockWithPin(pin) : loginWithPin(pin));
    } finally {
      setIsChecking(false);
      // Runs after success, a wrong PIN and a thrown error alike, so a used PIN doesn't stay in
      // the field and the next entry starts from nothing.
      setPin('');
      // Also when there is no error: another lock may have come while the PIN was checked.
      if (useAuthStore.getState().isLocked) field.current?.focus();
    }
  });
  return { pin, setPin, submit, isChecking, field };
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  scroll: { flexGrow: 1, justifyContent: 'center', padding: spacing.lg },
  column: {
    width: '100%',
    maxWidth: NARROW_MAX_WIDTH,
    alignSelf: 'center',
    alignItems: 'center',
    gap: spacing.smd,
  },
  line: { ...typography.subhead, textAlign: 'center' },
  field: { marginVertical: spacing.sm },
});
