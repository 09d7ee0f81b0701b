// What an organisation keeps for all its learners: target definitions, the template of session
// notes, and the fields of a learner's profile. Also a note of the care team.

import type { SeedBuilder, SeedValues } from './SeedBuilder';

export function addLibraries(seed: SeedBuilder): void {
  addTargetDefinitions(seed);
  addNoteTemplate(seed);
  addClientFieldDefinitions(seed);
}

function addTargetDefinitions(seed: SeedBuilder): void {
  const definitions: [row: string, name: string, goal: string][] = [
    ['definition-furniture', 'Names furniture', 'goal-naming'],
    ['definition-clothes', 'Names clothes', 'goal-naming'],
    ['definition-help', 'Asks for help with a toy', 'goal-asking'],
  ];
  // The sequence runs through the whole list and does not restart for a new goal, so "Asks for
  // help with a toy" gets 3 although it is the first under goal-asking.
  for (const [index, [row, name, goal]] of definitions.entries()) {
    seed.add('msemr_plandefinitiongoal', row, {
      msemr_name: name,
      kvt_instructions: 'Show the object and wait for an answer.',
      kvt_minimumtrials: 3,
      kvt_expectedtrials: 5,
      kvt_sequence: index + 1,
      kvt_author_id: '@system',
      kvt_careplandefinitionconcept_id: `@${goal}`,
      statuscode: '1',
    });
    seed.add('msemr_plandefinitiongoaltarget', `${row}-measure`, {
      kvtemr_goalid_id: `@${row}`,
      msemr_goalmeasure_id: '@DTT',
      kvtemr_detailinteger: 80,
    });
  }
}

/**
 * Codes of the field types as the rows store them. addNoteTemplate has at least one field of each
 * type, so a type added here needs a field there if the template is to keep covering them all.
 */
const FieldType = {
  text: '862590000',
  longText: '862590001',
  choice: '862590002',
  choices: '862590003',
  checkbox: '862590004',
  number: '862590005',
  yesNo: '862590006',
  sessionData: '862590007',
  sentence: '862590008',
};
/**
 * The first two codes fill kvt_dataparts of a sessionData field, while SKILL_TARGET_COUNT stands
 * inside the text of a sentence field.
 */
const PARTICIPANT_ROLES = '862590500';
const TECHNIQUES = '862590512';
const SKILL_TARGET_COUNT = '862590510';

/**
 * The column takes the list as JSON text. The provider's signature is the only one of the three
 * with blocksSubmit set.
 */
const SIGNATURES = JSON.stringify([
  { type: 'service_provider_live', blocksSubmit: true },
  { type: 'supervising_bcba', blocksSubmit: false },
  { type: 'caregiver', blocksSubmit: false },
]);

function addNoteTemplate(seed: SeedBuilder): void {
  seed.add('kvt_sessionnotetemplate', 'template', {
    kvt_name: 'Direct Treatment Note',
    kvt_templatetype: '862590000',
    kvt_publishedon: seed.at(-60),
    kvt_signaturerequirements: SIGNATURES,
    statuscode: '1',
  });
  seed.add('kvt_templateservicetype', 'template-service-type', {
    kvt_template_id: '@template',
    kvt_servicetype: '862590002',
  });
  // The procedure concept comes from addService in addPractice, which builds its name from the
  // service key "direct"; renaming that key breaks this reference.
  seed.add('kvt_templateassignment', 'template-assignment', {
    kvt_template_id: '@template',
    kvt_procedurecode_id: '@procedure-direct',
  });

  // Both lists are text separated by commas, so an option cannot contain a comma itself. The
  // detail option has to be spelled like its counterpart among the field options.
  const options = { kvt_fieldoptions: 'Calm,Tired,Other', kvt_detailoptions: 'Other' };
  addNoteSection(seed, 1, 'Participants', 'participants', [
    {
      kvt_name: 'Who took part',
      kvt_sectionfieldtype: FieldType.sessionData,
      kvt_dataparts: PARTICIPANT_ROLES,
      kvt_fieldoptions: 'Client,Parent,Teacher',
    },
  ]);
  addNoteSection(seed, 2, 'Techniques', 'interventionTechniques', [
    { kvt_name: 'Techniques used', kvt_sectionfieldtype: FieldType.sessionData, kvt_dataparts: TECHNIQUES },
  ]);
  // This section passes no system key, unlike the two before it. Its last field holds a
  // placeholder built from the code, "{{862590510}}".
  addNoteSection(seed, 3, 'Summary', undefined, [
    { kvt_name: 'Place in the house', kvt_sectionfieldtype: FieldType.text },
    { kvt_name: 'Summary', kvt_sectionfieldtype: FieldType.longText, kvt_isrequired: true },
    { kvt_name: 'Mood at the start', kvt_sectionfieldtype: FieldType.choice, ...options },
    { kvt_name: 'Moods during the session', kvt_sectionfieldtype: FieldType.choices, ...options },
    { kvt_name: 'Seen at the end', kvt_sectionfieldtype: FieldType.checkbox, ...options },
    { kvt_name: 'Breaks', kvt_sectionfieldtype: FieldType.number },
    { kvt_name: 'Caregiver was present', kvt_sectionfieldtype: FieldType.yesNo },
    {
      kvt_name: 'Targets',
      kvt_sectionfieldtype: FieldType.sentence,
      kvt_sentence: `{{${SKILL_TARGET_COUNT}}}`,
    },
  ]);
}

/**
 * Adds one section and its fields. The number is the sort position and also part of the row names:
 * the second field of section 3 becomes "template-section-3-field-2". Two sections with one number
 * would therefore share their names.
 */
function addNoteSection(
  seed: SeedBuilder,
  number: number,
  name: string,
  systemKey: string | undefined,
  fields: SeedValues[],
): void {
  const row = `template-section-${number}`;
  const fixed = { kvt_candelete: false, kvt_canrename: false };
  seed.add('kvt_section', row, {
    kvt_regarding_id: '@template',
    kvt_name: name,
    kvt_systemkey: systemKey,
    kvt_sequence: number,
    ...fixed,
  });
  for (const [index, field] of fields.entries()) {
    // The field's own values are spread last so that they win over the defaults. That is how
    // "Summary" becomes required although kvt_isrequired starts as false.
    seed.add('kvt_sectionfield', `${row}-field-${index + 1}`, {
      kvt_section_id: `@${row}`,
      kvt_sequence: index + 1,
      kvt_isrequired: false,
      ...fixed,
      ...field,
    });
  }
}

/**
 * The field keys build the row names "field-…" that addLearnerProfile refers to, so a key changed
 * here must be changed there too.
 */
const CLIENT_SECTIONS = [
  {
    key: 'clinical',
    name: 'Clinical',
    fields: [
      ['primaryDiagnosis', 'Primary diagnosis'],
      ['allergies', 'Allergies'],
    ],
  },
  {
    key: 'careTeam',
    name: 'Care Team',
    fields: [
      ['supervisingBcba', 'Supervising BCBA'],
      ['clinicalTeam', 'Clinical team'],
    ],
  },
  { key: 'interests', name: 'Interests', fields: [['likes', 'Likes']] },
] as const;

function addClientFieldDefinitions(seed: SeedBuilder): void {
  for (const [index, section] of CLIENT_SECTIONS.entries()) {
    // The section that the organisation made itself has no key that the application knows.
    const isOwn = section.key === 'interests';
    seed.add('kvt_clientfieldsection', `fields-${section.key}`, {
      kvt_name: section.name,
      kvt_systemkey: isOwn ? undefined : section.key,
      kvt_sortorder: index + 1,
    });
    for (const [order, [key, name]] of section.fields.entries()) {
      seed.add('kvt_clientfielddefinition', `field-${key}`, {
        kvt_section_id: `@fields-${section.key}`,
        kvt_name: name,
        kvt_systemkey: isOwn ? undefined : key,
        kvt_sortorder: order + 1,
      });
    }
  }
}

/**
 * Run this after addPractice: the names of supervisor and clinician are read from the contacts
 * stored so far, and a contact that is not there would turn into the text "undefined".
 */
export function addLearnerProfile(seed: SeedBuilder, learner: string): void {
  const nameOf = (person: string) =>
    String(seed.organisation.find('contact', seed.id(person))?.values.fullname);
  const supervisor = { text: nameOf('supervisor'), role: 'BCBA' };
  const values: [key: string, text: string, items?: object[]][] = [
    ['primaryDiagnosis', 'Autism spectrum disorder'],
    ['allergies', 'Peanuts', [{ text: 'Peanuts' }]],
    ['supervisingBcba', supervisor.text, [supervisor]],
    ['clinicalTeam', nameOf('clinician'), [{ text: nameOf('clinician'), role: 'RBT' }, supervisor]],
    ['likes', 'Trains and drawing'],
  ];
  for (const [key, text, items] of values) {
    // A field with plain text has no items, and the && then passes undefined on instead of calling
    // JSON.stringify. Allergies carry both forms: the text "Peanuts" and a JSON list with one
    // entry.
    seed.add('kvt_clientfieldvalue', `${learner}-${key}`, {
      kvt_patient_id: `@${learner}`,
      kvt_definition_id: `@field-${key}`,
      kvt_displaytext: text,
      kvt_items: items && JSON.stringify(items),
    });
  }
  seed.add('annotation', `${learner}-guidance`, {
    objectid_id: `@${learner}`,
    notetext: 'Offer a choice first.',
    createdby_id: '@supervisor',
  });
  seed.add('kvt_careteamnote', `${learner}-guidance`, {
    kvt_patient_id: `@${learner}`,
    kvt_authorcontact_id: '@supervisor',
    kvt_title: 'Before a session',
  });
}
