// One poll of watched sessions: asks the server for its verdicts, writes those that count, and ends the watch on sessions
// that are settled or that the server doesn't know.
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { parseValidationStatus } from '../../../shared/text/optionLabels';
import type { ParkedSessions } from './ParkedSessions';
import { MAX_FRUITLESS_POLLS, type PollHistory } from './PollHistory';
import { type LiveRead, readLiveStatuses } from './readLiveStatuses';
import type { ServerStatus } from './SessionComparison';
import { isAwaitedStatus } from './validationStatuses';
import {
  type LocalVerdict,
  readLocalVerdicts,
  withoutLocalChanges,
  writeVerdictsUnlessQueued,
} from './writeVerdicts';

const log = logger.child('OnlineValidationStatusService');

export class ValidationPoll {
  /**
   * The watched set belongs to the service: deleting an id here is what ends the watch.
   */
  constructor(
    private readonly watched: Set<string>,
    private readonly history: PollHistory,
    private readonly parked: ParkedSessions,
  ) {}

  /** Whether the poll changed something that screens show. */
  async run(ids: readonly string[]): Promise<boolean> {
    // Taken before the first await, so the whole poll is tied to the connection that was current
    // at its start.
    const checkGeneration = guardCurrentConnectionGeneration();
    // Sessions dropped here stay in the queue and get another chance at a later tick.
    const pollable = (await withoutUnsent(ids)).filter((id) => !this.history.isBackedOff(id));
    if (pollable.length === 0) return false;
    const read = await readLiveStatuses(pollable, checkGeneration);
    // A read that wasn't attempted counts neither as a failed poll nor as a miss, so it brings no
    // session closer to being parked.
    const hasParked = read.attempted && this.followPoll(pollable, read);
    // Without a verdict too: the office may have moved a session.
    const hasNews = hasParked || read.convergedIds.size > 0;
    if (read.statuses.length === 0) return hasNews;
    const usable = await withoutLocalChanges(read);
    if (usable.length === 0) return hasNews;
    const locals = await readLocalVerdicts(usable.map(({ encounterServiceId }) => encounterServiceId));
    // Several awaits have passed since the start; the connection is checked again before verdicts
    // are written.
    checkGeneration();

    const isOpen = (status: ServerStatus) => isStillOpen(status, locals.get(status.encounterServiceId));
    // The server waits again on a session that this device shows as Passed or Error. Other
    // sessions that are still open are neither written nor taken off the watch.
    const demoted = usable.filter((status) => isOpen(status) && isDemotion(status, locals));
    for (const { encounterServiceId: id, validationStatus } of demoted) {
      log.note(
        `[OVSS] poll: server re-armed validation on a locally settled row — demoting to ${validationStatus}`,
        { id },
      );
    }
    // Demoted sessions stay watched, as their verdict is yet to come.
    const reopened = await writeVerdictsUnlessQueued(demoted, checkGeneration);
    const settled = usable.filter((status) => !isOpen(status));
    const hasSettled = await this.takeOver(settled, locals, checkGeneration);
    return hasSettled || reopened.size > 0 || hasNews;
  }

  /** Whether a session was parked. */
  private followPoll(ids: readonly string[], read: LiveRead): boolean {
    // No query succeeded, so no session is charged with a miss. The pauses grow with each failure
    // in a row: 2, 4, 8, 16, then 30 seconds.
    if (read.queriedOkIds.size === 0) {
      log.info(`[OVSS] poll: no answer — next poll in ${this.history.notePollFailed()}ms`);
      return false;
    }
    const given = this.history.notePollAnswered(ids, read);
    for (const id of given) {
      log.warn(
        `[OVSS] poll: id=${id} absent from server after ${MAX_FRUITLESS_POLLS} polls — dequeuing for 24h (record never pushed, or deleted server-side)`,
      );
      this.park(id);
    }
    // A session that the server returns is no longer parked, so later seeds may list it again.
    // This alone isn't news for screens.
    const returned = [...read.returnedIds].filter((id) => this.parked.remove(id));
    // One save covers all changes of this poll. It needs no await because it handles its own
    // errors.
    if (given.length + returned.length > 0) void this.parked.save();
    return given.length > 0;
  }

  /** Writes settled verdicts and ends the watch on their sessions. Whether anything came of it. */
  private async takeOver(
    settled: readonly ServerStatus[],
    locals: ReadonlyMap<string, LocalVerdict>,
    checkGeneration: () => void,
  ): Promise<boolean> {
    // The two lists are independent. A first Failed without a reason is written but stays watched;
    // a verdict that is already here is only taken off the watch.
    const writes: ServerStatus[] = [];
    const done = new Set<string>();
    for (const status of settled) {
      const { encounterServiceId: id, validationStatus, declinedReason } = status;
      if (validationStatus === 'Failed' && declinedReason === null) {
        // The user sees at once that the session was declined; why follows.
        const waits = this.history.countReasonWait(id);
        // Waits 1 to 59 keep the session watched and only the first is written. The 60th parks it
        // without another write.
        if (waits === 1) writes.push(status);
        if (waits < MAX_FRUITLESS_POLLS) continue;
        log.warn(
          `[OVSS] poll: id=${id} Failed+null reason after ${MAX_FRUITLESS_POLLS} retries — dequeuing for 24h`,
        );
        this.history.forgetReasonWait(id);
        this.park(id);
        void this.parked.save();
        done.add(id);
        continue;
      }
      this.history.forgetReasonWait(id);
      // A Failed verdict never counts as known, so its reason is written even when the row already
      // says Failed.
      const isKnown =
        validationStatus !== 'Failed' &&
        declinedReason === null &&
        locals.get(id)?.kvt_validationstatus === validationStatus;
      if (!isKnown) writes.push(status);
      done.add(id);
    }
    const written = await writeVerdictsUnlessQueued(writes, checkGeneration);
    for (const { encounterServiceId: id } of writes) {
      // Resetting the count matters for a Failed without a reason: the next one counts as the
      // first again and is written. With the old count it would be passed over.
      if (written.has(id)) continue;
      // Changed here meanwhile: its next verdict counts.
      this.history.forgetReasonWait(id);
      done.delete(id);
    }
    // Comes after the write, so if that throws, sessions with a verdict are still watched and will
    // be polled again.
    for (const id of done) this.watched.delete(id);
    return written.size + done.size > 0;
  }

  /**
   * Changes memory only. The caller must save the parked list, or the session is watched again
   * after a restart.
   */
  private park(id: string): void {
    this.parked.add(id);
    this.watched.delete(id);
  }
}

/** The server can't judge a session that it never got. */
async function withoutUnsent(ids: readonly string[]): Promise<readonly string[]> {
  try {
    const unsent = await databaseService.getEncounterAssignmentIdsNotYetOnServer(ids);
    return ids.filter((id) => !unsent.has(id));
  } catch (error) {
    // A cancelled poll must end here. Other errors only cost the filter: asking about an unsent
    // session is better than not asking at all.
    if (error instanceof SyncCancelledError) throw error;
    log.warn('[OVSS] poll: not-yet-on-server check failed — polling all queued IDs', error);
    return ids;
  }
}

/** A pending session that comes with a new reason is news as much as a verdict. */
function isStillOpen(
  { validationStatus, declinedReason }: ServerStatus,
  local: LocalVerdict | undefined,
): boolean {
  // If the row here has no reason and the server sends Pending with one, the session counts as
  // settled: the reason is written and the watch ends. Without a local row to compare, it stays
  // open.
  const hasNewReason =
    validationStatus === 'Pending' &&
    declinedReason !== null &&
    local !== undefined &&
    local.kvt_form_reasondenied !== declinedReason;
  return isAwaitedStatus(validationStatus) && !hasNewReason;
}

function isDemotion(
  { encounterServiceId }: ServerStatus,
  locals: ReadonlyMap<string, LocalVerdict>,
): boolean {
  // A local Failed is left out: when the server goes back to waiting, such a row keeps its status
  // until a settled verdict comes.
  const local = parseValidationStatus(locals.get(encounterServiceId)?.kvt_validationstatus);
  return local === 'Passed' || local === 'Error';
}
