// A target keeps its measure for a session in which it has data. They stand in one observation, which has one measure: counts
// among trials would pass for trials. What a supervisor has changed meanwhile holds from the next session on.
import { databaseService } from '../../../database/databaseService';
import { combineGuids } from '../../../ground/ids/ids';
import { holdsOccurrenceSql } from '../../../queries/clinicalSql';
import type { SessionBehaviorTarget, SessionSkillTarget } from '../../../queries/sessions/sessionTargets';
import {
  FORMS,
  isTimedForm,
  measureFormOfCode,
  measureFormOfObservation,
} from '../../../shared/measures/MEASURES';
import type { MeasureForm } from '../../../shared/measures/Measure';
import { settingsOfObservation } from '../../../shared/measures/settingsOfObservation';
import { isTrueLike } from '../../../shared/text/lenientBoolean';

type SessionTarget = SessionSkillTarget | SessionBehaviorTarget;

interface RecordedMeasure {
  readonly id: string;
  readonly codeId: string;
  readonly isOverSession: unknown;
}

/** `timedIds`: targets whose stopwatch is in use. Its time is data, too. */
export async function measureAsRecorded<Target extends SessionTarget>(
  sessionId: string,
  targets: readonly Target[],
  timedIds: ReadonlySet<string>,
): Promise<Target[]> {
  const rows = await databaseService.executeSql<RecordedMeasure>(
    `SELECT lower(o.id) AS id, lower(o.msemr_code_id) AS codeId, o.msemr_valueboolean AS isOverSession
     FROM msemr_observation o
     WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id IS NOT NULL AND ${holdsOccurrenceSql('o')}`,
    [sessionId],
  );
  const recorded = new Map(rows.map((row) => [row.id, row]));
  return targets.map((target) => {
    const measure = recorded.get(combineGuids(target.goalId, sessionId).toLowerCase());
    if (measure) return { ...target, ...recordedSettings(target, measure) };
    return timedIds.has(target.goalId) ? { ...target, ...timedSettings(target) } : target;
  });
}

function recordedSettings(target: SessionTarget, { codeId, isOverSession }: RecordedMeasure) {
  const form = measureFormOfObservation(codeId);
  return {
    ...(form && measuredBy(form, target)),
    ...settingsOfObservation(codeId),
    ...(form === 'rate' && isOverSession !== null && { isRateSessionDuration: isTrueLike(isOverSession) }),
  };
}

/** Nothing for a target that is still measured so. Trials have one code, whether they are prompted or not: they count together. */
function measuredBy(form: MeasureForm, { fomCode }: SessionTarget) {
  const { storedCodes } = FORMS[form];
  if (storedCodes.includes(fomCode ?? '')) return {};
  return { fomCode: storedCodes[0] ?? null, isConfigured: true };
}

/** Of another measure the settings of the former one stay. */
function timedSettings(target: SessionTarget) {
  const form = measureFormOfCode(target.fomCode);
  const formerForm = target.durationType ? 'duration' : 'rate';
  // A rate over the session has no stopwatch.
  return { ...measuredBy(isTimedForm(form) ? form : formerForm, target), isRateSessionDuration: false };
}
