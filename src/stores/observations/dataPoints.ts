// Records a data point and takes the last one back, on the open target or on a row of the list. What is shown changes at
// once; when the database refuses, what it holds is shown again and the user is told.

import { getAccountKey } from '../../ground/environment/environments';
import { generateId } from '../../ground/ids/ids';
import { logger } from '../../ground/logger/logger';
import { presentTime } from '../../ground/platform/serverClock';
import {
  againOnceReopened,
  enqueueDataCollectionWrite,
} from '../../services/observations/persistence/dataCollectionWrites';
import { persistObservationToDbAsync } from '../../services/observations/persistence/recordObservation';
import {
  deleteLastObsComponent,
  undoComponentObservationFromDb,
  undoConfirmedZeroCountFromDb,
} from '../../services/observations/persistence/undoObservation';
import {
  calculateTotalTrials,
  isCountDetail,
  type ObservationComponent,
} from '../../services/observations/scores';
import { loadRecordedTarget } from '../../services/observations/summaries/loadRecordedTarget';
import {
  type ComponentTotals,
  totalsFromComponents,
} from '../../services/observations/summaries/totalsFromComponents';
import type { SessionSummary, TargetListItem } from '../../services/observations/TargetListItem';
import { isSkillCountTarget, meetsMinimumTrials } from '../../services/observations/targetRules';
import type { UnsavedTiming } from '../../services/sessions/stopwatchStorage';
import { percentScore } from '../../shared/measures/entries';
import { measureOf } from '../../shared/measures/MEASURES';
import { floorToWholeSecondMs, hasWholeSecond, isTotalDurationType } from '../../shared/time/durations';
import type { DataCollectionStore } from './DataCollectionState';
import { answersOf, findListRow, findOpenTarget, setListRowSummary } from './listRows';
import { readSettledData } from './readSettledData';
import { reportObservationSaveFailure } from './reportObservationSaveFailure';
import { dataOwner } from './writeGuard';

type EntryValues = Omit<ObservationComponent, 'id' | 'observationId' | 'timestamp' | 'sequence'>;

const log = logger.child('DataCollectionStore');

/** False when the session doesn't list the target: nothing was recorded then. */
export function recordDataPoint(store: DataCollectionStore, targetId: string, values: EntryValues): boolean {
  const owner = dataOwner(store);
  const open = findReadTarget(store, targetId);
  const target = open ?? findUnreadTarget(store, targetId);
  if (!owner || !target) return false;
  const { currentComponents } = store.getState();
  const readsAgain = open ? hasMoreThanShown(store, open) : measureOf(target).isAverageScore;
  const component = {
    id: generateId(),
    observationId: targetId,
    timestamp: presentTime().toISOString(),
    sequence: (open ? currentComponents.length : target.totalTrials) + 1,
    ...values,
    // Times are stored in whole seconds: a score from more would change when the target is opened again.
    ...(values.durationMs !== undefined && { durationMs: floorToWholeSecondMs(values.durationMs) }),
  };
  const totals = open
    ? showComponents(store, open, [component, ...currentComponents])
    : showOnListRow(store, target, component);
  const write = () =>
    persistObservationToDbAsync({
      ...owner,
      target,
      component,
      totals: { correct: totals.correctTrials, total: totals.totalTrials },
    });
  trackObservationWrite(store, targetId, write, readsAgain, timingOf(target, component));
  return true;
}

function timingOf(
  { name: targetName }: TargetListItem,
  { durationMs: elapsedMs, value: count = 0 }: ObservationComponent,
): UnsavedTiming | undefined {
  return elapsedMs && hasWholeSecond(elapsedMs)
    ? { status: 'paused', elapsedMs, targetName, count }
    : undefined;
}

/** Without data points it withdraws a confirmed zero of a counted skill. */
export function undoDataPoint(store: DataCollectionStore, targetId: string): void {
  const owner = dataOwner(store);
  const open = findReadTarget(store, targetId);
  const target = open ?? findUnreadTarget(store, targetId);
  if (!owner || !target) return;
  const [newest, ...others] = store.getState().currentComponents;
  const isEmpty = open ? !newest : target.totalTrials === 0;
  if (isEmpty) {
    if (target.confirmedZero && isSkillCountTarget(target))
      withdrawConfirmedZero(store, target, owner.sessionId);
    return;
  }
  if (open && newest) {
    const readsAgain = hasMoreThanShown(store, open);
    showComponents(store, open, [...restOfSum(open, newest), ...others]);
    const undo = () => undoComponentObservationFromDb(newest.id, open);
    trackObservationWrite(store, targetId, undo, readsAgain);
    return;
  }
  const totalTrials = target.totalTrials - 1;
  const correctTrials = Math.min(target.correctTrials, totalTrials);
  showUnreadSummary(store, targetId, { totalTrials, correctTrials, hasObservations: totalTrials > 0 });
  trackObservationWrite(store, targetId, () => deleteLastObsComponent(owner.sessionId, target), true);
}

/** A sum without entries loses one count at a time. */
function restOfSum(
  { formOfMeasureDetail: detail }: TargetListItem,
  component: ObservationComponent,
): ObservationComponent[] {
  const { isWholeObservation, value = 0 } = component;
  return isWholeObservation && isCountDetail(detail) && value > 1 ? [{ ...component, value: value - 1 }] : [];
}

/** The open target once its entries are known; until then its row of the list tells how many there are. */
const findReadTarget = (store: DataCollectionStore, targetId: string): TargetListItem | null =>
  store.getState().isTargetDetailLoading ? null : findOpenTarget(store, targetId);

/** As its row tells, but answered as it was opened. The open target may not be on the list, or not yet again. */
function findUnreadTarget(store: DataCollectionStore, targetId: string): TargetListItem | null {
  const row = findListRow(store, targetId);
  const open = findOpenTarget(store, targetId);
  return row && open ? { ...row, ...answersOf(open) } : (row ?? open);
}

function showUnreadSummary(
  store: DataCollectionStore,
  targetId: string,
  summary: Partial<SessionSummary>,
): void {
  setListRowSummary(store, targetId, summary);
  const open = findOpenTarget(store, targetId);
  if (open) store.setState({ currentTarget: { ...open, ...summary } });
}

/** What a sync has just brought, or a sum, which the next entry splits into entries. */
function hasMoreThanShown(store: DataCollectionStore, open: TargetListItem): boolean {
  const { currentComponents } = store.getState();
  const shown = calculateTotalTrials(open.formOfMeasureDetail, currentComponents);
  const hasSum = currentComponents.some(({ isWholeObservation }) => isWholeObservation);
  return hasSum || findListRow(store, open.id)?.totalTrials !== shown;
}

/** Writes of data points run in the order of the actions: what is taken back must be stored first. */
function trackObservationWrite(
  store: DataCollectionStore,
  targetId: string,
  write: () => Promise<unknown>,
  readsAgain = false,
  timing?: UnsavedTiming,
): void {
  const { encounterServiceId } = store.getState();
  const showStored = () => void showStoredData(store, encounterServiceId, targetId);
  enqueueDataCollectionWrite(write).then(
    () => {
      if (readsAgain) showStored();
    },
    (error) => {
      reportObservationSaveFailure(error, timing);
      showStored();
    },
  );
}

// --- What is shown --------------------------------------------------------------------------------

/** The row may count data that the entries don't hold: its total moves by the difference. */
function showComponents(
  store: DataCollectionStore,
  target: TargetListItem,
  components: ObservationComponent[],
): ComponentTotals {
  const before = store.getState().currentComponents;
  const totals = totalsFromComponents(target, components);
  const row = findListRow(store, target.id);
  const hasObservations = components.length > 0;
  store.setState({
    currentComponents: components,
    currentTarget: { ...target, ...totals, hasObservations, confirmedZero: false },
  });
  const detail = target.formOfMeasureDetail;
  const change = calculateTotalTrials(detail, components) - calculateTotalTrials(detail, before);
  const totalTrials = Math.max(0, (row?.totalTrials ?? 0) + change);
  setListRowSummary(store, target.id, {
    ...totals,
    totalTrials,
    hasObservations: totalTrials > 0,
    confirmedZero: false,
  });
  return totals;
}

/** Without its other entries, a row's summary is carried on from what it shows. */
function showOnListRow(
  store: DataCollectionStore,
  row: TargetListItem,
  component: ObservationComponent,
): ComponentTotals {
  const totalTrials = row.totalTrials + 1;
  const correctTrials = row.correctTrials + (component.isCorrect ? 1 : 0);
  const { lastResponse = row.lastResponse } = totalsFromComponents(row, [component]);
  const totals = {
    totalTrials,
    correctTrials,
    lastResponse,
    score: nextScore(row, component, percentScore(correctTrials, totalTrials)),
    isMinimumTrialsMet: meetsMinimumTrials(row.minTrials, totalTrials),
  };
  showUnreadSummary(store, row.id, { ...totals, hasObservations: true, confirmedZero: false });
  return totals;
}

function nextScore(
  row: TargetListItem,
  { durationMs = 0 }: ObservationComponent,
  percent: number | null,
): number | null {
  const { score, totalTrials } = row;
  switch (measureOf(row).entry) {
    case 'trial':
    case 'promptedTrial':
      return percent;
    case 'episode': {
      if (isTotalDurationType(row.formOfMeasureDetail)) return (score ?? 0) + durationMs;
      const seconds = Math.floor(((score ?? 0) * totalTrials + durationMs) / 1_000);
      return Math.floor(seconds / (totalTrials + 1)) * 1_000;
    }
    case 'steps':
    case 'event':
    case 'period':
    case 'choices':
      return score;
  }
}

/** Shows what the database holds of the target, once the writes on their way have settled. Never rejects. */
export async function showStoredData(
  store: DataCollectionStore,
  sessionId: string | null,
  targetId: string,
): Promise<void> {
  const isLoaded = () => store.getState().encounterServiceId === sessionId;
  const target = findUnreadTarget(store, targetId);
  if (!sessionId || !target) return;
  try {
    const { components, summary, rowSummary } = await againOnceReopened(getAccountKey(), () =>
      readSettledData(isLoaded, () => loadRecordedTarget(sessionId, target)),
    );
    if (!isLoaded()) return;
    setListRowSummary(store, targetId, rowSummary);
    const open = findOpenTarget(store, targetId);
    if (open) store.setState({ currentComponents: components, currentTarget: { ...open, ...summary } });
  } catch (error) {
    const { formOfMeasureDetail } = target;
    log.note('score recompute skipped — observation read failed', error, { targetId, formOfMeasureDetail });
  }
}

function withdrawConfirmedZero(store: DataCollectionStore, target: TargetListItem, sessionId: string): void {
  const summary = {
    totalTrials: 0,
    score: null,
    hasObservations: false,
    confirmedZero: false,
    isMinimumTrialsMet: meetsMinimumTrials(target.minTrials, 0),
  };
  setListRowSummary(store, target.id, summary);
  const open = findOpenTarget(store, target.id);
  if (open) store.setState({ currentTarget: { ...open, ...summary }, currentComponents: [] });
  trackObservationWrite(store, target.id, () => undoConfirmedZeroCountFromDb(target.id, sessionId));
}
