// Addresses of the code systems from which reference data comes, and the limits of ABC observations,
// whose options form code systems of their own. Addresses are compared exactly, letter case included.

import { settings } from './settings';

const BASE = `https://${settings.codeSystemDomain}`;

export const CODE_SYSTEM_URLS = {
  ABA_DOMAINS: `${BASE}/ABA/Domains`,
  ABA_SUB_DOMAINS: `${BASE}/ABA/Sub-Domains`,
  DIR_DOMAINS: `${BASE}/DIR/Domains`,
  DIR_SUB_DOMAINS: `${BASE}/DIR/Sub-Domains`,
  ABA_BEHAVIORS: `${BASE}/ABA/Behaviors`,
  ABA_FORMS_OF_MEASURE: `${BASE}/ABA/Forms-Of-Measure`,
  ABA_BEHAVIOR_FORMS_OF_MEASURE: `${BASE}/ABA/Behavior-Forms-Of-Measure`,
  ABA_CARE_PLAN_GOALS: `${BASE}/ABA/CarePlanGoals`,
  ABA_SKILL_TARGET_INTERVENTION_TECHNIQUES: `${BASE}/ABA/Skill-Target-Intervention-Techniques`,
  DIR_SKILL_TARGET_INTERVENTION_TECHNIQUES: `${BASE}/DIR/Skill-Target-Intervention-Techniques`,
  GOAL_PRIORITY: 'http://terminology.hl7.org/CodeSystem/goal-priority',
} as const;

/** Form-of-measure code of ABC observations, compared without regard to case. */
export const ABC_OBSERVATION_FOM_CODE = 'Abc';
export const ABC_OBSERVATION_OBJECTIVE_NAME = 'ABC Observation';
export const ABC_DETAIL_MAX_LENGTH = 100;
export const ABC_COMMENT_MAX_LENGTH = 256;

/** Plain http, unlike the code systems above. */
export const ABC_TEMPLATE_URL_PREFIX = `http://${settings.codeSystemDomain}/abc/`;
export const ABC_ANTECEDENT_URL = `${ABC_TEMPLATE_URL_PREFIX}antecedent`;
export const ABC_CONSEQUENCE_URL = `${ABC_TEMPLATE_URL_PREFIX}consequence`;
