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
  const readMissing = () => {
    const given = [...targets].filter(([{ value }]) => value > 0);
    return Promise.all(
      given.map(async ([row, target]) => ({
        row,
        entries: await countMissing(encounterServiceId, row, target),
      })),
    );
  };
  for (const { row, entries } of await readMissing()) {
    for (let entry = 0; entry < entries; entry += 1) if (!recordEntry(row)) throw accountIsClosing();
  }
  const unconfirmed = [...targets].filter(
    ([{ value }, target]) => value === 0 && isUnconfirmedZeroBehavior(target),
  );
  const confirmed = await Promise.all(unconfirmed.map(([{ id }]) => store.confirmZeroBehaviors(id)));
  await store.awaitPendingWrites();
  const missing = await readMissing();
  if (!confirmed.includes('notStored') && missing.every(({ entries }) => entries === 0)) return;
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
    const { rowSummary } = await loadRecordedTarget(encounterServiceId, target);
    if (rowSummary.totalTrials > target.totalTrials - recorded) {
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

/** What a colleague has counted is a part of this count; a colleague's time or rate stands beside this one. */
async function countMissing(
  sessionId: string,
  row: ZeroBehaviorRow,
  target: TargetListItem,
): Promise<number> {
  const { components, rowSummary } = await loadRecordedTarget(sessionId, target);
  const { value, ratePeriod } = row;
  switch (measureOf(row).entry) {
    case 'episode':
      return components.some(({ durationMs }) => durationMs === value * MS_PER_SECOND) ? 0 : 1;
    case 'period':
      return components.some((entry) => entry.value === value && entry.durationMs === PERIOD_MS[ratePeriod])
        ? 0
        : 1;
    case 'trial':
    case 'promptedTrial':
    case 'steps':
    case 'choices':
    case 'event':
      return Math.max(0, value - rowSummary.totalTrials);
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

const accountIsClosing = () => new CommandAdmissionClosedError(commandAdmissionClosedReason() ?? undefined);
