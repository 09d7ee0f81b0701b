// Settings that the organisation keeps on the server. A read that fails gives null, so that it never blocks a screen.

import { isDatabaseClosedError } from '../database/base/openFailures';
import { databaseService } from '../database/databaseService';
import { logger } from '../ground/logger/logger';
import { errorReporter } from '../ground/reporting/errorReporter';
import {
  DEFAULT_SESSION_ACTIVITY_THRESHOLD,
  type SessionActivityThreshold,
} from '../shared/sessions/sessionActivityWarning';

/** The type is stored as label or as option code. */
const BOOLEAN_TYPES = ['boolean', '100000002'];

/**
 * Child logger for the failures below; the readers log and then answer null instead of throwing.
 */
const log = logger.child('environmentVariables');

interface Variable {
  type: string | null;
  value: string | null;
}

/**
 * An empty text counts as not set: `||` turns both '' and a missing variable into null, so
 * `getAgencyName` needs just one fallback.
 */
export async function getEnvironmentVariableString(schemaName: string): Promise<string | null> {
  try {
    return (await readVariable(schemaName))?.value || null;
  } catch (error) {
    log.warn('getEnvironmentVariableString failed', { schemaName }, error);
    return null;
  }
}

export async function getEnvironmentVariableBool(schemaName: string): Promise<boolean | null> {
  // Both 'missing' and 'not boolean' give the caller null, so the outcome in the breadcrumb is
  // what tells them apart afterwards.
  const answer = (outcome: string, result: boolean | null) => {
    errorReporter.addLogBreadcrumb('getEnvironmentVariableBool', { schemaName, outcome, result });
    return result;
  };
  try {
    const variable = await readVariable(schemaName);
    if (!variable) return answer('missing', null);
    // A definition without a type becomes the text 'null' here, which is not in the list, so it
    // ends as 'not boolean'.
    if (!BOOLEAN_TYPES.includes(String(variable.type).toLowerCase())) return answer('not boolean', null);
    // Just the exact text 'yes' is true; 'Yes' or 'true' gives false. An empty value also gives
    // false and not null, so a caller's `??` default does not apply to it.
    return answer(variable.value ? 'set' : 'empty', variable.value === 'yes');
  } catch (error) {
    // A closed database is logged as info, any other failure as a warning; the answer is null
    // either way.
    log[isDatabaseClosedError(error) ? 'info' : 'warn'](
      'getEnvironmentVariableBool failed',
      { schemaName },
      error,
    );
    return answer('failed', null);
  }
}

export async function getEnvironmentVariableInt(schemaName: string): Promise<number | null> {
  try {
    // `parseInt` reads the leading digits: '15 min' gives 15 and '2.9' gives 2, while '' gives NaN
    // and so null.
    const number = Number.parseInt((await readVariable(schemaName))?.value ?? '', 10);
    return Number.isNaN(number) ? null : number;
  } catch (error) {
    log.warn('getEnvironmentVariableInt failed', { schemaName }, error);
    return null;
  }
}

/** Empty when the organisation has set none. */
export async function getAgencyName(): Promise<string> {
  return (await getEnvironmentVariableString('kvt_AgencyName')) ?? '';
}

/** Whether a session's times follow its real start and end. */
export async function getSessionTimingFeatureFlag(): Promise<boolean> {
  return (await getEnvironmentVariableBool('kvt_IsStartEndTimeSaved')) ?? false;
}

export async function getSessionActivityThresholdSettings(): Promise<SessionActivityThreshold> {
  // Each reader catches its own failed read, so one failure costs one setting and does not reject
  // the whole `Promise.all`.
  const [enabled, minutes, programs, targets, targetsPerHour, objectives] = await Promise.all([
    getEnvironmentVariableBool('kvt_SessionActivityIndicatorsEnabled'),
    getEnvironmentVariableInt('kvt_SessionActivityElapsedMinutesBeforeEvaluation'),
    getEnvironmentVariableInt('kvt_SessionActivityMinimumProgramsAddressed'),
    getEnvironmentVariableInt('kvt_SessionActivityMinimumSkillAcquisitionTargetsAddressed'),
    getEnvironmentVariableInt('kvt_SessionActivityMinimumTargetsPerHour'),
    getEnvironmentVariableInt('kvt_SessionActivityMinimumBehaviorReductionObjectivesAddressed'),
  ]);
  const defaults = DEFAULT_SESSION_ACTIVITY_THRESHOLD;
  // Minutes must be above zero, so 0 falls back to the default. For the minimum counts 0 is a
  // valid setting and is kept, null takes the default, and -2 is raised to 0. The targets per hour
  // count only when the plain minimum of targets is null.
  return {
    enabled: enabled ?? defaults.enabled,
    elapsedMinutesBeforeEvaluation:
      minutes && minutes > 0 ? minutes : defaults.elapsedMinutesBeforeEvaluation,
    minimumProgramsAddressed: Math.max(0, programs ?? defaults.minimumProgramsAddressed),
    minimumSkillAcquisitionTargetsAddressed: Math.max(
      0,
      targets ?? targetsPerHour ?? defaults.minimumSkillAcquisitionTargetsAddressed,
    ),
    minimumBehaviorReductionObjectivesAddressed: Math.max(
      0,
      objectives ?? defaults.minimumBehaviorReductionObjectivesAddressed,
    ),
  };
}

/**
 * The stored value wins over the definition's default unless it is NULL; a stored empty text still
 * wins, because COALESCE skips NULL alone. Undefined means that no definition has this name.
 * Errors are left to the callers.
 */
async function readVariable(schemaName: string): Promise<Variable | undefined> {
  const [variable] = await databaseService.executeSql<Variable>(
    `SELECT definition.type, COALESCE(stored.value, definition.defaultvalue) AS value
     FROM environmentvariabledefinition definition
     LEFT JOIN environmentvariablevalue stored ON stored.environmentvariabledefinitionid_id = definition.id
     WHERE definition.schemaname = ? LIMIT 1`,
    [schemaName],
  );
  return variable;
}
