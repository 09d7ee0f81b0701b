// Sends the queued changes of an old copy one by one. What hangs off a change that is held or unsent stays with it.

import type { SqlCommand } from '../../../../database/base/types';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { SESSION_OBSERVATION_TABLES, tablePriority } from '../order/pushTables';
import { sessionStatusLabel } from '../refusals/sessionStatus';
import type { OldCopyPass } from './OldCopyPass';
import { classifyOldCopyChange, type OldCopyChange, readOldCopyChanges } from './oldCopyChanges';
import { type OldCopyHoldReason, oldCopyTableExists, writeOldCopyRecord } from './oldCopyRecords';
import { sendOldCopyChange } from './sendOldCopyChange';

/**
 * While a change to one of these tables stays behind, no submitted assignment goes out.
 */
const SESSION_TABLES: readonly string[] = [...SESSION_OBSERVATION_TABLES, 'msemr_encounter'];

/** Changes that stay in the copy, by the record that they are about. */
class BlockingChanges {
  /**
   * Keyed by the record's id in lower case, because references are compared in lower case too.
   */
  private readonly changes = new Map<string, OldCopyChange>();
  private hasDelete = false;
  private hasSessionData = false;

  add(change: OldCopyChange): void {
    this.changes.set(change.recordId.toLowerCase(), change);
    if (change.operation === 'delete') this.hasDelete = true;
    if (SESSION_TABLES.includes(change.tableName)) this.hasSessionData = true;
  }

  /**
   * Needs every change that stays behind to be added before the next one is asked about. A change
   * is blocked when a text value of its row, or the session it was deleted from, is the id of a
   * record that stays. Its own id doesn't count, since a row contains that anyway.
   */
  blocks(change: OldCopyChange): boolean {
    const ownId = change.recordId.toLowerCase();
    const references = [...textValues(change), change.deletedFromSessionId?.toLowerCase() ?? ''];
    if (references.some((id) => id !== ownId && this.changes.has(id))) return true;
    // One delete that stays holds back all later deletes. A delete also waits while a change that
    // stays still mentions its record, which would otherwise lose what it points to.
    if (change.operation === 'delete') {
      return this.hasDelete || [...this.changes.values()].some((other) => textValues(other).has(ownId));
    }
    // Looks at session data of any session, not only of the one that this assignment belongs to.
    return this.hasSessionData && isSubmittedAssignment(change);
  }
}

/** Whether a later pass has something left to try. */
export async function pushOldCopyQueue(pass: OldCopyPass): Promise<boolean> {
  const { copy, records } = pass;
  // A copy without the queue table has nothing to send, now or later.
  if (!(await oldCopyTableExists(copy, '__pending_changes'))) return false;
  const changes = await readOldCopyChanges(copy);
  const phaseChangeTargets = await readPhaseChangeTargets(pass);
  const blocking = new BlockingChanges();
  const open: OldCopyChange[] = [];
  const newMarks: SqlCommand[] = [];
  for (const change of changes) {
    const known = records.get(change.id);
    const isHeld = known?.state === 'held';
    // A change held by an earlier pass stays held for its stored reason and isn't classified
    // again. New changes are held first for a phase change on the same record, then for what the
    // classification finds.
    const reason = isHeld
      ? (known.reason ?? 'refused')
      : phaseChangeTargets.has(change.recordId.toLowerCase())
        ? 'phase-change-pair'
        : classifyOldCopyChange(change);
    if (reason === null) {
      open.push(change);
      continue;
    }
    if (!isHeld) newMarks.push(writeOldCopyRecord(change.id, 'held', { reason }));
    pass.countHeld(change, reason);
    blocking.add(change);
  }
  // The new marks are stored before the first send, and held changes are all in the blocking set
  // by then, whatever their place in the queue.
  if (newMarks.length > 0) await copy.write(newMarks);
  return sendInOrder(pass, open, blocking);
}

async function sendInOrder(
  pass: OldCopyPass,
  changes: readonly OldCopyChange[],
  blocking: BlockingChanges,
): Promise<boolean> {
  const { copy, tally } = pass;
  // Only "stop" and "later" set this. Held changes don't, because another pass would not release
  // them.
  let hasMore = false;
  let isStopped = false;
  for (const change of inSendOrder(changes)) {
    // Suppose P, its child C and an unrelated X are queued. If P ends as "later", C is counted as
    // dependent and X is still sent. If P ends as "stop", both C and X are only counted.
    if (isStopped || blocking.blocks(change)) {
      tally.dependent += 1;
      blocking.add(change);
      continue;
    }
    // A stale pass ends the whole sync step with an error, while a pass that has used up its time
    // stops quietly and reports that more is left.
    if (pass.isStale()) throw new SyncCancelledError();
    const result = pass.isOver() ? 'stop' : await sendOldCopyChange(pass, change);
    if (result === 'sent') {
      // The queue entry goes and the mark is set in the same write, so that the next pass doesn't
      // find the change queued again.
      await copy.write([
        ['DELETE FROM __pending_changes WHERE id = ?', [change.id]],
        writeOldCopyRecord(change.id, 'sent'),
      ]);
      tally.sent += 1;
      continue;
    }
    blocking.add(change);
    if (result === 'stop' || result === 'later') {
      hasMore = true;
      isStopped = result === 'stop';
    } else {
      await hold(pass, change, result);
    }
  }
  return hasMore;
}

async function hold(pass: OldCopyPass, change: OldCopyChange, reason: OldCopyHoldReason): Promise<void> {
  await pass.copy.write([writeOldCopyRecord(change.id, 'held', { reason })]);
  pass.countHeld(change, reason);
}

/** Parents before children, deletes the other way round, and submitted sessions after their data. */
function inSendOrder(changes: readonly OldCopyChange[]): OldCopyChange[] {
  const isDelete = ({ operation }: OldCopyChange) => operation === 'delete';
  const byPriority = (a: OldCopyChange, b: OldCopyChange) =>
    tablePriority(a.tableName) - tablePriority(b.tableName);
  // Submitted assignments go last, so that blocks() already knows of all session data that failed
  // to go out.
  const submitted = changes.filter(isSubmittedAssignment);
  const others = changes.filter((change) => !isDelete(change) && !isSubmittedAssignment(change));
  // With priorities 1 and 3 in both groups, the order is write 1, write 3, delete 3, delete 1. The
  // sort is stable, so changes of equal priority keep their order in the queue.
  return [
    ...others.toSorted(byPriority),
    ...changes.filter(isDelete).toSorted((a, b) => byPriority(b, a)),
    ...submitted,
  ];
}

const isSubmittedAssignment = ({ tableName, row }: OldCopyChange): boolean =>
  tableName === 'kvt_encounterassignment' && sessionStatusLabel(row?.statuscode) === 'Submitted';

/**
 * Takes the text of every column instead of a list of known lookups. Only a whole value that
 * equals an id counts as a reference, not an id inside a longer text.
 */
const textValues = ({ row }: OldCopyChange): Set<string> =>
  new Set(
    Object.values(row ?? {}).flatMap((value) => (typeof value === 'string' ? value.toLowerCase() : [])),
  );

async function readPhaseChangeTargets({ copy }: OldCopyPass): Promise<Set<string>> {
  if (!(await oldCopyTableExists(copy, 'pending_phase_change'))) return new Set();
  const rows = await copy.db.executeSql<{ targetId: string }>('SELECT targetId FROM pending_phase_change');
  return new Set(rows.map(({ targetId }) => targetId.toLowerCase()));
}
