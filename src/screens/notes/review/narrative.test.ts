/*
 * Takes notes through the narrative sheet without rendering it: a form, or a saved text with its
 * outline, is prepared into boxes of text and sections answered as fields, printed again, and
 * compared with what went in. A word that is lost or printed twice on the way changes the text and
 * fails the case. The later cases test single steps instead: merging words typed in an earlier
 * sheet, recording an edit in the stored rows of a box, and telling which saved parts can be shown
 * as fields. Many cases start from the same template, state and saved note, and spread them into
 * new objects where they need a variation.
 */
import { expect, it } from 'vitest';
import { noteField as field, noteSection } from '../../../../tests/support/screens/noteTemplates';
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import type { NoteResponses } from '../../../services/notes/fields/noteResponses';
import { outlineForTemplate } from '../../../services/notes/outline/NoteOutline';
import { parseNoteOutline, parseNoteOutlineLoose } from '../../../services/notes/outline/storedNoteOutline';
import type {
  ConfiguredField,
  ConfiguredSection,
} from '../../../services/notes/template/configuredNoteTemplate';
import { INITIAL_NOTE, type NoteState } from '../model/NoteState';
import { noteSections } from '../model/noteSections';
import { sessionDataItems } from '../model/sessionDataItems';
import { readSavedParts } from '../saved/readSavedParts';
import { missingAnswers } from './missingAnswers';
import type { NarrativeSheet, PreparedNarrative } from './NarrativeSheet';
import { prepareEdit } from './prepareEdit';
import { prepareReview } from './prepareReview';
import { savedOutline } from './savedOutline';
import { restoreTyped, typedEntries } from './sheetContent';
import { printNarrative, workingBox } from './workingNarrative';

/**
 * The id follows from the title, so a case that renames a section has to set the former id itself,
 * as 'Aims' does with 'id of Goals'.
 */
const section = (title: string, order: number, fields: ConfiguredField[]) =>
  noteSection(title, fields, { order, id: `id of ${title}` });

/**
 * Nothing in the responses answers this field: its text comes from the session data items, here
 * 'Session Participants: BCBA.' from the one checked participant. Its section therefore opens as a
 * box, not as fields.
 */
const PEOPLE = field('People', {
  type: 'sessionData',
  isRequired: true,
  dataParts: [SESSION_DATA_ITEMS.participantRoles],
});
const MOOD = field('Mood', { type: 'dropdown', options: ['calm', 'tired'], order: 1 });
const PROGRESS = field('Progress', { order: 2 });
const TEMPLATE = [
  section('People', 1, [PEOPLE]),
  section('Goals', 2, [MOOD, PROGRESS]),
  section('Plan', 3, [field('Next')]),
];

const state: NoteState = {
  ...INITIAL_NOTE,
  mode: 'noteForm',
  templateType: 'supervision',
  template: { templateId: 't', templateRevision: null, sections: TEMPLATE },
  participants: [{ id: 'bcba', name: 'BCBA', checked: true }],
  responses: { Mood: 'calm', Progress: 'More words.' },
};
const NOTHING_COLLECTED = { insights: [], skillTargetCount: 0 };
const items = sessionDataItems(state, NOTHING_COLLECTED);
const sectionsOf = (sections: ConfiguredSection[]) =>
  noteSections(
    { templateId: 't', templateRevision: null, sections },
    { templateType: 'supervision', learnerName: 'Mia', hasCarriedNotes: false },
  );

/**
 * The outline is parsed back from its stored form, so that the cases reopen what a saved note
 * holds and not the objects that printed it.
 */
const save = (
  prepared: PreparedNarrative,
  responses: NoteResponses = prepared.configured?.responses ?? {},
) => ({
  text: printNarrative(prepared, responses),
  outline: parseNoteOutline(savedOutline(prepared, responses, 't')),
});
const reviewed = save(prepareReview(state, sectionsOf(TEMPLATE), items));

it('prints the sections of a configured note in their order', () => {
  expect(reviewed.text).toBe(
    'People:\nSession Participants: BCBA.\n\nGoals:\nMood\ncalm\nProgress\nMore words.',
  );
});

it('shows a built-in part that has nothing to print as unanswered', () => {
  const empty = { ...state, participants: [] };
  // The items have to be built from the emptied state too, because the shared ones still name the
  // BCBA.
  const { boxes } = prepareReview(empty, sectionsOf(TEMPLATE), sessionDataItems(empty, NOTHING_COLLECTED));
  expect(boxes).toMatchObject([{ title: 'People', unanswered: true }]);
  expect(missingAnswers(sectionsOf(TEMPLATE), empty)).toEqual(['People']);
  expect(missingAnswers(sectionsOf(TEMPLATE), state)).toEqual([]);
});

// Empty responses stand for a device that has the saved note alone: the answers must then come
// from the outline. With a draft, its own answers are kept as long as they print the same rows.
it.each([
  ['without a draft', {}],
  ['with the answers of its draft', state.responses],
])('opens a saved note in its sections again, %s', (_case, responses) => {
  const edited = prepareEdit({ ...reviewed, sections: sectionsOf(TEMPLATE), responses, items }, true);
  expect(edited.boxes).toMatchObject([{ title: 'People', text: 'Session Participants: BCBA.' }]);
  // Plan printed nothing, yet it is offered again so that it can still be answered. People is
  // absent because it is already a box.
  expect(edited.configured?.sections.map(({ title }) => title)).toEqual(['Goals', 'Plan']);
  expect(edited.configured?.responses).toMatchObject(state.responses);
  expect(save(edited)).toEqual(reviewed);
});

// Each change breaks another link between a stored row and today's template. Without Progress, its
// row moves to a box behind Goals; without the whole section, the part stays a box of text.
it.each([
  [
    'renamed',
    [section('People', 1, [PEOPLE]), { ...section('Aims', 2, [MOOD, PROGRESS]), id: 'id of Goals' }],
  ],
  ['lost a field', [section('People', 1, [PEOPLE]), section('Goals', 2, [MOOD])]],
  ['lost a section', [section('People', 1, [PEOPLE])]],
  ['offers other options', [section('Goals', 2, [{ ...MOOD, options: ['happy'] }, PROGRESS])]],
])('loses no text of a note whose template was changed: %s', (_case, sections) => {
  const edited = prepareEdit({ ...reviewed, sections: sectionsOf(sections), responses: {}, items }, true);
  const { text } = save(edited);
  for (const words of ['Session Participants: BCBA.', 'calm', 'More words.']) {
    // Splitting at a phrase that occurs once gives two pieces: one piece would mean that it was
    // lost, three that it was printed twice.
    expect(text.split(words)).toHaveLength(2);
  }
});

// Both rows hold the same value and the first field is then removed. The field that is left may
// stand for one row only; if it were matched by value to both, the other row would vanish on
// saving.
it.each([
  ['is named like another that reads the same', ['Ate', 'Slept'], 'yesNo', 'yes'],
  ['has no label, like the others', ['', ''], 'longText', 'Went well.'],
] as const)('keeps the row of a field that is gone when it %s', (_case, [first, second], type, answer) => {
  const fields = [field('a', { label: first, type }), field('b', { label: second, type, order: 2 })];
  const responses = { a: answer, b: answer };
  const shown = { ...state, responses, template: null };
  const saved = save({
    boxes: [],
    configured: {
      sections: [section('Day', 1, fields)],
      responses,
      items: sessionDataItems(shown, NOTHING_COLLECTED),
    },
  });
  const outline = saved.outline && outlineForTemplate(saved.outline, 'another');
  const sections = sectionsOf([section('Day', 1, fields.slice(1))]);
  const { text } = save(prepareEdit({ ...saved, outline, sections, responses: {}, items }, true));
  expect(text.match(/Yes|Went well\./g)).toHaveLength(2);
  for (const label of [first, second]) expect(text).toContain(label);
});

// Reopened without responses, the note has just its text and outline to show that the sentence was
// taken out. Generating it again would add 'Mia was here.' to a text that ends with 'calm'.
it('brings no sentence back that was emptied, also where there is no draft of the note', () => {
  const sentence = field('Day', { type: 'composedSentence', sentence: 'Mia was here.', order: 3 });
  const sections = sectionsOf([section('Goals', 2, [MOOD, sentence])]);
  const emptied = { ...state, responses: { Mood: 'calm', Day: '' } };
  const saved = save(prepareReview(emptied, sections, items));
  expect(saved.text).toBe('Goals:\nMood\ncalm');
  expect(save(prepareEdit({ ...saved, sections, responses: {}, items }, true)).text).toBe(saved.text);
});

// The first case writes 2450 and 2400 characters, the second types lines that look like headings.
// 'Setting Events:' has no text below it, so if it is split off as a heading, it has to be joined
// to the part before it again.
it.each([
  ['that is too long for its whole outline', 'Noise. '.repeat(350), 'More words. '.repeat(200)],
  ['in which a heading was typed', 'Noise.', 'More words.\n\nPeople:\nAda\n\nSetting Events:'],
])('prints every part once when a note %s is edited twice', (_case, events, progress) => {
  const setting = { ...section('Setting Events', 1, [field('Events')]), systemKey: 'settingEvents' };
  const sections = sectionsOf([setting, section('Goals', 2, [MOOD, PROGRESS])]);
  // Adds a '!' to each box, so that all of them go through saving as typed over. The answers are
  // handed on as well, like a draft kept on the device.
  const store = ({ boxes, configured }: PreparedNarrative) => {
    const typed = { boxes: boxes.map((box) => workingBox(box, `${box.text}!`)), configured };
    const responses = configured?.responses ?? {};
    return { text: printNarrative(typed), json: savedOutline(typed, responses, 't'), responses };
  };
  const written = { ...state, responses: { Events: events, Progress: progress } };
  let saved = store(prepareReview(written, sections, items));
  // Leaves out the added marks and compares words in order, so a part that moved fails as much as
  // one that is missing or doubled.
  const words = () => saved.text.replaceAll('!', '').split(/\s+/);
  const atFirst = words();
  for (const _edit of [1, 2]) {
    const outline = parseNoteOutlineLoose(saved.json);
    saved = store(prepareEdit({ ...saved, outline, sections, items }, true));
    expect(words()).toEqual(atFirst);
  }
});

it('keeps the text of an older note whose section holds a built-in part today', () => {
  const text = 'People:\nMore\nWent well.\n\nPlan:\nShapes';
  const outline = {
    sections: [
      { title: 'People', fields: [{ label: 'More', value: 'Went well.' }] },
      { title: 'Plan', fields: [{ value: 'Shapes' }] },
    ],
  };
  const sections = sectionsOf([
    section('People', 1, [PEOPLE, field('More', { order: 2 })]),
    section('Plan', 2, [field('Next', { label: '' })]),
  ]);
  // The items still offer the participants' sentence for the field that People has today. It must
  // not slip into a text that was saved without it.
  expect(save(prepareEdit({ text, outline, sections, responses: {}, items }, true)).text).toBe(text);
});

// Progress alone has 4800 characters here. Goals comes back as a box because no rows are left to
// answer it from, and the second round starts from the outline that the first edit wrote.
it('keeps the titles of a long note, of whose outline nothing else could be stored', () => {
  const long = { ...state, responses: { Mood: 'calm', Progress: 'More words. '.repeat(400) } };
  const prepared = prepareReview(long, sectionsOf(TEMPLATE), items);
  const text = printNarrative(prepared);
  let json = savedOutline(prepared, long.responses, 't');
  for (const _edit of [1, 2]) {
    const note = {
      text,
      outline: parseNoteOutlineLoose(json),
      sections: sectionsOf(TEMPLATE),
      responses: {},
      items,
    };
    const edited = prepareEdit(note, true);
    expect(edited.boxes.map(({ title }) => title)).toEqual(['People', 'Goals']);
    expect(printNarrative(edited)).toBe(text);
    json = savedOutline(edited, {}, 't');
  }
});

// With no outline, the 'Session Summary:' line alone makes prepareEdit split the text. The words
// before that heading must not get a heading of their own.
it('adds no heading to an older note that has one', () => {
  const text = 'People: Ada\n\nSession Summary:\nWent well.';
  const edited = prepareEdit(
    { text, outline: null, sections: sectionsOf(TEMPLATE), responses: {}, items },
    true,
  );
  expect(save(edited).text).toBe(text);
});

// The outline still says 'More words.', so Goals no longer prints the text of its part and stays a
// box. Answering it from the outline would undo the change made by hand.
it('keeps what was changed by hand as text', () => {
  const text = reviewed.text.replace('More words.', 'Many more words.');
  const edited = prepareEdit(
    { ...reviewed, text, sections: sectionsOf(TEMPLATE), responses: {}, items },
    true,
  );
  expect(save(edited).text).toBe(text);
});

it('opens an older note, whose outline names only titles, where its answers print the text', () => {
  const outline = {
    sections: [
      {
        title: 'Goals',
        fields: [
          { label: 'Mood', value: 'calm' },
          { label: 'Progress', value: 'More words.' },
        ],
      },
    ],
  };
  const older = { text: reviewed.text.replace('People:', 'Session Summary:'), outline };
  const edited = prepareEdit({ ...older, sections: sectionsOf(TEMPLATE), responses: {}, items }, true);
  expect(edited.boxes).toMatchObject([{ title: 'Session Summary' }]);
  expect(edited.configured?.responses).toEqual(state.responses);
  expect(save(edited).text).toBe(older.text);
});

it('finds what was typed in a sheet again, beside texts and not over choices that have changed since', () => {
  const { boxes, configured } = prepareReview(state, sectionsOf(TEMPLATE), items);
  const sheet: NarrativeSheet = { boxes, configured, purpose: 'edit', typedDraft: [] };
  const typed = {
    texts: ['Ada and Mia'],
    responses: { Mood: 'tired', Progress: 'Typed words.', Next: 'Shapes' },
  };
  const typedDraft = JSON.parse(JSON.stringify(typedEntries(sheet, typed)));
  expect(restoreTyped({ ...sheet, typedDraft })).toEqual(typed);

  // Since the words were typed, the form has changed both answers. The newer choice 'sad' wins
  // over the typed 'tired', while a text keeps both versions, the typed one first. Next did not
  // change, so its typed answer simply returns.
  const changed = { ...state.responses, Mood: 'sad', Progress: 'Other words.' };
  const newer = { ...sheet, typedDraft, configured: configured && { ...configured, responses: changed } };
  expect(restoreTyped(newer).responses).toEqual({
    ...changed,
    Progress: 'Typed words.\n\nOther words.',
    Next: 'Shapes',
  });
});

// The columns are what the form had built, what was typed over it, what the form builds now, and
// the merged result. Where one side alone changed a line, that side counts: with 'A.' taken out by
// hand and 'C.' new in the form, 'B.' and 'C.' remain. Where both changed the same line, both
// versions stay, the typed one first.
it.each([
  [
    'one was filled in since',
    'A.\n\nB.',
    'A.\n\nB.\n\nTyped.',
    'A.\n\nNew.\n\nB.',
    'A.\n\nNew.\n\nB.\n\nTyped.',
  ],
  [
    'one was typed over',
    'A.\n- b\n- c',
    'A, typed.\n- b\n- c',
    'A.\n- b\n- c\n- d',
    'A, typed.\n- b\n- c\n- d',
  ],
  ['one was taken out by hand', 'A.\n\nB.', 'B.', 'A.\n\nB.\n\nC.', 'B.\n\nC.'],
  ['one was taken out of the form', 'A.\n\nB.', 'A.\n\nTyped.\n\nB.', 'A.', 'A.\n\nTyped.'],
  ['both changed the same one', 'A.', 'A, typed.', 'A, b.', 'A, typed.\n\nA, b.'],
])('tells both the lines of the form and the typed ones: %s', (_case, built, text, now, merged) => {
  const typedDraft = [{ index: 0, title: null, built, text }];
  const sheet: NarrativeSheet = { boxes: [{ title: null, text: now }], purpose: 'review', typedDraft };
  expect(restoreTyped(sheet).texts).toEqual([merged]);
});

it('records what was typed behind a label as the new value', () => {
  const stored = { title: 'Who', fields: [{ label: 'People', value: 'Ada' }] };
  const box = { title: 'Who', text: 'People\nAda', stored, rowPrefix: 'People\n' };
  expect(workingBox(box, 'People\nAda and Mia').stored?.fields).toEqual([
    { label: 'People', value: 'Ada and Mia' },
  ]);
  // Without the label in front, the typed text can't be told apart into label and value, so the
  // stored section is returned as it was.
  expect(workingBox(box, 'Ada and Mia').stored).toBe(stored);
});

it('records what was typed over one of several answers, as long as the labels tell them apart', () => {
  const targets = { label: 'Targets', parts: [1], value: '' };
  const mood = { label: 'Mood', value: 'Other: shy', details: { Other: 'shy' }, chosen: ['Other'], at: [0] };
  const caregiver = { label: 'Caregiver was present', value: 'Yes' };
  const stored = { title: 'Mood', fields: [mood, caregiver, targets] };
  const text = 'Other: shy\nCaregiver was present\nYes\nTargets\nTwo of three.';
  const fieldsOf = (typed: string) => workingBox({ title: 'Mood', text, stored }, typed).stored?.fields;
  // The lines between two labels form one value, so an answer may span several lines. The edit
  // below Targets leaves its row as it is: a row with parts doesn't record its text.
  expect(fieldsOf(text.replace('Yes', 'No,\nshe left').replace('Two', 'All'))).toEqual([
    mood,
    { ...caregiver, value: 'No,\nshe left' },
    targets,
  ]);
  // The choice and its detail describe the old answer, so they are dropped together with it and
  // just label and value remain.
  expect(fieldsOf(text.replace('Other: shy', 'Calm'))?.[0]).toEqual({ label: 'Mood', value: 'Calm' });
  // A typed line that equals the next label makes it unclear where the answer ends, so the rows
  // are left untouched.
  expect(fieldsOf(text.replace('Yes', 'No\nTargets'))).toBe(stored.fields);
});

it('shows the answered sections of a saved note as fields, and all else as text', () => {
  const narrativeJson = JSON.stringify(reviewed.outline);
  const note = { ...reviewed, narrativeJson, templateId: 't', sections: sectionsOf(TEMPLATE) };
  const areAnswered = (text: string) =>
    readSavedParts({ ...note, text }).map(({ title, answered }) => [title, answered !== undefined]);
  expect(areAnswered(note.text)).toEqual([
    ['People', false],
    ['Goals', true],
  ]);
  // The outline still says 'calm', so its rows no longer print this part and Goals falls back to
  // text.
  expect(areAnswered(note.text.replace('calm', 'very calm'))).toEqual([
    ['People', false],
    ['Goals', false],
  ]);
});
