// Random days of a session: data of another program, taps and what is taken back, zeros, comments and exclusions, then the end
// and corrections. Whatever happened, the list, the target's own screen, its history and the note tell one figure.
import { expect, it, vi } from 'vitest';
import { setUpCollectionSession } from '../../../tests/support/collectionSession';
import { type RandomNumbers, randomNumbers } from '../../../tests/syncDevices/randomNumbers';
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { excludeObservation, restoreObservation } from '../../queries/observations/excludeObservation';
import { loadTargetHistoryItems } from '../../queries/targets/targetHistory';
import { loadCategorizedInsights } from '../../services/notes/insights/loadCategorizedInsights';
import { isTarget, type TargetListItem } from '../../services/observations/TargetListItem';
import { EndObservationsService } from '../../services/sessions/ending/EndObservationsService';
import { EXCLUDED_OBSERVATION_STATUS } from '../../shared/observations/observationNotes';
import { formatDuration } from '../../shared/time/durations';

// Step 25 ends the session through the real service; this replacement resolves at once, so no
// queue is pushed from the test.
vi.mock('../../services/sessions/submit/pushSessionQueue', () => ({
  pushEndedSessionQueue: vi.fn(async () => undefined),
}));

const { clinical, store, row, open, settle, summary, summaryId, sessionId } = setUpCollectionSession();

/**
 * Steps 0 to 24 record during the session, step 25 ends it, and steps 26 to 49 correct it
 * afterwards.
 */
const STEPS = 50;

/**
 * Describes how one kind of measure is recorded, corrected and read back. inHistory turns the
 * history's text into a number, while inNote turns the number into the note's text, so both can be
 * compared with figure.
 */
interface Measure {
  readonly record: (targetId: string, random: RandomNumbers) => unknown;
  /** One more entry, after the session. */
  readonly correct: () => void;
  /** What another program has stored of several entries. */
  readonly sum: Record<string, string | number>;
  readonly figure: (target: TargetListItem) => number | null;
  readonly inHistory: (score: string) => number;
  readonly inNote: (figure: number | null) => string;
}

/**
 * Reads the store at each call, so right after an entry is added it gives the id of that new
 * entry.
 */
const lastEditId = () => store().editComponents.at(-1)?.id ?? '';
const { Count, DTTGoal, TotalDuration, AverageDuration } = OBSERVATION_CODE_IDS;

const trials: Measure = {
  record: (id, random) => store().addInlineDttObservation(id, random.chance(0.5)),
  correct() {
    store().addEditDttComponent();
    store().setEditDttCorrect(lastEditId(), true);
  },
  sum: { msemr_code_id: DTTGoal, msemr_valuerationumeratorvalue: 2, msemr_valueratiodenominatorvalue: 3 },
  figure: ({ score }) => score,
  // Takes the digits before the percent sign, so a text containing "67%" gives 67. A text without
  // a percentage gives NaN, which matches no real score and fails the comparison.
  inHistory: (score) => Number(/(\d+)%/.exec(score)?.[1]),
  inNote: (figure) => `${figure}%`,
};
const counted: Measure = {
  record: (id) => store().addInlineCountObservation(id),
  correct: () => store().addEditCountComponent(),
  sum: { msemr_code_id: Count, msemr_valuetypequantityvalue: 3 },
  // A count is compared by its number of entries, not by its score.
  figure: ({ totalTrials }) => totalTrials,
  inHistory: Number,
  inNote: String,
};
/**
 * Durations are recorded in whole seconds, given in milliseconds, and figure divides by 1,000 so
 * that the list, history and note are compared in seconds.
 */
const timed = (codeId: string): Measure => ({
  record: (id, random) => store().addInlineDurationObservation(id, 1_000 * (1 + random.below(90))),
  correct() {
    store().addEditDurationComponent();
    store().updateEditDurationValue(lastEditId(), 30_000);
  },
  sum: { msemr_code_id: codeId, msemr_valuetypequantityvalue: 20, msemr_valuerationumeratorvalue: 3 },
  figure: ({ score }) => (score ?? 0) / 1_000,
  // Works from left to right, multiplying by 60 at each colon: "1:05" gives 1, then 1 * 60 + 5 =
  // 65. Hours need no separate case.
  inHistory: (score) => score.split(':').reduce((seconds, part) => seconds * 60 + Number(part), 0),
  inNote: (figure) => formatDuration(figure ?? 0),
});
const MEASURES: Readonly<Record<string, Measure>> = {
  'mia-trials': trials,
  'mia-count': counted,
  'mia-throwing-frequency': counted,
  'mia-total-duration': timed(TotalDuration),
  'mia-average-duration': timed(AverageDuration),
  'mia-throwing-duration': timed(TotalDuration),
};

const isExcluded = async (name: string) =>
  (await summary(name))?.msemr_status === EXCLUDED_OBSERVATION_STATUS;

/**
 * Switches between excluded and counted. Without a stored summary there is nothing to exclude, so
 * the step changes nothing.
 */
async function changeWhetherItCounts(name: string): Promise<void> {
  if (!(await summary(name))) return;
  const observationId = summaryId(name);
  if (await isExcluded(name)) await restoreObservation(observationId);
  else await excludeObservation({ observationId, reason: 'Fire drill' });
}

/**
 * Reloads the list from storage first, then takes its figure as the yardstick for the history and
 * the note. The context goes into each failure message.
 */
async function expectOneFigure(context: string): Promise<void> {
  await store().loadTargetsForSession(sessionId());
  const { insights } = await loadCategorizedInsights(sessionId(), store().listItems.filter(isTarget));
  for (const [name, { figure, inHistory, inNote }] of Object.entries(MEASURES)) {
    const listed = row(name);
    const id = await open(name);
    const note = insights.find((insight) => insight.id === id)?.scoreString;
    const history = (await loadTargetHistoryItems(id)).find((item) => item.id === summaryId(name));
    // With no entries the note must leave the target out altogether; the history is not compared
    // in that case.
    if (listed.totalTrials === 0) {
      expect(note, `${context}: note of ${name}`).toBeUndefined();
      continue;
    }
    const told = { history: inHistory(history?.scoreDisplay ?? ''), note };
    // An exclusion removes the figure from the note only: the history must still show the same
    // number as the list.
    const expected = {
      history: figure(listed),
      note: (await isExcluded(name)) ? undefined : inNote(figure(listed)),
    };
    expect(told, `${context}: ${name}`).toEqual(expected);
  }
}

it('every place tells one figure, whatever happened in a session', async () => {
  // Each run draws a new seed. The failure messages carry it, so a failing day can be repeated by
  // putting that number here.
  const seed = Math.floor(Math.random() * 1_000_000);
  const random = randomNumbers(seed);
  await clinical.rows(
    "UPDATE kvt_encounterassignment SET statuscode = 'InProgress' WHERE id = ?",
    sessionId(),
  );
  for (const [name, { sum }] of Object.entries(MEASURES)) {
    // About half of the measures start with a stored sum and no separate entries, the others with
    // nothing.
    if (random.chance(0.5)) continue;
    const origin = { kvt_encounterservice_id: sessionId(), kvt_target_id: clinical.id(name) };
    await clinical.put('msemr_observation', { id: summaryId(name), ...origin, ...sum, statecode: 'Active' });
  }
  await expectOneFigure(`seed ${seed}, at the start`);

  for (let step = 0; step < STEPS; step++) {
    const name = random.pick(Object.keys(MEASURES));
    const { record, correct } = MEASURES[name] as Measure;
    const id = clinical.id(name);
    // Still false at step 25 itself, which is taken by the branch that ends the session whichever
    // measure was drawn.
    const isOver = step > STEPS / 2;
    if (step === STEPS / 2) {
      await EndObservationsService.endObservations({
        encounterServiceId: sessionId(),
        keepScheduledEnd: true,
      });
    } else if (random.chance(0.1)) {
      // Exclusion comes before the test for isOver, so it can happen both during the session and
      // after it. The same holds for confirming zero below, which needs a behavior without
      // entries.
      await changeWhetherItCounts(name);
    } else if (row(name).totalTrials === 0 && row(name).type === 'behavior' && random.chance(0.5)) {
      await store().confirmZeroBehaviors(id);
    } else if (isOver) {
      // The order matters: the target is opened before edit mode begins, and the change is saved
      // before edit mode is left. The change either adds an entry or removes the last one.
      await open(name);
      store().enterEditMode();
      if (random.chance(0.5)) correct();
      else store().removeEditComponent(lastEditId());
      await store().saveEdits();
      store().exitEditMode();
    } else {
      // Closes a target that an earlier check or step left open, so the inline entry or its undo
      // is made with no target open.
      store().clearCurrentTarget();
      if (random.chance(0.3)) store().undoInlineObservation(id);
      else record(id, random);
    }
    await settle();
    // Checking after only some steps lets several changes pile up between two comparisons; the
    // check after the loop covers whatever remains.
    if (random.chance(0.4)) await expectOneFigure(`seed ${seed}, step ${step}`);
  }
  await expectOneFigure(`seed ${seed}, at the end`);
});
