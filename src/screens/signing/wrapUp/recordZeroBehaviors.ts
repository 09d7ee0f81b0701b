// Records what the clinician says of behaviours without data: that they did not occur, or what happened.

import { CommandAdmissionClosedError } from '../../../ground/platform/CommandAdmissionClosedError';
import { commandAdmissionClosedReason, isCommandAdmissionClosed } from '../../../ground/platform/commandGate';
import { loadRecordedTarget } from '../../../services/observations/summaries/loadRecordedTarget';
import { isTarget, type TargetListItem } from '../../../services/observations/TargetListItem';
import { isUnconfirmedZeroBehavior } from '../../../services/observations/targetRules';
import { measureOf } from '../../../shared/measures/MEASURES';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { ZeroBehaviorRow } from './zeroBehaviorRows';

const MS_PER_SECOND = 1000;
const PERIOD_MS = { perMinute: 60_000, perHour: 3_600_000 } as const;

/** What a sync has brought since the list was read counts as well. */
export async function readTargetsAgain(sessionId: string): Promise<void> {
  const store = useDataCollectionStore.getState;
  // Another read may take the place of this one.
  do {
    requireLoaded(sessionId);
    await store().loadTargetsForSession(sessionId, store().sessionStatus);
  } while (store().isLoading);
}

/**
 * Rejects unless everything is stored, as while the account closes. Another attempt records only what is missing. A behaviour
 * that is set up in a way that no zero can ever be stored for it holds nothing up.
 */
export async function recordZeroBehaviors(
  sessionId: string,
  rows: readonly ZeroBehaviorRow[],
): Promise<void> {
  const encounterServiceId = requireLoaded(sessionId);
  const store = useDataCollectionStore.getState();
  const targets = new Map(rows.filter(isStillAsked).map((row) => [row, findTarget(row)]));
  const confirmations = [];
  for (const [row, target] of targets) {
    if (row.value > 0) recordValue(row, target);
    else if (isUnconfirmedZeroBehavior(target)) confirmations.push(store.confirmZeroBehaviors(row.id));
  }
  const confirmed = await Promise.all(confirmations);
  await store.awaitPendingWrites();
  const recorded = [...targets].filter(([{ value }]) => value > 0);
  const stored = await Promise.all(
    recorded.map(([row, target]) => isStored(encounterServiceId, row, target)),
  );
  if (!confirmed.includes('notStored') && !stored.includes(false)) return;
  throw isCommandAdmissionClosed() ? accountIsClosing() : new Error('Not every behaviour could be stored.');
}

/** To be called before another attempt: removes what the last one recorded of the values that were changed since. */
export async function takeBackChanged(
  sessionId: string,
  rows: readonly ZeroBehaviorRow[],
  lastAttempt: readonly ZeroBehaviorRow[],
): Promise<void> {
  const isChanged = (last: ZeroBehaviorRow) =>
    last.value > 0 && !rows.some(({ id, value }) => id === last.id && value === last.value);
  const changed = lastAttempt.filter(isChanged);
  if (changed.length === 0) return;
  const encounterServiceId = requireLoaded(sessionId);
  const store = useDataCollectionStore.getState();
  for (const row of changed) {
    const target = findTarget(row);
    const recorded = Math.min(entriesOf(row), target.totalTrials);
    for (let entry = 0; entry < recorded; entry += 1) store.undoInlineObservation(row.id);
    await store.awaitPendingWrites();
    const { summary } = await loadRecordedTarget(encounterServiceId, target);
    if (summary.totalTrials > target.totalTrials - recorded) {
      throw new Error('Not every behaviour could be taken back.');
    }
  }
}

function requireLoaded(sessionId: string): string {
  if (isCommandAdmissionClosed()) throw accountIsClosing();
  const { encounterAssignmentId, encounterServiceId } = useDataCollectionStore.getState();
  // The learner's sessions have the same behaviours: the store may hold another one by now.
  if (encounterAssignmentId === sessionId && encounterServiceId) return encounterServiceId;
  throw new Error('The targets of the session are not loaded.');
}

const findListed = ({ id }: ZeroBehaviorRow): TargetListItem | undefined =>
  useDataCollectionStore
    .getState()
    .listItems.filter(isTarget)
    .find((item) => item.id === id);

/** Of a behaviour that has left the session meanwhile, nobody has to say that it did not occur. */
const isStillAsked = (row: ZeroBehaviorRow): boolean => row.value > 0 || findListed(row) !== undefined;

function findTarget(row: ZeroBehaviorRow): TargetListItem {
  const target = findListed(row);
  if (target) return target;
  throw new Error(`The session no longer lists the behaviour ${row.id}; its value was not saved.`);
}

/** Each count is an entry; of other measures the value is a single one. */
function entriesOf(row: ZeroBehaviorRow): number {
  const { entry } = measureOf(row);
  return entry === 'episode' || entry === 'period' ? 1 : row.value;
}

function recordValue(row: ZeroBehaviorRow, { totalTrials }: TargetListItem): void {
  for (let entry = totalTrials; entry < entriesOf(row); entry += 1) {
    if (!recordEntry(row)) throw accountIsClosing();
  }
}

/** False when it could not be recorded. */
function recordEntry(row: ZeroBehaviorRow): boolean {
  const { id, value, ratePeriod } = row;
  const store = useDataCollectionStore.getState();
  switch (measureOf(row).entry) {
    case 'episode':
      return store.addInlineDurationObservation(id, value * MS_PER_SECOND);
    case 'period':
      return store.addInlineRateOpObservation(id, value, PERIOD_MS[ratePeriod]);
    // Nothing that a behavior does is right or wrong: it is counted.
    case 'trial':
    case 'promptedTrial':
    case 'steps':
    case 'choices':
    case 'event':
      store.addInlineCountObservation(id);
      return true;
  }
}

/** What the list shows may still have to be taken back. */
async function isStored(sessionId: string, row: ZeroBehaviorRow, target: TargetListItem): Promise<boolean> {
  const { summary } = await loadRecordedTarget(sessionId, target);
  return summary.totalTrials >= entriesOf(row);
}

const accountIsClosing = () => new CommandAdmissionClosedError(commandAdmissionClosedReason() ?? undefined);
