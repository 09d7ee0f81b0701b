// Loads the list of one session: its targets with what was collected, less those that the session hides. The rows of the
// same session stay on screen until the new ones are there.
import { getAppDataWriteEpoch } from '../../database/base/appDataWriteEpoch';
import { errorMessage } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { startSpanIfTracing } from '../../ground/reporting/tracing';
import { AssignmentNotFoundError, probeAssignmentGone } from '../../queries/sessions/listedAssignments';
import { getAssignmentIdById } from '../../queries/sessions/sessions';
import { isAbcObservationMeasure } from '../../services/observations/abcMeasureRules';
import { hideTargets } from '../../services/observations/hideTargets';
import { loadFromBundledDb } from '../../services/observations/loading/loadFromBundledDb';
import { awaitDataCollectionWrites } from '../../services/observations/persistence/dataCollectionWrites';
import { hydrateListItems } from '../../services/observations/summaries/hydrateListItems';
import type { SessionListItem, TargetListItem } from '../../services/observations/TargetListItem';
import { isTaskAnalysis } from '../../services/observations/targetRules';
import { isBeingAnswered } from '../../services/observations/taskAnalysisSteps';
import { activeStopwatchTargetIds } from '../../services/sessions/stopwatchStorage';
import { isTrial } from '../../shared/measures/entries';
import { measureOf } from '../../shared/measures/MEASURES';
import type { SessionStatus } from '../../shared/sessions/sessionStatusTypes';
import { useAuthStore } from '../auth/useAuthStore';
import type { DataCollectionStore, TargetListTrigger } from './DataCollectionState';
import { showStoredData } from './dataPoints';
import { findListRow, findOpenTarget, showFollowedSettings } from './listRows';
import { beginLoad, loadGenerations } from './loadGenerations';
import { loadTargetDetail, showStoredTrials } from './openTarget';
import { readSettledData } from './readSettledData';

type Span = ReturnType<typeof startSpanIfTracing>;

const STATUS_ERROR = 2;

/**
 * Keyed by what probeAssignmentGone gives, so that a session known to be gone is noted instead of
 * logged as an error.
 */
const GONE_MESSAGES = {
  inactive: 'loadTargets: the server deactivated this session',
  removed: 'loadTargets: the server removed this session since this device read it',
} as const;

const log = logger.child('DataCollectionStore');

/**
 * A failed read ends in the store's error, not in a rejection for the caller. Whatever is written
 * after an await follows a check of isLatest, because a later call may own the store by then.
 */
export async function loadTargetsForSession(
  store: DataCollectionStore,
  encounterAssignmentId: string,
  sessionStatus: SessionStatus | null = null,
  trigger: TargetListTrigger = 'screen',
): Promise<void> {
  // Begun before the user is checked, so that even a call that loads nothing makes the answers of
  // earlier ones void.
  const isLatest = beginLoad('list');
  const generation = loadGenerations.list;
  // Taken before anything is read: a write during the load then leaves this number behind the
  // current one, which tells that the list may be out of date.
  const listLoadedAtWriteEpoch = getAppDataWriteEpoch();
  const { userId } = useAuthStore.getState();
  if (!userId) {
    log.info('loadTargetsForSession: no authenticated user, skipping');
    store.setState({ ...NO_SESSION_DATA, ...NOT_LOADED, encounterAssignmentId, error: null });
    return;
  }
  // Both are worked out before setState replaces the session id and clears the error; afterwards
  // hasChanged and isRetry would be false each time.
  const hasChanged = store.getState().encounterAssignmentId !== encounterAssignmentId;
  const isRetry = !hasChanged && store.getState().error !== null;
  // For the same session the rows are left as they are. For another one they are emptied at once,
  // and the owner ids are spread last so that they win over the nulls of NO_SESSION_DATA.
  store.setState({
    isLoading: true,
    error: null,
    encounterAssignmentId,
    sessionStatus,
    ...(hasChanged && { ...NO_SESSION_DATA, ...ownerIdsOfOpenTarget(store, encounterAssignmentId) }),
  });
  const span = startSpanIfTracing('datacollection.load', 'datacollection', {
    session_status: sessionStatus ?? 'unknown',
    encounter_changed: hasChanged,
    trigger,
  });
  try {
    if (hasChanged) {
      const encounterServiceId = await timed(span, 'resolve_esid_ms', () =>
        getAssignmentIdById(encounterAssignmentId),
      );
      if (isLatest()) store.setState({ encounterServiceId });
    }
    // What was recorded just before must be stored by now, or the list would be read without it.
    await timed(span, 'drain_writes_ms', awaitDataCollectionWrites);
    const loaded = await readSettledData(isLatest, () =>
      readTargetList(encounterAssignmentId, sessionStatus, span),
    );
    // isLoading is left alone here: the later load set it and will clear it.
    if (!isLatest()) {
      log.info(
        `loadTargetsForSession gen ${generation} discarded (superseded by gen ${loadGenerations.list})`,
      );
      span?.setAttributes({ cancelled: true, cancel_reason: 'superseded' });
      return;
    }
    // The rows were read for the user from before and must not appear under another one.
    if (useAuthStore.getState().userId !== userId) {
      log.info('loadTargetsForSession: user changed during load, discarding results');
      span?.setAttributes({ cancelled: true, cancel_reason: 'user_changed' });
      store.setState({ ...NO_SESSION_DATA, ...NOT_LOADED });
      return;
    }
    span?.setAttribute('items_count', loaded.listItems.length);
    store.setState({ ...loaded, isLoading: false, error: null, listLoadedAtWriteEpoch });
    followListRow(store);
  } catch (error) {
    span?.setStatus({ code: STATUS_ERROR, message: 'internal_error' });
    // Only a missing assignment is asked about. This waits too, so isLatest is checked after it
    // and not before.
    const gone =
      error instanceof AssignmentNotFoundError && (await probeAssignmentGone(encounterAssignmentId));
    if (!isLatest()) return;
    // The attempts that follow a failure say nothing new.
    if (isRetry) log.debug('loadTargets failed again:', error);
    else if (gone) log.note(GONE_MESSAGES[gone], { encounterAssignmentId });
    else log.error('loadTargets error:', error);
    store.setState({ ...NOT_LOADED, error: errorMessage(error, 'Could not load targets') });
  } finally {
    span?.end();
  }
}

async function timed<T>(span: Span, attribute: string, work: () => Promise<T>): Promise<T> {
  const startedAt = performance.now();
  const result = await work();
  span?.setAttribute(attribute, Math.round(performance.now() - startedAt));
  return result;
}

const NOT_LOADED = { isLoading: false, listLoadedAtWriteEpoch: null };

const NO_SESSION_DATA = {
  listItems: [] as SessionListItem[],
  targetInclusion: null,
  encounterServiceId: null,
  patientId: null,
};

/** Whoever comes back to an open target from another session goes on recording at once. */
function ownerIdsOfOpenTarget(store: DataCollectionStore, encounterAssignmentId: string) {
  // Null when the open target belongs to another session. Spreading null adds nothing, so the ids
  // then stay null until they are read.
  const { currentTargetEncounterAssignmentId, currentTargetOwnerIds } = store.getState();
  return currentTargetEncounterAssignmentId === encounterAssignmentId ? currentTargetOwnerIds : null;
}

async function readTargetList(
  encounterAssignmentId: string,
  sessionStatus: SessionStatus | null,
  span: Span,
) {
  // Read first because two steps need the same set: loadFromBundledDb gets it with the session,
  // and hideTargets gets it to decide what is left out.
  const timedIds = await readTimedTargets(encounterAssignmentId);
  const targets = await timed(span, 'load_targets_ms', () =>
    loadFromBundledDb(encounterAssignmentId, timedIds),
  );
  const { patientId, encounterServiceId } = targets;
  const items = await timed(span, 'hydrate_observations_ms', () =>
    hydrateListItems(encounterServiceId, targets.items),
  );
  const isSubmitted = sessionStatus === 'submitted';
  return { patientId, encounterServiceId, ...hideTargets(items, targets, isSubmitted, timedIds) };
}

/** Only on the list can their stopwatches be stopped. */
async function readTimedTargets(encounterAssignmentId: string): Promise<ReadonlySet<string>> {
  try {
    return new Set(await activeStopwatchTargetIds(encounterAssignmentId));
  } catch (error) {
    // The list matters more than this set, so a failure counts as no running stopwatch and the
    // load goes on.
    log.warn('could not read which targets are being timed', error);
    return new Set();
  }
}

/** The open target is as its row tells, but for its answers. One that is measured in another way by now is opened anew. */
function followListRow(store: DataCollectionStore): void {
  // Needs the new list in the store. A measure of another kind, or other steps while no trial is
  // in work, lead to loadTargetDetail; otherwise the settings are taken over and the stored data
  // read again where needed.
  const { currentTarget, currentTrials, isEditMode } = store.getState();
  const open = currentTarget && findOpenTarget(store, currentTarget.id);
  const row = open && findListRow(store, open.id);
  if (!row) return;
  // Without any, they may only have been unreadable just now.
  const hasOtherSteps =
    row.taskAnalysisSteps !== undefined &&
    JSON.stringify(row.taskAnalysisSteps) !== JSON.stringify(open.taskAnalysisSteps);
  // Loading the detail anew would replace trials that are half answered or being corrected, so
  // changed steps have to wait.
  const isInWork = isEditMode || currentTrials.some(isBeingAnswered);
  const isOutdated = isMeasuredOtherwise(row, open) || (hasOtherSteps && !isInWork);
  if (isOutdated) {
    // Not awaited: the list is done, while isTargetDetailLoading tells of the opening.
    void loadTargetDetail(store, row.id);
    return;
  }
  showFollowedSettings(store, row);
  if (store.getState().isTargetDetailLoading || isAbcObservationMeasure(row.formOfMeasureDetail)) return;
  // Another device may have recorded or corrected on it, also without changing its totals. The trials of a task analysis are
  // being answered: they are read again only when others have come.
  if (!isTaskAnalysis(row)) void showStoredData(store, store.getState().encounterServiceId, row.id);
  else if (row.totalTrials !== open.totalTrials || row.score !== open.score) {
    // The trials are shown with the steps of the open target, not those of the row, which may have
    // changed while a trial is in work.
    void showStoredTrials(store, { ...row, taskAnalysisSteps: open.taskAnalysisSteps });
  }
}

/** Trials stay trials when prompting begins or ends. */
function isMeasuredOtherwise(row: TargetListItem, open: TargetListItem): boolean {
  // From dtt to a prompted measure both are trials, so this gives false. From a count to dtt only
  // one is, so it gives true and the target is opened anew.
  const areTrials = [row, open].every((target) => isTrial(measureOf(target).entry));
  return row.formOfMeasureDetail !== open.formOfMeasureDetail && !areTrials;
}
