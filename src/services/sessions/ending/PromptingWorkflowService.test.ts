/*
 * Exercises the automatic step from one prompt level to the next with less help, against a
 * clinical database that is reset before each test. Each test records sessions of ten trials with
 * practise, then asks for a fade through check, through fadePromptsAfterSession, or reads the
 * level order from listFadingLevels. Results depend on the stored level change that beforeEach
 * writes, because sessions are weighed against its time and its level. Null from check means that
 * nothing was faded; a successful fade also changes the stored goal, so the order of calls within
 * a test matters.
 */
import { beforeEach, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { DELETED_PROMPT_LEVEL_SEQUENCE, OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import {
  GOALTARGET_MEASURE_PROMPT_AUTOFADE,
  GOALTARGET_MEASURE_PROMPT_FADING,
  GOALTARGET_MEASURE_PROMPT_SCORE,
  GOALTARGET_MEASURE_PROMPT_SESSIONS,
} from '../../../config/measures';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { getRecordById } from '../../../queries/records';
import { PROMPT_FADING_ACROSS_SESSIONS_ID } from '../../../shared/targets/promptLevels';
import { backdatedSyncCheckpointKey } from '../../sync/backfill/backfillCheckpoint';
import { clearOwedRepull, oweFullRepull } from '../../sync/pull/owed/owedRepulls';
import { fadePromptsAfterSession, listFadingLevels } from './fadePromptsAfterSession';
import { PromptingWorkflowService } from './PromptingWorkflowService';

const clinical = setUpClinicalDb();
const target = () => clinical.id('mia-prompted');

beforeEach(async () => {
  await clinical.reset();
  // Observations that come with the reset data would otherwise count as sessions beside those that
  // a test records.
  await clinical.rows('DELETE FROM msemr_observation');
  for (const [id, name, sequence] of [
    ['full', 'Full', 1],
    ['partial', 'Partial', 2],
  ] as const) {
    await clinical.put('kvt_promptlevel', {
      id,
      kvt_target_id: target(),
      kvt_name: name,
      kvt_sequence: sequence,
      statecode: 'Active',
    });
  }
  // The baseline for the tests: Full is in force from 2 March, 10:00. A session on day 1 lies
  // before it, one on day 3 or later after it.
  await clinical.put('kvt_promptlifecycleactivity', {
    id: 'change',
    kvt_target_id: target(),
    kvt_promptlevel_id: 'full',
    kvt_changedon: '2026-03-02 10:00:00',
  });
});

/** A session of ten prompted trials. */
async function practise(id: string, day: number, correct: number, status = 'final'): Promise<void> {
  // The day is pasted behind a zero, so it must be a single digit from 1 to 9. Sessions start at
  // noon, and their order follows from this day, not from the order of the calls.
  await clinical.put('kvt_encounterassignment', { id, kvt_periodstart: `2026-03-0${day} 12:00:00` });
  await clinical.put('msemr_observation', {
    id: `${id}-data`,
    kvt_target_id: target(),
    kvt_encounterservice_id: id,
    msemr_code_id: OBSERVATION_CODE_IDS.Prompt,
    msemr_status: status,
  });
  // The first trials are the correct ones: with correct = 8, trials 0 to 7 store 1 and the other
  // two store 0, a score of 80.
  for (let trial = 0; trial < 10; trial += 1) {
    await clinical.put('msemr_observationcomponent', {
      id: `${id}-${trial}`,
      msemr_observation_id: `${id}-data`,
      msemr_valuequantityvalue: Number(trial < correct),
    });
  }
}

/**
 * The levels are passed out of order and with one id in capitals, although it is stored as "full":
 * a fade must sort by sortOrder and match ids regardless of case. A test overrides single settings
 * through changes.
 */
const check = (changes: object = {}) =>
  PromptingWorkflowService.checkAndApplyAutoFade(
    {
      targetId: target(),
      minimumScore: 80,
      consecutiveSessions: 2,
      minTrials: 10,
      canAutoFade: true,
      promptLevels: [
        { id: 'partial', name: 'Partial', sortOrder: 2 },
        { id: 'FULL', name: 'Full', sortOrder: 1 },
      ],
      ...changes,
    },
    'session',
  );

it('fades when the newest sessions since the last change all reach the score', async () => {
  await practise('before-change', 1, 10);
  await practise('good', 4, 8);
  // One session since the change is too few for the two required; the perfect one on day 1 doesn't
  // count.
  expect(await check()).toBeNull();
  await practise('weak', 3, 7);
  // Day 3 joins day 4, so two sessions are there, but 70 misses the minimum of 80.
  expect(await check()).toBeNull();
  // None of the next four may count. The perfect ones on days 7, 8 and 9 would bring about a fade
  // too early, and the poor one on day 5 would later stand between days 4 and 6 and prevent it.
  await practise('excluded', 5, 1, 'entered-in-error');
  await practise('called off', 7, 10);
  await clinical.rows("UPDATE kvt_encounterassignment SET statuscode = 'Canceled' WHERE id = 'called off'");
  await practise('deactivated', 8, 10);
  await clinical.rows("UPDATE msemr_observation SET statecode = 'Inactive' WHERE id = 'deactivated-data'");
  await practise('still running', 9, 10);
  await clinical.rows(
    "UPDATE kvt_encounterassignment SET statuscode = 'InProgress' WHERE id = 'still running'",
  );
  expect(await check()).toBeNull();
  // Now the newest two that count are day 6 with 100 and day 4 with 80, which just reaches the
  // minimum. The weak day 3 drops out of the window.
  await practise('better', 6, 10);
  // The data suffices from here on, so each of these nulls comes from the one changed setting.
  // They must precede the successful check, which changes the level.
  expect(await check({ canAutoFade: false })).toBeNull();
  expect(await check({ minTrials: 11 })).toBeNull();
  const last = { id: 'FULL', name: 'Full', sortOrder: 1 };
  expect(await check({ promptLevels: [last, { id: 'no', name: 'No', sortOrder: 2 }] })).toBeNull();
  expect(await check()).toEqual({
    didFade: true,
    previousLevelName: 'Full',
    newLevelName: 'Partial',
    newLevelId: 'partial',
  });
  expect(await getRecordById('msemr_goal', target())).toMatchObject({
    kvt_activeprompt_id: 'partial',
  });
  // Partial is the last of the two levels, so there is nothing left to fade to.
  expect(await check()).toBeNull();
});

it('waits with sessions that are still being downloaded, and while the server cannot give a table', async () => {
  // One session is enough here, so a null can only come from the unfinished download.
  const fade = () => check({ consecutiveSessions: 1 });
  await practise('in part', 4, 10);
  const history = { fromDateIso: '2000-01-01', tableCounts: {}, monthsUpTo: 1 };
  preferencesStorage.setObject(backdatedSyncCheckpointKey(), history);
  expect(await fade()).toBeNull();
  await preferencesStorage.removeAsync(backdatedSyncCheckpointKey());
  await oweFullRepull([{ table: 'msemr_observation', awaitedColumn: null }]);
  expect(await fade()).toBeNull();
  await clearOwedRepull('msemr_observation');
  expect(await fade()).toMatchObject({ didFade: true });
});

it('counts a session that began in the minute of the change', async () => {
  // The session starts at 12:00:00, 25 seconds before the change, and still counts as following
  // it.
  await clinical.rows("UPDATE kvt_promptlifecycleactivity SET kvt_changedon = '2026-03-04 12:00:25'");
  await practise('next', 4, 10);
  expect(await check({ consecutiveSessions: 1 })).toMatchObject({ didFade: true });
});

it('takes a session that was still held with more help, as a colleague had not heard of the change, for no success', async () => {
  await clinical.rows("UPDATE kvt_promptlifecycleactivity SET kvt_promptlevel_id = 'partial'");
  const promptLevels = ['full', 'partial', 'gesture'].map((id, index) => ({
    id,
    name: id,
    sortOrder: index + 1,
  }));
  const fade = () => check({ promptLevels, consecutiveSessions: 1 });
  await practise('outdated', 4, 10);
  // Marks the trials recorded so far as given at Full, while Partial is in force. The session
  // added below keeps no such mark.
  await clinical.rows("UPDATE msemr_observationcomponent SET kvt_componentresponse_id = 'FULL'");
  expect(await fade()).toBeNull();
  await practise('success', 3, 10);
  const setTrials = (values: string) => clinical.rows(`UPDATE msemr_observationcomponent SET ${values}`);
  // Failing even with more help does count: the newest session now scores 0 and blocks the fade,
  // despite the good one on day 3.
  await setTrials("msemr_valuequantityvalue = 0 WHERE id LIKE 'outdated-%'");
  expect(await fade()).toBeNull();
  // With its trials correct again, the outdated session is passed over rather than counted, and
  // day 3 supplies the one success needed.
  await setTrials("msemr_valuequantityvalue = 1 WHERE id LIKE 'outdated-%'");
  expect(await fade()).toMatchObject({ newLevelId: 'gesture' });
});

it('goes on from the level before one that was removed', async () => {
  // The later change at 11:00 points to this removed level, so the level in force has to come from
  // the change before it, which is Full.
  await clinical.put('kvt_promptlevel', { id: 'gone', kvt_sequence: DELETED_PROMPT_LEVEL_SEQUENCE });
  await clinical.put('kvt_promptlifecycleactivity', {
    id: 'to-gone',
    kvt_target_id: target(),
    kvt_promptlevel_id: 'gone',
    kvt_changedon: '2026-03-02 11:00:00',
  });
  await practise('next', 4, 10);
  expect(await check({ consecutiveSessions: 1 })).toMatchObject({ previousLevelName: 'Full' });
});

it('fades through the levels that all targets share, towards less help, when one of them is in force', async () => {
  const namesAfter = async (levelId: string) => {
    await clinical.rows(
      "UPDATE kvt_promptlifecycleactivity SET kvt_promptlevel_id = ? WHERE id = 'change'",
      levelId,
    );
    return (await listFadingLevels(target())).map(({ name }) => name);
  };
  const shared = ['Full Physical', 'Partial Physical', 'Gesture', 'Independent'];
  const levels = await clinical.rows<{ id: string }>(
    "SELECT id FROM kvt_promptlevel WHERE kvt_name = 'Full Physical'",
  );
  expect(await namesAfter(levels[0]?.id ?? '')).toEqual(shared);
  // An organization may store them with the most help first.
  await clinical.rows(
    "UPDATE kvt_promptlevel SET kvt_sequence = 5 - kvt_sequence WHERE kvt_target_id IS NULL AND kvt_name <> 'No'",
  );
  expect(await namesAfter(levels[0]?.id ?? '')).toEqual(shared);
  // The target's own levels take precedence here, with the shared Independent as the last step.
  expect(await namesAfter('full')).toEqual(['Full', 'Partial', 'Independent']);
  // Without levels of its own, the target falls back on the shared ones, even though its last
  // change still names the deleted level.
  await clinical.rows('DELETE FROM kvt_promptlevel WHERE kvt_target_id = ?', target());
  expect(await namesAfter('full')).toEqual(shared);
});

it('does so after a session for targets that fade by themselves', async () => {
  await practise('good', 4, 10);
  await practise('better', 5, 10);
  await clinical.rows('UPDATE msemr_goal SET kvt_minimumtrials = 5 WHERE id = ?', target());
  await clinical.rows('DELETE FROM kvtemr_goaltarget WHERE kvtemr_goalid_id = ?', target());
  // The measure doubles as the record's id, so each measure gets its own row.
  const configure = (measure: string, detail: object) =>
    clinical.put('kvtemr_goaltarget', {
      id: measure,
      kvtemr_goalid_id: target(),
      kvtemr_measure_id: measure,
      ...detail,
    });
  await configure(GOALTARGET_MEASURE_PROMPT_FADING, {
    kvtemr_detailcode_id: PROMPT_FADING_ACROSS_SESSIONS_ID,
  });
  await configure(GOALTARGET_MEASURE_PROMPT_SCORE, { kvtemr_detailinteger: 80 });
  await configure(GOALTARGET_MEASURE_PROMPT_SESSIONS, { kvtemr_detailinteger: 2 });
  const active = async () => (await getRecordById('msemr_goal', target()))?.kvt_activeprompt_id;
  await fadePromptsAfterSession('better', [target()]);
  // Score, sessions and trials all suffice by now; without the autofade setting the level still
  // stays.
  expect(await active()).not.toBe('partial');
  await configure(GOALTARGET_MEASURE_PROMPT_AUTOFADE, { kvtemr_detailboolean: 1 });
  await fadePromptsAfterSession('better', [target()]);
  expect(await active()).toBe('partial');
});
