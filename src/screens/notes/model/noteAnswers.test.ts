/*
 * Runs the functions that fill a note form through small templates and drafts built on the spot,
 * and compares what comes out. One group of cases covers the way forward: placing built-in parts,
 * naming the learner, and moving older answers into a template's fields. Another stores a filled
 * form and merges it with what the form would hold today, and the last checks who is recorded as
 * present. No case relies on another, as each builds its own input from the constants and helpers.
 * The import below stands first because modules are evaluated in import order.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { expect, it } from 'vitest';
import { noteField as field, noteSection } from '../../../../tests/support/screens/noteTemplates';
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import { checklistItemNarrative } from '../../../services/notes/narrative/checklistItemNarrative';
import type { NoteChecklistItem } from '../../../services/notes/narrative/noteFormTypes';
import type {
  ConfiguredField,
  ConfiguredNoteTemplate,
  ConfiguredSection,
} from '../../../services/notes/template/configuredNoteTemplate';
import { moveOlderAnswers } from './moveOlderAnswers';
import { INITIAL_NOTE, NO_ANSWERS, type NoteState } from './NoteState';
import { restoreAnswers, restoreTechniqueIds, toNoteDraft } from './noteDraft';
import { noteSections } from './noteSections';
import { otherIndividualsPresent } from './otherIndividuals';

const section = (title: string, order: number, fields: ConfiguredField[], systemKey: string | null = null) =>
  noteSection(title, fields, { order, systemKey });

const template = (...sections: ConfiguredSection[]): ConfiguredNoteTemplate => ({
  templateId: 't',
  templateRevision: null,
  sections,
});

/**
 * The star in the name is there to show escaping: titles and labels must keep it bare, while a
 * composed sentence must get a backslash before it.
 */
const OPTIONS = { templateType: 'supervision', learnerName: 'Mia*', hasCarriedNotes: false } as const;
const dataField = (id: string, item: keyof typeof SESSION_DATA_ITEMS) =>
  field(id, { type: 'sessionData', dataParts: [SESSION_DATA_ITEMS[item]] });

it('puts the built-in parts where the template shows their data', () => {
  // The expected controls follow the order of the template type's control list, not the order of
  // these two fields.
  const shown = section('Session', 2, [
    dataField('who', 'participantRoles'),
    dataField('what', 'sessionSummaryChecklist'),
  ]);
  const sections = noteSections(template(section('Plan', 1, [field('next')]), shown), OPTIONS);
  // A section that hosts nothing is returned as it was, so its `controls` is undefined and not an
  // empty list.
  expect(sections.map(({ controls }) => controls)).toEqual([undefined, ['participants', 'sessionSummary']]);
});

it('names the learner in texts, but not in stored options', () => {
  // The token stands in the label and in an option, since the two are treated differently: the
  // label is rewritten, the option is not.
  const goals = field('goals', {
    label: "{learner}'s goals",
    type: 'dropdown',
    options: ['{learner} rested'],
  });
  const sentence = field('told', { type: 'composedSentence', sentence: 'With {learner}' });
  const [named] = noteSections(template(section('{learner}', 1, [goals, sentence])), OPTIONS);
  // The option stays the key under which its readable label is found. An answer stored as
  // '{learner} rested' therefore still matches its option, whatever the learner is called.
  expect(named).toMatchObject({
    title: 'Mia*',
    fields: [
      {
        label: "Mia*'s goals",
        options: ['{learner} rested'],
        optionLabels: { '{learner} rested': 'Mia* rested' },
      },
      { sentence: 'With Mia\\*' },
    ],
  });
});

// The cases go from the best place to the last resort. The first title differs from the notes
// title in case and by a trailing space and must still match; its yes/no field cannot take text,
// so 'free' gets it. The last template has only a numeric field, which leaves the added section.
it.each([
  [
    'its notes section',
    template(section('session notes ', 1, [field('a', { type: 'yesNo' }), field('free')])),
    'free',
  ],
  ['its first long text', template(section('Plan', 1, [field('next')])), 'next'],
  [
    'an added section',
    template(section('Plan', 1, [field('level', { type: 'numeric' })])),
    'carried-session-notes',
  ],
])('carries a plain note into %s', (_case, shown, key) => {
  const view = { ...INITIAL_NOTE, mode: 'noteForm', templateType: 'supervision', template: shown } as const;
  // The target field already has an answer, so the case also proves that moved text is appended
  // after a blank line and does not replace what is there.
  const moved = moveOlderAnswers(
    { ...NO_ANSWERS, narrativeText: 'Went well.', responses: { [key]: 'First.' } },
    view,
  );
  expect([moved.narrativeText, moved.responses]).toEqual(['', { [key]: 'First.\n\nWent well.' }]);
  // The extra field is asked for only when text was really moved under its key, which happens in
  // the third case alone.
  const hasCarriedNotes = 'carried-session-notes' in moved.responses;
  const fields = noteSections(shown, { ...OPTIONS, hasCarriedNotes }).flatMap((each) => each.fields);
  // Text under a key without a field would be kept but never seen in the form, hence the check
  // that the form has that field.
  expect(fields.map(({ id }) => id)).toContain(key);
});

it('moves older answers to the sections that took their place', () => {
  // The system keys decide where older answers go. The barriers section has just a yes/no field:
  // it takes the answer, but the explanation needs another place.
  const shown = template(
    section('Events', 1, [field('events')], 'settingEvents'),
    section('Barriers', 2, [field('any', { type: 'yesNo' })], 'barriers'),
  );
  const older = {
    ...NO_ANSWERS,
    settingEvents: 'Noise',
    barriersAnswer: 'yes',
    barriersText: 'Tired',
  } as const;
  const view = { ...INITIAL_NOTE, mode: 'noteForm', templateType: 'supervision' } as const;
  // The explanation joins the events text and carries its old heading, because it no longer stands
  // in a section that says what it is about.
  expect(moveOlderAnswers(older, { ...view, template: shown })).toMatchObject({
    settingEvents: '',
    barriersAnswer: null,
    responses: { events: 'Noise\n\nBarriers to Treatment: Tired', any: 'yes' },
  });
  // With the template marked as missing there are no fields to fill, so everything ends up in the
  // narrative, each part under its old heading.
  expect(moveOlderAnswers(older, { ...view, isTemplateMissing: true }).narrativeText).toBe(
    'Setting Events: Noise\n\nBarriers to Treatment: Tired\n\nBarriers to Treatment: Yes',
  );
});

it('gives a form back from its draft', () => {
  // The entry whose name is a single space must not survive the round trip; the other typed one
  // must.
  const state: NoteState = {
    ...INITIAL_NOTE,
    narrativeText: 'Text',
    barriersAnswer: 'yes',
    responses: { a: 'b' },
    participants: [
      { id: 'contact:mother', name: 'Rta Stone', checked: false },
      { id: 'new-1700000000000', name: 'Aunt', checked: true },
      { id: 'new-1700000000001', name: ' ', checked: true },
    ],
    checklistItems: [
      {
        id: 'one',
        label: 'One',
        checked: true,
        children: [{ id: 'two', label: 'Two', checked: true, textValue: 'x' }],
        autoPopulatedChildren: [{ id: 'auto', label: 'Auto', checked: true }],
      },
    ],
  };
  // Going through JSON drops keys whose value is undefined, so the restore is tested on what plain
  // stored text can hold.
  const stored = JSON.parse(
    JSON.stringify(toNoteDraft(state, { encounterAssignmentId: 's', accountKey: 'a' as never })),
  );
  // These values differ from the draft's on purpose: each expectation below then shows which side
  // won.
  const fresh = {
    narrativeText: 'Saved',
    participants: [{ id: 'contact:mother', name: 'Rita Stone', checked: true }],
    checklistItems: [
      {
        id: 'one',
        label: 'One, worded anew',
        checked: false,
        children: [{ id: 'two', label: 'Two', checked: false }],
        autoPopulatedChildren: [
          { id: 'auto', label: 'Auto', checked: false },
          { id: 'later', label: 'Later', checked: false },
        ],
      },
    ],
  };
  const restored = restoreAnswers(stored, fresh, true);
  // The contact takes its corrected name from the fresh list and its cleared check from the draft.
  // Arrays must match in length here, so this also proves that the blank entry is gone.
  expect(restored).toMatchObject({
    narrativeText: 'Text',
    barriersAnswer: 'yes',
    responses: { a: 'b' },
    participants: [
      { id: 'contact:mother', name: 'Rita Stone', checked: false },
      { id: 'new-1700000000000', name: 'Aunt', checked: true },
    ],
  });
  // The wording is today's and the answers are the draft's. 'later' is unknown to the draft and
  // keeps its own unchecked state.
  expect(restored.checklistItems).toMatchObject([
    {
      label: 'One, worded anew',
      checked: true,
      children: [{ checked: true, textValue: 'x' }],
      autoPopulatedChildren: [{ checked: true }, { checked: false }],
    },
  ]);
});

it('lists what was typed under an item before the activity of the day was known', () => {
  const item = { id: 'sup-8', label: 'Observed skills', checked: false, hasTextInput: true };
  const draft = {
    encounterAssignmentId: 's',
    checklistState: [{ id: 'sup-8', checked: true, textValue: 'Matched colors ' }],
  };
  const restore = (items: readonly NoteChecklistItem[]) =>
    restoreAnswers(draft, { narrativeText: '', participants: [], checklistItems: items }, false)
      .checklistItems;
  // Without a list the text stays in its input exactly as typed, trailing space included.
  expect(restore([item])).toMatchObject([{ textValue: 'Matched colors ' }]);

  const listed = restore([
    { ...item, autoPopulatedChildren: [{ id: 'auto', label: 'Names animals', checked: true }] },
  ]);
  // Once the item has a list, the typed text is trimmed and becomes its last entry.
  expect(listed.map((each) => checklistItemNarrative(each, 'supervision'))).toEqual([
    'Observed skills:\n- Names animals\n- Matched colors',
  ]);
});

// In the second case 'gone' is dropped because it is no longer among the preselected ids, and 'c'
// stays out because the older draft did not name it.
it.each([
  ['what was deselected stays so', { deselectedInterventionTechniqueIds: ['a'] }, ['b', 'c']],
  ['an older draft names the selected ones', { interventionTechniqueIds: ['b', 'gone'] }, ['b']],
  ['without a draft all are selected', null, ['a', 'b', 'c']],
])('restores techniques: %s', (_case, draft, selected) => {
  expect(restoreTechniqueIds(draft && { encounterAssignmentId: 's', ...draft }, ['a', 'b', 'c'])).toEqual(
    selected,
  );
});

it('records only people whom a session does not have anyway', () => {
  // Out go the unchecked entry, the learner, whose id matches despite its different case, and the
  // player. The typed name loses its outer spaces.
  const participants = [
    { id: 'new-1700000000000', name: ' Grandmother ', checked: true },
    { id: 'new-1700000000001', name: 'Nobody', checked: false },
    { id: 'contact:mia', name: 'Mia', checked: true },
    { id: 'contact:mother', name: 'Mother', checked: true },
    { id: 'player', name: 'Player', checked: true },
    { id: 'teacher', name: 'Teacher', checked: true },
  ];
  const people = { patientId: 'MIA', practitionerId: 'ada' };
  expect(otherIndividualsPresent(participants, 'supervision', people)).toEqual([
    'Grandmother',
    'Mother',
    'Teacher',
  ]);
});
