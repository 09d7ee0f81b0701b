/*
 * Runs the observation queries against a seeded test database: exclusion and restore, edits of the
 * note text, comments with their read marks, and the history of a target. Many tests change a row
 * through the query functions, then check both what is stored and what is queued for the server.
 * The database is reset before each test, but within a test the steps build on each other, so
 * their order matters.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import {
  CONDITION_CHANGE_CODE_ID,
  MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID,
  OBSERVATION_CODE_IDS,
  SYSTEM_CONTACT_ID,
} from '../../config/clinicalIds';
import { TA_STEP_MOVE_BACK_CONCEPT_ID } from '../../config/taskAnalysis';
import type { SqlRow, SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import type { RecordFields } from '../../database/queue/recordedWrites';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { combineGuids } from '../../ground/ids/ids';
import { getRecordById } from '../records';
import { scoreDisplayOf } from '../targets/historyItem';
import {
  fetchTargetCommentMarksForPatient,
  fetchTargetCommentMarksForTargets,
  listSessionDataPointComments,
  listTargetComments,
  listUnreadBcbaNotes,
  loadTargetCommentMarks,
  markCommentSeen,
  markCommentsSeen,
} from '../targets/targetComments';
import {
  loadBehaviorHistoryItems,
  loadTargetHistoryItems,
  summarizeHistoryItems,
} from '../targets/targetHistory';
import { fetchActivityReportGoals } from './activityReport';
import { excludeObservation, restoreObservation } from './excludeObservation';
import {
  exclusionFilterAsOf,
  exclusionTransitionBetween,
  isExcludedStatus,
  preserveExcludedStatus,
} from './exclusionStatus';
import { deleteObservation, MissingPerformerError, requirePerformerId } from './observations';
import { mergeValueTextConflict, setObservationIncludeInNarrative } from './observationText';

const clinical = setUpClinicalDb();
beforeEach(async () => {
  // Takes back spies such as the one on `featureFlagService.isEnabled`, whose mocked answer would
  // otherwise still hold in later tests.
  vi.restoreAllMocks();
  await clinical.reset();
});

const read = (id: string) => getRecordById('msemr_observation', id) as Promise<SqlRow>;
/**
 * A session's score for a target has an id combined from both ids. `findRescoring` compares with
 * the same combination, so a restore scores anew just those rows whose id is built this way.
 */
const summaryId = (target: string, session: string) =>
  combineGuids(clinical.id(target), clinical.id(session));

describe('observations', () => {
  it('are written whole with their queue entry, but never without a performer', async () => {
    // A blank id counts as no performer at all.
    expect(() => requirePerformerId(' ')).toThrow(MissingPerformerError);
    const write = (fields: RecordFields) =>
      databaseService.upsertRecord('msemr_observation', 'o', { id: 'o', ...fields });
    // The second write doesn't name the note text, and the text of the first is gone afterwards:
    // an upsert replaces the row instead of merging into it. The two writes leave a single insert
    // in the queue, not an insert and an update.
    await write({ kvtemr_valuetext: 'kept?' });
    await write({ msemr_valueboolean: true });
    expect(await read('o')).toMatchObject({ msemr_valueboolean: 1, kvtemr_valuetext: null });
    expect(await clinical.queued()).toEqual(['insert msemr_observation']);
  });

  it('are deleted with the session that they came from', async () => {
    const id = summaryId('mia-count', 'session-ready');
    await deleteObservation(id);
    expect(await getRecordById('msemr_observation', id)).toBeNull();
    // The queue entry names the session itself, because the deleted row can't be asked for it any
    // more.
    expect(await clinical.queuedChanges()).toMatchObject([
      { operation: 'delete', recordId: id, deletedFromSessionId: clinical.id('session-ready') },
    ]);
  });
});

describe('exclusion from analysis', () => {
  // Computed when a test calls it, not while the tests are being collected.
  const id = () => summaryId('mia-trials', 'session-ready');
  const exclude = () => excludeObservation({ observationId: id(), reason: ' fire  drill ' });

  it('records who, why and what was scored, and tells the server and open screens', async () => {
    const pushAfterMutation = vi.fn();
    const notifyDataPointChanged = vi.fn();
    // The sign-in may write ids in other letters than the contacts have.
    const signedInUserId = () => clinical.id('clinician').toUpperCase();
    clinical.connectQueries({ pushAfterMutation, notifyDataPointChanged, signedInUserId });
    // Both refused calls, the one with a blank reason and the one with an unknown id, must leave
    // no trace: the single queue entry and the single notification checked below belong to the
    // valid exclusion that follows.
    await expect(excludeObservation({ observationId: id(), reason: ' ' })).rejects.toThrow(
      'A reason for exclusion is required.',
    );
    await expect(excludeObservation({ observationId: 'gone', reason: 'x' })).rejects.toThrow('gone');
    await exclude();
    const stored = await read(id());
    expect(stored.msemr_status).toBe('entered-in-error');
    // The reason loses its outer spaces and its double space. `4/5 x5` is the stored score, 4 of
    // 5, followed by the five trials counted for the target in this session. The name is found
    // although the sign-in gives the id in upper case, since the contact is looked up in either
    // spelling.
    expect(stored.kvtemr_valuetext).toMatch(
      /^\[Excluded from analysis\] fire drill \{ratio:4\/5 x5\} — Ada Moss on \d{4}-.*Z$/,
    );
    const [change, ...others] = await clinical.queuedChanges();
    expect(others).toEqual([]);
    // The update lists the two columns that changed, and its base values keep the status from
    // before the exclusion, which a later comparison with the server needs.
    expect(change).toMatchObject({ operation: 'update', dirtyFields: '["msemr_status","kvtemr_valuetext"]' });
    expect(JSON.parse(change?.baseValues ?? '')).toMatchObject({ msemr_status: 'final' });
    expect([pushAfterMutation.mock.calls.length, notifyDataPointChanged.mock.calls]).toEqual([1, [[id()]]]);
    // A new score that arrives as `final` gets the stored status back, so scoring can't lift the
    // exclusion.
    expect(await preserveExcludedStatus(id(), 'final')).toBe('entered-in-error');
  });

  it('is taken back by scoring a data point anew while its session can still change', async () => {
    const targetId = clinical.id('mia-trials');
    // With a stub in place of the scoring, the status read back below is the one that
    // `restoreObservation` wrote itself.
    const scoreTargets = vi.fn(async () => undefined);
    clinical.connectQueries({ scoreTargets });
    const restoreWithMinimum = async (minimumTrials: number) => {
      // The minimum has to be set before the restore, which reads it from the target. Five trials
      // meet a minimum of 5, as `trials >= minimumTrials` includes equality, and give `final`;
      // against a minimum of 10 they give `preliminary`.
      await clinical.rows(
        'UPDATE msemr_goal SET kvt_minimumtrials = ? WHERE id = ?',
        minimumTrials,
        targetId,
      );
      await exclude();
      await restoreObservation(id());
      return (await read(id())).msemr_status;
    };
    // Five trials were recorded. What the new score will say stands at once: the app may end before it.
    expect([await restoreWithMinimum(5), await restoreWithMinimum(10)]).toEqual(['final', 'preliminary']);
    const target = { targetId, minimumTrials: 10 };
    expect(scoreTargets).toHaveBeenLastCalledWith('dtt', clinical.id('session-ready'), [target]);

    // The minimum was another one when the session was held.
    const session = clinical.id('session-ready');
    // For a submitted session `findRescoring` returns null, so the restore writes `final` although
    // five trials are fewer than 10, and nothing is scored.
    await clinical.rows("UPDATE kvt_encounterassignment SET statuscode = 'Submitted' WHERE id = ?", session);
    expect(await restoreWithMinimum(10)).toBe('final');
    // The session is opened again so that the next restores are decided by the data points
    // themselves and not by the submitted state.
    await clinical.rows("UPDATE kvt_encounterassignment SET statuscode = 'Ready' WHERE id = ?", session);

    // Its score stands in the observation alone.
    await clinical.rows('DELETE FROM msemr_observationcomponent WHERE msemr_observation_id = ?', id());
    for (const other of [id(), summaryId('mia-count', 'session-ready')]) {
      await excludeObservation({ observationId: other, reason: 'x' });
      await restoreObservation(other);
      expect((await read(other)).msemr_status).toBe('final');
    }
    // The two calls come from the restores with minimums 5 and 10 in the open session. The restore
    // in the submitted session and the two in the loop added none.
    expect(scoreTargets).toHaveBeenCalledTimes(2);
  });

  it('is judged as it was at a date', async () => {
    // Builds one event as it stands in the note text. An exclusion carries a reason, here ` x`; a
    // restore has none.
    const trail = (kind: string, day: number) =>
      `[${kind} analysis]${kind.startsWith('E') ? ' x' : ''} — A on 2026-03-0${day}T10:00:00.000Z`;
    const valueText = `${trail('Excluded from', 2)}\n${trail('Restored to', 4)}`;
    const on = (day: number, status = 'final') =>
      exclusionFilterAsOf('o', `2026-03-0${day} 12:00:00`).excluded({ status, valueText });
    // Day 1: the next event is the exclusion, so the row was not excluded yet. Day 3: the next
    // event is the restore, so it was excluded. Day 5: no event follows and the present status
    // decides, first `final`, then the option code that stands for the excluded status.
    expect([on(1), on(3), on(5), on(5, '935000006')]).toEqual([false, true, false, true]);
    // The status is compared as lower-case text, so other letters and a numeric code match too,
    // while null turns into the text `null` and matches nothing.
    expect([
      isExcludedStatus('Entered-In-Error'),
      isExcludedStatus(935000006),
      isExcludedStatus(null),
    ]).toEqual([true, true, false]);
    const before = { status: 'entered-in-error', valueText: trail('Excluded from', 2) };
    // The status flips and the local exclusion event is missing from the new text, so the
    // exclusion is what gets undone.
    expect(exclusionTransitionBetween(before, { status: 'final', valueText: 'Note' })).toBe('excluded');
    // Here the new text still holds the same event, by kind, time and actor, followed by a
    // restore. The status changed, but nothing local was lost.
    expect(exclusionTransitionBetween(before, { status: 'final', valueText })).toBeNull();
    // With the status unchanged there is no transition, even though the text lost its event.
    expect(exclusionTransitionBetween(before, { ...before, valueText: '' })).toBeNull();
  });
});

describe('the note text', () => {
  it('changes its include flag alone', async () => {
    const id = summaryId('mia-count', 'session-ready');
    // A written note, an exclusion event and a read mark: the lines that a change of the flag must
    // leave exactly as they are.
    const text = 'Good\n[Restored to analysis] — A on 2026-03-02T10:00:00.000Z\n[seen-by:u]';
    await clinical.rows('UPDATE msemr_observation SET kvtemr_valuetext = ? WHERE id = ?', text, id);
    await setObservationIncludeInNarrative(id, true);
    expect((await read(id)).kvtemr_valuetext).toBe(`[include-in-narrative]\n${text}`);
    // Flag, event and read mark share the column with the note, but a list of comments shows just
    // what somebody wrote.
    expect(await listSessionDataPointComments(clinical.id('session-ready'))).toEqual(['Good']);
    await setObservationIncludeInNarrative(id, false);
    expect((await read(id)).kvtemr_valuetext).toBe(text);
    // Switching the flag on and off leaves one queue entry, which names the note text alone.
    expect(await clinical.queuedChanges()).toMatchObject([{ dirtyFields: '["kvtemr_valuetext"]' }]);
    // An unknown id is passed over without an error.
    await setObservationIncludeInNarrative('gone', true);
  });

  it('is merged with the server when only its readers changed', () => {
    const change = {
      tableName: 'msemr_observation',
      dirtyFields: ['kvtemr_valuetext'],
      base: { kvtemr_valuetext: 'x' },
    };
    // Each side added a reader to the base text `x`. The merge keeps the server's text and appends
    // the local mark, so neither reader is lost. The server's column is found although its name is
    // spelled in other letters.
    const local = { kvtemr_valuetext: 'x\n[seen-by:a]' };
    const server = { KVTEMR_ValueText: 'x\n[seen-by:b]' };
    expect(mergeValueTextConflict(change, local, server)).toEqual({ text: 'x\n[seen-by:b]\n[seen-by:a]' });
    // A second changed field rules the merge out, as the text alone would no longer settle the
    // conflict.
    expect(
      mergeValueTextConflict({ ...change, dirtyFields: ['kvtemr_valuetext', 'UpdatedAt'] }, local, server),
    ).toBeNull();
    // Without the base text nothing shows that the two sides differ from it by their readers
    // alone.
    expect(mergeValueTextConflict({ ...change, base: null }, local, server)).toBeNull();
  });
});

describe('comments on a target', () => {
  let clinician = '';
  let supervisor = '';
  let target = '';
  // The given values are spread last, so a test can replace the narrative code or the state set
  // here.
  const comment = (id: string, text: string, values: Record<string, SqlValue>) =>
    clinical.put('msemr_observation', {
      id,
      kvt_target_id: target,
      kvtemr_valuetext: text,
      statecode: 'Active',
      msemr_code_id: OBSERVATION_CODE_IDS.SessionNarrative,
      ...values,
    });

  // Runs after the outer `beforeEach`, so the reset doesn't take these rows away.
  beforeEach(async () => {
    [clinician, supervisor, target] = [
      clinical.id('clinician'),
      clinical.id('supervisor'),
      clinical.id('mia-count'),
    ];
    await comment('old', 'Old note', {
      kvt_performer_id: supervisor,
      msemr_effectivetypedatetime: '2026-01-01',
    });
    await comment('new', 'New note', {
      kvt_performer_id: supervisor,
      msemr_effectivetypedatetime: '2026-01-02',
    });
    await comment('own', 'My note', {
      kvt_performer_id: clinician,
      msemr_effectivetypedatetime: '2026-01-03',
    });
    // Nothing is left of this text without its read mark, so it must not turn up as a comment.
    await comment('blank', '[seen-by:x]', { kvt_performer_id: supervisor });
    // A change of condition has a text too, but nobody wrote it to anybody.
    await comment('condition', 'Moved', {
      kvt_performer_id: supervisor,
      msemr_code_id: CONDITION_CHANGE_CODE_ID,
    });
    // Nor is the value of a paper sheet a comment, nor the note of an entry that no history shows.
    for (const [id, code] of [
      ['paper', '9c1d4f0e-0000-4000-8000-00000000f00d'],
      ['abc', OBSERVATION_CODE_IDS.AbcObservation],
    ] as const) {
      await comment(id, '7', { kvt_performer_id: supervisor, msemr_code_id: code });
    }
    // This one appears in the list of comments and counts for the unread mark of the target, but
    // `listUnreadBcbaNotes` leaves it out: the tests below expect just `new` and `old` there.
    await comment('submitted', 'Well done', {
      kvt_performer_id: supervisor,
      msemr_code_id: OBSERVATION_CODE_IDS.Count,
      kvt_encounterservice_id: clinical.id('session-submitted'),
    });
  });

  const unread = async () =>
    (await listUnreadBcbaNotes(target, clinician)).map(({ observationId }) => observationId);

  it('have the day of their data, also further west of where those were entered', async () => {
    // 05:00 UTC on 5 March is 21:00 on 4 March in Los Angeles, so a date taken in local time would
    // be a day early.
    vi.stubEnv('TZ', 'America/Los_Angeles');
    await comment('by hand', 'Tired', {
      msemr_code_id: OBSERVATION_CODE_IDS.Count,
      msemr_effectivetypedatetime: '2026-03-05 05:00:00',
    });
    const history = await loadTargetHistoryItems(target);
    const listed = await listTargetComments(target, clinician, 's1');
    // Undone before the assertions, so that a failing one doesn't leave the time zone set.
    // `vi.restoreAllMocks` doesn't reset stubbed environment variables.
    vi.unstubAllEnvs();
    const dates = [
      history.find(({ id }) => id === 'by hand')?.date,
      listed.find(({ observationId }) => observationId === 'by hand')?.date,
    ];
    expect(dates).toEqual(['2026-03-05', '2026-03-05']);
  });

  it('are unread until the user has seen them, and current while in the session of that', async () => {
    expect(await unread()).toEqual(['new', 'old']);
    await markCommentsSeen(clinician, [{ observationId: 'new', noteText: 'New note' }], 's1');
    expect(await unread()).toEqual(['old']);
    // The mark holds both the user and the session in which the note was seen; the session decides
    // below whether the note is still current.
    expect((await read('new')).kvtemr_valuetext).toBe(`New note\n[seen-by:${clinician}:s1]`);
    expect(await clinical.queuedChanges()).toMatchObject([
      { recordId: 'new', dirtyFields: '["kvtemr_valuetext"]' },
    ]);
    const currentIn = async (session: string) =>
      (await listTargetComments(target, clinician.toUpperCase(), session))
        .filter(({ isCurrentForSession }) => isCurrentForSession)
        .map(({ observationId }) => observationId);
    // Seen in `s1`, `new` stays current there and drops out in `s2`. `old` and `submitted` are
    // unread and the user's own note needs no mark, so these three are current in both. The user
    // id is passed in upper case to show that marks are matched in any letters.
    expect(await currentIn('s1')).toEqual(['own', 'new', 'old', 'submitted']);
    expect(await currentIn('s2')).toEqual(['own', 'old', 'submitted']);
  });

  it('of a submitted session stay as they are: the mark is kept on this device', async () => {
    const seen = { userId: clinician, observationId: 'submitted', noteText: 'Well done' };
    // A mark for a text other than the stored one doesn't count: the user hasn't seen the present
    // note, so the target stays unread.
    await markCommentSeen({ ...seen, noteText: 'Something else' });
    expect((await fetchTargetCommentMarksForTargets([target], clinician)).unread).toEqual([target]);
    await markCommentSeen(seen);
    // One unread comment is enough to mark the target, so the other two have to be seen as well
    // before the list can be empty.
    for (const [observationId, noteText] of [
      ['old', 'Old note'],
      ['new', 'New note'],
    ] as const) {
      await markCommentSeen({ userId: clinician, observationId, noteText });
    }
    expect((await read('submitted')).kvtemr_valuetext).toBe('Well done');
    // The two entries are those of `old` and `new`. The mark on the submitted note changed neither
    // its text nor the queue.
    expect(await clinical.queued()).toHaveLength(2);
    for (const user of [clinician, clinician.toUpperCase()])
      expect((await fetchTargetCommentMarksForTargets([target], user)).unread).toEqual([]);
  });

  it('mark the targets of a session and of a learner', async () => {
    const targets = [target, clinical.id('mia-trials')];
    // The second target asked for has no comments and must be missing from each of the lists.
    const marked = [target];
    expect(await loadTargetCommentMarks(targets, clinician, 's1')).toEqual({
      commented: marked,
      bcbaNote: marked,
      ownBcbaNote: marked,
      dataPointComment: marked,
      unreadBcbaNote: marked,
    });
    // Without a current session no target counts as commented.
    expect((await loadTargetCommentMarks(targets, clinician, null)).commented).toEqual([]);
    const ofLearner = async (learner: string, subDomainUri?: string) =>
      (await fetchTargetCommentMarksForPatient(clinical.id(learner), clinician, { subDomainUri })).unread;
    expect([
      await ofLearner('mia'),
      await ofLearner('mia', 'another system'),
      await ofLearner('leo'),
    ]).toEqual([marked, [], []]);
  });
});

describe('the history of a target', () => {
  it('holds data points and changes, newest first', async () => {
    const items = await loadTargetHistoryItems(clinical.id('mia-maintenance'));
    const ofChanges = items.filter(({ type }) => type === 'phaseChange');
    expect(ofChanges.map(({ changeLabel }) => changeLabel)).toEqual(['Maintenance', 'Active', 'Future']);
    expect(items[0]).toMatchObject({
      type: 'dtt',
      scoreDisplay: '4/5 (80%)',
      isActiveData: true,
      performerName: 'Ada Moss',
    });
    expect(summarizeHistoryItems(items)).toEqual({ hasData: true, hasActiveData: true, targetHasData: true });
    // Phase changes by themselves are not data, so a target with nothing else in its history has
    // none.
    expect(summarizeHistoryItems(ofChanges)).toEqual({
      hasData: false,
      hasActiveData: false,
      targetHasData: false,
    });
  });

  it('and its reports know who recorded, in whichever letters the sign-in writes the id', async () => {
    // Hides the outer `read` within this test. It loads the history and the report together, so
    // one comparison covers both.
    const read = async () => {
      const items = await loadTargetHistoryItems(clinical.id('mia-count'));
      const scope = { learnerId: clinical.id('mia'), startDate: '2020-01-01', endDate: '2100-01-01' };
      return {
        people: items.map(({ performerName, performerTitle }) => [performerName, performerTitle]),
        goals: await fetchActivityReportGoals(scope),
      };
    };
    const before = await read();
    // Without this check the test would also pass if the names were missing both before and after
    // the ids change.
    expect(before.people).toContainEqual(['Ada Moss', 'RBT']);
    await clinical.rows('UPDATE msemr_observation SET kvt_performer_id = upper(kvt_performer_id)');
    await clinical.rows('UPDATE kvt_goallifecycleactivity SET kvt_changedby_id = upper(kvt_changedby_id)');
    expect(await read()).toEqual(before);
  });

  it('names the step that a rule added or took back, in the order of the chain', async () => {
    clinical.connectQueries({
      // Just the id `rule` has a description, so the change made by `back` is expected without a
      // rule text.
      describeStepRuleById: async (id) => (id === 'rule' ? 'newest step ≥ 80%' : null),
    });
    const target = clinical.id('mia-chain');
    const change = (id: string, taught: number, day: number, rule: string | null) =>
      clinical.put('kvt_goallifecycleactivity', {
        id,
        kvt_goal_id: target,
        kvt_stepstaught: taught,
        kvt_changedon: `2030-01-0${day} 10:00:00`,
        kvt_phasechangecriteria_id: rule,
        kvt_changedby_id: SYSTEM_CONTACT_ID,
        statecode: 'Active',
      });
    // What makes a change a step back is the concept that its criteria point to, not a lower
    // number of steps.
    await clinical.put('kvt_phasechangecriteria', {
      id: 'back',
      kvt_changeto_id: TA_STEP_MOVE_BACK_CONCEPT_ID,
    });
    await change('first', 2, 1, null);
    await change('second', 3, 2, 'rule');
    // Somebody had set the steps back to two by then.
    await change('third', 1, 3, 'back');
    // In the third change one step is left, so the step taken back is number 2, although the entry
    // before it had three. The second went from two to three steps and added step 3. The first has
    // no rule, so it is neither added nor removed and reads `Step 2`.
    const steps = async () =>
      (await loadTargetHistoryItems(target)).filter(({ type }) => type === 'stepChange');
    expect(
      (await steps()).map((item) => [item.changeLabel, item.stepsTaught, item.stepAdded, item.ruleText]),
    ).toEqual([
      ['Step 2 removed', 1, false, null],
      ['Step 3 added', 3, true, 'Rule met: newest step ≥ 80%.'],
      ['Step 2', 2, null, null],
    ]);
    await clinical.rows(
      'UPDATE kvtemr_goaltarget SET kvtemr_detailinteger = 3 WHERE id = ?',
      clinical.id('mia-chain-TA-Chaining'),
    );
    // The same change, to three steps taught, is now named step 1: the label follows the order of
    // the chain set in the target's detail and not just the count.
    expect((await steps())[1]?.changeLabel).toBe('Step 1 added');
  });

  it('shows notes only while comments are on, and reports what a report may show', async () => {
    const target = clinical.id('mia-throwing-frequency');
    const values = {
      kvt_target_id: target,
      statecode: 'Active',
      msemr_status: 'final',
      kvt_performer_id: clinical.id('supervisor'),
    };
    await clinical.put('msemr_observation', {
      ...values,
      id: 'note',
      msemr_code_id: OBSERVATION_CODE_IDS.SessionNarrative,
      kvtemr_valuetext: 'Note',
    });
    // A count in the maintenance category that belongs to no session: the history shows it, the
    // scope of the activity report leaves it out.
    await clinical.put('msemr_observation', {
      ...values,
      id: 'manual',
      msemr_code_id: OBSERVATION_CODE_IDS.Count,
      msemr_valuetypequantityvalue: 2,
      kvt_category_id: MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID,
    });
    // The spy gives the same answer for whichever flag is asked; switching it to true further down
    // brings the note into view.
    const flags = vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(false);
    const ids = async (activityReportScope: boolean) =>
      (await loadTargetHistoryItems(target, { activityReportScope })).map(({ id }) => id);
    expect(await ids(false)).toContain('manual');
    expect(await ids(false)).not.toContain('note');
    expect(await ids(true)).not.toContain('manual');

    flags.mockReturnValue(true);
    // The user is passed because unread depends on who looks: the supervisor's note has no mark of
    // this clinician.
    const items = await loadBehaviorHistoryItems(target, { userId: clinical.id('clinician') });
    expect(items.find(({ id }) => id === 'note')).toMatchObject({
      noteText: 'Note',
      isBtComment: true,
      isUnreadBtComment: true,
    });
    expect(
      items.find(({ id }) => id === summaryId('mia-throwing-frequency', 'session-ready'))?.components,
    ).toHaveLength(7);
  });

  // The columns are numerator, denominator, quantity and text. A ratio of 0 to 0 gives a dash
  // instead of a division by zero, and without a ratio the quantity is the percentage. 3725.9
  // seconds are 1 hour, 2 minutes and 5 seconds, with the fraction dropped. Rates show the
  // quantity: 1.25 is rounded to 1.3, but 0.03 keeps two decimals, since one would make it 0. A
  // count of 0 is a score; null is none.
  it.each([
    ['DTTGoal', 3, 4, null, '3/4 (75%)'],
    ['DTTGoal', null, null, 75, '75%'],
    ['Prompt', 0, 0, null, '—'],
    ['TotalDuration', null, null, 3725.9, '1:02:05'],
    ['AverageDuration', 3, null, 65, '1:05'],
    ['RatePerHour', 1800, 45, 1.25, '1.3/hr'],
    ['RatePerMinute', 60, 1, 12, '12/min'],
    ['RatePerMinute', 3600, 2, 0.03, '0.03/min'],
    ['RatePerMinute', 7200, 17, 0.14, '0.14/min'],
    ['RatePerMinute', 3600, 0, 0, '0/min'],
    ['Count', null, null, 0, '0'],
    ['Count', null, null, null, '—'],
  ] as const)('a score of %s reads %s of %s, %s: %s', (code, numerator, denominator, quantity, text) => {
    expect(scoreDisplayOf(OBSERVATION_CODE_IDS[code], { numerator, denominator, quantity })).toBe(text);
  });
});
