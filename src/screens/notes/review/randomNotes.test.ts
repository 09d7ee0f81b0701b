// Random notes of random templates, edited again and again on two devices, against a plain list of the words that were
// typed: each stands in the saved note once.
import { expect, it } from 'vitest';
import { noteField, noteSection } from '../../../../tests/support/screens/noteTemplates';
import { type RandomNumbers, randomNumbers } from '../../../../tests/syncDevices/randomNumbers';
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import { fmtKey, type NoteResponses } from '../../../services/notes/fields/noteResponses';
import { parseNoteOutlineLoose } from '../../../services/notes/outline/storedNoteOutline';
import type { ConfiguredField } from '../../../services/notes/template/configuredNoteTemplate';
import { INITIAL_NOTE, type NoteState } from '../model/NoteState';
import { noteSections } from '../model/noteSections';
import { sessionDataItems } from '../model/sessionDataItems';
import type { PreparedNarrative } from './NarrativeSheet';
import { prepareEdit } from './prepareEdit';
import { prepareReview } from './prepareReview';
import { savedOutline } from './savedOutline';
import { printNarrative, workingBox } from './workingNarrative';

const SEEDS = 150;
const EDITS = 4;
const TITLES = ['People', 'Goals', 'Setting Events', 'Plan', 'Session Notes'];
const FIELDS: readonly Partial<ConfiguredField>[] = [
  { type: 'longText' },
  { type: 'longText', label: '' },
  { type: 'dropdown', options: ['calm', 'Other'], detailOptions: ['Other'] },
  { type: 'sessionData', dataParts: [SESSION_DATA_ITEMS.participantRoles] },
  { type: 'composedSentence', sentence: '# Day\nIt was *good*.' },
];

/** Long enough that the outline of some notes can't be stored whole. */
const textOf = (word: string, random: RandomNumbers) =>
  `${word} ${'and so on '.repeat(random.below(2) * 150)}`;

/**
 * A dropdown can't hold a free word as its choice, so the word goes into the detail of 'Other'.
 * The text is trimmed because textOf leaves a space at its end.
 */
function answer({ id, type }: ConfiguredField, word: string, random: RandomNumbers): NoteResponses {
  if (type === 'dropdown') return { [id]: 'Other', [`${id}:detail:Other`]: word };
  return { [id]: textOf(word, random).trim(), ...(type === 'composedSentence' && { [fmtKey(id)]: '' }) };
}

function randomTemplate(random: RandomNumbers) {
  return TITLES.filter(() => random.chance(0.7)).map((title, order) => {
    // The id joins title and index, which keeps it unique in the template: all answers share one
    // object, and equal ids would overwrite each other's words.
    const fields = FIELDS.filter(() => random.chance(0.4)).map((field, index) =>
      noteField(`${title} ${index}`, { order: index, ...field }),
    );
    const systemKey = title === 'Setting Events' ? 'settingEvents' : null;
    return noteSection(title, fields, { order, systemKey });
  });
}

/**
 * Duplicates stay in the list, so a word printed twice fails as well as a lost one. The word
 * boundaries keep w1 from matching inside w10. Sorting is by string, w10 before w2, so the
 * expected list has to be sorted the same way.
 */
const wordsIn = (text: string) => (text.match(/\bw\d+\b/g) ?? []).toSorted();

it.each(Array.from({ length: SEEDS }, (_, seed) => seed))('note %i keeps every word once', (seed) => {
  // Template, answers and edits draw from this one sequence. An additional draw anywhere shifts
  // all later ones, and a seed then stands for another note.
  const random = randomNumbers(seed);
  const template = { templateId: 't', templateRevision: null, sections: randomTemplate(random) };
  const typed: string[] = [];
  const nextWord = () => {
    const word = `w${typed.length}`;
    typed.push(word);
    return word;
  };
  const fields = template.sections.flatMap((section) => section.fields);
  const responses = Object.assign(
    {},
    ...fields.map((field) => (random.chance(0.6) ? answer(field, nextWord(), random) : {})),
  );
  const participants = [{ id: 'bcba', name: 'BCBA', checked: true }];
  const state: NoteState = {
    ...INITIAL_NOTE,
    templateType: 'supervision',
    template,
    participants,
    responses,
  };
  const items = sessionDataItems(state, { insights: [], skillTargetCount: 0 });
  const options = { templateType: 'supervision', learnerName: 'Mia', hasCarriedNotes: false } as const;
  const sections = noteSections(template, options);

  const save = ({ boxes, configured }: PreparedNarrative) => {
    // Picks at most one box: the first with text whose draw succeeds, or -1 if none does. Boxes
    // without text are passed over before a number is drawn. A new word is made for the picked box
    // alone, so the typed list grows only when the word is really added.
    const edited = boxes.findIndex(({ text }) => text && random.chance(0.5));
    const working = boxes.map((box, index) =>
      workingBox(box, index === edited ? `${box.text}\n${nextWord()}` : box.text),
    );
    const answers = configured?.responses ?? {};
    const sheet = { boxes: working, configured };
    return { text: printNarrative(sheet), json: savedOutline(sheet, answers, 't'), answers };
  };
  let saved = save(prepareReview(state, sections, items));
  // Each round checks the save before it, so a failure shows up at the edit that caused it. The
  // last save is checked after the loop.
  for (let edit = 0; edit < EDITS; edit += 1) {
    expect(wordsIn(saved.text)).toEqual(typed.toSorted());
    const outline = parseNoteOutlineLoose(saved.json);
    // Another device has the saved note alone.
    const kept = random.chance(0.5) ? saved.answers : {};
    // With empty responses, the answers have to be recovered from the text and outline alone.
    saved = save(prepareEdit({ text: saved.text, outline, sections, responses: kept, items }, true));
  }
  expect(wordsIn(saved.text)).toEqual(typed.toSorted());
});
