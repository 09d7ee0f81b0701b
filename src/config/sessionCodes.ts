// Codes of sessions and of their notes.
import { OBSERVATION_CODE_IDS } from './clinicalIds';

/** Data items of the session note template. */
export const SESSION_DATA_ITEMS = {
  participantRoles: 862590500,
  participantContacts: 862590501,
  skillTargetCount: 862590510,
  skillAreas: 862590511,
  interventionTechniques: 862590512,
  problemBehaviors: 862590513,
  targetComments: 862590514,
  sessionInsights: 862590515,
  sessionSummaryChecklist: 862590520,
} as const;

export const DIRECT_TREATMENT_ENCOUNTER_CLASSES: ReadonlySet<string> = new Set([
  'directTreatment',
  'directTreatmentByBCBA',
  'groupBehaviorTreatment',
  'groupBehaviorTreatmentWithProtocolModification',
]);

/** Service types that are direct treatment, as labels and as code texts. */
export const DIRECT_TREATMENT_SERVICE_TYPES: ReadonlySet<string> = new Set([
  'DirectTreatment',
  'DirectTreatmentbyBCBA',
  'GroupBehaviorTreatment',
  'GroupBehaviorTreatmentwithProtocolModification',
  '862590002',
  '862590012',
  '862590006',
  '862590007',
]);

/** The session under the alias is not canceled; its status may be stored as label or as code. */
export function encounterNotCancelledSql(alias: string): string {
  return `(${alias}.statuscode IS NULL OR CAST(${alias}.statuscode AS TEXT) NOT IN ('Canceled', '862590010'))`;
}

/** The codes of the observations that a note is stored in. */
export const NOTE_CONCEPT_IDS = { SESSION_NARRATIVE: OBSERVATION_CODE_IDS.SessionNarrative } as const;

/** The concept under which the people present at a session are recorded. */
export const OTHER_INDIVIDUALS_PRESENT_CODE = 'Other-Individuals-Present';
