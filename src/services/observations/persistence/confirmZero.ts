// Stores that nothing happened: a summary that says zero and has no entries counts as data collected.
import { databaseService } from '../../../database/databaseService';
import { holdsOccurrenceSql } from '../../../queries/clinicalSql';
import { changeAndSend, type QueuedWriter } from '../../../queries/queuedWrites';
import type { StoredValues } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';
import { localDayStartDate } from '../../../shared/time/dates';
import type { TargetListItem } from '../TargetListItem';
import { requireOpenRecord } from './requireOpenRecord';
import { type DataOwner, NO_VALUES, upsertSummary } from './summaryObservation';

interface SessionTime {
  minutes: number | null;
  startedOn: string | null;
}

/** The target is set up in a way that no zero can ever be stored for it. */
export class UnconfirmableZeroError extends Error {
  override readonly name = 'UnconfirmableZeroError';
}

/**
 * False, and nothing is stored, when the target has data by now. A comment and an exclusion of the summary stay. Rejects with
 * `SubmittedMeanwhileError` once the session has been submitted.
 */
export async function persistConfirmedZero(owner: DataOwner, target: TargetListItem): Promise<boolean> {
  const measure = measureOf(target);
  const codeId = measure.summaryCode(target);
  if (!codeId) {
    throw new UnconfirmableZeroError(`confirmZeroBehaviors: target ${target.id} can hold no value`);
  }
  const [session] = await databaseService.executeSql<SessionTime>(
    'SELECT kvt_duration AS minutes, kvt_periodstart AS startedOn FROM kvt_encounterassignment WHERE id = ?',
    [owner.sessionId],
  );
  const day = localDayStartDate(session?.startedOn);
  day.setHours(0, 0, 0, 0);
  return changeAndSend(async (tx) => {
    await requireOpenRecord(tx, owner.sessionId);
    if (await hasData(tx, owner.sessionId, target.id)) return false;
    await upsertSummary(tx, {
      ...owner,
      targetId: target.id,
      categoryId: target.observationCategoryId,
      codeId,
      status: 'final',
      rewritesStatus: true,
      effectiveAt: day.toISOString(),
      values: {
        ...NO_VALUES,
        ...zeroValuesOf(target, Math.trunc((session?.minutes ?? 0) * 60)),
        msemr_valuetypequantityvalue: 0,
        msemr_valueboolean: measure.isOverSession,
      },
    });
    return true;
  });
}

/** Another device may have recorded something that came with a sync. */
async function hasData(tx: QueuedWriter, sessionId: string, targetId: string): Promise<boolean> {
  const [data] = await tx.executeSql(
    `SELECT 1 FROM msemr_observation o
     WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id = ? AND ${holdsOccurrenceSql('o')} LIMIT 1`,
    [sessionId, targetId],
  );
  return data !== undefined;
}

function zeroValuesOf(target: TargetListItem, sessionSeconds: number): StoredValues {
  const times = { session: sessionSeconds, period: target.observationPeriodSeconds };
  const values = measureOf(target).zeroValues(times);
  if (values) return values;
  throw new UnconfirmableZeroError(
    `confirmZeroBehaviors: rate(OP) target ${target.id} has no observation period configured`,
  );
}
