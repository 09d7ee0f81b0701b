// Chooses a new PIN in two steps and saves it.
import { useEffect, useRef, useState } from 'react';
import type { TextInput } from 'react-native';
import { PIN_LENGTH } from '../../../components/fields/pinValue';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePinAutoSubmit } from '../../../components/hooks/usePinAutoSubmit';
import type { Logger } from '../../../ground/logger/logger';
import {
  EMPTY_PIN_ENTRY,
  failedPinEntry,
  pinFailureText,
  submitPinEntry,
} from '../../signIn/security/pinEntry';

export interface NewPinFlowOptions {
  readonly save: (pin: string) => Promise<void>;
  readonly onSaved: () => void;
  readonly onExit: () => void;
  /** Unless there is more to say to people. */
  readonly failureText: string;
  readonly log: Logger;
}

/**
 * Holds `first`, the typed `value` and `error` in one entry object, so a step changes them
 * together. A full value goes through `submit`, which either stores the next entry or hands the
 * chosen PIN to `savePin`.
 */
export function useNewPinFlow({ save, onSaved, onExit, failureText, log }: NewPinFlowOptions) {
  const [entry, setEntry] = useState(EMPTY_PIN_ENTRY);
  // A ref beside the state: it changes at once, while `isSubmitting` shows its new value only
  // after the next render. `submit` reads the ref, so a second call in between can't start another
  // save.
  const isSaving = useRef(false);
  const [isSubmitting, setIsSubmitting] = useState(false);
  const inputRef = useRef<TextInput>(null);
  const { first, value, error } = entry;

  const savePin = async (pin: string) => {
    inputRef.current?.blur();
    isSaving.current = true;
    setIsSubmitting(true);
    try {
      await save(pin);
      // Clears the digits but keeps `first`, so `step` doesn't jump back to 'new' while `onSaved`
      // takes over.
      setEntry({ ...entry, value: '', error: null });
      onSaved();
    } catch (failure) {
      const message = failure instanceof Error ? failure.message : undefined;
      log.warn('PIN save failed', { message: message ?? 'unknown' });
      setEntry(failedPinEntry(pinFailureText(failure, failureText)));
    } finally {
      isSaving.current = false;
      setIsSubmitting(false);
    }
  };

  const submit = useEventCallback(() => {
    if (value.length !== PIN_LENGTH || isSaving.current) return;
    const outcome = submitPinEntry(entry);
    if ('chosen' in outcome) void savePin(outcome.chosen);
    else setEntry(outcome.entry);
  });
  const cancelAutoSubmit = usePinAutoSubmit(value, submit, !isSubmitting);

  useEffect(() => {
    // `savePin` blurs the input, so after a failure the focus has to come back. It waits for
    // `isSubmitting` to end.
    if (error && !isSubmitting) inputRef.current?.focus();
  }, [error, isSubmitting]);

  return {
    step: first === null ? ('new' as const) : ('confirm' as const),
    value,
    error,
    isSubmitting,
    inputRef,
    setValue: (next: string) => setEntry({ ...entry, value: next }),
    handleBack: () => {
      // In the first step back leaves the flow. In the confirm step it just starts over with an
      // empty entry.
      if (first === null) onExit();
      setEntry(EMPTY_PIN_ENTRY);
    },
    handleSubmitEditing: () => {
      // Drops the automatic submit that may be due for the same digits, before submitting them by
      // hand.
      cancelAutoSubmit();
      submit();
    },
  };
}
