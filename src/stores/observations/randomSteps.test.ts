// Random trials of task analyses with one, a few and many steps, answered, taken back and given up, against a plain list of
// answers: the row, a fresh read, the history and the note tell what it comes to.
import { expect, it, vi } from 'vitest';
import { setUpCollectionSession } from '../../../tests/support/collectionSession';
import { randomNumbers } from '../../../tests/syncDevices/randomNumbers';
import { loadTargetHistoryItems } from '../../queries/targets/targetHistory';
import { loadCategorizedInsights } from '../../services/notes/insights/loadCategorizedInsights';
import { isTarget } from '../../services/observations/TargetListItem';
import { EndObservationsService } from '../../services/sessions/ending/EndObservationsService';

// vitest hoists this mock above the imports, so the services loaded here get the stub: ending the
// session at the end of a test starts no real push of its queue.
vi.mock('../../services/sessions/submit/pushSessionQueue', () => ({
  pushEndedSessionQueue: vi.fn(async () => undefined),
}));

const { clinical, store, row, open, settle, summaryId, sessionId } = setUpCollectionSession();
const NAME = 'mia-steps';
const ANSWERS = [true, false, 'na'] as const;

/**
 * Undefined marks a step without an answer yet. `modelOf` leaves out a trial that still holds one.
 */
type Answer = boolean | 'na' | undefined;
interface Trial {
  readonly id: string;
  readonly answers: Answer[];
  isGivenUp: boolean;
}

/**
 * The seeded task has steps 1 to 3. A count of 1 deletes steps 2 and 3, a count of 3 changes
 * nothing, and a count of 60 adds steps 4 to 60 as copies of step 3, which is why that row is read
 * first.
 */
async function giveSteps(count: number): Promise<void> {
  const [step] = await clinical.rows(
    'SELECT * FROM kvtemr_goaltarget WHERE id = ?',
    clinical.id('mia-steps-step-3'),
  );
  for (const number of [1, 2, 3].filter((known) => known > count)) {
    await clinical.rows(
      'DELETE FROM kvtemr_goaltarget WHERE id = ?',
      clinical.id(`mia-steps-step-${number}`),
    );
  }
  for (let number = 4; number <= count; number++) {
    await clinical.put('kvtemr_goaltarget', { ...step, id: `step ${number}`, kvt_sequence: number });
  }
  // The rows were changed behind the store's back, so it has to read its list again before the
  // task is opened.
  await store().loadTargetsForSession(sessionId(), 'in-progress');
}

/**
 * A trial made of 'na' alone counts as a trial but adds nothing to the score. For one trial of
 * true, false and 'na' this gives totalTrials 1, correct 1, scored 2 and score 50; with only 'na'
 * the score is null, not 0.
 */
function modelOf(trials: readonly Trial[]) {
  const completed = trials.filter(({ answers, isGivenUp }) => !isGivenUp && !answers.includes(undefined));
  const scored = completed.flatMap(({ answers }) => answers.filter((answer) => answer !== 'na'));
  const correct = scored.filter(Boolean).length;
  const score = scored.length > 0 ? Math.round((correct / scored.length) * 100) : null;
  return { totalTrials: completed.length, score, correct, scored: scored.length };
}

it.each([
  [1, ANSWERS],
  [3, ANSWERS],
  [60, ANSWERS],
  [3, ['na']],
] as const)('a task of %i step(s) comes to what its answers say: %j', async (count, answers) => {
  // The seed is part of each assertion's message, so a failing run can be repeated by putting that
  // number here.
  const seed = Math.floor(Math.random() * 1_000_000);
  const random = randomNumbers(seed);
  await giveSteps(count);
  const id = await open(NAME);
  const minimumTrials = row(NAME).minTrials ?? 0;
  const trials: Trial[] = [];
  const listed = () => {
    const { totalTrials, score } = row(NAME);
    return { totalTrials, score };
  };
  for (let round = 0; round < 8; round++) {
    store().startNewTrial(id);
    const trial: Trial = {
      id: store().currentTrials[0]?.id ?? '',
      answers: Array(count).fill(undefined),
      isGivenUp: false,
    };
    trials.push(trial);
    // In about three rounds of ten the whole trial is 'na', which mixes trials without a score
    // among the scored ones.
    const kinds: readonly Answer[] = random.chance(0.3) ? ['na'] : answers;
    for (const index of trial.answers.keys()) {
      trial.answers[index] = random.pick(kinds);
      store().collectTaskAnalysisStep(id, trial.id, index + 1, trial.answers[index] ?? 'na');
      if (!random.chance(0.1)) continue;
      // The undo is awaited before the step is answered again, and the model overwrites the same
      // index, so each trial still ends with all steps answered.
      await store().undoTaskAnalysisStep(id, trial.id, index + 1);
      trial.answers[index] = random.pick(kinds);
      store().collectTaskAnalysisStep(id, trial.id, index + 1, trial.answers[index] ?? 'na');
    }
    // Giving up comes after the last answer, so a trial that was already complete has to drop out
    // of the count and the score.
    if (random.chance(0.2)) {
      store().markTrialIncomplete(trial.id);
      trial.isGivenUp = true;
    }
    await settle();
    const { totalTrials, score } = modelOf(trials);
    const context = `seed ${seed}, trial ${round + 1}`;
    expect(listed(), context).toEqual({ totalTrials, score });
    // Half of the rounds go on with what the store holds in memory; the others read everything
    // again, so both paths must lead to the same figures.
    if (random.chance(0.5)) continue;
    await store().loadTargetsForSession(sessionId(), 'in-progress');
    expect(listed(), `${context}, read again`).toEqual({ totalTrials, score });
    await open(NAME);
  }
  await EndObservationsService.endObservations({ encounterServiceId: sessionId(), keepScheduledEnd: true });
  const { score, correct, scored, totalTrials } = modelOf(trials);
  const history = (await loadTargetHistoryItems(id)).find((item) => item.id === summaryId(NAME));
  const { insights } = await loadCategorizedInsights(sessionId(), store().listItems.filter(isTarget));
  const insight = insights.find((told) => told.id === id);
  // The note names a score for each target that it calls improving or regressing.
  const told = {
    history: history?.scoreDisplay,
    note: insight?.scoreString,
    isScored: insight?.category !== 'incomplete',
  };
  // With 3 correct of 4 scored answers the history tells "3/4 (75%)" and the note "75%". Whether
  // the note treats the target as complete depends on the number of trials, not on the score.
  expect(told, `seed ${seed}`).toEqual(
    score === null
      ? { history: '—', note: '', isScored: false }
      : {
          history: `${correct}/${scored} (${score}%)`,
          note: `${score}%`,
          isScored: totalTrials >= minimumTrials,
        },
  );
});
