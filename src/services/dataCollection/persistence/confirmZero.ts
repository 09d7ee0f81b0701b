// Stores that nothing happened: a summary that says zero and has no entries counts as data collected.
import { databaseService } from '../../../database/databaseService';
import { inTransaction } from '../../../queries/queuedWrites';
import { localDayStartDate } from '../../../shared/dates';
import { syncService } from '../../sync/syncService';
import type { TargetListItem } from '../TargetListItem';
import { isOverSessionValue, summaryCodeOf } from './measuredValues';
import { type DataOwner, NO_VALUES, upsertSummary } from './summaryObservation';

interface SessionTime {
  minutes: number | null;
  startedOn: string | null;
}

/** The target is set up in a way that no zero can ever be stored for it. */
export class UnconfirmableZeroError extends Error {
  override readonly name = 'UnconfirmableZeroError';
}

/** A comment and an exclusion of the stored summary stay. */
export async function persistConfirmedZero(owner: DataOwner, target: TargetListItem): Promise<void> {
  // Checked before anything is read or written, so a target without a summary code leaves no trace
  // in the database.
  const codeId = summaryCodeOf(target);
  if (!codeId) {
    throw new UnconfirmableZeroError(`confirmZeroBehaviors: target ${target.id} can hold no value`);
  }
  const [session] = await databaseService.executeSql<SessionTime>(
    'SELECT kvt_duration AS minutes, kvt_periodstart AS startedOn FROM kvt_encounterassignment WHERE id = ?',
    [owner.sessionId],
  );
  // The summary is dated to local midnight and then stored in UTC: at two hours ahead of UTC, a
  // session on 5 March gives 4 March, 22:00 UTC.
  const day = localDayStartDate(session?.startedOn);
  day.setHours(0, 0, 0, 0);
  // Later spreads win: the empty values come first, then those of the measure, and the zero and
  // the boolean last. Minutes become whole seconds, cut and not rounded, so 12.51 minutes give
  // 750; a missing session or duration gives 0. The values are built before `upsertSummary` is
  // called, so a throw from `zeroValuesOf` means that it never runs.
  await inTransaction((tx) =>
    upsertSummary(tx, {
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
        msemr_valueboolean: isOverSessionValue(target),
      },
    }),
  );
  // Reached only when the transaction succeeded, so a failed write triggers no push.
  syncService.pushAfterMutation();
}

function zeroValuesOf(target: TargetListItem, sessionSeconds: number) {
  switch (target.formOfMeasureDetail) {
    case 'duration_total':
    case 'duration_average':
      return { msemr_valuerationumeratorvalue: 1, kvtemr_valueinteger: sessionSeconds };
    case 'rate_session_duration':
      // A session of 30 minutes gives 1800 as numerator and as integer, with 0 as denominator.
      return {
        msemr_valuerationumeratorvalue: sessionSeconds,
        msemr_valueratiodenominatorvalue: 0,
        kvtemr_valueinteger: sessionSeconds,
      };
    case 'rate_observation_period':
      // A period of 0 is refused just like a missing one.
      if (!target.observationPeriodSeconds) {
        throw new UnconfirmableZeroError(
          `confirmZeroBehaviors: rate(OP) target ${target.id} has no observation period configured`,
        );
      }
      return {
        msemr_valuerationumeratorvalue: target.observationPeriodSeconds,
        msemr_valueratiodenominatorvalue: 0,
      };
    // Other measures need no more than the zero and the boolean that the caller sets.
    default:
      return {};
  }
}
