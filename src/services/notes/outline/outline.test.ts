/*
 * Checks the way of a note from answers to printed text and back. A small template and its answers
 * are printed once into a narrative and an outline, and the tests store, cut, match and parse
 * those two. The fixtures are built from each other when the module loads, so a change to the
 * template or the answers shifts the expected texts, indexes and offsets further down. The other
 * tests build small sections of their own for cases that the shared template doesn't hold.
 */
import { describe, expect, test } from 'vitest';
import { noteField, noteSection } from '../../../../tests/support/screens/noteTemplates';
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import { sectionEntries } from '../fields/noteFields';
import { detailKey, fmtKey, type NoteResponses } from '../fields/noteResponses';
import type { ConfiguredField, ConfiguredSection } from '../template/configuredNoteTemplate';
import { classifyNoteLines, splitNoteSections } from './classifyNoteLines';
import { matchOutlineSections } from './matchOutlineSections';
import { type NoteOutline, type OutlineSection, outlineForTemplate, outlineId } from './NoteOutline';
import { joinNoteSections, noteTextItems } from './noteTextItems';
import { outlineSection } from './outlineOfRows';
import { parseFieldValue } from './parseFieldValue';
import { fieldRows, singleRowPrefix } from './printedRows';
import { responsesByTitle, responsesFromOutline } from './responsesFromOutline';
import { sectionPositions } from './sectionPositions';
import { parseNoteOutline, parseNoteOutlineLoose, serializeNoteOutline } from './storedNoteOutline';

/**
 * The order is 0 unless the caller gives one. Without a label the field prints its id, which is
 * why the expected texts show Progress and Plan.
 */
const field: typeof noteField = (id, more) => noteField(id, { order: 0, ...more });
/**
 * The id is made of title and order, so sections of one title stay distinct as long as their
 * orders differ. A copy with a new title or order keeps the old id.
 */
const section = (title: string, order: number, ...fields: ConfiguredField[]) =>
  noteSection(title, fields, { order, id: `${title}-${order}` });

const SENTENCES = { byCode: { [SESSION_DATA_ITEMS.skillAreas]: 'Labels' }, separator: '\n' };
/**
 * Hard to split on purpose: one option begins with another and contains the comma that separates
 * options, and only two of the three take a detail.
 */
const CHOICE = field('Reward', {
  type: 'multiSelect',
  options: ['Snack', 'Snack, large', 'Other'],
  detailOptions: ['Snack', 'Other'],
});

const GOALS = section('Goals', 1, field('Progress'), field('Plan'), CHOICE);
/**
 * An empty label, so the text follows the title directly.
 */
const SUMMARY = section('Summary', 2, field('text', { label: '' }));
const SENTENCE = section(
  'Areas',
  3,
  field('s', { type: 'composedSentence', sentence: '- *Areas:* {{862590511}}\n- done' }),
);
const TEMPLATE = [GOALS, SUMMARY, SENTENCE];
/**
 * There is no answer for the sentence field, as its text is generated. The detail contains both a
 * comma and the label of another option, so cutting at commas would give a wrong answer.
 */
const ANSWERS: NoteResponses = {
  Progress: 'Good\nand steady',
  Plan: 'More',
  Reward: ['Other', 'Snack'],
  [detailKey('Reward', 'Other')]: 'a walk, Snack after',
  text: 'All well',
};

const narrative = (sections: readonly ConfiguredSection[], responses: NoteResponses) =>
  joinNoteSections(noteTextItems([], { sections, items: SENTENCES }, responses));
/**
 * Uses the same answers and sentences as the narrative, so that the outline describes exactly the
 * rows that were printed.
 */
const outlineOf = (sections: readonly ConfiguredSection[], responses: NoteResponses): NoteOutline => ({
  templateId: 'template',
  sections: sectionEntries(sections).map((entry) =>
    outlineSection(entry, fieldRows(entry.fields, responses, SENTENCES)),
  ),
});
const NOTE = narrative(TEMPLATE, ANSWERS);
const OUTLINE = outlineOf(TEMPLATE, ANSWERS);
/**
 * Drops the ids of sections and fields but keeps titles, labels and values, so matching has to
 * manage with those.
 */
const withoutIds = ({ sections }: NoteOutline): NoteOutline => ({
  sections: sections.map(({ i: _id, ...rest }) => ({
    ...rest,
    fields: rest.fields.map(({ i: _fieldId, ...row }) => row),
  })),
});

test('prints sections with their labels', () => {
  expect(NOTE).toBe(
    [
      'Goals:\nProgress\nGood\nand steady\nPlan\nMore\nReward\nOther: a walk, Snack after, Snack',
      'Summary:\nAll well',
      'Areas:\ns\n• Areas: Labels\n• done',
    ].join('\n\n'),
  );
  // The first label repeats the title and is left out; the second one is printed.
  const repeated = section('Mood', 1, field('a', { label: 'Mood' }), field('b', { label: 'Sleep' }));
  expect(narrative([repeated], { a: 'calm', b: 'short' })).toBe('Mood:\ncalm\nSleep\nshort');
  // The prefix depends on the text that is passed: the label counts only where the text really
  // starts with it.
  expect(singleRowPrefix([{ label: 'Mood', value: 'calm' }], 'Mood', 'Mood\ncalm')).toBe('Mood\n');
  expect(singleRowPrefix([{ label: 'Mood', value: 'calm' }], 'Mood')).toBe('');
});

test('puts boxes before the sections of the same place', () => {
  const boxes = [
    { title: 'Last', text: 'z', order: 2 },
    { title: null, text: ' first ' },
  ];
  // Gives the section the same place as the box called Last, so the tie is what decides.
  const positions = new Map([[SUMMARY.id, 2]]);
  const items = noteTextItems(boxes, { sections: [SUMMARY], positions }, ANSWERS);
  expect(joinNoteSections(items)).toBe('first\n\nLast:\nz\n\nSummary:\nAll well');
});

test('a data field prints what was typed over it, and else the session as it is now', () => {
  const data = field('d', { type: 'sessionData', dataParts: [SESSION_DATA_ITEMS.skillAreas] });
  const rows = (response: string) => fieldRows([data], { d: response }, SENTENCES);
  expect(rows('Labels')).toMatchObject([{ content: 'Labels', retyped: false }]);
  expect(rows('Other words')).toMatchObject([{ content: 'Other words', retyped: true }]);
  // An empty answer is not the same as none: it prints no row instead of falling back to the
  // session.
  expect(rows('')).toEqual([]);
});

describe('a stored outline', () => {
  test('comes back whole while it is short', () => {
    const stored = serializeNoteOutline(OUTLINE);
    expect(parseNoteOutline(stored)).toMatchObject({
      templateId: 'template',
      sections: [{ title: 'Goals' }, {}, {}],
    });
    // No outline, JSON that is not an outline, and broken JSON all give null instead of throwing.
    expect([serializeNoteOutline(null), parseNoteOutline('[]'), parseNoteOutline('{')]).toEqual([
      null,
      null,
      null,
    ]);
  });

  test('is read as far as it can be', () => {
    // The empty entries and the section without fields are dropped, while the usable section
    // survives beside them.
    const stored = '{"sections":[null,{"title":"A"},{"title":"B","fields":[null,{"value":"x"}]}]}';
    expect(parseNoteOutline(stored)).toEqual({ sections: [{ title: 'B', fields: [{ value: 'x' }] }] });
  });

  test('drops what is needed least until it fits', () => {
    // The option is called at, like the property that holds the offsets, so leaving out that
    // property must not touch the key inside the details.
    const reduced = (detailLength: number, valueLength: number, sections = 1) =>
      serializeNoteOutline({
        sections: Array.from({ length: sections }, (_, index) => ({
          i: outlineId(String(index)),
          title: `Section ${index}`,
          fields: [
            {
              i: outlineId('f'),
              label: 'at',
              value: 'v'.repeat(valueLength),
              details: { at: 'd'.repeat(detailLength) },
              chosen: ['at'],
              at: [0],
            },
          ],
        })),
      });
    expect(reduced(1, 1)).toContain('"details":{"at":"d"}');
    // With the details stored, the chosen options and their offsets are not needed.
    expect(reduced(1, 1)).not.toContain('chosen');
    // Details that are too long give way to the chosen labels and offsets, which can still split
    // the printed value.
    expect(reduced(4_000, 1)).toContain('"chosen":["at"],"at":[0]');
    const skeleton = reduced(1, 4_000) ?? '';
    // A value that is too long leaves only titles and labels. The strict reader refuses that; the
    // loose one returns it with an empty value and without ids.
    expect(parseNoteOutline(skeleton)).toBeNull();
    expect(parseNoteOutlineLoose(skeleton)).toEqual({
      sections: [{ title: 'Section 0', fields: [{ label: 'at', value: '' }] }],
    });
    // With this many sections not even the titles and labels fit, so nothing is stored.
    expect(reduced(1, 1, 200)).toBeNull();
  });

  test('of another template keeps only the ids of sections', () => {
    const [first] = outlineForTemplate(OUTLINE, 'another').sections;
    // Section ids still help to match against another template, but field ids are gone.
    expect([first?.i, first?.fields[0]?.i]).toEqual([outlineId(GOALS.id), undefined]);
    // Without a template to compare with, the very same object comes back.
    expect(outlineForTemplate(OUTLINE, null)).toBe(OUTLINE);
  });
});

describe('a stored narrative', () => {
  test('is cut at its headings, and formatted sentences are drawn', () => {
    // The line break in front makes a part without a title, which moves Goals to index 1.
    const sections = splitNoteSections(`\n${NOTE}`, OUTLINE);
    expect(sections.map(({ title }) => title)).toEqual([null, 'Goals', 'Summary', 'Areas']);
    expect(sections[1]?.lines.filter(({ kind }) => kind === 'label').map(({ text }) => text)).toEqual([
      'Progress',
      'Plan',
      'Reward',
    ]);
    // The narrative holds only plain words here; that Areas is bold is known from the outline.
    expect(sections[3]?.lines.at(-2)?.drawn).toEqual({
      kind: 'b',
      marker: '•',
      segments: [
        { text: 'Areas:', marks: ['bold'] },
        { text: ' Labels', marks: [] },
      ],
    });
  });

  test('shows plain where its formatting no longer fits, or nothing is known about it', () => {
    // One changed word in the last line is enough to leave the whole sentence undrawn, including
    // its untouched first line.
    const changed = classifyNoteLines(NOTE.replace('done', 'did'), OUTLINE);
    expect(changed.some(({ drawn }) => drawn)).toBe(false);
    expect(splitNoteSections('Goals:\nx\nGoals:', null)).toMatchObject([
      { title: null, text: 'Goals:\nx\nGoals:' },
    ]);
    // A line with a colon cuts the text only if the outline knows it as a title.
    expect(splitNoteSections('x\nSession Summary:', OUTLINE)).toHaveLength(1);
  });
});

describe('an opened note', () => {
  // Looks the section up by identity, so the matching has to return the outline's own objects.
  const pairs = (
    sections: readonly ConfiguredSection[],
    outline: NoteOutline,
    responses: NoteResponses = {},
  ) =>
    [...matchOutlineSections(sections, outline, responses)].map(([from, { section: to }]) => [
      outline.sections.indexOf(from),
      to.id,
    ]);

  test.each([
    ['with ids', OUTLINE],
    ['without ids', withoutIds(OUTLINE)],
    ['after it was stored', parseNoteOutline(serializeNoteOutline(OUTLINE)) ?? OUTLINE],
  ])('gets its answers back %s', (_case, outline) => {
    // Equality also shows that the generated sentence does not come back as an answer.
    expect(responsesByTitle(TEMPLATE, outline)).toEqual(ANSWERS);
  });

  test('finds sections that were moved and renamed by their ids', () => {
    // Goals changes title, order and position at once; only its id stays.
    const moved = [SUMMARY, SENTENCE, { ...GOALS, title: 'Aims', order: 9 }];
    expect(pairs(moved, OUTLINE).toSorted()).toEqual([
      [0, GOALS.id],
      [1, SUMMARY.id],
      [2, SENTENCE.id],
    ]);
  });

  test('tells sections of one title apart by their order, or by what they say', () => {
    const twins = [1, 2, 3].map((order) => section('Notes', order, field(`n${order}`, { label: '' })));
    const [first, second, third] = twins.map(({ id }) => id);
    // Only the first two of three equal sections are stored, without ids, so one template section
    // has to stay free.
    const outline = withoutIds(outlineOf(twins.slice(0, 2), { n1: 'one', n2: 'two' }));
    expect(pairs(twins, outline)).toEqual([
      [0, first],
      [1, second],
    ]);
    // The answers now say the opposite of the order: the pairs 0-2 and 1-0 cross, which is allowed
    // only because there are answers. Sorting makes the check independent of the order in which
    // pairs were made.
    expect(pairs(twins, outline, { n3: 'one', n1: 'two' }).toSorted()).toEqual([
      [0, third],
      [1, first],
    ]);
  });

  test('gives a section to nobody when nothing fits', () => {
    const outline: NoteOutline = { sections: [{ title: 'Goals', fields: [{ label: 'Gone', value: 'x' }] }] };
    // The title alone is not enough when the stored label is unknown to the section. An answer
    // with the same value below is.
    expect(pairs([GOALS], outline)).toEqual([]);
    expect(pairs([GOALS], outline, { Progress: 'x' })).toEqual([[0, GOALS.id]]);
  });

  test('takes a sentence for retyped only when it differs from the generated one', () => {
    const plain = section('Plain', 1, field('p', { type: 'composedSentence', sentence: 'All *well*' }));
    const [entry] = sectionEntries([plain]);
    const read = (row: Partial<OutlineSection['fields'][number]>) =>
      entry &&
      responsesFromOutline({ title: 'Plain', fields: [{ label: 'p', value: 'All well', ...row }] }, entry);
    const generated = fieldRows(plain.fields, {})[0]?.fmt;
    // Words and formatting both equal the generated sentence, so there is no answer. Empty
    // formatting or other words make it one, and the empty formatting is kept in its own key.
    expect(read({ fmt: generated })).toEqual({});
    expect(read({ fmt: '' })).toEqual({ p: 'All well', [fmtKey('p')]: '' });
    expect(read({ value: 'Not well' })).toEqual({ p: 'Not well' });
  });

  test('places a section that no box holds behind the one before it', () => {
    const boxes = new Map([[4, SUMMARY]]);
    // Summary has place 4 from its box; Goals goes half a step before it and Areas half a step
    // behind.
    expect([...sectionPositions(TEMPLATE, boxes).values()]).toEqual([3.5, 4, 4.5]);
    // With no box to go by, the section goes to the very end.
    expect(sectionPositions([GOALS], new Map()).get(GOALS.id)).toBe(Number.POSITIVE_INFINITY);
  });
});

describe('a printed choice', () => {
  const text = 'Other: a walk, Snack after, Snack';
  const single: ConfiguredField = { ...CHOICE, type: 'dropdown' };

  test('is split by what the outline recorded', () => {
    const answers = { Reward: ['Other', 'Snack'], [detailKey('Reward', 'Other')]: 'a walk, Snack after' };
    const value = { value: text };
    // The same answers must come from each kind of record: the details, the labels with offsets,
    // and the labels alone.
    expect(parseFieldValue(CHOICE, text, { ...value, details: { Other: 'a walk, Snack after' } })).toEqual(
      answers,
    );
    // The second option starts at 28: 5 for Other, 2 for the colon and space, 19 for the detail
    // and 2 for the comma and space.
    expect(parseFieldValue(CHOICE, text, { ...value, chosen: ['Other', 'Snack'], at: [0, 28] })).toEqual(
      answers,
    );
    expect(parseFieldValue(CHOICE, text, { ...value, chosen: ['Other', 'Snack'] })).toEqual(answers);
  });

  test('is else split by the labels, the longest first', () => {
    // Tried in the order of the options, Snack would match first and leave large as a piece of its
    // own.
    expect(parseFieldValue(CHOICE, 'Snack, large, Snack: two')).toEqual({
      Reward: ['Snack, large', 'Snack'],
      [detailKey('Reward', 'Snack')]: 'two',
    });
    // A field with one answer is not cut at the comma, and its answer is a string instead of a
    // list.
    expect(parseFieldValue(single, 'Other: walked, briefly')).toEqual({
      Reward: 'Other',
      [detailKey('Reward', 'Other')]: 'walked, briefly',
    });
    // A label that is not offered is kept as it stands, so nothing of the note is lost.
    expect(parseFieldValue(CHOICE, 'Unknown')).toEqual({ Reward: ['Unknown'] });
  });
});
