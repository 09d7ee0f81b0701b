// What is recorded once is told in many places: each target of a learner, one for every kind of measure, must have one
// figure in all of them, while the session runs and once it has ended. Where a place tells another one, the reason is named.
import { expect, it, vi } from 'vitest';
import { setUpCollectionSession } from '../../../tests/support/collectionSession';
import { computeScoreChartLayout } from '../../components/charts/computeScoreChartLayout';
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import {
  GOALTARGET_MEASURE_DURATION_TYPE,
  GOALTARGET_MEASURE_OBSERVATION_PERIOD,
  GOALTARGET_MEASURE_SESSION_DURATION,
} from '../../config/measures';
import { SESSION_DATA_ITEMS } from '../../config/sessionCodes';
import { colors } from '../../ground/theme/themeTokens';
import { fetchActivityReportGoals } from '../../queries/observations/activityReport';
import { loadTargetHistoryItems } from '../../queries/targets/targetHistory';
import { listAbcReportRows } from '../../services/behaviors/abcObservations';
import { loadCategorizedInsights } from '../../services/notes/insights/loadCategorizedInsights';
import { buildSessionDataSentences } from '../../services/notes/narrative/buildSessionDataSentences';
import { isCountDetail, isDurationDetail } from '../../services/observations/scores';
import { isTarget, type TargetListItem } from '../../services/observations/TargetListItem';
import { EndObservationsService } from '../../services/sessions/ending/EndObservationsService';
import { scoreSessionRates } from '../../services/sessions/ending/scoreSessionRates';
import { percentScore } from '../../shared/measures/entries';
import { MEASURES } from '../../shared/measures/MEASURES';
import { buildAbcChartData } from '../../shared/observations/abcChartData';
import { useAbcObservationStore } from './useAbcObservationStore';

// Vitest hoists this call above the imports, so a module that imports `pushEndedSessionQueue` gets
// the stub from the start, and ending the session in these tests sends nothing through it.
vi.mock('../../services/sessions/submit/pushSessionQueue', () => ({
  pushEndedSessionQueue: vi.fn(async () => undefined),
}));

const { clinical, store, row, open, settle, summary, sessionId } = setUpCollectionSession();

/**
 * A partial override of the common figure: a key left out keeps that figure, whereas an explicit
 * `null` states that the place tells nothing yet or at all.
 */
interface Figures {
  listed?: number | null;
  opened?: number | null;
  charted?: number | null;
  stored?: number | null;
  history?: string | null;
  note?: string | null;
  /** The average of the activity report, which lists no behaviours and averages no rates. */
  reported?: number | null;
}

/**
 * `differs` holds in both phases. `differsWhileRunning` is laid over it and dropped once the
 * session has ended, so `mia-session-rate` has `charted: null` at first and 14 later.
 */
interface Measure {
  /**
   * Gets the id that `open` returned, with that target already open. It may return an array, whose
   * promises a plain `await` does not wait for; `settle` follows each call.
   */
  readonly record: (targetId: string) => unknown;
  /** Percent, seconds, a count or a rate; null for a measure without a value. */
  readonly figure: number | null;
  readonly history: string | null;
  readonly note: string | null;
  readonly differs?: Figures;
  readonly differsWhileRunning?: Figures;
}

// Trials are charted and reported once the end of the session has found enough of them.
const NOT_YET_FINAL: Figures = { charted: null, reported: null };
// The end of the session stores the sum or the average of the timings.
const NOT_YET_STORED: Figures = { stored: null };
const NOT_REPORTED: Figures = { reported: null };

/**
 * The keys are the names by which `row`, `open` and `storedFigure` find a target. Together their
 * measures must cover `MEASURES`, which the first test checks.
 */
const TARGETS: Readonly<Record<string, Measure>> = {
  'mia-trials': {
    // Two of three are correct: 66.7 percent, told as 67.
    record: (id) => [true, true, false].map((isCorrect) => store().addDttObservation(id, isCorrect)),
    figure: 67,
    history: '2/3 (67%)',
    note: '67%',
    differsWhileRunning: NOT_YET_FINAL,
  },
  'mia-prompted': {
    // The expected 1/4 needs exactly one independent level among the first four. Without prompt
    // levels nothing would be recorded, and `hasData` would fail.
    record: (id) =>
      row('mia-prompted')
        .promptLevels?.slice(0, 4)
        .map((level) => store().addPromptObservation(id, level.id, level.name, level.isIndependent)),
    figure: 25,
    history: '1/4 (25%)',
    note: '25%',
    differsWhileRunning: NOT_YET_FINAL,
  },
  'mia-steps': {
    // Each trial begins with a correct step, followed by the two answers listed here. That makes 2
    // of 3, 3 of 3 and 1 of 2, since `'na'` does not count as a step: 6 of 8, or 75 percent.
    record: (id) => {
      for (const lastAnswers of [[false, true] as const, [true, true] as const, [false, 'na'] as const]) {
        store().startNewTrial(id);
        // Read again after `startNewTrial`, because the steps must go to the new trial, which is
        // expected at the head of the list.
        const trialId = store().currentTrials[0]?.id ?? '';
        for (const [index, answer] of [true, ...lastAnswers].entries()) {
          store().collectTaskAnalysisStep(id, trialId, index + 1, answer);
        }
      }
    },
    figure: 75,
    history: '6/8 (75%)',
    note: '75%',
    differsWhileRunning: NOT_YET_FINAL,
  },
  'mia-count': {
    record: (id) => countTo(5, id),
    figure: 5,
    history: '5',
    note: '5',
  },
  'mia-total-duration': {
    // Each timing is cut to whole seconds before it is added: 20 + 75 + 30 = 125. Adding the
    // milliseconds first would give 126.3, so the lengths are chosen to tell the two ways apart.
    record: (id) => [20_400, 75_900, 30_000].map((length) => store().addDurationObservation(id, length)),
    figure: 125,
    history: '2:05',
    note: '2m 5s',
    differsWhileRunning: NOT_YET_STORED,
  },
  'mia-average-duration': {
    // The same cut timings, averaged and cut again: 125 / 3 = 41.67, told as 41. The mean of the
    // uncut lengths would be 42.1.
    record: (id) => [20_400, 75_900, 30_000].map((length) => store().addDurationObservation(id, length)),
    figure: 41,
    history: '0:41',
    note: '41s',
    differsWhileRunning: NOT_YET_STORED,
  },
  'mia-rate': {
    // Three events in one minute and four in half a minute: 7 / 1.5 = 4.67 a minute overall, while
    // the mean of the two rates is (3 + 8) / 2 = 5.5.
    record: (id) => [store().addRateObservation(id, 3, 60_000), store().addRateObservation(id, 4, 30_000)],
    figure: 4.67,
    history: '4.7/min',
    note: '4.67 Per Minute',
    // Where it is recorded, a target shows the mean of its periods' rates, elsewhere all events over the whole time; the two
    // are the same for periods of one length. The chart takes the one decimal of the history.
    differs: { ...NOT_REPORTED, listed: 5.5, opened: 5.5, charted: 4.7 },
    // Until the end of the session the number of periods is stored.
    differsWhileRunning: { stored: 2 },
  },
  'mia-session-rate': {
    // Seven events in the 30 minutes that `expectOneFigureThroughout` gives the session make 14 an
    // hour.
    record: (id) => countTo(7, id),
    figure: 14,
    history: '14/hr',
    note: '14 Per Hour',
    // It is recorded as a count, and shown as one there.
    differs: { ...NOT_REPORTED, listed: 7, opened: 7 },
    // Nobody knows yet how long the session will be.
    differsWhileRunning: { history: '—', charted: null, note: '7', stored: 7 },
  },
  'mia-throwing-frequency': {
    record: (id) => countTo(4, id),
    figure: 4,
    history: '4',
    note: '4',
    differs: NOT_REPORTED,
  },
  'mia-throwing-duration': {
    // Cut to whole seconds as for the skills: 20 + 75 = 95.
    record: (id) => [20_400, 75_900].map((length) => store().addDurationObservation(id, length)),
    figure: 95,
    history: '1:35',
    note: '1m 35s',
    differs: NOT_REPORTED,
    differsWhileRunning: { stored: null },
  },
  'mia-throwing-rate': {
    // The entries have no length of their own, so the session supplies the time: 3 events in 30
    // minutes are 6 an hour.
    record: (id) => [1, 2, 3].map(() => store().addRateObservation(id, 1, 0)),
    figure: 6,
    history: '6/hr',
    note: '6 Per Hour',
    differs: { ...NOT_REPORTED, listed: 3, opened: 3 },
    differsWhileRunning: { history: '—', charted: null, note: '3', stored: 3 },
  },
  'mia-throwing-abc': {
    // These events go through a store of their own and have no figure, so of this target only
    // `hasData` must be true. The time is now, so that the one-day chart at the end of the first
    // test includes the event.
    record: (goalId) =>
      useAbcObservationStore.getState().saveEvent({
        observationId: crypto.randomUUID(),
        goalId,
        encounterServiceId: sessionId(),
        patientId: clinical.id('mia'),
        performerId: clinical.id('clinician'),
        effectiveAtIso: new Date().toISOString(),
        comment: null,
        selections: [{ optionId: 'an antecedent', detail: null }],
        finished: true,
      }),
    figure: null,
    history: null,
    note: null,
  },
};

function countTo(count: number, targetId: string) {
  for (let counted = 0; counted < count; counted++) store().addCountObservation(targetId);
}

/**
 * Brings what a list item holds to the unit of `Measure.figure`. Durations are scored in
 * milliseconds there, and the check for `null` matters because `null / 1_000` would be 0, a figure
 * instead of none.
 */
function shownFigure({ formOfMeasureDetail: detail, totalTrials, score }: TargetListItem): number | null {
  if (isCountDetail(detail)) return totalTrials;
  return isDurationDetail(detail) && score !== null ? score / 1_000 : score;
}

/**
 * Reads the summary as it is stored, without the store's help. A quantity or an integer wins, even
 * when it is 0; otherwise the percentage is worked out from the ratio, such as 2 of 3 for 67.
 * Without a summary this comes down to `percentScore(0, 0)`.
 */
async function storedFigure(name: string): Promise<number | null> {
  const stored = await summary(name);
  const quantity = stored?.msemr_valuetypequantityvalue ?? stored?.kvtemr_valueinteger;
  if (quantity != null) return Number(quantity);
  const { msemr_valuerationumeratorvalue: correct, msemr_valueratiodenominatorvalue: trials } = stored ?? {};
  return percentScore(Number(correct ?? 0), Number(trials ?? 0));
}

async function chartedAndHistory({ id, formOfMeasure, formOfMeasureDetail, ratePeriod }: TargetListItem) {
  // Earlier sessions would add points of their own, and below only the first point and the first
  // item are looked at.
  const historyItems = (await loadTargetHistoryItems(id)).filter((item) => item.sessionId === sessionId());
  const { scoredPoints, durationIsMinutes } = computeScoreChartLayout({
    historyItems,
    measure: formOfMeasure,
    isTotalDuration: formOfMeasureDetail === 'duration_total',
    ratePeriod: ratePeriod === 'perHour' ? 1 : 0,
    rangeIdx: 1,
    viewportWidth: 300,
    reportRange: null,
    isTaskAnalysis: false,
    palette: colors.light,
  });
  const [point] = scoredPoints;
  // The chart may draw durations in minutes, so they are turned back into seconds: 125 s is drawn
  // as about 2.083 and 2.083 × 60 rounds to 125. Without a point the result is `undefined`, which
  // becomes `null` below.
  const charted = point && durationIsMinutes ? Math.round(point.score * 60) : point?.score;
  return { charted: charted ?? null, history: historyItems[0]?.scoreDisplay ?? null };
}

/** What the note tells of each target: of a skill in its sentence, of a behaviour where the barriers are listed. */
async function readNote(): Promise<(target: TargetListItem) => string | null> {
  // Works on the targets the store has listed, so `loadTargetsForSession` must have run before.
  // The insights are loaded once and the returned function only looks things up.
  const { insights } = await loadCategorizedInsights(sessionId(), store().listItems.filter(isTarget));
  const { byCode } = buildSessionDataSentences({
    templateType: 'directTreatment',
    participants: [],
    checklistItems: [],
    additionalActivities: [],
    techniques: [],
    selectedTechniqueIds: [],
    insights,
  });
  const sentence = byCode[SESSION_DATA_ITEMS.sessionInsights] ?? '';
  return ({ id, name, type }) => {
    if (type === 'behavior') return insights.find((insight) => insight.id === id)?.scoreString ?? null;
    // Takes what stands in the brackets after the name, so `Name (67%)` gives `67%`. A target that
    // the sentence does not mention gives `null`.
    return sentence.split(`${name} (`)[1]?.match(/^([^)]*)\)/)?.[1] ?? null;
  };
}

async function readReport(): Promise<(targetId: string) => number | null> {
  const goals = await fetchActivityReportGoals({
    learnerId: clinical.id('mia'),
    startDate: null,
    endDate: null,
  });
  const targets = goals.flatMap((goal) => goal.targets);
  return (id) => {
    const average = targets.find(({ targetId }) => targetId === id)?.averageScore ?? null;
    // Rounds as the other places do, 66.7 to 67, and leaves `null` as it is, where
    // `Math.round(null)` would be 0.
    return average && Math.round(average);
  };
}

async function expectOneFigure(measures: Readonly<Record<string, Measure>>, isRunning: boolean) {
  const stored = new Map<string, number | null>();
  // Must come before `rememberOneEntry`, which overwrites the very summaries that are read here.
  for (const name of Object.keys(measures)) stored.set(name, await storedFigure(name));
  if (isRunning) await rememberOneEntry();
  // Loads the list anew after the summaries were changed, so that the figures below cannot come
  // from what the store still held from recording.
  await store().loadTargetsForSession(sessionId(), isRunning ? 'in-progress' : null);
  const noted = await readNote();
  const reported = await readReport();
  for (const [name, measure] of Object.entries(measures)) {
    const { figure, history, note, differs, differsWhileRunning } = measure;
    const listed = row(name);
    // Makes this target the `currentTarget` that `opened` is read from.
    await open(name);
    const told = {
      hasData: listed.hasObservations,
      listed: shownFigure(listed),
      opened: shownFigure(store().currentTarget as TargetListItem),
      ...(await chartedAndHistory(listed)),
      note: noted(listed),
      stored: stored.get(name),
      reported: reported(listed.id),
    };
    const one = {
      listed: figure,
      opened: figure,
      charted: figure,
      stored: figure,
      reported: figure,
      history,
      note,
    };
    // Later spreads win: the common figure, then the lasting differences, then those of the
    // running session. Spreading `false` or `undefined` adds nothing.
    const expected = { hasData: true, ...one, ...differs, ...(isRunning && differsWhileRunning) };
    // A soft expectation lets the loop go on, so that one run names every target that disagrees,
    // with its phase.
    expect.soft(told, `${name}, ${isRunning ? 'running' : 'ended'}`).toEqual(expected);
  }
}

/** Until the end of the session a summary tells what the device knew that wrote it last. */
async function rememberOneEntry(): Promise<void> {
  // The summaries are made wrong on purpose. A place that relied on them instead of the entries
  // would tell 1 for `mia-count`, where 5 is expected, and be found out.
  const { Count, DTTGoal, Prompt, TotalDuration, AverageDuration } = OBSERVATION_CODE_IDS;
  await clinical.rows(
    `UPDATE msemr_observation SET msemr_valueratiodenominatorvalue = 1 WHERE msemr_valueboolean = 1 OR msemr_code_id IN (?, ?)`,
    DTTGoal,
    Prompt,
  );
  await clinical.rows(
    'UPDATE msemr_observation SET msemr_valuetypequantityvalue = 1 WHERE msemr_code_id = ?',
    Count,
  );
  // Another device has stated that nothing happened in that hour.
  await clinical.rows(
    `UPDATE msemr_observation SET msemr_valuetypequantityvalue = 0, msemr_valuerationumeratorvalue = 1,
       kvtemr_valueinteger = 3600 WHERE msemr_code_id IN (?, ?)`,
    TotalDuration,
    AverageDuration,
  );
}

async function expectOneFigureThroughout(measures: Readonly<Record<string, Measure>>) {
  // The report would average what earlier sessions recorded.
  await clinical.rows('DELETE FROM msemr_observation');
  // Fixes the length on which the rates over the session rest; the expected 14 and 6 an hour hold
  // for 30 minutes only.
  await clinical.rows(
    "UPDATE kvt_encounterassignment SET statuscode = 'InProgress', kvt_duration = 30 WHERE id = ?",
    sessionId(),
  );
  for (const [name, { record }] of Object.entries(measures)) {
    await record(await open(name));
    // Lets the writes of one target finish before the next one is opened, and before the summaries
    // are read.
    await settle();
  }
  await expectOneFigure(measures, true);
  // The figures expected afterwards still rest on the 30 minutes, so the scheduled end must stay.
  await EndObservationsService.endObservations({ encounterServiceId: sessionId(), keepScheduledEnd: true });
  await expectOneFigure(measures, false);
}

it('every place tells the same figure of a target, whatever its measure', async () => {
  await expectOneFigureThroughout(TARGETS);
  // The targets come from `practice-server/seed/addTargets.ts`.
  const kinds = Object.keys(TARGETS).map((name) => row(name).formOfMeasureDetail);
  // Compared as sets, in both directions: a measure that is added to `MEASURES` fails here until a
  // target in `TARGETS` records it.
  expect(new Set(kinds), 'measures that are recorded here').toEqual(new Set(Object.keys(MEASURES)));
  const abcRows = await listAbcReportRows(clinical.id('mia-throwing-abc'));
  const { report } = buildAbcChartData(abcRows, { days: 1, nowMs: Date.now() });
  expect(report.observationCount).toBe(1);

  // The session was twice as long, as it turns out.
  await clinical.rows('UPDATE kvt_encounterassignment SET kvt_duration = 60 WHERE id = ?', sessionId());
  // Scores the ended session again with the new length. Only measures over the session may change:
  // 7 events in 60 minutes are 7 an hour instead of 14, and 125 seconds stay 125.
  await scoreSessionRates(sessionId());
  for (const [name, { figure }] of Object.entries(TARGETS)) {
    const { isOverSession } = MEASURES[row(name).formOfMeasureDetail];
    expect
      .soft(await storedFigure(name), `${name}, corrected`)
      .toBe(isOverSession ? Number(figure) / 2 : figure);
  }
});

it('the same holds for behaviours that are averaged, or observed in periods', async () => {
  // From here on the duration of the behaviour is averaged instead of summed.
  await clinical.rows(
    'UPDATE kvtemr_goaltarget SET kvtemr_detailinteger = 0 WHERE kvtemr_measure_id = ?',
    GOALTARGET_MEASURE_DURATION_TYPE,
  );
  await clinical.rows(
    'UPDATE kvtemr_goaltarget SET kvtemr_measure_id = ?, kvtemr_detailinteger = 60 WHERE kvtemr_measure_id = ?',
    GOALTARGET_MEASURE_OBSERVATION_PERIOD,
    GOALTARGET_MEASURE_SESSION_DURATION,
  );
  // The list must carry the changed measures before anything is recorded or opened.
  await store().loadTargetsForSession(sessionId(), 'in-progress');
  await expectOneFigureThroughout({
    'mia-throwing-duration': {
      // The timings count as 20 and 75 seconds; their mean of 47.5 is cut to 47, not rounded to
      // 48.
      record: (id) => [20_400, 75_900].map((length) => store().addDurationObservation(id, length)),
      figure: 47,
      history: '0:47',
      note: '47s',
      differs: NOT_REPORTED,
      differsWhileRunning: { stored: null },
    },
    'mia-throwing-rate': {
      // Six events in two minutes are 180 an hour. Both periods have the same length, so the list
      // and the opened target agree with the rest and need no exception.
      record: (id) => [store().addRateObservation(id, 3, 60_000), store().addRateObservation(id, 3, 60_000)],
      figure: 180,
      history: '180/hr',
      note: '180 Per Hour',
      differs: NOT_REPORTED,
      differsWhileRunning: { stored: 2 },
    },
  });
});
