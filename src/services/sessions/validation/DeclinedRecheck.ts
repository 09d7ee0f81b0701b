// Reads declined sessions again now and then: the organisation may have corrected one, or said why it declined it, without
// the device having heard of it.
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { isGuid } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import {
  parseValidationStatus,
  type StoredOption,
  toAssignmentStatusName,
} from '../../../shared/text/optionLabels';
import { steadyNow } from '../../../shared/time/steadyClock';
import { brevanPushOrgIdIfEnabled } from '../../sync/push/platform/brevanPushRoute';
import { convergeStaleLocalRow } from './convergeStaleLocalRow';
import { readLocalRows } from './localSessionRows';
import { type LiveRead, readLiveStatuses } from './readLiveStatuses';
import type { ServerStatus } from './SessionComparison';
import { DECLINED_RECHECK_FIELDS, differingFields, SESSIONS } from './validationFields';
import { isAwaitedStatus } from './validationStatuses';
import { withoutLocalChanges, writeVerdictsUnlessQueued } from './writeVerdicts';

/**
 * Takes a capped batch of ids not read in the last 15 minutes, fetches their server state and
 * brings differing local rows in line. The class decides what is due and keeps runs from
 * overlapping, while recheck does the work: differing fields first, then the verdict. Both steps
 * add to one count, and a count above zero makes the run return true. The generation guard taken
 * at the start goes to the live read and to both kinds of write.
 */
const RECHECK_EVERY_MS = 15 * 60_000;
const MAX_SESSIONS = 20;
/** There, every session is a request of its own. */
const MAX_PLATFORM_SESSIONS = 5;

const log = logger.child('OnlineValidationStatusService');

export class DeclinedRecheck {
  /** By session: when it was last read again. */
  private readonly declinedRecheckedAt = new Map<string, number>();
  private declinedRecheckInFlight = false;

  /** Whether a local row was corrected. */
  async run(ids: readonly string[]): Promise<boolean> {
    // An overlapping call returns before any id is stamped, so its ids stay due for a later call.
    if (this.declinedRecheckInFlight) return false;
    const due = this.chooseDue(ids);
    if (due.length === 0) return false;
    // Stamped before the read, so ids whose read fails also wait the full interval instead of
    // being retried on the next call.
    for (const id of due) this.declinedRecheckedAt.set(id, steadyNow());
    this.declinedRecheckInFlight = true;
    try {
      return await recheck(due);
    } finally {
      this.declinedRecheckInFlight = false;
    }
  }

  private chooseDue(ids: readonly string[]): string[] {
    const max = brevanPushOrgIdIfEnabled() === null ? MAX_SESSIONS : MAX_PLATFORM_SESSIONS;
    // An id never read gives an infinite age and is due at once; one stamped at 100,000 ms is due
    // again from 1,000,000 ms.
    const isDue = (id: string) =>
      steadyNow() - (this.declinedRecheckedAt.get(id) ?? Number.NEGATIVE_INFINITY) >= RECHECK_EVERY_MS;
    // Filtering comes before the cut, so recently read ids take no places: with 45 due ids and a
    // cap of 20, successive calls take 20, 20 and 5.
    return [...new Set(ids)].filter((id) => isGuid(id) && isDue(id)).slice(0, max);
  }
}

async function recheck(ids: readonly string[]): Promise<boolean> {
  const checkGeneration = guardCurrentConnectionGeneration();
  const read = await readLiveStatuses(ids, checkGeneration, true);
  reportUnusable(read, ids.length);
  const usable = await withoutLocalChanges(read);
  const locals = await readLocalRows(
    SESSIONS,
    usable.map(({ encounterServiceId }) => encounterServiceId),
  );
  // Starts from the rows the live read itself reports as converged, so they count even if the loop
  // changes nothing.
  let corrections = read.convergedIds.size;
  for (const status of usable) {
    const { encounterServiceId: id, validationStatus, declinedReason } = status;
    // The local map is looked up by lower-case id, the remote one by the id as it came.
    const local = locals.get(id.toLowerCase());
    const server = read.remoteFields.get(id);
    if (!local || !server) continue;
    const isSettled = !isAwaitedStatus(validationStatus);
    const fields = differingFields(DECLINED_RECHECK_FIELDS, server, local);
    const isSubmitted = toAssignmentStatusName(server.statuscode as StoredOption) === 'Submitted';
    // A verdict still awaited lets fields be overwritten only when the server row reads Submitted.
    if ((isSettled || isSubmitted) && fields.length > 0) {
      const stale = { id: String(local.id), server, fields };
      // If the row was not converged, its verdict is left alone too.
      if (!(await convergeStaleLocalRow(stale, null, checkGeneration)).applied) continue;
      corrections += 1;
    }
    // A null server reason is never news by itself, so with equal statuses a locally held reason
    // stays.
    const isNews =
      parseValidationStatus(local.kvt_validationstatus as StoredOption) !== validationStatus ||
      (declinedReason !== null && declinedReason !== local.kvt_form_reasondenied);
    // One row can add two here, once for fields and once for its verdict; only zero or not matters
    // below.
    if (isSettled && isNews && (await writeUnlessQueued(status, checkGeneration))) corrections += 1;
  }
  if (corrections === 0) return false;
  log.note('[OVSS] declined re-check corrected a local row', { checked: ids.length });
  return true;
}

function reportUnusable({ readFailed, skipped }: LiveRead, checked: number): void {
  if (readFailed) {
    log.warn('[OVSS] declined re-check: a live read failed — its rows wait for their next re-check', {
      checked,
    });
  }
  for (const [id, { reason }] of skipped) {
    // Other skip reasons pass without a log line.
    if (reason !== 'unrecognised-status') continue;
    log.note('[OVSS] declined re-check: blank or unrecognised server verdict — row left as is', { id });
  }
}

/** Whether the verdict was written. */
async function writeUnlessQueued(status: ServerStatus, checkGeneration: () => void): Promise<boolean> {
  try {
    return (await writeVerdictsUnlessQueued([status], checkGeneration)).size > 0;
  } catch (error) {
    // Cancellation must end the whole loop, whereas any other failure costs only this row and the
    // next ones still get their turn.
    if (error instanceof SyncCancelledError) throw error;
    log.note('[OVSS] declined re-check: verdict write failed — the row keeps its local verdict', error);
    return false;
  }
}
