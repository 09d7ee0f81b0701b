// How a target is configured: its form of measure with the mastery threshold, trials, steps and techniques. A learner's
// target and a library target keep the same details in two tables.
import {
  GOALTARGET_MEASURE_DURATION_TYPE,
  GOALTARGET_MEASURE_OBSERVATION_PERIOD,
  GOALTARGET_MEASURE_RATE_PERIOD,
  GOALTARGET_MEASURE_SESSION_DURATION,
  INTERVENTION_MEASURE_CONCEPT_ID,
} from '../../config/measures';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import type { SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { idsEqual } from '../../shared/ids/idsEqual';
import { unitOfCode } from '../../shared/measures/MEASURES';
import type { MeasureUnit } from '../../shared/measures/Measure';
import { isTrueLike } from '../../shared/text/lenientBoolean';
import {
  CONSECUTIVE_SESSIONS_MEASURE_CODE,
  formOfMeasureConceptSql,
  STEP_MEASURE_CODE,
} from '../clinicalSql';
import { ratePeriodCode } from '../sessions/sessionTargets';

/**
 * Reads the configuration of one target and hands it back as a single flat object. Both loaders go
 * through `loadConfig`, which takes its table and column names from a `ConfigSource`, joins the
 * owner to its detail rows in one query and picks each setting out of those rows by measure id or
 * measure code. The learner's variant then drops what only a library target offers. Technique ids
 * are kept as text in one detail and need a second query, `readConceptNames`, for their names.
 */
export interface TargetConfig {
  formOfMeasure: string | null;
  /** 0 average, 1 total. */
  durationTypeCode: number | null;
  /** How long a rate is observed at a time, in seconds. */
  observationPeriod: number | null;
  /** A rate is taken over the whole session. */
  isSessionDuration: boolean;
  /** In seconds. */
  minimumDuration: number | null;
  /**
   * At most one of the four thresholds, duration, count, rate and percentage, is set;
   * `masteryThreshold` picks it by the unit of the form of measure.
   */
  minimumCount: number | null;
  minimumRate: number | null;
  percentCorrect: number | null;
  consecutiveSessions: number | null;
  minimumTrials: number | null;
  expectedTrials: number | null;
  sdInstructions: string | null;
  instructions: string | null;
  requiredMaterial: string | null;
  /**
   * Can be shorter than `interventionTechniqueIds`, because ids without a known name are left out,
   * so the two lists must not be paired by index.
   */
  interventionTechniques: string[];
  interventionTechniqueIds: string[];
}

export interface LibraryTargetConfig extends TargetConfig {
  /** 0 per minute, 1 per hour. */
  ratePeriod: number | null;
  promptingProcedure: string | null;
  steps: { id: string; text: string; sequence: number | null }[];
}

/**
 * These strings go into the SQL text itself, not into parameters, so they have to stay constants
 * of the program.
 */
interface ConfigSource {
  table: string;
  detailTable: string;
  measureColumn: string;
  /**
   * An SQL expression rather than a bare column name: a learner's target gives NULL, so that the
   * query has the same columns for both kinds.
   */
  promptingColumn: string;
}

const LEARNER_TARGET: ConfigSource = {
  table: 'msemr_goal',
  detailTable: 'kvtemr_goaltarget',
  measureColumn: 'kvtemr_measure_id',
  promptingColumn: 'NULL',
};

const LIBRARY_TARGET: ConfigSource = {
  table: 'msemr_plandefinitiongoal',
  detailTable: 'msemr_plandefinitiongoaltarget',
  measureColumn: 'msemr_goalmeasure_id',
  promptingColumn: 'owner.kvt_promptingprocedure',
};

/** Null when the target does not exist. */
export async function loadTargetConfig(targetId: string): Promise<TargetConfig | null> {
  const config = await loadConfig(LEARNER_TARGET, targetId);
  if (!config) return null;
  // Taken out at run time and not only by the return type, so that a caller that spreads the
  // result doesn't get these keys.
  const {
    ratePeriod: _ratePeriod,
    promptingProcedure: _promptingProcedure,
    steps: _steps,
    ...common
  } = config;
  return common;
}

export function loadLibraryTargetConfig(definitionId: string): Promise<LibraryTargetConfig | null> {
  return loadConfig(LIBRARY_TARGET, definitionId);
}

/** The owner's fields, repeated for each of its details. */
interface ConfigRow {
  minimumTrials: number | null;
  expectedTrials: number | null;
  sdInstructions: string | null;
  instructions: string | null;
  requiredMaterial: string | null;
  promptingProcedure: string | null;
  /**
   * Null, like the other detail columns, on the single row of an owner without details.
   */
  detailId: string | null;
  measureId: string | null;
  measureCode: string | null;
  isFormOfMeasure: number | null;
  text: string | null;
  integer: number | null;
  yesNo: SqlValue;
  sequence: number | null;
}

async function loadConfig(source: ConfigSource, id: string): Promise<LibraryTargetConfig | null> {
  const rows = await databaseService.executeSql<ConfigRow>(
    `SELECT owner.kvt_minimumtrials AS minimumTrials, owner.kvt_expectedtrials AS expectedTrials,
       NULLIF(owner.kvt_discriminativestimulus, '') AS sdInstructions,
       NULLIF(owner.kvt_instructions, '') AS instructions,
       NULLIF(owner.kvt_requiredmaterial, '') AS requiredMaterial,
       ${source.promptingColumn} AS promptingProcedure,
       detail.id AS detailId, detail.${source.measureColumn} AS measureId, measure.msemr_code AS measureCode,
       ${formOfMeasureConceptSql('measure')} AS isFormOfMeasure, detail.kvtemr_detailtext AS text,
       detail.kvtemr_detailinteger AS integer, detail.kvtemr_detailboolean AS yesNo, detail.kvt_sequence AS sequence
     FROM ${source.table} owner
     LEFT JOIN ${source.detailTable} detail ON detail.kvtemr_goalid_id = owner.id
     LEFT JOIN msemr_codeableconcept measure ON measure.id = detail.${source.measureColumn}
     WHERE owner.id = ? ORDER BY detail.kvt_sequence, detail.id`,
    [id],
  );
  // The left joins give an owner without details one row, so no rows at all means that there is no
  // owner.
  const [owner] = rows;
  if (!owner) return null;

  // Rows come by sequence and id, so of several details for one measure the first one counts.
  const byMeasure = (measureId: string) => rows.find((row) => idsEqual(row.measureId, measureId));
  const byCode = (code: string) =>
    rows.filter((row) => row.measureCode?.toLowerCase() === code.toLowerCase());
  const form = rows.find((row) => row.isFormOfMeasure === 1);
  const techniqueIds = splitIds(byMeasure(INTERVENTION_MEASURE_CONCEPT_ID)?.text);
  return {
    formOfMeasure: form?.measureCode ?? null,
    durationTypeCode: byMeasure(GOALTARGET_MEASURE_DURATION_TYPE)?.integer ?? null,
    observationPeriod: byMeasure(GOALTARGET_MEASURE_OBSERVATION_PERIOD)?.integer ?? null,
    isSessionDuration: isTrueLike(byMeasure(GOALTARGET_MEASURE_SESSION_DURATION)?.yesNo),
    ...masteryThreshold(form),
    consecutiveSessions: byCode(CONSECUTIVE_SESSIONS_MEASURE_CODE)[0]?.integer ?? null,
    minimumTrials: owner.minimumTrials,
    expectedTrials: owner.expectedTrials,
    sdInstructions: owner.sdInstructions,
    instructions: owner.instructions,
    requiredMaterial: owner.requiredMaterial,
    interventionTechniqueIds: techniqueIds,
    interventionTechniques: await namesOf(techniqueIds),
    ratePeriod: ratePeriodCode(byMeasure(GOALTARGET_MEASURE_RATE_PERIOD)?.integer ?? null),
    promptingProcedure: owner.promptingProcedure,
    steps: byCode(STEP_MEASURE_CODE).map(({ detailId, text, sequence }) => ({
      id: detailId ?? '',
      text: text ?? '',
      sequence,
    })),
  };
}

/** The integer of the form's row, under the name that it has for this form; a percentage when the code isn't known. */
function masteryThreshold(form: ConfigRow | undefined) {
  // With a form in counts and the integer 8, `minimumCount` is 8 and the other three are null.
  // Without a form row the unit falls back to percent too, but all four stay null.
  const unit = unitOfCode(form?.measureCode) ?? 'percent';
  const thresholdIn = (wanted: MeasureUnit) => (unit === wanted ? (form?.integer ?? null) : null);
  return {
    minimumDuration: thresholdIn('duration'),
    minimumCount: thresholdIn('count'),
    minimumRate: thresholdIn('rate'),
    percentCorrect: thresholdIn('percent'),
  };
}

/**
 * Leading and trailing separators leave empty pieces, which `filter` drops: ' a, b;c;' gives ['a',
 * 'b', 'c'], and null or an empty text gives [].
 */
export const splitIds = (text: string | null | undefined): string[] =>
  (text ?? '').split(/[\s,;]+/).filter(Boolean);

async function namesOf(conceptIds: readonly string[]): Promise<string[]> {
  const names = await readConceptNames(conceptIds);
  return conceptIds.flatMap((id) => names.get(id.toLowerCase()) ?? []);
}

/** By the concept's id in lower case: servers and devices write ids differently. Those without a name are left out. */
export async function readConceptNames(ids: readonly string[]): Promise<Map<string, string>> {
  if (ids.length === 0) return new Map();
  // The column is compared as it is stored, hence both spellings of each id; the set drops
  // repeats. All ids travel in one parameter.
  const rows = await databaseService.executeSql<{ id: string; name: string | null }>(
    `SELECT lower(id) AS id, COALESCE(NULLIF(msemr_text, ''), msemr_name) AS name FROM msemr_codeableconcept
     WHERE id ${IN_ID_LIST}`,
    [idList(new Set(ids.flatMap((id) => [id.toLowerCase(), id.toUpperCase()])))],
  );
  return new Map(rows.flatMap(({ id, name }) => (name ? [[id, name] as const] : [])));
}
