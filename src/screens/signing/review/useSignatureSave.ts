// Saves a signature once, however often its button is pressed. A failure leaves the drawing for the next attempt.
import { useRef, useState } from 'react';
import { Alert } from 'react-native';
import type { Logger } from '../../../ground/logger/logger';
import { refusedWriteMessage } from '../../../ground/platform/CommandAdmissionClosedError';
import { trackCommand } from '../../../ground/platform/commandGate';

export interface SignatureSaveOptions {
  /** False when nothing was saved and the user was told why. */
  readonly save: () => Promise<boolean>;
  readonly log: Pick<Logger, 'warn'>;
  readonly failureLine: string;
  readonly failureTitle: string;
}

export interface SignatureSave {
  /** Also after the signature was saved, until the screen has closed. */
  readonly isSaving: boolean;
  readonly run: () => Promise<void>;
}

export function useSignatureSave(options: SignatureSaveOptions): SignatureSave {
  const isRunning = useRef(false);
  const [isSaving, setIsSaving] = useState(false);
  const mark = (value: boolean) => {
    isRunning.current = value;
    setIsSaving(value);
  };
  const run = async () => {
    if (isRunning.current) return;
    mark(true);
    try {
      const saving = options.save();
      // Whoever has signed may be gone: a closing account or window waits.
      trackCommand(saving);
      if (await saving) return;
    } catch (error) {
      options.log.warn(options.failureLine, error);
      Alert.alert(
        options.failureTitle,
        refusedWriteMessage(error) ?? 'Nothing was recorded. Please try again.',
      );
    }
    mark(false);
  };
  return { isSaving, run };
}
