// The practice itself: its people with their roles, the payer, services, places, prompt levels and
// settings.

import settings from '../../settings.json';
import type { PracticeUser } from '../identity/users';
import { addConcept } from './addConcepts';
import type { SeedBuilder } from './SeedBuilder';

/**
 * The key goes into the names of several rows: "direct" gives service-direct, benefit-direct and
 * procedure-direct. addSession builds its reference to the service from the same key.
 */
export interface Service {
  key: string;
  name: string;
  type: string;
  provider: 'clinician' | 'supervisor';
}

export const SERVICES: readonly Service[] = [
  { key: 'direct', name: 'Direct Treatment', type: 'DirectTreatment', provider: 'clinician' },
  { key: 'supervision', name: 'Supervision', type: 'DirectionofTechnician', provider: 'supervisor' },
  { key: 'family', name: 'Family Training', type: 'FamilyTraining', provider: 'supervisor' },
  { key: 'assessment', name: 'Initial Assessment', type: 'InitialAssessment', provider: 'supervisor' },
  { key: 'drive', name: 'Drive Time', type: 'NonBillable', provider: 'clinician' },
];

/** Members whose accounts only serve to try things out; they share the clinician's work. */
export const EXTRA_MEMBERS: readonly string[] = ['traveler', 'newcomer', 'staff'];

/**
 * Values are text whatever they mean; an entry without a type is stored as "string", which
 * includes the numeric limits.
 */
const VARIABLES: readonly [name: string, value: string, type?: string][] = [
  ['kvt_IsStartEndTimeSaved', 'no', 'boolean'],
  ['kvt_IsSubmitSessionEnabled', 'yes', 'boolean'],
  ['kvt_BlockCreateOrEditSessionsBCBAs', 'no', 'boolean'],
  ['kvt_BlockCreateOrEditSessionsBTs', 'no', 'boolean'],
  ['kvt_MinimumSessionDuration', '15'],
  ['kvt_NameCharacterLimit', '100'],
  ['kvt_GoalCharacterLimit', '100'],
  ['kvt_TargetCharacterLimit', '100'],
  ['kvt_BehaviorCharacterLimit', '100'],
  ['kvt_SessionActivityIndicatorsEnabled', 'yes', 'boolean'],
  ['kvt_SessionActivityElapsedMinutesBeforeEvaluation', '60'],
  ['kvt_SessionActivityMinimumProgramsAddressed', '1'],
  ['kvt_SessionActivityMinimumSkillAcquisitionTargetsAddressed', '1'],
  ['kvt_SessionActivityMinimumBehaviorReductionObjectivesAddressed', '0'],
];

/** The least help first: "Most to Least" lists them the other way round. */
const PROMPT_LEVELS = [
  { name: 'Independent', row: 'prompt-independent', correct: true },
  { name: 'Gesture', row: 'prompt-gesture', correct: false },
  { name: 'Partial Physical', row: 'prompt-partial', correct: false },
  { name: 'Full Physical', row: 'prompt-full', correct: false },
  { name: 'No', row: 'prompt-no', correct: false },
];

/** What analysts choose from when they write a prompting workflow. */
const LIBRARY_PROMPTS = [
  { key: 'visual', name: 'Visual cue', description: 'A picture beside the task', correct: true },
  { key: 'model', name: 'Model', description: 'The whole step is shown once', correct: false },
  { key: 'hand', name: 'Hand over hand', description: 'The learner’s hand is led', correct: false },
];

/**
 * Adds rows that other seed functions refer to by name, such as "system", the role rows of the
 * members and the prompt responses. The contacts must be there before addLearnerProfile reads
 * their names.
 */
export function addPractice(seed: SeedBuilder, users: readonly PracticeUser[]): void {
  const { key, name } = seed.organisation.profile;
  seed.add('organization', 'org', { weekstartdaycode: '1' });
  seed.add('account', 'payer', { name: 'Practice Health Plan' });
  seed.add('kvtemr_insuranceplan', 'plan', { kvtemr_ownedby_id: '@payer' });
  seed.add('kvtemr_insuranceplan', 'plan-with-visit-verification', { kvtemr_ownedby_id: '@payer' });
  seed.add('kvt_insuranceplanbillingrequirement', 'visit-verification', {
    kvt_insuranceplan_id: '@plan-with-visit-verification',
    kvt_rule_id: settings.evvBillingRuleId,
  });
  seed.add('contact', 'system', { firstname: 'System', fullname: 'System' });
  seed.add('contact', 'non-billable-learner', {
    firstname: 'Non',
    lastname: 'Billable',
    fullname: 'Non Billable',
  });

  for (const { row, name: fullname, email, role } of peopleOf(key, users)) {
    // Names are expected to be two words: further words reach fullname but not lastname.
    const [firstname, lastname] = fullname.split(' ');
    seed.add('contact', row, { firstname, lastname, fullname, emailaddress1: email });
    // addTarget links care team participants to "role-" plus the member's row, so the name has to
    // keep this form.
    seed.add('msemr_practitionerrole', `role-${row}`, { msemr_practitioner_id: `@${row}` });
    seed.add('msemr_practitionerrolecode', `role-code-${row}`, {
      msemr_practitionerrole_id: `@role-${row}`,
      msemr_code_id: `@${role}`,
    });
  }

  // The clinic takes the practice's name with the first "Practice" replaced by "Clinic"; a name
  // without that word stays as it is.
  seed.add('msemr_location', 'clinic', {
    msemr_description: `${name.replace('Practice', 'Clinic')}`,
    kvt_locationtype: '862590002',
    msemr_addressline1: '1 Elm Street',
    msemr_addresscity: 'Newark',
    msemr_addressstate: 'NJ',
    msemr_addresspostalcode: '07102',
  });
  for (const service of SERVICES) addService(seed, service);
  // The order of the list sets the sequence, from 1 for Independent to 5 for No. recordedData
  // refers to prompt-independent and prompt-gesture by name, and scores them 1 and 0 in line with
  // their correct flags.
  for (const [index, level] of PROMPT_LEVELS.entries()) {
    // A trial names the level's answer, which has the level's own id.
    seed.add('kvt_observationresponse', level.row, {
      kvt_name: level.name,
      kvt_responsetype_id: '@Prompt-Response',
    });
    seed.add('kvt_promptlevel', level.row, {
      kvt_name: level.name,
      kvt_sequence: index + 1,
      kvt_scoreascorrect: level.correct,
      kvt_response_id: `@${level.row}`,
    });
  }
  // The renaming keeps the organisation's key and name from being shadowed, and kvt_name then
  // serves as the column name.
  for (const { key: prompt, name: kvt_name, description, correct } of LIBRARY_PROMPTS) {
    seed.add('kvt_promptleveldefinition', `library-prompt-${prompt}`, {
      kvt_name,
      kvt_description: description,
      kvt_scoreascorrect: correct,
    });
  }
  // The agency's name differs by organisation, so it is put before the fixed list here. The const
  // assertion keeps the pair a tuple, and the default supplies the type where an entry has none.
  for (const [schemaname, value, type = 'string'] of [['kvt_AgencyName', name] as const, ...VARIABLES]) {
    seed.add('environmentvariabledefinition', schemaname, {
      schemaname,
      displayname: schemaname,
      type,
      defaultvalue: value,
    });
  }
}

interface Person {
  row: string;
  name: string;
  email: string;
  role: 'BCBA' | 'RBT';
}

/**
 * The rows "clinician" and "supervisor" exist everywhere. Where neither of these two signs in, the
 * traveler does the clinician's work and somebody without an account supervises.
 */
function peopleOf(organisation: string, users: readonly PracticeUser[]): Person[] {
  const members = users.filter((user) => user.organisations.includes(organisation));
  // One member decides the layout: with the user "clinician" present, members keep their keys as
  // rows and nobody is added.
  const isMain = members.some((user) => user.key === 'clinician');
  const people = members.map(({ key, name, email }): Person => {
    // Without the clinician, the user "traveler" gets the row "clinician", while "newcomer" would
    // still get "newcomer".
    const row = isMain || key !== 'traveler' ? key : 'clinician';
    return { row, name, email, role: key === 'supervisor' ? 'BCBA' : 'RBT' };
  });
  if (isMain) return people;
  return [
    ...people,
    { row: 'supervisor', name: 'Ines Cho', email: 'ines@south.practice.example', role: 'BCBA' },
  ];
}

function addService(seed: SeedBuilder, { key, name, type }: Service): void {
  const procedure = key === 'drive' ? 'Drive-Time' : `procedure-${key}`;
  // Drive time points to the concept "Drive-Time", which is not created here, while the other
  // services get their own: "family" leads to procedure-family with the code PR-FAMILY. The
  // concept is added before the benefit that refers to it.
  if (key !== 'drive') addConcept(seed, procedure, { code: `PR-${key.toUpperCase()}`, display: name });
  seed.add('msemr_healthcareservice', `service-${key}`, { msemr_name: name, kvt_servicetype: type });
  seed.add('kvt_insuranceplanbenefit', `benefit-${key}`, {
    kvt_service_id: `@service-${key}`,
    kvt_requirespatientpresent: true,
    kvt_requiresassignment: true,
    kvt_procedurecode_id: `@${procedure}`,
  });
}
