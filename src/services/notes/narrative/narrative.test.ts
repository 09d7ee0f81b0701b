/*
 * Pins the exact wording of generated notes and the rules for participants, required fields and
 * learner names. Small builders make ticked entries by default, and tell runs the sentence builder
 * on otherwise empty sources and gives its texts back under readable names. Each expectation
 * compares whole strings, so a changed space, period or line break fails as surely as a lost
 * sentence. The cases share no mutable state and can run in any order.
 */
import { describe, expect, test } from 'vitest';
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import type { CategorizedInsight } from '../insights/CategorizedInsight';
import type { NoteTemplateType } from '../template/noteTemplateType';
import { buildSessionDataSentences, type NarrativeSources } from './buildSessionDataSentences';
import { composePlainNarrative } from './composePlainNarrative';
import { defaultParticipants, type ParticipantSources } from './defaultParticipants';
import { fillLearnerToken, learnerFirstNameForNote, tokenizeLearnerName } from './learnerToken';
import { missingRequiredNoteFields } from './missingRequiredNoteFields';
import type { NoteChecklistItem } from './noteFormTypes';
import { participantIdForRole } from './participantIds';

/**
 * The id defaults to the name, so a case spells out an id only where the kind of participant or an
 * unticked entry matters.
 */
const present = (name: string, id = name, checked = true) => ({ id, name, checked });
/**
 * The overrides are spread last, so a case can untick an item or give it children, text or lists.
 */
const item = (id: string, label: string, more: Partial<NoteChecklistItem> = {}): NoteChecklistItem => ({
  id,
  label,
  checked: true,
  ...more,
});
/**
 * Labels double as ids, which requires distinct labels within one list.
 */
const listed = (...labels: string[]) => labels.map((label) => ({ id: label, label, checked: true }));

/**
 * Every source starts out empty, so a case passes only what it is about, and any text in the
 * result stems from that.
 */
function tell(templateType: NoteTemplateType, sources: Partial<NarrativeSources>) {
  const { byCode } = buildSessionDataSentences({
    templateType,
    participants: [],
    checklistItems: [],
    additionalActivities: [],
    techniques: [],
    selectedTechniqueIds: [],
    insights: [],
    ...sources,
  });
  // Turns the numeric codes back into the names of SESSION_DATA_ITEMS. A code without text is left
  // out, so comparing the whole object also proves that no further item spoke.
  return Object.fromEntries(
    Object.entries(SESSION_DATA_ITEMS).flatMap(([name, code]) =>
      byCode[code] ? [[name, byCode[code]]] : [],
    ),
  );
}

describe('a direct treatment', () => {
  // The defaults describe an improving, active target at 80%; a case overrides whatever makes its
  // insight different.
  const insight = (name: string, more: Partial<CategorizedInsight>): CategorizedInsight => ({
    id: name,
    name,
    category: 'improving',
    scoreString: '80%',
    targetStatus: 'active',
    ...more,
  });

  test('is told by its people, targets, techniques, behaviours and comments', () => {
    // Each source carries something that must not show up: an unticked BCBA, the unselected
    // technique Modeling and an empty comment.
    const told = tell('directTreatment', {
      participants: [present('Learner'), present('Behavior Technician'), present('BCBA', 'bcba', false)],
      techniques: [
        { id: 'a', name: 'Modeling' },
        { id: 'b', name: 'Shaping' },
      ],
      selectedTechniqueIds: ['b'],
      insights: [
        insight('Labels', { subdomain: 'Communication' }),
        insight('Asks', { subdomain: 'Communication', category: 'regressing', scoreString: '20%' }),
        insight('Waits', { subdomain: 'Social', category: 'incomplete' }),
        insight('Hitting', { category: 'problemBehavior', targetStatus: 'behavior', scoreString: '3' }),
      ],
      skillTargetCount: 5,
      includedComments: [' Slept badly. ', '', 'New room'],
    });
    // Three of the four insights are skill targets, hence "3 out of 5"; Hitting is told as a
    // barrier instead. Waits is incomplete, so it counts as addressed and adds the area Social,
    // yet appears under neither kind of score. The comments are trimmed, closed with a period and
    // put on lines of their own.
    expect(told).toEqual({
      participantRoles: 'The Learner and Behavior Technician participated in this session.',
      participantContacts: 'The Learner and Behavior Technician participated in this session.',
      skillTargetCount: '3 out of 5 skill acquisition targets were addressed.',
      skillAreas: 'We addressed skills in the following areas: Communication and Social.',
      interventionTechniques: 'Intervention techniques used during the session included: Shaping.',
      problemBehaviors: '1 problem behavior posed as a barrier to treatment during the session: Hitting.',
      targetComments: 'Slept badly.\nNew room.',
      sessionInsights: 'Improving Scores: Labels (80%).\nRegressing Scores: Asks (20%).',
    });
  });

  test('names people on record without an article', () => {
    // A role reads "The Learner", whereas a person's name stands bare. Ann is unticked and must
    // stay out of the sentence.
    const participants = [present('Mia Reed'), present('Ann', 'contact:1', false)];
    expect(tell('directTreatment', { participants }).participantContacts).toBe(
      'Mia Reed participated in this session.',
    );
  });
});

describe('the checklist', () => {
  // Narrows the result to the checklist text; it is undefined when the checklist has nothing to
  // say.
  const told = (templateType: NoteTemplateType, ...checklistItems: NoteChecklistItem[]) =>
    tell(templateType, { checklistItems }).sessionSummaryChecklist;
  // The ids must equal those in supervisionNarrative, which finds children by id, and the label
  // must keep its wording, because the name Mia is cut out of it.
  const observation = (...children: NoteChecklistItem[]) =>
    item('sup-6', 'Observed and supported Mia directly', { children });
  const skills = (more = {}) => item('sup-8', 'Observed and supported skill acquisition', more);
  const behaviors = (more = {}) => item('sup-9', 'Observed and supported behavior reduction', more);
  const probed = (textValue = '') => item('sup-7', 'Probed skills', { textValue });

  // Each row gives a case name, the ticked observation and its full text. The lead "Observed and
  // supported Mia directly" drops out in the second, fourth and fifth rows, where the ticked
  // children say enough by themselves. A described probe or an entry of the user's own brings it
  // back, as the third, sixth and seventh rows show.
  test.each<[string, NoteChecklistItem, string]>([
    ['nothing beneath it', observation(), 'Observed and supported Mia directly.'],
    [
      'a probe and skills without details',
      observation(probed(), skills()),
      'Probed skills, observed and supported skill acquisition.',
    ],
    [
      'a described probe and skills with a list',
      observation(probed('matching'), skills({ userAddedChildren: listed('Labels', 'Asks') })),
      'Observed and supported Mia directly. Probed skills: matching.\nObserved and supported skill acquisition:\n- Labels\n- Asks',
    ],
    [
      'skills and behaviours without details',
      observation(skills(), behaviors()),
      'Observed and supported skill acquisition and behavior reduction.',
    ],
    [
      'skills and behaviours with lists',
      observation(
        skills({ autoPopulatedChildren: listed('Labels') }),
        behaviors({ autoPopulatedChildren: listed('Hitting') }),
      ),
      'Observed and supported skill acquisition and behavior reduction:\n- Labels\n- Hitting',
    ],
    [
      'a described behaviour and an entry of its own',
      { ...observation(behaviors({ textValue: 'calm' })), userAddedChildren: listed('Joined a game') },
      'Observed and supported Mia directly. Observed and supported behavior reduction: calm.\nJoined a game.',
    ],
    [
      'a bare probe, skills and an entry of its own',
      { ...observation(probed(), skills()), userAddedChildren: listed('Joined a game') },
      'Observed and supported Mia directly. Probed skills, observed and supported skill acquisition.\nJoined a game.',
    ],
  ])('tells a direct observation with %s', (_case, observed, text) => {
    expect(told('supervision', observed)).toBe(text);
  });

  test('tells the analysis of the data with its updates, and not a second time', () => {
    // The same updates item is passed twice below, as a child of the analysis and as an item at
    // the top level, and its list may be told only once.
    const updates = item('sup-4', 'Made updates', { autoPopulatedChildren: listed('Asks: mastered') });
    const progress = item('sup-5', 'Evaluated', { textValue: 'steady' });
    const analysis = item('sup-3', "Analyzed data in Mia's care plan", { children: [updates, progress] });
    expect(told('supervision', analysis, updates)).toBe(
      "Analyzed data and made updates to Mia's care plan:\n- Asks: mastered\nEvaluated Mia's current progress: steady.",
    );
    // This label has no name to extract, so the text falls back to "the student". The typed
    // "stable." already ends in a period and must not get a second one.
    const renamed = item('sup-3', 'Looked at the data', { textValue: 'stable.' });
    expect(told('supervision', renamed)).toBe("Analyzed data in the student's care plan: stable.");
  });

  test('tells children in one sentence, in lines or in a list', () => {
    // The sentence style lowercases the three labels and joins them with a serial comma.
    const documents = item('sup-11', 'Evaluated documentation', {
      childrenNarrativeStyle: 'sentence',
      children: ['Session Notes', 'Data Collection', 'Graphs'].map((label) => item(label, label)),
    });
    expect(told('supervision', documents)).toBe(
      'Evaluated documentation: session notes, data collection, and graphs.',
    );
    // Lowercasing would spoil an acronym such as VB-MAPP, which is what preserveChildCase
    // prevents.
    const tools = { ...documents, id: 'asmt-1', preserveChildCase: true, children: [item('a', 'VB-MAPP')] };
    expect(told('assessment', tools)).toBe('Evaluated documentation: VB-MAPP.');
    // The only child is unticked, so just the two typed entries remain. They are told after the
    // colon as lowercased sentences, each closed by its own period.
    const training = item('sup-10', 'Trained', {
      childrenNarrativeStyle: 'sentence',
      children: [item('sup-10a', 'Modeled', { checked: false })],
      userAddedChildren: listed('Showed graphs', 'Asked Questions'),
    });
    expect(told('supervision', training)).toBe('Trained: showed graphs. asked questions.');
    // One child with text of its own is enough to break up the single sentence: each entry moves
    // to its own line, and the typed ones keep their capitals.
    const detailed = { ...training, children: [item('sup-10a', 'Modeled', { textValue: 'twice' })] };
    expect(told('supervision', detailed)).toBe('Trained.\nModeled: twice.\nShowed graphs.\nAsked Questions.');
    // Without the sentence style the same three children become a bulleted list, with their case
    // unchanged.
    const plain = { ...documents, id: 'x', childrenNarrativeStyle: undefined };
    expect(told('familyTraining', plain)).toBe(
      'Evaluated documentation:\n- Session Notes\n- Data Collection\n- Graphs',
    );
  });

  test('tells what was filled in as a list in a supervision and in one line elsewhere', () => {
    // One item goes through two templates, which shows that the layout depends on the template and
    // not on the item.
    const created = item('asmt-3', 'Created targets', { autoPopulatedChildren: listed('A', 'B', 'C') });
    expect(told('assessment', created)).toBe('Created targets: A, B, and C.');
    expect(told('supervision', created)).toBe('Created targets:\n- A\n- B\n- C');
  });
});

test('a narrative without a template joins what there is to say', () => {
  // Blank preferences and an unanswered barriers question must leave no trace, not even an extra
  // separator.
  const answers = { settingEvents: ' Fire drill ', preferences: '', barriersAnswer: null, barriersText: '' };
  const treatment = { byCode: { [SESSION_DATA_ITEMS.targetComments]: 'Tired.' }, separator: '\n' };
  expect(composePlainNarrative('directTreatment', treatment, answers)).toBe(
    'Setting events that posed as barriers to treatment included: Fire drill.\nTired.',
  );
  // A different separator from the one above shows that it is taken from the sentences passed in
  // and also stands before the barriers.
  const training = {
    byCode: { [SESSION_DATA_ITEMS.participantRoles]: 'Session Participants: A.' },
    separator: '\n\n',
  };
  // The const assertion keeps 'yes' a literal type; widened to string it would not fit
  // BarriersAnswer.
  const barriers = { ...answers, barriersAnswer: 'yes', barriersText: 'noise' } as const;
  expect(composePlainNarrative('familyTraining', training, barriers)).toBe(
    'Session Participants: A.\n\nBarriers to treatment: noise.',
  );
});

describe('participants', () => {
  // Packs tick, id and name into one string, such as "+patient=Learner", so that a single array
  // comparison also checks the order.
  const names = (sources: Partial<ParticipantSources>) =>
    defaultParticipants({ templateType: 'directTreatment', session: {}, ...sources }).map(
      ({ id, name, checked }) => `${checked ? '+' : '-'}${id}=${name}`,
    );

  test('are the people on record, the practice role first', () => {
    // The contacts are deliberately out of order. Ada moves to the front, Ada and Eve start
    // unticked, and Cy does not appear. Ben has an empty code and is shown as Behavior Technician.
    const contacts = [
      { kind: 'renderingProvider', code: '', name: 'Ben', contactId: '1' },
      { kind: 'learner', code: 'Learner', name: 'Mia', contactId: '2' },
      { kind: 'careTeam', code: 'bcba', name: 'Ada', contactId: '3' },
      { kind: 'careTeam', code: 'RBT', name: 'Cy', contactId: '4' },
      { kind: 'caregiver', code: 'Mother', name: 'Eve', contactId: '5' },
    ] as const;
    expect(names({ contacts })).toEqual([
      '-contact:3=Ada (bcba)',
      '-contact:5=Eve (Mother)',
      '+contact:2=Mia (Learner)',
      '+contact:1=Ben (Behavior Technician)',
    ]);
  });

  test('are else the configured or the usual roles', () => {
    // An empty contact list counts as none, so the configured roles apply. Learner has a built-in
    // id, while Speech Therapist has none and gets its slug.
    expect(names({ configuredRoles: ['Learner', 'Speech Therapist'], contacts: [] })).toEqual([
      '+patient=Learner',
      '+speech-therapist=Speech Therapist',
    ]);
    // The encounter class changes the provider's role to BCBA but leaves the id at "provider".
    // With isDirLearner the learner comes first and the provider is called Supervisor.
    const session = { encounterClass: 'directTreatmentByBCBA' };
    expect(names({ session })).toEqual(['+provider=BCBA', '+patient=Learner']);
    expect(names({ session, isDirLearner: true })).toEqual(['+patient=Learner', '+provider=Supervisor']);
    // No character of this role survives the slug, so the id is a hash: 31 * 20808 + 29983 =
    // 675031, which is "eguv" in base 36.
    expect(participantIdForRole('supervision', '先生')).toMatch(/^[0-9a-z]+$/);
  });
});

test('names what a note still needs, each once', () => {
  const answers = {
    templateType: 'supervision',
    participants: [present(' ')],
    checklistItems: [
      item('a', 'Trained', {
        children: [item('b', 'Modeled', { userAddedChildren: [{ ...item('c', 'x'), checked: false }] })],
      }),
      item('d', 'Documents', { children: [item('e', 'Graphs', { checked: false })] }),
    ],
    barriersAnswer: 'yes',
    barriersText: ' ',
  } as const;
  // The ticked participant has a blank name, so it does not count. Trained is satisfied by its
  // ticked child Modeled, but Modeled offers a list in which nothing is ticked. Documents has only
  // an unticked child. Session Summary is not named, because two items are ticked, and the
  // barriers were affirmed with blank details.
  expect(missingRequiredNoteFields(answers)).toEqual([
    'Participants',
    'Modeled',
    'Documents',
    'Barriers to Treatment details',
  ]);
  // The same gaps are not reported once a configured template is in use.
  expect(missingRequiredNoteFields({ ...answers, hasConfiguredTemplate: true })).toEqual([]);
});

test('exchanges the learner with the token of configured labels', () => {
  // The comma disqualifies the first name, so "Mia" has to come out of the display name.
  const name = learnerFirstNameForNote({ patientFirstName: 'Reed, Mia', patientName: 'Reed, Mia' });
  expect(tokenizeLearnerName("Reviewed Mia's plan with Miami staff", name)).toBe(
    "Reviewed {learner}'s plan with Miami staff",
  );
  // As a plain replacement string, "$&" would put the token back and give "Met {learner} Jo".
  expect(fillLearnerToken('Met {learner}', '$& Jo')).toBe('Met $& Jo');
  // Unescaped, the parentheses would form a group and the name would not match its own text.
  expect(tokenizeLearnerName('Met Jo-Ann (Jr.)', 'Jo-Ann (Jr.)')).toBe('Met {learner}');
  expect(learnerFirstNameForNote({ patientName: 'Unknown Patient' })).toBe('the learner');
});
