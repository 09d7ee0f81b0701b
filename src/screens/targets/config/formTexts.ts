/*
 * Holds the texts for leaving or saving a form; only refused rules and a missing target show their
 * own message, other errors get a general one.
 */
import { TargetGoneError } from '../../../queries/targets/requireTarget';
import { RulesRefusedError } from '../../../services/targets/phases/phaseRules';

export const DISCARD_QUESTION = 'You have unsaved changes. Are you sure you want to discard them?';
const SAVE_FAILED = 'Failed to save configuration. Please try again.';

/** What the user is told when a save failed. */
export const reasonOfFailure = (error: unknown): string =>
  error instanceof RulesRefusedError || error instanceof TargetGoneError ? error.message : SAVE_FAILED;
