// Loads the list of one session: its targets with what was collected, less those that the session hides. The rows of the
// same session stay on screen until the new ones are there.
import { getAppDataWriteEpoch } from '../../database/appDataWriteEpoch';
import { databaseService } from '../../database/databaseService';
import { pruneEmptyGroupHeaders } from '../../services/dataCollection/buildListItems';
import {
  loadFromBundledDb,
  type SessionTargets,
} from '../../services/dataCollection/loading/loadFromBundledDb';
import { hydrateListItems } from '../../services/dataCollection/summaries/hydrateListItems';
import {
  type TargetHiddenReason,
  type TargetInclusion,
  targetHiddenReason,
} from '../../services/dataCollection/TargetInclusion';
import {
  isTarget,
  type SessionListItem,
  type TargetListItem,
} from '../../services/dataCollection/TargetListItem';
import { errorMessage } from '../../services/logger/errorMessage';
import { logger } from '../../services/logger/logger';
import { BREADCRUMB_ONLY } from '../../services/logger/logRecord';
import { startSpanIfTracing } from '../../services/logger/tracing';
import { AssignmentNotFoundError, probeAssignmentGone } from '../../services/session/list/listedAssignments';
import type { SessionStatus } from '../../services/session/status/sessionStatusTypes';
import { useAuthStore } from '../auth/useAuthStore';
import type { DataCollectionStore, TargetListTrigger } from './DataCollectionState';
import { findListRow, findOpenTarget, showScoringSettings } from './listRows';
import { beginLoad, loadGenerations } from './loadGenerations';
import { readSettledData } from './readSettledData';

const STATUS_ERROR = 2;

const GONE_MESSAGES = {
  inactive: 'loadTargets: the server deactivated this session',
  removed: 'loadTargets: the server removed this session since this device read it',
} as const;

const log = logger.child('DataCollectionStore');

/**
 * Errors do not reach the caller: a failed load ends as the store's error field. After each longer
 * wait the function asks whether it is still the latest load before it writes, since a newer call
 * may have taken over the same fields meanwhile.
 */
export async function loadTargetsForSession(
  store: DataCollectionStore,
  encounterAssignmentId: string,
  sessionStatus: SessionStatus | null = null,
  trigger: TargetListTrigger = 'screen',
): Promise<void> {
  // This comes before the check for a user, so that a call without one also supersedes a load that
  // is still running.
  const isLatest = beginLoad('list');
  const generation = loadGenerations.list;
  // Taken before anything is read. A write that lands during the load then leaves the list marked
  // with the older epoch, not with one whose data it may lack.
  const listLoadedAtWriteEpoch = getAppDataWriteEpoch();
  const { userId } = useAuthStore.getState();
  if (!userId) {
    log.info('loadTargetsForSession: no authenticated user, skipping');
    store.setState({ ...NO_SESSION_DATA, ...NOT_LOADED, encounterAssignmentId, error: null });
    return;
  }
  // Must be compared before the setState below, which overwrites the stored id. Only another
  // session empties the rows; a reload of the same one keeps them.
  const hasChanged = store.getState().encounterAssignmentId !== encounterAssignmentId;
  store.setState({
    isLoading: true,
    error: null,
    encounterAssignmentId,
    sessionStatus,
    ...(hasChanged && NO_SESSION_DATA),
  });
  const span = startSpanIfTracing('datacollection.load', 'datacollection', {
    session_status: sessionStatus ?? 'unknown',
    encounter_changed: hasChanged,
    trigger,
  });
  try {
    // A new session's service id is published ahead of the slower list. For the same session the
    // field was not emptied, and the loaded result brings it again in any case.
    if (hasChanged) {
      const encounterServiceId = await databaseService.getAssignmentIdById(encounterAssignmentId);
      if (isLatest()) store.setState({ encounterServiceId });
    }
    const loaded = await readSettledData(isLatest, () =>
      readTargetList(encounterAssignmentId, sessionStatus),
    );
    // The loading flag is left alone here, because it now belongs to the newer load; setting it to
    // false would end that load's loading state too early.
    if (!isLatest()) {
      log.info(
        `loadTargetsForSession gen ${generation} discarded (superseded by gen ${loadGenerations.list})`,
      );
      span?.setAttributes({ cancelled: true, cancel_reason: 'superseded' });
      return;
    }
    // This load is still the latest, so nobody else would end the loading state. The rows were
    // read for the former user and are dropped together with those on screen.
    if (useAuthStore.getState().userId !== userId) {
      log.info('loadTargetsForSession: user changed during load, discarding results');
      span?.setAttributes({ cancelled: true, cancel_reason: 'user_changed' });
      store.setState({ ...NOT_LOADED, listItems: [] });
      return;
    }
    span?.setAttribute('items_count', loaded.listItems.length);
    // The rows, the inclusion counts and the epoch arrive in one update, so that no reader sees
    // new rows with old counts. The scoring settings follow afterwards because they are looked up
    // in the stored list.
    store.setState({ ...loaded, isLoading: false, error: null, listLoadedAtWriteEpoch });
    followScoringSettings(store);
  } catch (error) {
    span?.setStatus({ code: STATUS_ERROR, message: 'internal_error' });
    // Only a missing assignment is worth the probe. If it finds the session deactivated or
    // removed, the failure is logged as a warning instead of an error; the store gets its error
    // message either way.
    const gone =
      error instanceof AssignmentNotFoundError && (await probeAssignmentGone(encounterAssignmentId));
    // Asked again because the probe is awaited too. A superseded load neither logs its failure nor
    // shows it over the newer one's state.
    if (!isLatest()) return;
    if (gone) log.warn(GONE_MESSAGES[gone], { encounterAssignmentId, ...BREADCRUMB_ONLY });
    else log.error('loadTargets error:', error);
    store.setState({ ...NOT_LOADED, error: errorMessage(error, 'Could not load targets') });
  } finally {
    span?.end();
  }
}

/**
 * A null epoch goes with every outcome that brought no fresh list, even when older rows of the
 * same session remain on screen after an error.
 */
const NOT_LOADED = { isLoading: false, listLoadedAtWriteEpoch: null };

const NO_SESSION_DATA = {
  listItems: [] as SessionListItem[],
  targetInclusion: null,
  encounterServiceId: null,
  patientId: null,
};

async function readTargetList(encounterAssignmentId: string, sessionStatus: SessionStatus | null) {
  const targets = await loadFromBundledDb(encounterAssignmentId);
  const { patientId, encounterServiceId } = targets;
  const items = await hydrateListItems(encounterServiceId, targets.items);
  return { patientId, encounterServiceId, ...hideTargets(items, targets, sessionStatus === 'submitted') };
}

/**
 * Filters the rows and counts why each target was left out. Every target lands in exactly one
 * count, so the shown and hidden numbers add up to loaded: of 5 targets with 1 hidden by status
 * and 1 for lack of data, shown is 3. Group headers are not counted.
 */
function hideTargets(
  items: readonly SessionListItem[],
  { careTeamPassedIds, careTeamReadFailed }: SessionTargets,
  isSubmittedSession: boolean,
): { listItems: SessionListItem[]; targetInclusion: TargetInclusion } {
  const hidden: Record<TargetHiddenReason, number> = {
    status: 0,
    unassigned: 0,
    unconfigured: 0,
    'no-data': 0,
    'created-after': 0,
  };
  let shown = 0;
  const listed = items.filter((item) => {
    // Headers pass here whatever happens to their targets; those left with nothing under them are
    // pruned after the filter, when it is known what remains.
    if (!isTarget(item)) return true;
    const reason = targetHiddenReason({
      status: item.status,
      achievementStatusId: item.achievementStatusId,
      isConfigured: item.isConfigured,
      createdAfterSession: item.createdAfterSession,
      isAssignedToProvider: careTeamPassedIds?.has(item.id) ?? true,
      hasDataCollected: hasDataCollected(item),
      isSubmittedSession,
    });
    if (reason) hidden[reason] += 1;
    else shown += 1;
    return reason === null;
  });
  // Without a set of passed ids every target counts as assigned, so a failed read shows too many
  // targets rather than none. This value tells the reader which of the two causes it was.
  const unfiltered = careTeamReadFailed ? 'read-failed' : 'no-provider';
  return {
    listItems: pruneEmptyGroupHeaders(listed),
    targetInclusion: {
      loaded: items.filter(isTarget).length,
      shown,
      hiddenByStatus: hidden.status,
      hiddenByAssignment: hidden.unassigned,
      hiddenByUnconfigured: hidden.unconfigured,
      hiddenByNoData: hidden['no-data'],
      hiddenByCreatedAfter: hidden['created-after'],
      assignmentFilter: careTeamPassedIds ? 'applied' : unfiltered,
    },
  };
}

/**
 * A zero that was entered on purpose is data. A behavior with no observations but a confirmed zero
 * counts as collected, while a missing flag does not.
 */
function hasDataCollected(target: TargetListItem): boolean {
  return target.type === 'behavior'
    ? target.hasObservations || target.confirmedZero === true
    : target.hasComponentData === true || target.hasExplicitZero === true;
}

/** Nothing else of the open target changes: what is being entered on it stays. */
function followScoringSettings(store: DataCollectionStore): void {
  // Each step needs the one before: an open target, then its row in the list just stored. If any
  // is missing, for example because no target is open, nothing is changed.
  const openId = store.getState().currentTarget?.id;
  const row = openId && findOpenTarget(store, openId) && findListRow(store, openId);
  if (row) showScoringSettings(store, row);
}
