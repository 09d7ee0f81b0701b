// Takes a data point out of analysis and brings it back. Each time the note text records who did it, when, and what
// the data point scored; the data point itself stays.
import { IN_ID_LIST, idInAnyCase } from '../../database/base/idList';
import type { SqlRow, SqlTransaction } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { isSubmittedSessionSql } from '../../database/repairs/observationRepairs';
import { combineGuids } from '../../ground/ids/ids';
import { presentTime } from '../../ground/platform/serverClock';
import { idsEqual } from '../../shared/ids/idsEqual';
import { FORMS, measureFormOfObservation } from '../../shared/measures/MEASURES';
import {
  appendExclusionEvent,
  EXCLUDED_OBSERVATION_STATUS,
  type ExclusionEvent,
  RESTORED_OBSERVATION_STATUS,
  VALUE_TEXT_COLUMN,
} from '../../shared/observations/observationNotes';
import { changeObservation } from '../changeObservation';
import { queryParts } from '../queryParts';
import { requireLoggedInUserId } from '../signedInUser';

export async function excludeObservation({
  observationId,
  reason,
}: {
  observationId: string;
  reason: string;
}): Promise<void> {
  if (reason.trim() === '') throw new Error('A reason for exclusion is required.');
  await recordEvent('excludeObservation', observationId, async (stored, tx) => ({
    event: { kind: 'excluded', reason, ratio: await ratioText(stored, tx) },
    status: EXCLUDED_OBSERVATION_STATUS,
  }));
  queryParts.notifyDataPointChanged(observationId);
}

export async function restoreObservation(observationId: string): Promise<void> {
  const rescoring = await findRescoring(observationId);
  await recordEvent('restoreObservation', observationId, async () => ({
    event: { kind: 'restored', reason: '' },
    status: rescoring && !rescoring.hasEnoughTrials ? 'preliminary' : RESTORED_OBSERVATION_STATUS,
  }));
  await rescoring?.run();
  queryParts.notifyDataPointChanged(observationId);
}

async function recordEvent(
  operation: string,
  observationId: string,
  describe: (
    stored: SqlRow,
    tx: SqlTransaction,
  ) => Promise<{ event: Pick<ExclusionEvent, 'kind' | 'reason' | 'ratio'>; status: string }>,
): Promise<void> {
  const userId = requireLoggedInUserId('exclusion');
  const isRecorded = await changeObservation(observationId, async (stored, tx) => {
    const { event, status } = await describe(stored, tx);
    const [actor] = await tx.executeSql<{ name: string | null }>(
      `SELECT fullname AS name FROM contact WHERE id ${IN_ID_LIST}`,
      [idInAnyCase(userId)],
    );
    return {
      msemr_status: status,
      [VALUE_TEXT_COLUMN]: appendExclusionEvent(stored[VALUE_TEXT_COLUMN], {
        ...event,
        actorName: actor?.name ?? '',
        occurredAt: presentTime().toISOString(),
      }),
    };
  });
  if (!isRecorded) throw new Error(`${operation}: no observation ${observationId}`);
}

/** "3/4 x4": the score, and the trials of the target in its session. */
async function ratioText(stored: SqlRow, tx: SqlTransaction): Promise<string | undefined> {
  const { msemr_valuerationumeratorvalue: numerator, msemr_valueratiodenominatorvalue: denominator } = stored;
  if (numerator === null || denominator === null) return undefined;
  const [count] = await tx.executeSql<{ trials: number }>(
    `SELECT count(*) AS trials FROM msemr_observation o
     JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
     WHERE o.id = ? OR (o.kvt_encounterservice_id = ? AND o.kvt_target_id = ?)`,
    [String(stored.id), stored.kvt_encounterservice_id ?? null, stored.kvt_target_id ?? null],
  );
  // What another client scored without listing its trials has as many as it scored.
  return `${numerator}/${denominator} x${count?.trials || denominator}`;
}

interface Rescoring {
  hasEnoughTrials: boolean;
  run(): Promise<void>;
}

/**
 * Null for a data point of a submitted session, which counted by the minimum of its day, and for one whose score doesn't
 * follow from trials of its own: scoring those anew would empty it.
 */
async function findRescoring(observationId: string): Promise<Rescoring | null> {
  const [observation] = await databaseService.executeSql<{
    codeId: string | null;
    sessionId: string | null;
    targetId: string | null;
    minimumTrials: number | null;
    trials: number;
  }>(
    `SELECT o.msemr_code_id AS codeId, o.kvt_encounterservice_id AS sessionId, g.id AS targetId,
       g.kvt_minimumtrials AS minimumTrials,
       (SELECT count(*) FROM msemr_observationcomponent c WHERE c.msemr_observation_id = o.id) AS trials
     FROM msemr_observation o JOIN msemr_goal g ON g.id = o.kvt_target_id
     LEFT JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     WHERE o.id = ? AND NOT COALESCE(${isSubmittedSessionSql('ea')}, 0)`,
    [observationId],
  );
  if (!observation?.sessionId || !observation.targetId || observation.trials === 0) return null;
  const { codeId, sessionId, targetId, trials } = observation;
  const minimumTrials = observation.minimumTrials ?? 0;
  const form = measureFormOfObservation(codeId?.toLowerCase() ?? '');
  // Others have no minimum: their score counts as it is.
  const isOfTrials = form !== null && FORMS[form].unit === 'percent';
  const isSummary = idsEqual(observationId, combineGuids(targetId, sessionId));
  if (!isOfTrials || !isSummary) return null;
  return {
    hasEnoughTrials: trials >= minimumTrials,
    run: () => queryParts.scoreTargets(form, sessionId, [{ targetId, minimumTrials }]),
  };
}
