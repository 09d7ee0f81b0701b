import { confirmDiscardChanges } from '../../components/page/confirmLeavePage';

/** The question of the edit modes before edits are dropped. */
export function askToDiscardEdits(discard: () => void): void {
  const message = 'You have unsaved changes. Are you sure you want to cancel?';
  confirmDiscardChanges(message, discard, 'Discard Changes');
}
