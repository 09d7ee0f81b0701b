import { Alert } from 'react-native';

export interface Choice<Answer> {
  text: string;
  answer: Answer;
  style?: 'cancel' | 'destructive';
}

/** Resolves with the answer of the button pressed; nothing else closes the question. */
export function ask<Answer>(
  title: string,
  message: string,
  choices: readonly Choice<Answer>[],
): Promise<Answer> {
  return new Promise((resolve) => {
    const buttons = choices.map(({ text, style, answer }) => ({
      text,
      style,
      onPress: () => resolve(answer),
    }));
    Alert.alert(title, message, buttons, { cancelable: false });
  });
}
