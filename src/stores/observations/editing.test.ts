/*
 * Checks what correcting recorded data does to the store and to the database behind it. Most cases
 * open a target, record or insert data, enter edit mode, change the edit lists and call saveEdits.
 * They then compare the list row with the stored entries and summary, often after reopening the
 * target so that the values come from the database. Recorded data has to settle before edit mode
 * begins, as the edits start from what is there by then. The last group checks how a correction
 * changes the validation status of a declined session.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpCollectionSession } from '../../../tests/support/collectionSession';
import { DTT_NO_ID, DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { TA_NO_ID } from '../../config/taskAnalysis';
import { databaseService } from '../../database/databaseService';
import { getAssignmentStatusForEncounter } from '../../queries/sessions/sessions';
import { savePromptingWorkflow } from '../../queries/targets/promptingWorkflow';
import type { UnstorableTaskAnalysisAnswersError } from '../../services/observations/UnstorableTaskAnalysisAnswersError';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import {
  PROMPT_FADING_WITHIN_TRIALS_ID,
  PROMPT_STRATEGY_MOST_TO_LEAST_ID,
} from '../../shared/targets/promptLevels';
import { useSessionsStore } from '../sessions/useSessionsStore';
import { useAbcObservationStore } from './useAbcObservationStore';
import { useDataCollectionStore } from './useDataCollectionStore';

/**
 * One session serves the whole file; its helpers read targets, stored entries and summaries by
 * names such as "mia-trials".
 */
const session = setUpCollectionSession();
const { clinical, store, row, open, settle, summary, entries } = session;

describe('correcting trials', () => {
  beforeEach(async () => {
    const id = await open('mia-trials');
    // Two correct trials and an incorrect one, in this order: the cases below count on 2 of 3 and
    // on the last answer being No.
    for (const isCorrect of [true, true, false]) store().addDttObservation(id, isCorrect);
    await settle();
    store().enterEditMode();
  });

  // The list runs from the oldest trial to the newest, so index 0 is the first one recorded. The
  // id is looked up at each call; a missing index gives an empty id.
  const idAt = (index: number) => store().editComponents[index]?.id ?? '';

  it('stores what was added, changed and removed, and scores the session anew', async () => {
    // Kept to compare with at the end: the trial at index 1 isn't touched by the edits.
    const before = await entries('mia-trials');
    expect(store().isEditDirty()).toBe(false);
    store().addEditDttComponent();
    // Indexes 0 to 3 now hold Yes, Yes, No and the added trial. The last two are set to Yes before
    // the first is removed, since removing it earlier would move the others down by one. What
    // remains is 3 correct of 3, a score of 100.
    store().setEditDttCorrect(idAt(3), true);
    store().setEditDttCorrect(idAt(2), true);
    store().removeEditComponent(idAt(0));
    // The trials that stay are numbered again without a gap while still being edited.
    expect(store().editComponents.map(({ sequence }) => sequence)).toEqual([1, 2, 3]);
    expect(store().isEditDirty()).toBe(true);

    expect(await store().saveEdits()).toBe(true);
    expect(store()).toMatchObject({ isEditMode: false, originalEditSnapshot: '' });
    expect(row('mia-trials')).toMatchObject({ totalTrials: 3, correctTrials: 3, score: 100 });
    const after = await entries('mia-trials');
    expect(after).toHaveLength(3);
    expect(after.every((entry) => entry.msemr_obscomponentcode_id === DTT_YES_ID)).toBe(true);
    // The added one comes last, whichever were removed.
    expect(after.map((entry) => entry.kvt_addedaftersession)).toEqual([0, 0, 1]);
    // Asks only that no number occurs twice, not which numbers are stored.
    expect(new Set(after.map((entry) => entry.kvt_sequence)).size).toBe(3);
    // The trial that stayed as it was keeps its time.
    expect(after).toContainEqual(before[1]);
    expect(await summary('mia-trials')).toMatchObject({
      msemr_valuerationumeratorvalue: 3,
      msemr_valueratiodenominatorvalue: 3,
    });
  });

  // The last trial is corrected first and the first trial after it. If the latest correction
  // counted as the latest answer, the row would say No.
  it('leaves the last answer the last one', async () => {
    store().setEditDttCorrect(idAt(2), true);
    await store().saveEdits();
    store().enterEditMode();
    store().setEditDttCorrect(idAt(0), false);
    await store().saveEdits();
    // Loaded anew, so that the response is worked out from what was stored and not left over in
    // the store.
    await store().loadTargetsForSession(session.sessionId());
    expect(row('mia-trials').lastResponse).toBe('Yes');
  });

  it('keeps every edit and stores none when a single one fails', async () => {
    store().removeEditComponent(idAt(0));
    store().setEditDttCorrect(idAt(1), true);
    const edits = store().editComponents;
    // Fails just the next transaction. The edits must share it: one written outside would show
    // among the stored codes below.
    vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('disk full'));
    await expect(store().saveEdits()).rejects.toThrow('disk full');
    expect(store()).toMatchObject({ isEditMode: true, editComponents: edits });
    expect((await entries('mia-trials')).map((entry) => entry.msemr_obscomponentcode_id)).toEqual([
      DTT_YES_ID,
      DTT_YES_ID,
      DTT_NO_ID,
    ]);
  });

  it('keeps the edits, and stores none, once another device has submitted the session', async () => {
    store().removeEditComponent(idAt(0));
    // Written straight to the database, so the store doesn't know of it when it begins to save.
    await clinical.rows(
      "UPDATE kvt_encounterassignment SET statuscode = 'Submitted' WHERE id = ?",
      session.sessionId(),
    );
    await expect(store().saveEdits()).rejects.toThrow('has been submitted');
    // Two trials are left in the edits and three in the database: neither side has taken over the
    // other's state.
    expect(store()).toMatchObject({ isEditMode: true, editComponents: { length: 2 } });
    expect(await entries('mia-trials')).toHaveLength(3);
  });

  it('shows nothing of them in a session that was opened while they were saved', async () => {
    store().removeEditComponent(idAt(0));
    // Not awaited yet: the other session has to load while the save is still under way.
    const saved = store().saveEdits();
    await store().loadTargetsForSession(clinical.id('session-ready'));
    expect(await saved).toBe(true);
    expect(store().isEditMode).toBe(false);
    // These are the figures of the session opened last; the two trials left by the edit must not
    // appear on its row.
    expect(row('mia-trials')).toMatchObject({ totalTrials: 5, correctTrials: 4 });
  });

  it('keeps them excluded, also when none of the former ones is left', async () => {
    // Marks the recorded data as excluded. With the former trials all removed, the new one has no
    // neighbour to take that status from, yet the summary has to keep it.
    await clinical.rows("UPDATE msemr_observation SET msemr_status = 'entered-in-error'");
    for (const { id } of store().editComponents) store().removeEditComponent(id);
    store().addEditDttComponent();
    // After the removals the added trial is alone in the list and therefore at index 0.
    store().setEditDttCorrect(idAt(0), true);
    expect(await store().saveEdits()).toBe(true);
    expect(await summary('mia-trials')).toMatchObject({
      msemr_status: 'entered-in-error',
      msemr_valueratiodenominatorvalue: 1,
    });
  });

  // Unlike in the case before, no trial is added, so there is nothing left for a summary to stand
  // on.
  it('removes the summary with the last trial', async () => {
    for (const { id } of store().editComponents) store().removeEditComponent(id);
    expect(await store().saveEdits()).toBe(true);
    expect(await summary('mia-trials')).toBeUndefined();
    expect(row('mia-trials')).toMatchObject({ totalTrials: 0, hasObservations: false });
  });
});

it('takes a trial from before prompting began for what it was corrected to', async () => {
  const id = await open('mia-trials');
  // Recorded before the target has a prompting workflow, so this trial is stored with a plain
  // answer and no prompt level.
  store().addDttObservation(id, true);
  await settle();
  const workflow = {
    fadingId: PROMPT_FADING_WITHIN_TRIALS_ID,
    strategyId: PROMPT_STRATEGY_MOST_TO_LEAST_ID,
  };
  await savePromptingWorkflow(id, { changes: workflow });
  // Loaded and opened again, because the prompt levels come with the target and it was opened
  // before the workflow existed.
  await store().loadTargetsForSession(session.sessionId());
  await open('mia-trials');
  const levels = store().currentTarget?.promptLevels ?? [];
  // The trial began as correct, so this order changes the answer in each round: from correct to
  // incorrect, and back. The other order would start with a correction that changes nothing.
  for (const isCorrect of [false, true]) {
    const { id: levelId = '', name = '' } = levels.find((level) => level.isIndependent === isCorrect) ?? {};
    store().enterEditMode();
    store().updateEditPromptLevel(store().editComponents[0]?.id ?? '', levelId, name, isCorrect);
    expect(await store().saveEdits()).toBe(true);
    await store().loadTargetsForSession(session.sessionId());
    await open('mia-trials');
    // True becomes 1 and false 0, the number of correct trials out of one.
    const correct = Number(isCorrect);
    expect(row('mia-trials')).toMatchObject({ totalTrials: 1, correctTrials: correct });
    expect(await summary('mia-trials')).toMatchObject({ msemr_valuerationumeratorvalue: correct });
    // Emptied, it would come back with the next sync.
    const answer = isCorrect ? DTT_YES_ID : DTT_NO_ID;
    expect(await entries('mia-trials')).toMatchObject([{ msemr_obscomponentcode_id: answer }]);
  }
});

it('never stores the edits of one target on another that was opened since', async () => {
  await open('mia-count');
  store().enterEditMode();
  store().addEditCountComponent();
  // Opening another target leaves the count edits behind. The save that follows must find nothing
  // to store on the target that is open now.
  await open('mia-trials');
  await store().saveEdits();
  expect(await entries('mia-trials')).toEqual([]);
  expect(store()).toMatchObject({ isEditMode: false, editComponents: [] });
});

// The store is given milliseconds and the summary holds seconds: 20,000 is corrected to 25,000,
// and 25 is expected.
it('keeps a corrected time among the data that count, also a single one', async () => {
  const id = await open('mia-total-duration');
  store().addDurationObservation(id, 20_000);
  await settle();
  store().enterEditMode();
  store().updateEditDurationValue(store().editComponents[0]?.id ?? '', 25_000);
  expect(await store().saveEdits()).toBe(true);
  expect(await summary('mia-total-duration')).toMatchObject({
    msemr_valuetypequantityvalue: 25,
    msemr_status: 'final',
  });
});

it('counts what a sync brought while counts were corrected', async () => {
  const id = await open('mia-count');
  store().addCountObservation(id);
  await settle();
  store().enterEditMode();
  // Inserted after edit mode began, so the edit list doesn't hold it. One recorded, one brought
  // and one added make 3; a save that stored just the edit list's count would say 2.
  await clinical.put('msemr_observationcomponent', {
    id: 'brought',
    msemr_observation_id: session.summaryId('mia-count'),
  });
  store().addEditCountComponent();
  expect(await store().saveEdits()).toBe(true);
  expect(await summary('mia-count')).toMatchObject({ msemr_valuetypequantityvalue: 3 });
  expect(row('mia-count').totalTrials).toBe(3);
  expect(store().currentComponents).toHaveLength(3);
});

it('corrects trials that an older device stored as observations of their own', async () => {
  // Such a trial is one observation with its own code and 1 of 1 as its value, without a component
  // beneath it. Its own id is therefore the one that the edits use.
  const put = (id: string, target: string, codeId: string) =>
    clinical.put('msemr_observation', {
      id,
      kvt_encounterservice_id: session.sessionId(),
      kvt_target_id: clinical.id(target),
      msemr_code_id: codeId,
      msemr_valuerationumeratorvalue: 1,
      msemr_valueratiodenominatorvalue: 1,
    });
  await put('older', 'mia-trials', OBSERVATION_CODE_IDS.DTTGoal);
  await open('mia-trials');
  store().enterEditMode();
  store().setEditDttCorrect('older', false);
  expect(await store().saveEdits()).toBe(true);
  // Opened again, so that the corrected answer is read back from the database.
  await open('mia-trials');
  expect(store().currentComponents).toMatchObject([{ id: 'older', isCorrect: false }]);
  expect(row('mia-trials')).toMatchObject({ totalTrials: 1, correctTrials: 0 });

  // The same form with a prompt code: here the correction has to store a level besides the answer.
  await put('prompted', 'mia-prompted', OBSERVATION_CODE_IDS.Prompt);
  await open('mia-prompted');
  store().enterEditMode();
  store().updateEditPromptLevel('prompted', clinical.id('prompt-gesture'), 'Gesture', false);
  expect(await store().saveEdits()).toBe(true);
  await open('mia-prompted');
  expect(store().currentComponents).toMatchObject([
    { id: 'prompted', promptLevelId: clinical.id('prompt-gesture'), isCorrect: false },
  ]);
});

describe('correcting a task analysis', () => {
  // Read at each call, as adding and removing change the list. An added trial stands at the end:
  // index 0 without earlier trials, index 1 behind one.
  const trialIds = () => store().editTrials.map(({ id }) => id);
  // The target has three steps, and a trial needs an answer to each before it is complete.
  const answerAll = (trialId: string, result: 'independent' | 'notCompleted' | 'na') => {
    for (const step of [1, 2, 3]) store().setEditStepResult(trialId, step, result);
  };

  it('adds a trial to a target without data, and answers a step anew', async () => {
    await open('mia-steps');
    store().enterEditMode();
    store().addEditTrial();
    answerAll(trialIds()[0] ?? '', 'independent');
    expect(await store().saveEdits()).toBe(true);
    expect(row('mia-steps')).toMatchObject({ totalTrials: 1, score: 100 });
    expect(await entries('mia-steps')).toMatchObject([
      { kvt_sequence: 1, statuscode: 'Completed', kvt_addedaftersession: 1 },
    ]);

    await open('mia-steps');
    store().enterEditMode();
    // Toggling takes step 1 from "independent" to "prompted". That is stored as a No, which leaves
    // 2 of 3 steps for the summary.
    store().toggleEditStepResult(trialIds()[0] ?? '', 1);
    expect(store().editTrials[0]?.steps[0]?.result).toBe('prompted');
    expect(await store().saveEdits()).toBe(true);
    const answers = await clinical.rows<{ concept: string }>(
      `SELECT kvt_valuecodeableconcept_id AS concept FROM kvt_goaltargetobservation
       WHERE kvt_observationcomponent_id IN (SELECT id FROM msemr_observationcomponent WHERE msemr_observation_id = ?)`,
      session.summaryId('mia-steps'),
    );
    expect(answers.filter(({ concept }) => concept === TA_NO_ID)).toHaveLength(1);
    expect(await summary('mia-steps')).toMatchObject({
      msemr_valuerationumeratorvalue: 2,
      msemr_valueratiodenominatorvalue: 3,
    });
  });

  it('numbers the trials that stay anew, and leaves nothing of those that go', async () => {
    await open('mia-steps');
    store().enterEditMode();
    for (let trial = 0; trial < 3; trial++) store().addEditTrial();
    for (const id of trialIds()) answerAll(id, 'independent');
    expect(await store().saveEdits()).toBe(true);

    await open('mia-steps');
    store().enterEditMode();
    // The middle one of three goes, so a gap would show: without new numbers, 1 and 3 would be
    // left. On screen the newest comes first, hence 2, 1 there and 1, 2 among the entries.
    store().removeEditTrial(trialIds()[1] ?? '');
    expect(await store().saveEdits()).toBe(true);
    expect(store().currentTrials.map(({ trialNumber }) => trialNumber)).toEqual([2, 1]);
    expect((await entries('mia-steps')).map((entry) => entry.kvt_sequence)).toEqual([1, 2]);

    await open('mia-steps');
    store().enterEditMode();
    // The ids are collected once, before the loop, so removing trials doesn't disturb it.
    for (const id of trialIds()) store().removeEditTrial(id);
    expect(await store().saveEdits()).toBe(true);
    expect(await summary('mia-steps')).toBeUndefined();
    expect(store()).toMatchObject({ currentComponents: [], currentTarget: { hasObservations: false } });
  });

  it('numbers trials apart to which two devices gave the same number', () => {
    store().enterEditMode();
    for (let trial = 0; trial < 4; trial++) store().addEditTrial();
    const [first, second, third, fourth] = store().editTrials;
    // Stops the test if a trial is missing, and lets TypeScript treat the four as present
    // afterwards.
    if (!first || !second || !third || !fourth) throw new Error('no trials');
    // The first trial takes the second one's number, and the list is turned to newest first. With
    // the third removed, three trials remain of which two share a number; 3, 2, 1 is expected down
    // the list.
    const editTrials = [fourth, third, second, { ...first, trialNumber: second.trialNumber }];
    useDataCollectionStore.setState({ editTrials });
    store().removeEditTrial(third.id);
    expect(store().editTrials.map(({ trialNumber }) => trialNumber)).toEqual([3, 2, 1]);
  });

  describe('that an older device recorded', () => {
    beforeEach(async () => {
      const base = {
        kvt_encounterservice_id: session.sessionId(),
        kvt_target_id: clinical.id('mia-steps'),
        msemr_code_id: OBSERVATION_CODE_IDS.TaskAnalysis,
      };
      // In this form a trial is an observation of its own, numbered by its label, with one
      // component for each step. The quantity is 1 for a step done and 0 otherwise.
      await clinical.put('msemr_observation', { id: 'older', msemr_valuestring: 'Trial 4', ...base });
      for (const step of [1, 2, 3]) {
        await clinical.put('msemr_observationcomponent', {
          id: `older-${step}`,
          msemr_observation_id: 'older',
          kvt_sequence: step,
          msemr_valuequantityvalue: step === 1 ? 1 : 0,
        });
      }
      await open('mia-steps');
      store().enterEditMode();
    });

    it('keeps its form, also for new trials', async () => {
      // The number 4 comes from the label, and one step of three gives 33.
      expect(store().editTrials).toMatchObject([{ trialNumber: 4, status: 'completed', score: 33 }]);
      store().setEditStepResult('older', 2, 'independent');
      store().addEditTrial();
      answerAll(trialIds()[1] ?? '', 'notCompleted');
      expect(await store().saveEdits()).toBe(true);
      // No entries under the session's summary: the new trial was also stored as an observation of
      // its own.
      expect(await entries('mia-steps')).toEqual([]);
      // The quantities add up to the number of steps done: 2 after step 2 was corrected, and 0 for
      // the new trial.
      const stored = await clinical.rows(
        `SELECT o.msemr_valuestring AS label, SUM(c.msemr_valuequantityvalue) AS done FROM msemr_observation o
         JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
         WHERE o.kvt_target_id = ? AND o.kvt_encounterservice_id = ? GROUP BY o.id ORDER BY label`,
        clinical.id('mia-steps'),
        session.sessionId(),
      );
      expect(stored).toEqual([
        { label: 'Trial 4', done: 2 },
        { label: 'Trial 5', done: 0 },
      ]);
    });

    it('can not hold N/A: nothing is saved then', async () => {
      store().addEditTrial();
      answerAll(trialIds()[1] ?? '', 'na');
      // The error names the trial that holds the answers, here the added one. The check with
      // satisfies makes the compiler compare these property names with those of the error class.
      await expect(store().saveEdits()).rejects.toMatchObject({
        name: 'UnstorableTaskAnalysisAnswersError',
        reason: 'naOnLegacyTrial',
        trialIds: [trialIds()[1] ?? ''],
      } satisfies Partial<UnstorableTaskAnalysisAnswersError>);
      expect(store().isEditMode).toBe(true);
      // An empty queue shows that the save was refused before any part of it was written.
      expect(await clinical.queued()).toEqual([]);
    });

    it('gives way to the current form once the older trials are removed', async () => {
      store().addEditTrial();
      answerAll(trialIds()[1] ?? '', 'na');
      store().removeEditTrial('older');
      expect(await store().saveEdits()).toBe(true);
      // With the older trial gone, N/A can be stored and counting starts at 1, not at 5 after the
      // label.
      expect(await entries('mia-steps')).toMatchObject([{ kvt_sequence: 1, statuscode: 'Completed' }]);
    });
  });
});

describe('a session that was declined for its data', () => {
  // Each correction is a function, so the ids and the store are asked for when a test runs it, not
  // while this table is built.
  const corrections: readonly [string, () => Promise<unknown>][] = [
    [
      'a corrected count',
      async () => {
        await open('mia-count');
        store().enterEditMode();
        store().addEditCountComponent();
        return store().saveEdits();
      },
    ],
    ['a confirmed zero', () => store().confirmZeroBehaviors(clinical.id('mia-throwing-frequency'))],
    [
      'an ABC observation',
      () =>
        useAbcObservationStore.getState().saveEvent({
          observationId: 'throwing',
          goalId: clinical.id('mia-throwing-abc'),
          encounterServiceId: session.sessionId(),
          patientId: clinical.id('mia'),
          performerId: clinical.id('clinician'),
          effectiveAtIso: new Date().toISOString(),
          comment: 'Threw a cup',
          selections: [],
          finished: true,
        }),
    ],
  ];
  const verdict = async () => {
    // It waits for the session's writes.
    await useSessionsStore.getState().fetchSessionById(session.sessionId());
    return (await getAssignmentStatusForEncounter(session.sessionId()))?.validationStatus;
  };

  beforeEach(async () => {
    // Handing in again would pass the session on for validation. With this stub nothing happens
    // there, and the status read is the one that the correction left.
    vi.spyOn(onlineValidationStatusService, 'enqueue').mockReturnValue();
    const declined = { statuscode: 'ReadytoSubmit', kvt_validationstatus: 'Failed' };
    await databaseService.updateRecordFields('kvt_encounterassignment', session.sessionId(), declined);
  });

  it.each(corrections)('is handed in again behind %s', async (_case, correct) => {
    await correct();
    // Polled, as the new status may be written after the correction itself has resolved.
    await vi.waitFor(async () => expect(await verdict()).toBe('Pending'));
    const changes = await clinical.queued();
    // More than one change means that the data are queued too. The session's own update must be
    // the last, so that it doesn't arrive ahead of the data it is handed in with.
    expect(changes.length).toBeGreaterThan(1);
    expect(changes.at(-1)).toBe('update kvt_encounterassignment');
  });

  it.each(corrections)('stays declined without %s, when that can not be stored', async (_case, correct) => {
    // Just one transaction fails. If the new status were written separately from the correction's
    // success, it would get through and show up below.
    vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('disk full'));
    // Whether the correction rejects or reports the failure in another way doesn't matter here;
    // what is stored does.
    await correct().catch(() => {});
    await settle();
    // Compared as one pair, so that a failing test shows the status and the queued changes
    // together.
    expect([await verdict(), await clinical.queued()]).toEqual(['Failed', []]);
  });
});
