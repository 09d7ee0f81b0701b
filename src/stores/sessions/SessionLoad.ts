// One load of the shown period. It writes the list twice: as the rows tell it, and again once the statuses are settled.
// Only the latest load writes, and what the user changed meanwhile wins over what it read.
import { getWriteCount } from '../../database/base/appDataWriteEpoch';
import { databaseService } from '../../database/databaseService';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { errorMessage } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { startSpanIfTracing } from '../../ground/reporting/tracing';
import { OF_PRACTITIONER_SQL, PERIOD_RANGE_SQL } from '../../queries/sessions/sessionListSql';
import { readSessionRows } from '../../services/sessions/list/readSessionRows';
import { sessionPassesFilters } from '../../services/sessions/list/sessionPassesFilters';
import { getViewRange, type ViewRange } from '../../services/sessions/list/sessionPeriods';
import type { PeriodParams } from '../../services/sessions/patientChain/periodAssignments';
import { applyStatusPipeline } from '../../services/sessions/status/applyStatusPipeline';
import { presentReadyToSubmitStatus } from '../../services/sessions/status/deriveSessionStatus';
import { parseDateMs, sqlDayRangeParams } from '../../shared/time/dates';
import { useAuthStore } from '../auth/useAuthStore';
import { takeAccountGuard } from './accountGuard';
import { findDropped, isNoticeOn } from './droppedSessions';
import { type CountingLoad, followLoad } from './hiddenSessions';
import { keepUnchanged, mergeRows, pickerLists } from './mergeRows';
import { reloadIfCorrected } from './recheckDeclined';
import type { Session, SessionsMonthBody, SessionsStore } from './SessionsState';
import { findSession, sessionsMemory } from './sessionsMemory';

const NOT_READY_TEXT = 'Database not ready';
const FAILED_TEXT = 'Could not load sessions. Please try again.';
/**
 * Set for a load that failed and for one that was given up; the span's message tells the two
 * apart.
 */
const SPAN_ERROR = 2;

const log = logger.child('SessionsStore');

/** Sessions of the shown period stay, without an error. Those of another period go: the error shows in their place. */
export function showFailure(store: SessionsStore): void {
  // The count that `run` took belongs to a load that brought no list, so it must not stand as that
  // of a finished one.
  sessionsMemory.writesSeenByLoad = null;
  const { start, end } = shownRange(store);
  // Both bounds are inclusive and only the start counts. A start that parses to NaN fails both
  // comparisons and drops out.
  const sessions = store.getState().sessions.filter(({ startDate }) => {
    const startMs = parseDateMs(startDate);
    return startMs >= start.getTime() && startMs <= end.getTime();
  });
  const reason = databaseService.isReady() ? FAILED_TEXT : NOT_READY_TEXT;
  store.setState({ sessions, isLoading: false, error: sessions.length > 0 ? null : reason });
}

/**
 * Reads the store at the time of the call. A failure is therefore judged by the period shown now,
 * which may differ from the one the load asked for.
 */
function shownRange(store: SessionsStore): ViewRange {
  const { filters, monthBody } = store.getState();
  const { weekStartsOn } = useAuthStore.getState();
  return getViewRange(filters.date, filters.viewMode, weekStartsOn, isGridMonth(monthBody));
}

/**
 * With the flag off, a stored 'grid' counts as a list, here and in the range that is loaded.
 */
export const isGridMonth = (body: SessionsMonthBody): boolean =>
  body === 'grid' && featureFlagService.isEnabled('enableSessionsMonthGrid');

/**
 * Made for a single `run`. The guard and the copy of the unwritten changes are taken at
 * construction. After each awaited read, `isLatest` decides whether the load may go on, and every
 * store write of its own follows such a check without another await between.
 */
export class SessionLoad implements CountingLoad {
  readonly guard = takeAccountGuard();
  /** What the user changed since the load began, by session: newer than what it read. */
  private readonly changes = new Map(sessionsMemory.unwrittenChanges);
  private readonly startedAt = Date.now();
  private readonly span;

  constructor(
    private readonly store: SessionsStore,
    readonly userId: string,
    private readonly generation: number,
  ) {
    const { viewMode } = store.getState().filters;
    this.span = startSpanIfTracing('sessions.load', 'db', { view_mode: viewMode });
  }

  /**
   * Fails once a newer load has raised the generation, or the user or account has changed. It asks
   * `isSameUser` and not `holds`, so a reopened database alone doesn't discard the load.
   */
  readonly isLatest = (): boolean =>
    sessionsMemory.loadGeneration === this.generation && this.guard.isSameUser();

  /** Never rejects. */
  async run(): Promise<void> {
    // Registered before the first read, so that changes made while rows are being read can be
    // collected. The `finally` block removes the map on every way out.
    sessionsMemory.changesDuringReads.add(this.changes);
    // Taken before reading: a write that lands during the load then counts as later than it.
    sessionsMemory.writesSeenByLoad = getWriteCount();
    try {
      await this.load();
    } catch (error) {
      this.span?.setStatus({ code: SPAN_ERROR, message: 'internal_error' });
      // A superseded load fails silently, because the list and the error now belong to the newer
      // one.
      if (this.isLatest()) {
        log.warn(`loadSessions error: ${errorMessage(error, 'Unknown error loading sessions')}`);
        showFailure(this.store);
      }
    } finally {
      this.span?.end();
      sessionsMemory.changesDuringReads.delete(this.changes);
    }
  }

  private async load(): Promise<void> {
    const params = this.params();
    log.info(`+${this.elapsed()}ms executing main SQL…`);
    const rows = await readSessionRows(`${OF_PRACTITIONER_SQL}${PERIOD_RANGE_SQL}`, params);
    log.info(`+${this.elapsed()}ms main SQL returned ${rows.length} rows`);
    if (!this.isLatest()) return this.giveUp('superseded after main SQL — skipping pipeline');

    const listedIds = rows.map(({ id }) => id);
    // Compares the number of assignments in the period with these ids. It doesn't reject, so a
    // failed count can't stop the list from showing.
    const readDropped = await findDropped(params, listedIds);
    if (!this.isLatest()) return this.giveUp('superseded after main SQL — skipping pipeline');
    const { sessions, inProgressSession } = this.store.getState();
    const merged = mergeRows(rows, sessions, inProgressSession?.id);
    // Ends the loading state already, before the slower status work below.
    this.write(merged);
    log.info(`loadSessions FAST (gen ${this.generation}) in ${this.elapsed()}ms — ${merged.length} sessions`);
    // Not awaited: it runs beside the status pipeline, and gets this load to ask whether it is
    // still the latest.
    void followLoad(this.store, this, readDropped);

    // The list on the screen is not changed under its rows. A status that was shown before doesn't count any more.
    const settled = merged.map((session) => ({
      ...session,
      status: presentReadyToSubmitStatus(session.baseStatus, session.validationStatus),
    }));
    // The result is taken from the `settled` objects themselves, which are copies; those of the
    // first write stay as they are.
    await applyStatusPipeline(settled, inProgressSession?.id);
    if (!this.isLatest()) {
      return this.giveUp(`discarded (superseded by gen ${sessionsMemory.loadGeneration})`);
    }
    this.write(settled);
    this.span?.setAttribute('rows', rows.length);
    // Counts what the store shows after filtering, so it can be smaller than the number in the
    // FAST line above.
    const { length } = this.store.getState().sessions;
    log.info(`loadSessions DONE (gen ${this.generation}) in ${this.elapsed()}ms — ${length} sessions`);
    void reloadIfCorrected(this.store);
  }

  private params(): PeriodParams {
    const { start, end } = shownRange(this.store);
    const bounds = sqlDayRangeParams(start, end);
    log.info('loadSessions: range (UTC)', { start: bounds[2], end: bounds[3] });
    // The order must match the placeholders of the joined SQL, with the user first. What is
    // `bounds[2]` above thus stands at index 3 here. `findDropped` gets the same tuple, so both
    // count over one range.
    return [this.userId, ...bounds];
  }

  /**
   * Filters and pin are read anew for each of the two writes, so a choice made between them takes
   * effect in the second.
   */
  private write(merged: readonly Session[]): void {
    const { filters, pinnedSessionId, sessions: previous } = this.store.getState();
    const shown = merged.filter((session) => sessionPassesFilters(session, filters));
    const pinned = merged.find(({ id }) => id === pinnedSessionId);
    // A pinned session that the filters exclude goes to the end of the list.
    if (pinned && !shown.includes(pinned)) shown.push(pinned);
    const sessions = keepUnchanged(
      previous,
      shown.map((session) => this.withChanges(session)),
    );
    // The pinned session counts as shown. If 7 of 10 pass and the pinned one doesn't, 8 < 10 gives
    // true; if 9 pass and the pinned one is the tenth, it gives false.
    const areSessionsFilteredOut = shown.length < merged.length;
    // The picker lists come from all loaded sessions, so an active filter doesn't shrink its own
    // choices. With the notice on, the hidden count is left untouched here.
    this.store.setState({
      ...{ sessions, areSessionsFilteredOut, isLoading: false },
      ...pickerLists(merged),
      ...(!isNoticeOn() && { unsyncedSessionCount: 0 }),
    });
  }

  private withChanges(session: Session): Session {
    const change = this.changes.get(session.id);
    if (!change) return session;
    // The load may have read the session without its new note: the status that is derived with it stays.
    const current = 'narrativeText' in change ? findSession(this.store, session.id) : null;
    // Reached when the change holds no note, or the store doesn't have the session: the change is
    // simply laid over what was read.
    if (!current) return { ...session, ...change };
    const { status, incompleteReason, assignmentStatus, validationStatus } = current;
    // `change` comes last, so it wins over both sources. With only a note in it, the four status
    // fields come from the store and the rest from the load.
    return { ...session, status, incompleteReason, assignmentStatus, validationStatus, ...change };
  }

  /**
   * Leaves the store alone, `isLoading` included: that is up to whatever replaced this load.
   */
  private giveUp(reason: string): void {
    log.info(`loadSessions gen ${this.generation} ${reason}`);
    this.span?.setStatus({ code: SPAN_ERROR, message: 'cancelled' });
  }

  private elapsed(): number {
    return Date.now() - this.startedAt;
  }
}
