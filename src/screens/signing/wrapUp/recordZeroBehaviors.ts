// Records what the clinician says of behaviours without data: that they did not occur, or what happened.
import { isCommandAdmissionClosed } from '../../../services/platform/commandGate';
import { useDataCollectionStore } from '../../../stores/dataCollection/useDataCollectionStore';
import { isDurationMeasure, type ZeroBehaviorRow } from './zeroBehaviorRows';

const MS_PER_SECOND = 1000;
const PERIOD_MS = { perMinute: 60_000, perHour: 3_600_000 } as const;

/**
 * Rejects when something could not be stored, as while the account closes. A behaviour that is set up in a way that no zero
 * can ever be stored for it holds nothing up. `recorded` collects the ids of the behaviours that are done: a second attempt
 * leaves them out, so that nothing is counted twice.
 */
export async function recordZeroBehaviors(
  rows: readonly ZeroBehaviorRow[],
  recorded: Set<string>,
): Promise<void> {
  if (isCommandAdmissionClosed()) throw accountIsClosing();
  const store = useDataCollectionStore.getState();
  const confirmZero = async ({ id }: ZeroBehaviorRow) => {
    if ((await store.confirmZeroBehaviors(id)) === 'notStored') return false;
    recorded.add(id);
    return true;
  };
  const confirmations: Promise<boolean>[] = [];
  for (const row of rows) {
    if (recorded.has(row.id)) continue;
    if (row.value === 0) {
      confirmations.push(confirmZero(row));
      continue;
    }
    if (!recordValue(row)) throw isCommandAdmissionClosed() ? accountIsClosing() : hasLeft(row);
    recorded.add(row.id);
  }
  const areConfirmed = await Promise.all(confirmations);
  await store.awaitPendingWrites();
  if (areConfirmed.includes(false)) {
    throw isCommandAdmissionClosed()
      ? accountIsClosing()
      : new Error('A confirmed zero could not be stored.');
  }
}

/** False when it could not be recorded. */
function recordValue({ id, formOfMeasureDetail, value, ratePeriod }: ZeroBehaviorRow): boolean {
  const store = useDataCollectionStore.getState();
  if (isDurationMeasure(formOfMeasureDetail)) {
    return store.addInlineDurationObservation(id, value * MS_PER_SECOND);
  }
  if (formOfMeasureDetail === 'rate_observation_period') {
    return store.addInlineRateOpObservation(id, value, PERIOD_MS[ratePeriod]);
  }
  if (!store.listItems.some((item) => item.id === id)) return false;
  for (let count = 0; count < value; count += 1) store.addInlineCountObservation(id);
  return true;
}

const accountIsClosing = () => new Error('The account is closing; nothing was saved.');
const hasLeft = ({ id }: ZeroBehaviorRow) =>
  new Error(`The session no longer lists the behaviour ${id}; its value was not saved.`);
