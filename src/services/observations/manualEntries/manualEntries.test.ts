/*
 * Exercises data entered by hand from end to end: a target is loaded, values are saved for it, and
 * the result is read back through the history list, through loadDataPoint or as raw rows. The
 * database is reset before each test, and its fixtures are looked up by name. Most saves go
 * through one helper that fills in date, note and phase, so a test names just the values it is
 * about. Where the point is what gets sent to other devices, the queue of changes is inspected as
 * well.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import {
  ACTIVE_DTT_OBSERVATION_CATEGORY_ID,
  BASELINE_DTT_OBSERVATION_CATEGORY_ID,
  DTT_NO_ID,
  DTT_YES_ID,
  OBSERVATION_CODE_IDS,
} from '../../../config/clinicalIds';
import type { SqlRow } from '../../../database/base/types';
import { formatDate } from '../../../ground/dates/formatDates';
import { loadTargetHistoryItems } from '../../../queries/targets/targetHistory';
import type { RecordedForm } from '../../../shared/measures/Measure';
import type { ObservationComponent } from '../scores';
import { type DataPointValues, editableValues, isCompleteDataPoint } from './dataPointValues';
import { loadDataPoint } from './loadDataPoint';
import { loadRecordableTarget } from './loadRecordableTarget';
import { deleteManualDataPoint, saveManualDataPoint } from './saveManualDataPoint';

const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());
// The time zone test stubs TZ; left in place, it would shift the dates of the tests that follow.
afterEach(() => vi.unstubAllEnvs());

/**
 * Entries can share the id 'new' because writeDataPointEntries chooses a row by the place in the
 * list, not by this id.
 */
const entry = (part: Partial<ObservationComponent>): ObservationComponent => ({
  id: 'new',
  observationId: '',
  timestamp: '',
  sequence: 1,
  ...part,
});
const NOTHING: DataPointValues = { entries: [], trials: [], total: null };

/**
 * Loads in the active phase, so a task analysis comes with its taught steps rather than the whole
 * chain. An unknown name fails here instead of as a puzzling null later.
 */
async function recordable(name: string, form: RecordedForm) {
  const loaded = await loadRecordableTarget(clinical.id(name), form, ACTIVE_DTT_OBSERVATION_CATEGORY_ID);
  if (!loaded) throw new Error(`no target ${name}`);
  return loaded.target;
}
/**
 * Without an id this inserts; with one it changes that data point. It passes no `shown`, so a
 * change rewrites values and date, whatever was stored before.
 */
async function save(
  name: string,
  form: RecordedForm,
  values: Partial<DataPointValues>,
  id: string | null = null,
  note = 'At school',
) {
  const target = await recordable(name, form);
  // Half past three in the afternoon of 5 March (months count from 0), so that a time of day is
  // there to be dropped: what is stored must be the start of the day.
  const date = new Date(2026, 2, 5, 15, 30);
  const categoryId = target.observationCategoryId ?? null;
  return saveManualDataPoint({ ...NOTHING, ...values, id, target, date, note, categoryId });
}

// The scores worked out: 65 s + 5 s = 70 s, shown as 1:10; (60 s + 30 s) / 2 = 45 s, shown as
// 0:45; 6 in 120 000 ms is 6 in 2 minutes, so 3/min. A total of 85 has no trials behind it and
// shows as a bare percentage, and a count of 0 is a real value, not a missing one.
it.each<[string, RecordedForm, Partial<DataPointValues>, score: string]>([
  ['mia-trials', 'dtt', { entries: [entry({ isCorrect: true }), entry({ isCorrect: false })] }, '1/2 (50%)'],
  ['mia-trials', 'dtt', { total: 85 }, '85%'],
  ['mia-count', 'count', { total: 0 }, '0'],
  [
    'mia-total-duration',
    'duration',
    { entries: [entry({ durationMs: 65_000 }), entry({ durationMs: 5_000 })] },
    '1:10',
  ],
  [
    'mia-average-duration',
    'duration',
    { entries: [entry({ durationMs: 60_000 }), entry({ durationMs: 30_000 })] },
    '0:45',
  ],
  ['mia-rate', 'rate', { entries: [entry({ value: 6, durationMs: 120_000 })] }, '3/min'],
])('shows %s, entered by hand, in the history of the target', async (name, form, values, score) => {
  const id = await save(name, form, values);
  const items = await loadTargetHistoryItems(clinical.id(name));
  expect(items.find((item) => item.id === id)).toMatchObject({
    scoreDisplay: score,
    isComplete: true,
    isActiveData: true,
    noteText: 'At school',
    performerId: clinical.id('clinician'),
    sessionId: null,
  });
});

// A rate needs both a count and a time. The count is tested for being there, not for being above
// zero: nothing happening in a minute is a valid observation.
it.each<[string, Partial<ObservationComponent>, boolean]>([
  ['its count', { durationMs: 60_000 }, false],
  ['its time', { value: 0 }, false],
  ['nothing, though its count is zero', { value: 0, durationMs: 60_000 }, true],
])('waits, in a rate, for %s', (_case, period, isComplete) => {
  const values = { ...NOTHING, entries: [entry(period)] };
  expect(isCompleteDataPoint({ formOfMeasureDetail: 'rate_observation_period' }, values)).toBe(isComplete);
});

// Follows one data point through its life: inserted with two trials, corrected to one, then
// deleted.
it('dates an entry by the day, for its learner, with its trials behind it', async () => {
  const id = await save('mia-trials', 'dtt', {
    entries: [entry({ isCorrect: true }), entry({ isCorrect: false })],
  });
  const [stored] = await clinical.rows('SELECT * FROM msemr_observation WHERE id = ?', id);
  // Local midnight written as UTC in the form of the column. Five hours behind UTC,
  // 2026-03-05T05:00:00.000Z becomes 2026-03-05 05:00:00.
  const midnight = new Date(2026, 2, 5).toISOString().slice(0, 19).replace('T', ' ');
  expect(stored).toMatchObject({
    msemr_code_id: OBSERVATION_CODE_IDS.DTTGoal,
    msemr_effectivetypedatetime: midnight,
    msemr_subjecttypepatient_id: clinical.id('mia'),
    kvt_encounterservice_id: null,
  });
  const answers =
    'SELECT msemr_obscomponentcode_id AS answer FROM msemr_observationcomponent WHERE msemr_observation_id = ? ORDER BY kvt_sequence';
  expect(await clinical.rows(answers, id)).toEqual([{ answer: DTT_YES_ID }, { answer: DTT_NO_ID }]);

  // One trial is saved over two: the surplus row has to go, or the denominator would still be 2.
  await save('mia-trials', 'dtt', { entries: [entry({ isCorrect: true })] }, id);
  const dataPoint = await loadDataPoint(id, await recordable('mia-trials', 'dtt'));
  expect(dataPoint).toMatchObject({ numerator: 1, denominator: 1, entries: [{ isCorrect: true }] });

  // The trials must go with their observation; otherwise they would stay behind with nothing to
  // belong to.
  await deleteManualDataPoint(id);
  expect(await clinical.rows(answers, id)).toEqual([]);
  expect(await loadDataPoint(id, await recordable('mia-trials', 'dtt'))).toBeNull();
});

// The form is filled with 1 of 2 correct and the note 'At school'. Meanwhile the data point
// becomes 3 of 4 with the same note. What the form then saves is compared with what it was filled
// from, not with what is stored now.
it('changes only what was changed on a form that was filled before others corrected the data point', async () => {
  const answers = (...correct: boolean[]) => ({
    entries: correct.map((isCorrect, index) => entry({ id: String(index), isCorrect })),
  });
  await save('mia-trials', 'dtt', { total: 85 }, null, 'At school, left early');
  const id = await save('mia-trials', 'dtt', answers(true, false));
  const target = await recordable('mia-trials', 'dtt');
  const read = async () => {
    const dataPoint = await loadDataPoint(id, target);
    if (!dataPoint) throw new Error('no data point');
    return dataPoint;
  };
  const shownPoint = await read();
  const shown = { date: new Date(2026, 2, 5), note: 'At school', values: shownPoint };
  // The order of the spread matters: the loaded point brings a date and a note of its own, and
  // that note is an object with a text, while a form holds a plain string.
  const form = { ...shownPoint, id, target, date: shown.date, note: shown.note, categoryId: null, shown };
  await save('mia-trials', 'dtt', answers(true, true, true, false), id);
  // Empties the queue of the saves so far, so that the check below sees the changes of the next
  // save alone.
  await clinical.clearQueue();

  // Values and date equal those in `shown`, so neither is written and the 3 of 4 survive. The note
  // alone differs.
  await saveManualDataPoint({ ...form, note: 'At school, left early' });
  expect(await read()).toMatchObject({
    numerator: 3,
    denominator: 4,
    note: { text: 'At school, left early' },
  });
  // A single update of the observation: no trial was rewritten or dated again.
  expect(await clinical.queued()).toEqual(['update msemr_observation']);

  // Now the values differ from `shown`, so they replace the stored four trials. The note was
  // changed on both sides since 'At school', so the stored text is kept and 'Ill' is added on a
  // line of its own.
  await saveManualDataPoint({ ...form, ...answers(true, true), note: 'Ill' });
  expect(await read()).toMatchObject({
    numerator: 2,
    denominator: 2,
    entries: [{}, {}],
    note: { text: 'At school, left early\nIll' },
  });
});

// Two devices start from the same two stored trials and each add a third. If they gave it
// different ids, a sync would leave both rows and count the trial twice.
it('gives the trials of a data point the same rows on every device', async () => {
  const trials = { entries: [true, false, true].map((isCorrect) => entry({ isCorrect })) };
  const id = await save('mia-trials', 'dtt', { entries: trials.entries.slice(0, 2) });
  const stored = await clinical.rows('SELECT * FROM msemr_observation WHERE id = ?', id);
  const rows = await clinical.rows(
    'SELECT * FROM msemr_observationcomponent WHERE msemr_observation_id = ?',
    id,
  );
  // Plays a fresh device: empties the database, puts back the observation with its two trials,
  // then saves three. Sorting makes the comparison one of what was written, not of its order.
  const correctOnNewDevice = async () => {
    await clinical.reset();
    await clinical.put('msemr_observation', stored[0] as SqlRow & { id: string });
    for (const row of rows) await clinical.put('msemr_observationcomponent', row as SqlRow & { id: string });
    await save('mia-trials', 'dtt', trials, id);
    const changes = await clinical.queuedChanges();
    return changes.map(({ operation, recordId }) => `${operation} ${recordId}`).sort();
  };
  const changes = await correctOnNewDevice();
  // The first two trials keep their rows, so just the third is inserted.
  expect(changes.filter((change) => change.startsWith('insert'))).toHaveLength(1);
  expect(await correctOnNewDevice()).toEqual(changes);
});

// Both data points are dated at midnight in New York. Read further west, that moment falls on the
// evening before: 5 March 05:00 UTC is 4 March 21:00 in Los Angeles. The day shown must still be
// the one on which the data were taken.
it('keeps data on their day for whoever works in another time zone', async () => {
  vi.stubEnv('TZ', 'America/New_York');
  const byHand = await save('mia-trials', 'dtt', { total: 85 });
  const inSession = 'zero of a session';
  // 04:00 UTC is midnight in New York on 1 November, while summer time still holds. The clock goes
  // back later that day, so the session start set below, 04:30 UTC on the 2nd, is 23:30 on the
  // 1st, 24.5 hours after that midnight.
  await clinical.rows(
    `INSERT INTO msemr_observation (id, kvt_target_id, kvt_encounterservice_id, msemr_code_id, statecode,
       msemr_effectivetypedatetime)
     SELECT ?, ?, id, ?, 'Active', '2026-11-01T04:00:00.000Z' FROM kvt_encounterassignment WHERE id = ?`,
    ...[inSession, clinical.id('mia-trials'), OBSERVATION_CODE_IDS.DTTGoal, clinical.id('session-ready')],
  );
  // Half an hour before the next midnight: that day has 25 hours.
  await clinical.rows(
    "UPDATE kvt_encounterassignment SET kvt_periodstart = '2026-11-02 04:30:00' WHERE id = ?",
    clinical.id('session-ready'),
  );
  for (const zone of ['America/New_York', 'America/Los_Angeles', 'Pacific/Honolulu']) {
    vi.stubEnv('TZ', zone);
    const items = await loadTargetHistoryItems(clinical.id('mia-trials'));
    const target = await recordable('mia-trials', 'dtt');
    for (const [id, day] of [
      [byHand, '3/05/26'],
      [inSession, '11/01/26'],
    ] as const) {
      // The history list and loadDataPoint have to agree on the day. An item that isn't found
      // gives undefined and fails the comparison.
      const dates = [items.find((item) => item.id === id)?.date, (await loadDataPoint(id, target))?.date];
      expect(dates.map((date) => date && formatDate(date))).toEqual([day, day]);
    }
  }
});

// The expected single step is the taught part of the chain in the active phase. One independent
// answer out of one gives the score of 100.
it('stores the trials of a task analysis with an answer for each step that is taught', async () => {
  const target = await recordable('mia-chain', 'taskAnalysis');
  expect(target.taskAnalysisSteps).toHaveLength(1);
  const steps = (target.taskAnalysisSteps ?? []).map((step) => ({
    id: 'new',
    goalTargetId: step.id,
    stepNumber: step.stepNumber,
    description: step.description,
    result: 'independent' as const,
  }));
  const trial = {
    id: 'new',
    observationId: target.id,
    trialNumber: 1,
    status: 'completed',
    timestamp: '',
    steps,
  } as const;
  const id = await save('mia-chain', 'taskAnalysis', { trials: [trial] });
  const stored = await loadDataPoint(id, target);
  expect(stored).toMatchObject({
    numerator: 1,
    denominator: 1,
    trials: [{ trialNumber: 1, status: 'completed', score: 100 }],
  });
  // The steps that aren't taught yet don't stand in the way of a correction.
  expect(stored && isCompleteDataPoint(target, stored)).toBe(true);

  // Another device that corrects the same data point gives its answers the same rows.
  const answers = () =>
    clinical.rows(
      'SELECT id FROM kvt_goaltargetobservation WHERE kvt_observationcomponent_id IN (SELECT id FROM msemr_observationcomponent WHERE msemr_observation_id = ?)',
      id,
    );
  const own = await answers();
  const [observation] = await clinical.rows('SELECT * FROM msemr_observation WHERE id = ?', id);
  // Just the observation is put back, without its trial or answers, so the save below has to make
  // up every id afresh. The id of an answer is derived from that of its trial, and that one from
  // the observation and the place.
  await clinical.reset();
  await clinical.put('msemr_observation', observation as SqlRow & { id: string });
  await save('mia-chain', 'taskAnalysis', { trials: [trial] }, id);
  // Guards the next check, since two empty lists would be equal too.
  expect(own).toHaveLength(1);
  expect(await answers()).toEqual(own);
});

// In the active phase this chain has a single step to ask for, so more than one shows that
// baseline brings the untaught ones. The capitals must not make the category pass for another
// phase.
it('shows all steps of a data point from baseline, whose category may be stored in capitals', async () => {
  const stepsIn = async (categoryId: string) => {
    const loaded = await loadRecordableTarget(clinical.id('mia-chain'), 'taskAnalysis', categoryId);
    return loaded?.target.taskAnalysisSteps?.length;
  };
  const steps = await stepsIn(BASELINE_DTT_OBSERVATION_CATEGORY_ID);
  expect(steps).toBeGreaterThan(1);
  expect(await stepsIn(BASELINE_DTT_OBSERVATION_CATEGORY_ID.toUpperCase())).toBe(steps);
});

// Both added steps are stored with sequence 4. Taken as they are, two steps would share a number,
// and an answer given by number could land on the wrong one.
it('asks for each step by a number of its own after two devices have each added one', async () => {
  const [step] = await clinical.rows(
    'SELECT * FROM kvtemr_goaltarget WHERE id = ?',
    clinical.id('mia-steps-step-3'),
  );
  for (const id of ['added here', 'added there']) {
    await clinical.put('kvtemr_goaltarget', { ...step, id, kvt_sequence: 4, kvtemr_detailtext: id });
  }
  const { taskAnalysisSteps = [] } = await recordable('mia-steps', 'taskAnalysis');
  expect(taskAnalysisSteps.map(({ stepNumber }) => stepNumber)).toEqual([1, 2, 3, 4, 5]);
});

// With 2 of 3 stored and no trials, three entries are made up: two correct ones, then an incorrect
// one. The order in which they really came isn't known.
it('lets trials be corrected of which only the score was stored', async () => {
  const target = await recordable('mia-trials', 'dtt');
  const values = editableValues(target, { ...NOTHING, numerator: 2, denominator: 3 });
  expect(values.entries.map(({ isCorrect }) => isCorrect)).toEqual([true, true, false]);
});

// An episode of 0 ms counts as unanswered, unlike a count of 0. The check comes before anything is
// written, so the queue stays empty.
it('stores nothing that is incomplete', async () => {
  const unanswered = { entries: [entry({ durationMs: 0 })] };
  await expect(save('mia-total-duration', 'duration', unanswered)).rejects.toThrow('no value to store');
  expect(await clinical.queued()).toEqual([]);
});
