// Writes the settings of a learner's target or of a library target: the columns of its own row and its detail rows, in
// one transaction. Only what is given changes.
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import {
  GOALTARGET_MEASURE_DURATION_TYPE,
  GOALTARGET_MEASURE_OBSERVATION_PERIOD,
  GOALTARGET_MEASURE_RATE_PERIOD,
  GOALTARGET_MEASURE_SESSION_DURATION,
  GOALTARGET_MEASURE_TA_BASELINE_PROBE,
  INTERVENTION_MEASURE_CONCEPT_ID,
} from '../../config/measures';
import type { SqlValue } from '../../database/base/types';
import { combineGuidsStrict } from '../../ground/ids/ids';
import { mergeEditedIds } from '../../shared/edits/mergeEdit';
import { idsEqual } from '../../shared/ids/idsEqual';
import { isoToSqlDateTime } from '../../shared/time/dates';
import { CONSECUTIVE_SESSIONS_MEASURE_CODE, formOfMeasureConceptSql } from '../clinicalSql';
import {
  changeAndSend,
  deleteRow,
  insertRow,
  type QueuedWriter,
  type RowFields,
  updateRow,
} from '../queuedWrites';
import { requireTarget } from './requireTarget';
import { splitIds } from './targetConfig';
import { removeDetailRow, resolveGoalPriority, writeDetailRow } from './targetDetails';

/** What both kinds of target have. */
export interface TargetSettings {
  readonly name: string;
  readonly sdInstructions: string;
  readonly instructions: string;
  readonly requiredMaterial: string;
  readonly minimumTrials: number | null;
  readonly expectedTrials: number | null;
  readonly highPriority: boolean;
  readonly targetMasteryDate: string | null;
  /** A form-of-measure code. */
  readonly formOfMeasure: string | null;
  /** What mastery asks for: percent, seconds, a count or a rate, by the form of measure. */
  readonly masteryThreshold: number | null;
  readonly consecutiveSessions: number | null;
  /** 0 average, 1 total. */
  readonly durationType: number | null;
  /** How long a rate is observed at a time, in seconds. */
  readonly observationPeriod: number | null;
  /** A rate is taken over the whole session. */
  readonly isSessionDuration: boolean;
  /** 0 per minute, 1 per hour. */
  readonly ratePeriod: number | null;
  readonly interventionTechniqueIds: readonly string[];
  /** 1 stops a baseline probe at the first incorrect step. */
  readonly baselineProbe: number;
}

/**
 * An absent or undefined setting leaves the stored value alone, while null empties it.
 * `formOfMeasure` is the exception: null counts as not given there, since a threshold can't stand
 * without a form.
 */
export type TargetSettingChanges = Partial<TargetSettings>;

/** What the changes were made from: techniques that others have added since stay. */
type ShownSettings = Pick<TargetSettings, 'interventionTechniqueIds'>;

export interface SettingsOwner {
  readonly kind: 'target' | 'libraryTarget';
  readonly id: string;
}

/**
 * The names in which the two kinds differ: the target's own table, the table of its detail rows,
 * and the column there that names the measure. The other detail columns used below are called the
 * same in both tables, so one piece of SQL serves either kind.
 */
const TABLES = {
  target: { table: 'msemr_goal', details: 'kvtemr_goaltarget', measure: 'kvtemr_measure_id' },
  libraryTarget: {
    table: 'msemr_plandefinitiongoal',
    details: 'msemr_plandefinitiongoaltarget',
    measure: 'msemr_goalmeasure_id',
  },
} as const;

/**
 * Only settings that fill exactly one column of the target's own row belong here. `highPriority`
 * fills two, an id and a name that are looked up first, and the remaining settings are detail
 * rows. A setting added here is written by `columnChanges` without further code.
 */
const COLUMNS = {
  name: 'msemr_name',
  sdInstructions: 'kvt_discriminativestimulus',
  instructions: 'kvt_instructions',
  requiredMaterial: 'kvt_requiredmaterial',
  minimumTrials: 'kvt_minimumtrials',
  expectedTrials: 'kvt_expectedtrials',
  targetMasteryDate: 'kvt_targetmasterydate',
} as const satisfies Partial<Record<keyof TargetSettings, string>>;

export function saveTargetSettings(
  owner: SettingsOwner,
  changes: TargetSettingChanges,
  nowIso: string,
): Promise<void> {
  return changeAndSend((tx) => writeTargetSettings(tx, owner, changes, nowIso));
}

/** As `saveTargetSettings`, as part of the caller's transaction. */
export async function writeTargetSettings(
  tx: QueuedWriter,
  owner: SettingsOwner,
  changes: TargetSettingChanges,
  nowIso: string,
  shown?: ShownSettings,
): Promise<void> {
  const { table } = TABLES[owner.kind];
  // Comes before every write: a removed target ends the save here with a `TargetGoneError`.
  await requireTarget(tx, owner.id, table);
  // False is a given value and is resolved like true. Only undefined leaves both priority columns
  // out of the update.
  const priority =
    changes.highPriority === undefined ? null : await resolveGoalPriority(changes.highPriority, tx);
  const fields: RowFields = {
    ...columnChanges(changes),
    ...(priority && { msemr_goalpriority_id: priority[0], msemr_goalpriority_name: priority[1] }),
  };
  // With nothing but detail settings, such as `{ ratePeriod: 1 }`, there is no column to set and
  // the target's own row stays untouched.
  if (Object.keys(fields).length > 0) {
    await updateRow(tx, table, owner.id, fields, isoToSqlDateTime(nowIso));
  }
  await writeDetails(tx, owner, await withOthersTechniques(tx, owner, changes, shown), nowIso);
}

/**
 * Puts a merge of the shown, the chosen and the stored techniques in place of the chosen ones,
 * reading the stored ones in the same transaction that writes them. Without `shown` there is
 * nothing to compare with, so the chosen list replaces the stored one whole; that is what happens
 * through `saveTargetSettings`, which passes none.
 */
async function withOthersTechniques(
  tx: QueuedWriter,
  owner: SettingsOwner,
  changes: TargetSettingChanges,
  shown: ShownSettings | undefined,
): Promise<TargetSettingChanges> {
  const { interventionTechniqueIds: chosen } = changes;
  if (!chosen || !shown) return changes;
  const stored = await readTechniqueIds(tx, owner);
  return {
    ...changes,
    interventionTechniqueIds: mergeEditedIds(shown.interventionTechniqueIds, chosen, stored),
  };
}
/**
 * The ids stand joined by commas in the text of a single detail row, as `writeDetails` stores
 * them. The column is lowered for the comparison and the constant isn't, so the constant has to be
 * in lower case.
 */
async function readTechniqueIds(tx: QueuedWriter, { kind, id }: SettingsOwner): Promise<string[]> {
  const { details, measure } = TABLES[kind];
  const [row] = await tx.executeSql<{ ids: string | null }>(
    `SELECT kvtemr_detailtext AS ids FROM ${details}
     WHERE kvtemr_goalid_id = ? AND lower(${measure}) = ? ORDER BY id LIMIT 1`,
    [id, INTERVENTION_MEASURE_CONCEPT_ID],
  );
  return splitIds(row?.ids);
}

/** An emptied text is stored as null. */
function columnChanges(changes: TargetSettingChanges): RowFields {
  const names = Object.keys(COLUMNS) as (keyof typeof COLUMNS)[];
  // Only undefined is filtered out, so null and 0 are written: `{ name: 'A', instructions: '',
  // minimumTrials: 0 }` sets the name to 'A', the instructions to null and the minimum to 0.
  return Object.fromEntries(
    names
      .filter((name) => changes[name] !== undefined)
      .map((name) => [COLUMNS[name], changes[name] === '' ? null : changes[name]]),
  );
}

/**
 * Every setting handled here lives in a detail row of its own, found by its measure. The writes
 * are awaited one after another on the same transaction.
 */
async function writeDetails(
  tx: QueuedWriter,
  owner: SettingsOwner,
  changes: TargetSettingChanges,
  nowIso: string,
): Promise<void> {
  const integer = { column: 'kvtemr_detailinteger', type: 'WholeNumber' };
  const parent = {
    table: TABLES[owner.kind].details,
    parentColumn: 'kvtemr_goalid_id',
    parentId: owner.id,
  } as const;
  // Undefined means "not given" and writes nothing, which is why most settings below are passed on
  // without a test. Null does go through and empties the value of a stored row. A new row gets an
  // id combined from the target and the measure instead of a generated one.
  const write = (measureId: string, value: SqlValue | undefined, { column, type } = integer) =>
    value === undefined
      ? undefined
      : writeDetailRow(tx, {
          ...parent,
          measureId,
          insertId: combineGuidsStrict(owner.id, measureId),
          valueColumn: column,
          value,
          nullBehavior: 'update-to-null',
          insertExtras: { kvtemr_detailtype: type },
          updatedAt: nowIso,
        });

  // A null form on its own doesn't pass this test, but a null threshold does and empties the
  // stored one.
  if (changes.formOfMeasure || changes.masteryThreshold !== undefined) {
    await writeFormOfMeasure(tx, owner, changes, isoToSqlDateTime(nowIso));
  }
  // Tested before the call because the measure has to be looked up by its code, and that lookup
  // throws when the code is missing. A save without this setting neither needs nor runs it.
  if (changes.consecutiveSessions !== undefined) {
    await write(await measureConceptId(tx, CONSECUTIVE_SESSIONS_MEASURE_CODE), changes.consecutiveSessions);
  }
  await write(GOALTARGET_MEASURE_DURATION_TYPE, changes.durationType);
  await write(GOALTARGET_MEASURE_RATE_PERIOD, changes.ratePeriod);
  await write(GOALTARGET_MEASURE_OBSERVATION_PERIOD, changes.observationPeriod);
  // `Number(undefined)` is NaN, which `write` would take for a value, so an absent setting must be
  // stopped here. True is stored as 1, false as 0.
  if (changes.isSessionDuration !== undefined) {
    const yesNo = { column: 'kvtemr_detailboolean', type: 'YesNo' };
    await write(GOALTARGET_MEASURE_SESSION_DURATION, Number(changes.isSessionDuration), yesNo);
  }
  await write(GOALTARGET_MEASURE_TA_BASELINE_PROBE, changes.baselineProbe);
  const techniqueIds = changes.interventionTechniqueIds;
  // Three cases: an empty list removes the row, `['a', 'b']` is stored as 'a,b', and an absent
  // list reaches `write` as undefined and changes nothing.
  if (techniqueIds?.length === 0) {
    await removeDetailRow(tx, { ...parent, measureId: INTERVENTION_MEASURE_CONCEPT_ID });
  } else {
    const text = { column: 'kvtemr_detailtext', type: 'Text' };
    await write(INTERVENTION_MEASURE_CONCEPT_ID, techniqueIds?.join(','), text);
  }
}

/**
 * The form of measure is the measure of a row of its own, whose integer is the mastery threshold. A threshold that isn't
 * given is the same for the new form.
 */
async function writeFormOfMeasure(
  tx: QueuedWriter,
  { kind, id }: SettingsOwner,
  changes: TargetSettingChanges,
  now: string,
): Promise<void> {
  const { details, measure } = TABLES[kind];
  const stored = await tx.executeSql<{ rowId: string; conceptId: string; threshold: number | null }>(
    `SELECT detail.id AS rowId, concept.id AS conceptId, detail.kvtemr_detailinteger AS threshold
     FROM ${details} detail JOIN msemr_codeableconcept concept ON concept.id = detail.${measure}
     WHERE detail.kvtemr_goalid_id = ? AND ${formOfMeasureConceptSql('concept')}
     ORDER BY detail.kvt_sequence, detail.id`,
    [id],
  );
  // The default applies to undefined only, so an explicit null still empties the threshold. If the
  // stored row holds 80 and only a new form is given, the row of the new form gets 80 as well.
  const { formOfMeasure, masteryThreshold = stored[0]?.threshold ?? null } = changes;
  // When only the threshold is given, the form of the first stored row stays.
  const conceptId = formOfMeasure ? await formOfMeasureConceptId(tx, formOfMeasure) : stored[0]?.conceptId;
  if (!conceptId) throw new Error('saveTargetSettings: a mastery threshold needs a form of measure');
  const kept = stored.find((row) => idsEqual(row.conceptId, conceptId));
  // Leaves at most one form-of-measure row per target: rows of other forms go, and so do further
  // rows of the same form. The threshold was taken from the first row above, before it may be
  // deleted here.
  for (const row of stored) if (row !== kept) await deleteRow(tx, details, row.rowId);
  const threshold = { kvtemr_detailinteger: masteryThreshold };
  if (kept) {
    await updateRow(tx, details, kept.rowId, threshold, now);
    return;
  }
  const fields = {
    kvtemr_goalid_id: id,
    [measure]: conceptId,
    kvtemr_detailtype: 'WholeNumber',
    ...threshold,
  };
  await insertRow(tx, details, combineGuidsStrict(id, conceptId), fields, now);
}

/**
 * Looks only among the forms of measure and compares the code exactly, whereas `measureConceptId`
 * searches all code systems and ignores case.
 */
async function formOfMeasureConceptId(tx: QueuedWriter, code: string): Promise<string> {
  const [concept] = await tx.executeSql<{ id: string }>(
    'SELECT id FROM msemr_codeableconcept WHERE kvtemr_system = ? AND msemr_code = ? ORDER BY id LIMIT 1',
    [CODE_SYSTEM_URLS.ABA_FORMS_OF_MEASURE, code],
  );
  if (!concept) throw new Error(`saveTargetSettings: no form of measure ${code}`);
  return concept.id;
}

/** Of a measure without a fixed id. */
export async function measureConceptId(tx: QueuedWriter, code: string): Promise<string> {
  // If several concepts share the code, the one with the lowest id is taken, so repeated calls
  // agree on the measure.
  const [concept] = await tx.executeSql<{ id: string }>(
    'SELECT id FROM msemr_codeableconcept WHERE lower(msemr_code) = lower(?) ORDER BY id LIMIT 1',
    [code],
  );
  if (!concept) throw new Error(`No measure ${code} in the reference data`);
  return concept.id;
}
