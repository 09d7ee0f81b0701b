import { Alert, type AlertButton, type AlertOptions } from 'react-native';

export interface Choice<Answer> {
  text: string;
  answer: Answer;
  style?: 'cancel' | 'destructive';
}

export interface AskOptions {
  /** The lock itself asks. Every other question waits under it until its person is back. */
  readonly overLock?: boolean;
}

const OVER_LOCK = { cancelable: false, overLock: true } as AlertOptions;

/** Resolves with the answer of the button pressed; nothing else closes the question. */
export function ask<Answer>(
  title: string,
  message: string,
  choices: readonly Choice<Answer>[],
  { overLock = false }: AskOptions = {},
): Promise<Answer> {
  return new Promise((resolve) => {
    const buttons = choices.map(({ text, style, answer }) => ({
      text,
      style,
      onPress: () => resolve(answer),
    }));
    Alert.alert(title, message, buttons, overLock ? OVER_LOCK : { cancelable: false });
  });
}

/** What the lock has to say. */
export function alertOverLock(title: string, message: string, buttons?: AlertButton[]): void {
  Alert.alert(title, message, buttons, OVER_LOCK);
}
