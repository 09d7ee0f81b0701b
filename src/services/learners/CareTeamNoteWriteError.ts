// Why a care-team note could not be written, and what the user is told about it.
import { SUPPORT_READ_ONLY_MESSAGE } from '../accounts/records/supportSession';

export type CareTeamNoteFailure =
  | 'unreachable'
  | 'invalid'
  | 'notAuthor'
  /** Not on the learner's care team. */
  | 'offTeam'
  | 'gone'
  /** The server doesn't offer it to this organization. */
  | 'unavailable'
  /** Somebody from support looks at the account. */
  | 'readOnly'
  | 'failed';

export class CareTeamNoteWriteError extends Error {
  override readonly name = 'CareTeamNoteWriteError';

  constructor(readonly reason: CareTeamNoteFailure) {
    super(`care team note write failed: ${reason}`);
  }
}

const TEXT_KEPT = ' Your text is still here.';

const MESSAGES: Readonly<Record<CareTeamNoteFailure, string>> = {
  notAuthor: 'Only the person who wrote this guidance can change it.',
  gone: 'This guidance is no longer available. It may have been deleted.',
  offTeam: 'You’re not on this learner’s care team, so you can’t add guidance for them.',
  unavailable: 'Adding, editing and deleting guidance isn’t available for your organization yet.',
  readOnly: SUPPORT_READ_ONLY_MESSAGE,
  invalid: 'Brevan didn’t accept this guidance. Check the title and text, then try again.',
  unreachable: 'Couldn’t reach Brevan. Check your connection and try again.',
  failed: 'Something went wrong. Please try again.',
};
/** Saving the text again may help; of a note that is gone, as a new one. */
const REPEATABLE: ReadonlySet<CareTeamNoteFailure> = new Set([
  'gone',
  'unavailable',
  'invalid',
  'unreachable',
  'failed',
]);

/** `keepsText`: the form with the typed text stays open. */
export function careTeamNoteErrorMessage(reason: CareTeamNoteFailure, keepsText: boolean): string {
  return `${MESSAGES[reason]}${keepsText && REPEATABLE.has(reason) ? TEXT_KEPT : ''}`;
}

export const careTeamNoteFailureOf = (error: unknown): CareTeamNoteFailure =>
  error instanceof CareTeamNoteWriteError ? error.reason : 'failed';
