// What the seeded learner works on: two targets of a goal and one objective of a problem behaviour, configured and active.
import { BEHAVIOR_FOM_COUNT_ID } from '../config/clinicalIds';
import { CODE_SYSTEM_URLS } from '../config/codeSystems';
import {
  GOALTARGET_MEASURE_CONSECUTIVE_WEEKS,
  GOALTARGET_MEASURE_MAXIMUM_COUNT,
  INTERVENTION_MEASURE_CONCEPT_ID,
} from '../config/measures';
import { combineGuids } from '../ground/ids/ids';
import { CONSECUTIVE_SESSIONS_MEASURE_CODE } from '../queries/clinicalSql';
import type { RowFields } from '../queries/queuedWrites';
import { type SeedRow, seedId, seedRow } from './SeedRow';

/**
 * Each pair becomes one kvtemr_goaltarget row. Its id is made from the target and the measure, so
 * a measure should occur once per target.
 */
type Details = readonly (readonly [measureId: string, detail: RowFields])[];

const PLANS = 'msemr_careplan';
const CONCEPTS = 'msemr_codeableconcept';

/**
 * The parameter's name is the column's name; renaming it changes what is written.
 */
const whole = (kvtemr_detailinteger: number): RowFields => ({ kvtemr_detailinteger });

/** `since` is when the targets became active. */
export function seededCarePlan(userId: string, since: string): SeedRow[] {
  const target = (plan: string, name: string, details: Details) =>
    targetRows(plan, name, details, userId, since);
  // Names double as keys here: the category passed to planRows and the plan passed to target must
  // match a name seeded in this list. The learner, the episode and the role come from
  // defaultScenario, so these rows are incomplete without it. The behaviour target allows a count
  // of at most 3 over 2 consecutive weeks, and its first detail only names the measure.
  return [
    ...['DTT', 'SkillAcquisitionCount', CONSECUTIVE_SESSIONS_MEASURE_CODE, 'Modeling'].map(conceptRow),
    ...categoryRows('Social Play', CODE_SYSTEM_URLS.ABA_DOMAINS),
    ...categoryRows('Taking Turns', CODE_SYSTEM_URLS.ABA_SUB_DOMAINS, 'Social Play'),
    ...categoryRows('Leaving', CODE_SYSTEM_URLS.ABA_BEHAVIORS),

    ...planRows('Plays with others', 'Taking Turns'),
    ...target('Plays with others', 'Waits for a turn', skillDetails('DTT', 80)),
    ...target('Plays with others', 'Offers a toy', skillDetails('SkillAcquisitionCount', 5)),

    ...planRows('Runs away', 'Leaving'),
    ...target('Runs away', 'Reduce Frequency', [
      [BEHAVIOR_FOM_COUNT_ID, {}],
      [GOALTARGET_MEASURE_CONSECUTIVE_WEEKS, whole(2)],
      [GOALTARGET_MEASURE_MAXIMUM_COUNT, whole(3)],
    ]),
  ];
}

/**
 * For ('DTT', 80) this gives three details: DTT with 80, consecutive sessions with 3, and the
 * intervention, whose text is the id of the 'Modeling' concept. The form of measure must be among
 * the concepts seeded above, as its id is derived from its code.
 */
const skillDetails = (formOfMeasure: string, mastery: number): Details => [
  [seedId(formOfMeasure), whole(mastery)],
  [seedId(CONSECUTIVE_SESSIONS_MEASURE_CODE), whole(3)],
  [INTERVENTION_MEASURE_CONCEPT_ID, { kvtemr_detailtext: seedId('Modeling') }],
];

/**
 * Takes a single parameter, so it can be handed to map directly; the index that map adds is
 * ignored.
 */
export const conceptRow = (code: string): SeedRow =>
  seedRow(CONCEPTS, code, { msemr_code: code, msemr_name: code, msemr_text: code });

/**
 * The entry joins a concept to a code system of its own. A parent is given by name and must have
 * its own categoryRows call, because the reference goes to its '/entry' row. Without a parent the
 * spread adds no columns.
 */
function categoryRows(name: string, url: string, parent?: string): SeedRow[] {
  return [
    conceptRow(name),
    seedRow('kvtemr_codesystem', `${name}/system`, { kvtemr_name: name, kvtemr_url: url }),
    seedRow('kvtemr_codesystemconcept', `${name}/entry`, {
      kvtemr_code: name,
      kvtemr_name: name,
      kvtemr_display: name,
      kvtemr_codesystem_id: seedId(`${name}/system`),
      kvt_codeableconcept_id: seedId(name),
      ...(parent && {
        kvtemr_parentcodesystemconcept_id: seedId(`${parent}/entry`),
        kvtemr_parentcodesystemconcept_name: parent,
      }),
    }),
  ];
}

/**
 * The category link refers to the concept itself, not to its '/entry' row.
 */
const planRows = (title: string, category: string): SeedRow[] => [
  seedRow(PLANS, title, {
    msemr_title: title,
    msemr_planintent: 'Plan',
    msemr_patientidentifier_id: seedId('learner'),
    msemr_EpisodeOfCare_id: seedId('episode'),
  }),
  seedRow('msemr_careplancategory', `${title}/category`, {
    msemr_careplan_id: seedId(title),
    msemr_plancategoryidentifier_id: seedId(category),
  }),
];

/**
 * Gives a target its own care team with the user in it, a link to its plan, an active phase since
 * the given time, and its measures. With three details that makes eight rows: five fixed ones and
 * three for the measures. The suffixes keep the ids apart, since seedId knows nothing of the
 * table.
 */
function targetRows(
  plan: string,
  name: string,
  details: Details,
  userId: string,
  activeSince: string,
): SeedRow[] {
  const id = seedId(name);
  return [
    seedRow('msemr_careteam', `${name}/team`, {}),
    seedRow('msemr_careteamparticipant', `${name}/member`, {
      msemr_careteam_id: seedId(`${name}/team`),
      msemr_memberpractioner_id: userId,
      kvtemr_memberpractitionerrole_id: seedId('role'),
    }),
    seedRow('msemr_goal', name, {
      msemr_name: name,
      kvt_minimumtrials: 3,
      kvt_expectedtrials: 5,
      kvtemr_lifecyclestatus: 'Active',
      kvt_careteam_id: seedId(`${name}/team`),
    }),
    seedRow('msemr_careplangoal', `${name}/link`, { msemr_careplan_id: seedId(plan), kvtemr_goal_id: id }),
    seedRow('kvt_goallifecycleactivity', `${name}/phase`, {
      kvt_goal_id: id,
      kvt_lifecyclestatus: 'Active',
      kvt_changedon: activeSince,
      kvt_changedby_id: userId,
    }),
    ...details.map(([measureId, detail]) => ({
      table: 'kvtemr_goaltarget',
      id: combineGuids(id, measureId),
      fields: { kvtemr_goalid_id: id, kvtemr_measure_id: measureId, ...detail },
    })),
  ];
}
