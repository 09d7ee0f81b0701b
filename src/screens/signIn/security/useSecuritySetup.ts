// The steps of choosing how this device guards the account's data. The store records the choice, and what it then holds
// decides which screen follows.
import { useRef, useState } from 'react';
import { Alert } from 'react-native';
import { PIN_LENGTH } from '../../../components/fields/pinValue';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePinAutoSubmit } from '../../../components/hooks/usePinAutoSubmit';
import { logger } from '../../../ground/logger/logger';
import { SecuritySetupError } from '../../../stores/auth/SecuritySetupError';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import {
  EMPTY_PIN_ENTRY,
  failedPinEntry,
  NO_KEY_AVAILABLE,
  pinFailureText,
  submitPinEntry,
} from './pinEntry';

/**
 * Leads from the choice of a method to a recorded choice, and calls the auth store only when that
 * choice is complete. A confirmed PIN is saved at once when no biometry is known; otherwise it
 * waits in `entry` until the offer is answered. Success sets no further step here, while a PIN
 * that can't be saved returns to the empty first step with a reason.
 */
export type SetupStep = 'method-choice' | 'pin-entry' | 'pin-confirm' | 'biometric-offer';

const log = logger.child('SetupSecurityScreen');

export function useSecuritySetup() {
  const biometryType = useAuthStore((state) => state.biometryType);
  const [stage, setStage] = useState<'method' | 'pin' | 'offer'>('method');
  const [entry, setEntry] = useState(EMPTY_PIN_ENTRY);
  // A ref changes at once, but `isBusy` only with the next render, so two quick taps could both
  // pass a check of the state.
  const isRunning = useRef(false);
  const [isBusy, setIsBusy] = useState(false);

  /** One call to the store at a time. */
  const runAlone = async (work: () => Promise<void>) => {
    // A second call is dropped, not queued.
    if (isRunning.current) return;
    isRunning.current = true;
    setIsBusy(true);
    try {
      await work();
    } finally {
      isRunning.current = false;
      setIsBusy(false);
    }
  };

  const savePin = async (pin: string) => {
    try {
      await useAuthStore.getState().setupSecurityChoice('pin', pin);
    } catch (error) {
      log.warn('PIN setup failed', { message: messageOf(error) ?? 'unknown' });
      setEntry(failedPinEntry(pinFailureText(error, 'Could not set your PIN. Please try again.')));
      // Needed when the save came from the offer; otherwise the error would have no field to stand
      // at.
      setStage('pin');
    }
  };

  const submitPin = useEventCallback(() => {
    if (entry.value.length !== PIN_LENGTH || isRunning.current) return;
    const outcome = submitPinEntry(entry);
    // '1234' with no first PIN gives first '1234' and an empty value, which is the confirming
    // step. Then '1234' is chosen, while '1235' starts over with an error.
    if ('entry' in outcome) setEntry(outcome.entry);
    else if (biometryType !== null) setStage('offer');
    else void runAlone(() => savePin(outcome.chosen));
  });
  const cancelAutoSubmit = usePinAutoSubmit(entry.value, submitPin, stage === 'pin' && !isBusy);

  const answerOffer = (accepts: boolean) =>
    runAlone(async () => {
      if (accepts) await enrolBiometrics();
      // The offer opens only after a confirmed PIN, so `first` is set here; the fallback serves
      // the type.
      await savePin(entry.first ?? '');
    });

  const goBack = () => {
    if (stage === 'offer') setStage('pin');
    else if (entry.first === null) setStage('method');
    // From the offer the first PIN is kept but the value emptied, as a full value would count as
    // ready for submitting again.
    setEntry(stage === 'offer' ? { ...EMPTY_PIN_ENTRY, first: entry.first } : EMPTY_PIN_ENTRY);
  };

  return {
    step: stepOf(stage, entry.first !== null),
    entry,
    isBusy,
    // An error stays in view while digits are typed; the next accepted step clears it.
    setPin: (value: string) => setEntry({ ...entry, value }),
    choosePin: () => setStage('pin'),
    chooseWithoutPin: (method: 'biometric' | 'password') => void runAlone(() => setUpWithoutPin(method)),
    submitPin: () => {
      // A press takes the place of the pending automatic submit instead of adding to it.
      cancelAutoSubmit();
      submitPin();
    },
    enableBiometrics: () => void answerOffer(true),
    skipBiometrics: () => void answerOffer(false),
    goBack,
  };
}

function stepOf(stage: 'method' | 'pin' | 'offer', isConfirming: boolean): SetupStep {
  if (stage === 'method') return 'method-choice';
  if (stage === 'offer') return 'biometric-offer';
  return isConfirming ? 'pin-confirm' : 'pin-entry';
}

/** The PIN is saved all the same when this fails. */
async function enrolBiometrics(): Promise<void> {
  try {
    await useAuthStore.getState().enableBiometric();
  } catch (error) {
    log.warn('biometric enrolment failed during setup', { message: messageOf(error) ?? 'unknown' });
  }
}

async function setUpWithoutPin(method: 'biometric' | 'password'): Promise<void> {
  try {
    await useAuthStore.getState().setupSecurityChoice(method);
  } catch (error) {
    // The key's code is compared before the error's class, because it is a code and not a text for
    // people.
    const message = messageOf(error);
    log.warn('no-PIN setup failed', { method, message: message ?? 'unknown' });
    Alert.alert(
      'Couldn’t set up without a PIN',
      message === NO_KEY_AVAILABLE
        ? 'Your account isn’t ready for PIN-free sign-in yet. Please set a 4-digit PIN instead.'
        : error instanceof SecuritySetupError
          ? error.message
          : 'Something went wrong. Please try again, or set a 4-digit PIN.',
      [{ text: 'OK' }],
    );
  }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : undefined);
