// Tells the user in plain words which changes still wait on this device and how their sending goes.

import { PUSH_ATTEMPT_PARK_THRESHOLD } from '../../../config/constants';
import { byTable } from '../../../database/tables/schema/TABLES';

/** What is read of a row of the pending-changes queue. */
export interface QueuedChange {
  /**
   * May be empty; such a change is never shown as refused.
   */
  id: string;
  /**
   * Its case doesn't matter for the label, but the reference keeps it as it stands.
   */
  tableName: string;
  recordId: string;
  /** Failed push attempts so far. */
  attempts: number;
  createdAt: string;
}

/**
 * In order of precedence: a change gets the first state that applies to it.
 */
export type PendingChangeState = 'refused' | 'failing' | 'retrying' | 'waiting';

export interface PendingChangeListItem {
  /**
   * Ends in the position in the list, so that several changes of one record get different keys.
   * The key of a change therefore shifts when rows before it go.
   */
  key: string;
  label: string;
  state: PendingChangeState;
  age: string;
  /** What the user sends to support. */
  reference: string;
}

export interface PendingChangesDescription {
  items: PendingChangeListItem[];
  /** Changes that do not get through, refused ones included. */
  failingCount: number;
  refusedCount: number;
  headline: string;
}

const OTHER_LABEL = 'Other change';

/**
 * Looked up by table name in lower case. Tables without a push label fall back to `OTHER_LABEL`.
 */
const TABLE_LABELS = byTable(({ push }) => push?.label);

export const PENDING_CHANGE_STATE_LABELS: Readonly<Record<PendingChangeState, string>> = {
  refused: 'Refused for your account',
  failing: 'Not going through',
  retrying: 'Retrying',
  waiting: 'Waiting to sync',
};

/** `refusals` knows the ids of the changes that the server refused for this account. */
export function describePendingChanges(
  rows: readonly QueuedChange[],
  formatAge: (createdAt: string) => string,
  refusals?: { has(id: string): boolean },
): PendingChangesDescription {
  const items = rows.map((row, position): PendingChangeListItem => {
    const reference = `${row.tableName}/${row.recordId}`;
    return {
      key: `${reference}/${position}`,
      label: TABLE_LABELS[row.tableName.toLowerCase()] ?? OTHER_LABEL,
      state: stateOf(row, refusals),
      age: formatAge(row.createdAt),
      reference,
    };
  });
  // Both counts come from the states already given to the items, so the headline can't disagree
  // with the list. One refused and one failing item give a `failingCount` of 2.
  const refusedCount = items.filter(({ state }) => state === 'refused').length;
  const failingCount = refusedCount + items.filter(({ state }) => state === 'failing').length;
  return {
    items,
    failingCount,
    refusedCount,
    headline: pendingChangesHeadline(items.length, failingCount, refusedCount),
  };
}

/** `failing` counts the refused changes too. */
export function pendingChangesHeadline(total: number, failing: number, refused = 0): string {
  // Has to come first: with no changes `failing` is 0 as well, and the next text would speak of
  // changes that are still being sent.
  if (total === 0) return 'Everything on this device has reached the server.';
  if (failing === 0) {
    return 'These changes are saved on this device and are still being sent. They send on their own — no action needed.';
  }
  // Equal counts mean that each change that doesn't get through was refused. With 3 failing and 1
  // refused the general text is used, since advice about access would not fit the other two.
  return refused === failing ? refusedHeadline(total, refused) : failingHeadline(total, failing);
}

function refusedHeadline(total: number, refused: number): string {
  // Number follows the affected changes, not the total: 1 of 4 still takes "it" and "reference".
  const isOne = refused === 1;
  const subject = subjectOf(total, refused, isOne ? 'was' : 'were');
  const [them, they, theyAre] = isOne ? ['it', 'it', 'It is'] : ['them', 'they', 'They are'];
  return (
    `${subject} refused: your account is not allowed to make ${them}. ` +
    `${theyAre} still saved on this device. Ask your administrator to check your access, ` +
    `and send the ${referencesWord(isOne)} below to support if ${they} should be allowed.`
  );
}

function failingHeadline(total: number, failing: number): string {
  const isOne = failing === 1;
  const subject = subjectOf(total, failing, isOne ? 'is' : 'are');
  return (
    `${subject} not reaching the server. Nothing has been lost — ${isOne ? 'it is' : 'they are'} ` +
    `still saved on this device. Send the ${referencesWord(isOne)} below to support so they can look.`
  );
}

/**
 * Gives "2 of these were" for 2 of 5, "This change was" for 1 of 1 and "These changes were" for 3
 * of 3. The caller picks the verb to match `affected`.
 */
function subjectOf(total: number, affected: number, verb: string): string {
  if (affected !== total) return `${affected} of these ${verb}`;
  return total === 1 ? `This change ${verb}` : `These changes ${verb}`;
}

const referencesWord = (isOne: boolean): string => (isOne ? 'reference' : 'references');

function stateOf(row: QueuedChange, refusals: { has(id: string): boolean } | undefined): PendingChangeState {
  // Asked before the attempts, so a refused change shows as refused however often it was tried.
  // The check of the id keeps rows without one from matching an empty entry in `refusals`.
  if (row.id && refusals?.has(row.id)) return 'refused';
  // The threshold itself already counts as failing; below it, one failed attempt is enough for
  // retrying.
  if (row.attempts >= PUSH_ATTEMPT_PARK_THRESHOLD) return 'failing';
  return row.attempts > 0 ? 'retrying' : 'waiting';
}
