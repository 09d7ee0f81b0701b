// The question asked before a screen with unsaved edits is left.

import { Alert } from 'react-native';

export interface LeavePageTexts {
  readonly title: string;
  readonly message: string;
  /** The button that leaves. */
  readonly discard: string;
  /** The button that stays. */
  readonly stay?: string;
}

export const LEAVE_PAGE_TEXTS: LeavePageTexts = {
  title: 'Leave this page?',
  message: 'Changes will be lost if you leave this page without saving.',
  discard: 'Leave',
};

export function confirmLeavePage(leave: () => void, texts: LeavePageTexts = LEAVE_PAGE_TEXTS): void {
  Alert.alert(texts.title, texts.message, [
    { text: texts.stay ?? 'Cancel', style: 'cancel' },
    { text: texts.discard, style: 'destructive', onPress: leave },
  ]);
}

/** Asks before edits are dropped; the message says what is lost. */
export function confirmDiscardChanges(
  message: string,
  discard: () => void,
  title = 'Discard Changes?',
): void {
  confirmLeavePage(discard, { title, message, stay: 'Keep Editing', discard: 'Discard' });
}
