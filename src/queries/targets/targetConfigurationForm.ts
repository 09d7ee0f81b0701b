// Everything that the configuration of a learner's target shows and edits, read together, and what its lists offer.

import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import { GOALTARGET_MEASURE_RATE_PERIOD, promptFadingConfiguredSql } from '../../config/measures';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { sqlQuote } from '../../shared/text/sqlText';
import {
  codeSystemUrlSql,
  TARGET_ACHIEVEMENT_STATUS_SQL,
  TARGET_LIFECYCLE_STATUS_SQL,
  targetDetailSql,
} from '../clinicalSql';
import { conceptLabelSql } from '../codeSystems';
import { resolveSubDomainUrl } from '../learners/authorizations';
import { ratePeriodCode } from '../sessions/sessionTargets';
import { signedInUserId } from '../signedInUser';
import { findTargetLearnerId } from './findTargetLearnerId';
import type { TargetSettings } from './saveTargetSettings';
import { loadTargetConfig, type TargetConfig } from './targetConfig';
import { isLiveDefinitionSql } from './targetDefinitions';
import { loadStepsForTargets, loadTaskAnalysisSettings, type TargetStep } from './targetDetails';
import { listTargetProviders } from './targetProviders';

/**
 * Gathers what the form for one learner's target needs and supplies the choices of its lists.
 * `loadTargetConfigurationForm` runs five reads side by side and merges them into one object:
 * `readTarget` brings the target with its place, learner and flags, while configuration, task
 * analysis, steps and providers come from their own modules. `configuredSettings` turns null texts
 * into empty strings and folds the four thresholds into one. The two list functions don't depend
 * on that load and return `ConceptOption` rows straight from their queries.
 */
export interface TargetPlace {
  /**
   * An empty string, as are the two names below, when the target is on no care plan.
   */
  readonly domainName: string;
  readonly subDomainName: string;
  readonly goalName: string;
}

export interface TargetConfigurationForm extends TargetPlace, TargetSettings {
  readonly id: string;
  /**
   * The care plan's patient, or else that of its episode of care; null when neither is known.
   */
  readonly patientId: string | null;
  readonly patientName: string;
  /** The signed-in clinician's own library target that it was made from. */
  readonly ownDefinitionId: string | null;
  readonly carePlanId: string | null;
  readonly lifecycleStatus: string;
  readonly achievementStatusId: string | null;

  /** A chaining code. */
  readonly chaining: number;
  readonly stepsTaught: number | null;
  readonly steps: readonly TargetStep[];
  readonly isPrompting: boolean;
  /**
   * In the same order as `providerNames`, both being taken from one list.
   */
  readonly providerIds: readonly string[];
  readonly providerNames: readonly string[];
}

export interface ConceptOption {
  readonly id: string;
  readonly code: string;
  readonly label: string;
}

/**
 * The row as SQL gives it: flags are the numbers 0 and 1, and `ratePeriod` is still the stored
 * integer. `highPriority` is null when the target has neither a priority code nor a priority name.
 */
type TargetRow = Pick<
  TargetConfigurationForm,
  | 'id'
  | 'name'
  | 'patientId'
  | 'patientName'
  | 'ownDefinitionId'
  | 'carePlanId'
  | 'lifecycleStatus'
  | 'achievementStatusId'
  | 'targetMasteryDate'
  | 'ratePeriod'
  | keyof TargetPlace
> & { readonly highPriority: number | null; readonly isPrompting: number };

/** Null for an unknown target. */
export async function loadTargetConfigurationForm(targetId: string): Promise<TargetConfigurationForm | null> {
  // None of these reads needs the result of another, so they run together. `readTarget` gives a
  // list, hence the nested pattern that takes its first row.
  const [[target], config, settings, steps, providers] = await Promise.all([
    readTarget(targetId),
    loadTargetConfig(targetId),
    loadTaskAnalysisSettings([targetId]),
    loadStepsForTargets([targetId]),
    listTargetProviders(targetId),
  ]);
  if (!target || !config) return null;
  const taskAnalysis = settings.get(targetId);
  // Order matters: the raw row is spread first, and the later keys replace its numeric flags and
  // its stored rate period. A null `highPriority` becomes false.
  return {
    ...target,
    highPriority: target.highPriority === 1,
    isPrompting: target.isPrompting === 1,
    ratePeriod: ratePeriodCode(target.ratePeriod),
    ...configuredSettings(config),
    baselineProbe: taskAnalysis?.taBaselineProbe ?? 0,
    chaining: taskAnalysis?.taChaining ?? 0,
    stepsTaught: taskAnalysis?.taStepsTaught ?? null,
    steps,
    providerIds: providers.map(({ id }) => id),
    providerNames: providers.map(({ name }) => name),
  };
}

/** What is stored of a learner's target or of a library target, as a form edits it. */
export const configuredSettings = (config: TargetConfig) => ({
  sdInstructions: config.sdInstructions ?? '',
  instructions: config.instructions ?? '',
  requiredMaterial: config.requiredMaterial ?? '',
  minimumTrials: config.minimumTrials,
  expectedTrials: config.expectedTrials,
  formOfMeasure: config.formOfMeasure,
  // Only the threshold of the form of measure is set.
  masteryThreshold:
    config.percentCorrect ?? config.minimumCount ?? config.minimumDuration ?? config.minimumRate,
  consecutiveSessions: config.consecutiveSessions,
  durationType: config.durationTypeCode,
  observationPeriod: config.observationPeriod,
  isSessionDuration: config.isSessionDuration,
  interventionTechniqueIds: config.interventionTechniqueIds,
});

/** The forms of measure of skill targets. */
export function listFormsOfMeasure(): Promise<ConceptOption[]> {
  // Concepts with a null or empty code are left out, since a null fails the comparison as well.
  // The label is the text, then the name when the text is empty, then the code when the name is
  // null.
  return databaseService.executeSql<ConceptOption>(
    `SELECT id, msemr_code AS code, COALESCE(NULLIF(msemr_text, ''), msemr_name, msemr_code) AS label
     FROM msemr_codeableconcept WHERE kvtemr_system = ? AND msemr_code <> '' ORDER BY label, id`,
    [CODE_SYSTEM_URLS.ABA_FORMS_OF_MEASURE],
  );
}

/**
 * Both programmes have techniques of their own; a target offers those of the programme that its goal belongs to or that its
 * learner follows today, and whichever are chosen already.
 */
export async function listInterventionTechniques(
  chosenIds: readonly string[],
  targetId?: string,
): Promise<ConceptOption[]> {
  // Without a target id there is no learner to look up; both values stay null and the query below
  // falls to the ABA list.
  const learnerId = targetId ? await findTargetLearnerId(targetId) : null;
  const programmeUrl = learnerId ? await resolveSubDomainUrl(learnerId) : null;
  const {
    ABA_SKILL_TARGET_INTERVENTION_TECHNIQUES: abaUrl,
    DIR_SKILL_TARGET_INTERVENTION_TECHNIQUES: dirUrl,
  } = CODE_SYSTEM_URLS;
  // The CASE yields the one list on offer: DIR when a care plan of the target has a category of
  // the DIR sub-domains or when the learner's programme is DIR, otherwise ABA. Chosen ids pass
  // from either list, so that a stored choice doesn't vanish from the form; they are lower-cased
  // to match the lowered column. Grouping shows a concept once even if it stands in both lists.
  return databaseService.executeSql<ConceptOption>(
    `SELECT technique.kvt_codeableconcept_id AS id, COALESCE(technique.kvtemr_code, '') AS code,
       ${conceptLabelSql('technique')} AS label
     FROM kvtemr_codesystem cs JOIN kvtemr_codesystemconcept technique ON technique.kvtemr_codesystem_id = cs.id
     WHERE cs.kvtemr_url IN (${sqlQuote(abaUrl)}, ${sqlQuote(dirUrl)})
       AND technique.kvt_codeableconcept_id IS NOT NULL
       AND (lower(technique.kvt_codeableconcept_id) ${IN_ID_LIST} OR cs.kvtemr_url = CASE WHEN EXISTS (
         SELECT 1 FROM msemr_careplangoal cpg
         JOIN msemr_careplancategory cpc ON cpc.msemr_careplan_id = cpg.msemr_careplan_id
         JOIN kvtemr_codesystemconcept category
           ON category.kvt_codeableconcept_id = cpc.msemr_plancategoryidentifier_id
         JOIN kvtemr_codesystem programme ON programme.id = category.kvtemr_codesystem_id
         WHERE cpg.kvtemr_goal_id = ? AND ${codeSystemUrlSql('programme', CODE_SYSTEM_URLS.DIR_SUB_DOMAINS)})
         OR ? = ${sqlQuote(CODE_SYSTEM_URLS.DIR_SUB_DOMAINS)}
       THEN ${sqlQuote(dirUrl)} ELSE ${sqlQuote(abaUrl)} END)
     GROUP BY lower(technique.kvt_codeableconcept_id) ORDER BY label, technique.id`,
    [idList(chosenIds.map((id) => id.toLowerCase())), targetId ?? null, programmeUrl],
  );
}

function readTarget(targetId: string): Promise<TargetRow[]> {
  // Joined rows are picked by id and the subqueries stop at one, so that a target with several
  // care plans or categories stays one row; the first by id counts. The conditions on author and
  // status stand in the join and not in WHERE, so that a target made from somebody else's or a
  // deleted definition still loads, with `ownDefinitionId` null. The priority's code decides, and
  // the stored name is asked only when there is no code. The user's id is the first parameter
  // because its placeholder precedes that of the target.
  return databaseService.executeSql<TargetRow>(
    `SELECT g.id, COALESCE(g.msemr_name, '') AS name, g.kvt_targetmasterydate AS targetMasteryDate,
       definition.id AS ownDefinitionId,
       cp.id AS carePlanId, COALESCE(cp.msemr_title, '') AS goalName,
       COALESCE(cp.msemr_patientidentifier_id, episode.msemr_patient_id) AS patientId,
       COALESCE(learner.fullname, '') AS patientName,
       COALESCE(${conceptLabelSql('category')}, '') AS subDomainName,
       COALESCE(${conceptLabelSql('domain')}, '') AS domainName,
       CASE WHEN COALESCE(priority.msemr_code, '') = '' THEN lower(g.msemr_goalpriority_name) = 'high'
         ELSE priority.msemr_code = 'high-priority' END AS highPriority,
       ${targetDetailSql('kvtemr_detailinteger', GOALTARGET_MEASURE_RATE_PERIOD)} AS ratePeriod,
       EXISTS (SELECT 1 FROM kvtemr_goaltarget fading
         WHERE fading.kvtemr_goalid_id = g.id AND ${promptFadingConfiguredSql('fading')}) AS isPrompting,
       ${TARGET_LIFECYCLE_STATUS_SQL} AS lifecycleStatus, ${TARGET_ACHIEVEMENT_STATUS_SQL} AS achievementStatusId
     FROM msemr_goal g
     LEFT JOIN msemr_careplan cp ON cp.id = (SELECT cpg.msemr_careplan_id FROM msemr_careplangoal cpg
       WHERE cpg.kvtemr_goal_id = g.id ORDER BY cpg.id LIMIT 1)
     LEFT JOIN msemr_episodeofcare episode ON episode.id = cp.msemr_EpisodeOfCare_id
     LEFT JOIN contact learner ON learner.id = COALESCE(cp.msemr_patientidentifier_id, episode.msemr_patient_id)
     LEFT JOIN kvtemr_codesystemconcept category ON category.id = (
       SELECT concept.id FROM msemr_careplancategory cpc
       JOIN kvtemr_codesystemconcept concept ON concept.kvt_codeableconcept_id = cpc.msemr_plancategoryidentifier_id
       WHERE cpc.msemr_careplan_id = cp.id ORDER BY cpc.id, concept.id LIMIT 1)
     LEFT JOIN kvtemr_codesystemconcept domain ON domain.id = category.kvtemr_parentcodesystemconcept_id
     LEFT JOIN msemr_codeableconcept priority ON priority.id = g.msemr_goalpriority_id
     LEFT JOIN msemr_plandefinitiongoal definition ON definition.id = g.kvt_Instantiatescanonical_id
       AND lower(definition.kvt_author_id) = lower(?) AND ${isLiveDefinitionSql('definition')}
     WHERE g.id = ?`,
    [signedInUserId(), targetId],
  );
}
