/*
 * Checks that an automatic change of phase or steps is written on this device once the server has
 * accepted both of its lines, and that refusals, lost answers, deletions and pulls in between
 * leave both sides in agreement. One controllable server is shared by the tests, while the window,
 * the modules and the two sample changes are made anew before each. A test usually sets rules for
 * the server's answers, applies a change, and then compares local rows, remote rows and the queue.
 * Rules steer the pushes that follow them, so they have to be added before the change is sent.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { openPushWindow, type PushWindow } from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';
import type { AutomaticStepChange } from '../steps/evaluateStepRules';
import type { AutomaticPhaseChange } from './evaluatePhaseRules';

const SUSTAINING = 'bb0bef82-45e9-e911-a95d-000d3a36e933';
/**
 * Fixed, so that the time stored in the activity can be compared exactly.
 */
const changedOn = '2130-06-03T10:15:31.000Z';

const server = await serveTests();
/**
 * These are filled before each test. The modules appear here as types only, since a static import
 * would load them before the window is open.
 */
let window: PushWindow;
let push: typeof import('./phaseChangePush');
let pending: typeof import('./pendingPhaseChanges');
let phaseChange: AutomaticPhaseChange;
let stepChange: AutomaticStepChange;

beforeEach(async () => {
  window = await openPushWindow(server, 'platform');
  push = await import('./phaseChangePush');
  pending = await import('./pendingPhaseChanges');
  // Hands the window the functions of both modules, so that window.push() also retries the changes
  // that are still pending.
  window.connectSync({ ...pending, ...push });
  const { saveStepRules } = await import('../steps/stepRuleStorage');
  const { defaultStepRule } = await import('../steps/stepRules');
  // Both sample changes name this rule as their cause. It is saved and pushed first, so that its
  // own rows don't turn up in the queues that the tests compare.
  const addStep = defaultStepRule('addStep');
  await saveStepRules(window.id('mia-chain'), { addStep, moveBack: null });
  await window.push();
  // On the device, maintenance is stored as the label Completed together with the SUSTAINING
  // achievement status.
  phaseChange = {
    targetId: window.id('mia-trials'),
    ruleId: addStep.id,
    from: 'in-progress',
    to: 'maintenance',
    changedOn,
    historyRowId: crypto.randomUUID(),
  };
  // Shares rule, time and activity id with phaseChange, so a test should apply one of the two.
  // Here from and to are numbers of steps, not phases.
  stepChange = {
    ...phaseChange,
    targetId: window.id('mia-chain'),
    kind: 'addStep',
    chainingRowId: window.id('mia-chain-TA-Chaining'),
    from: 1,
    to: 2,
    restartPrompt: false,
  };
});

/**
 * Overrides the server's answer for the lines of one table, so the goal and its activity can get
 * different answers in the same push.
 */
const answerWith = (table: string, result: Record<string, unknown>) =>
  server.control.addRule({ match: { path: '/api/v1/push', table }, do: { result } });
/** Sends the change and comes back while its answer is on the way. */
async function holdPush(beforeWrite?: () => void) {
  // Earlier requests, such as the push of the rule, would otherwise be counted along with the one
  // under test.
  server.control.clearRequests();
  const rule = server.control.addRule({ match: { path: '/api/v1/push' }, do: { hold: true } });
  const outcome = push.applyPhaseChange(phaseChange, { beforeWrite });
  // Once the rule has been applied, the request has reached the server and is held there. Going on
  // earlier could let the test act before the change is on its way.
  await vi.waitFor(() => expect(server.control.rules()).toMatchObject([{ applied: 1 }]));
  // The promise is wrapped in an object on purpose: returned bare, it would be awaited by the
  // async function, which would then wait for an answer that nobody can release.
  return { outcome, release: () => server.control.removeRule(rule) };
}
const phaseOf = async (name: string) => {
  const row = await window.local('msemr_goal', window.id(name));
  return [row?.kvtemr_lifecyclestatus, row?.kvtemr_achievementstatus_id];
};

it('a change of phase reaches the server first and then this device', async () => {
  expect(await push.applyPhaseChange(phaseChange)).toEqual({ status: 'applied' });
  expect(await phaseOf('mia-trials')).toEqual(['Completed', SUSTAINING]);
  const activity = await window.local('kvt_goallifecycleactivity', phaseChange.historyRowId);
  expect(activity).toMatchObject({
    kvt_lifecyclestatus: 'Completed',
    kvt_changedon: changedOn,
    kvt_phasechangecriteria_id: phaseChange.ruleId,
  });
  expect(window.remote('kvt_goallifecycleactivity', phaseChange.historyRowId)).toBeTruthy();
  // The accepted change is written without a queue entry; one here would send it a second time.
  expect(await window.queued()).toEqual([]);
  expect(await pending.hasPendingPhaseChange(phaseChange.targetId)).toBe(false);

  // The next edit builds on the version that the server gave.
  await window.databaseService.updateRecord('msemr_goal', phaseChange.targetId, { msemr_name: 'Names hues' });
  // A stale version in the local row would make this edit a conflict instead of a push of one
  // change.
  expect(await window.push()).toMatchObject({ pushed: 1 });
});

it('a change of phase shows on open screens once it is made', async () => {
  const { onSyncLanded } = await import('../../sync/onSyncLanded');
  const shown: unknown[] = [];
  // The phase is read at the moment of the signal, so a signal that came before the write would
  // record Active.
  const end = onSyncLanded(async () => shown.push(await phaseOf('mia-trials')));
  await push.applyPhaseChange(phaseChange);
  // One more read of the same database gives the listener's own read time to finish before the
  // result is compared.
  await phaseOf('mia-trials');
  end();
  expect(shown).toEqual([['Completed', SUSTAINING]]);
});

it('a change of phase outlives a pull that asked before it', async () => {
  const [t, id] = ['msemr_goal', phaseChange.targetId];
  const lines = [
    { t, r: { id, kvtemr_lifecyclestatus: 'Active' } },
    { t, done: true },
  ];
  // The answer with the old phase is fixed now but held back, so it arrives after the change
  // although it describes the time before.
  const rule = server.control.addRule({
    match: { path: '/api/v1/pull' },
    do: { status: 200, body: lines.map((line) => JSON.stringify(line)).join('\n'), hold: true },
  });
  const { runIncrementalPull } = await import('../../sync/pull/runIncrementalPull');
  const pull = runIncrementalPull({ signal: new AbortController().signal, tables: [t] });
  await vi.waitFor(() => expect(server.control.rules()).toMatchObject([{ applied: 1 }]));
  await push.applyPhaseChange(phaseChange);
  server.control.removeRule(rule);
  // The pull did bring its one row, so the phase survives because the older value was passed over
  // and not because nothing came.
  expect(await pull).toMatchObject({ allComplete: true, totalRows: 1 });
  expect(await phaseOf('mia-trials')).toEqual(['Completed', SUSTAINING]);
});

it('a new target, of which only its change of phase has arrived, is whole after the next start', async () => {
  const { databaseService } = window;
  const targetId = await window.clone('msemr_goal', phaseChange.targetId, { msemr_name: 'Names hues' });
  // The server takes the push and drops the answer. It now knows the new target by its change of
  // phase alone, without the name.
  const rule = server.control.addRule({ match: { path: '/api/v1/push' }, do: { drop: 'after' } });
  expect(await push.applyPhaseChange({ ...phaseChange, targetId })).toEqual({ status: 'queued' });
  // The new target waits for its phase, and a push for nothing else.
  await databaseService.updateRecord('msemr_goal', window.id('mia-count'), { msemr_name: 'Counts' });
  // Starting again from a download must not replace the local target, name included, by the
  // partial row that the server holds.
  await databaseService.close();
  await databaseService.initializeFromDownload();
  await window.push();
  server.control.removeRule(rule);
  expect(await window.local('msemr_goal', targetId)).toMatchObject({ msemr_name: 'Names hues' });
});

it('a change of steps keeps the phase, and the number that the user is changing', async () => {
  // The user's unsent 3 stands against the 2 of the change: the row keeps 3, while the activity
  // records the 2 that the rule decided on.
  await window.databaseService.updateRecord('kvtemr_goaltarget', stepChange.chainingRowId, {
    kvtemr_detailquantity: 3,
  });
  expect(await push.applyStepChange(stepChange)).toEqual({ status: 'applied' });
  expect(await window.local('kvtemr_goaltarget', stepChange.chainingRowId)).toMatchObject({
    kvtemr_detailquantity: 3,
  });
  expect(await window.local('kvt_goallifecycleactivity', stepChange.historyRowId)).toMatchObject({
    kvt_lifecyclestatus: 'Active',
    kvt_stepstaught: 2,
  });
});

it('a change of steps repeats the phase that counts, whatever the row of the target kept', async () => {
  const targetId = stepChange.targetId;
  // The row now says OnHold without an activity to back it, so an activity that copied the row
  // would record the wrong phase.
  await window.databaseService.updateRecord('msemr_goal', targetId, { kvtemr_lifecyclestatus: 'OnHold' });
  await push.applyStepChange(stepChange);
  expect(await window.local('kvt_goallifecycleactivity', stepChange.historyRowId)).toMatchObject({
    kvt_lifecyclestatus: 'Active',
  });
});

describe('the server', () => {
  // Each case gives the expected reason, then the answers for the goal and for the activity. One
  // refused line is enough to refuse the change, even when the other is ok, and in the last case
  // the error outranks both refusals.
  it.each([
    ['conflict', { conflict: true }, {}],
    ['phase_change_not_verified', { ok: true }, { refused: 'rule', reason: 'phase_change_not_verified' }],
    ['not_permitted', { refused: 'not_permitted' }, { missing: { t: 'msemr_goal', id: 'x' } }],
    ['error', { error: 'broken', refused: 'not_permitted' }, { refused: 'other', reason: 'unheard of' }],
  ])('refuses with %s: the target stays as it was', async (reason, goal, history) => {
    answerWith('msemr_goal', goal);
    answerWith('kvt_goallifecycleactivity', history);
    expect(await push.applyPhaseChange(phaseChange)).toEqual({ status: 'refused', reason });
    expect(await phaseOf('mia-trials')).toEqual(['Active', null]);
    // A refusal is final for this attempt: the change isn't kept for another push.
    expect(await pending.hasPendingPhaseChange(phaseChange.targetId)).toBe(false);
  });

  // Here just the goal line is refused and the activity is recorded, so the server holds a record
  // of a change that wasn't made until it is taken back.
  it.each([
    [
      'conflict',
      () => window.changeElsewhere('msemr_goal', phaseChange.targetId, { kvt_instructions: 'Ask' }),
    ],
    ['not_permitted', () => answerWith('msemr_goal', { refused: 'not_permitted' })],
  ])(
    'has recorded a change that it refused with %s: the target stays where it was for everybody',
    async (reason, prepare) => {
      prepare();
      expect(await push.applyPhaseChange(phaseChange)).toEqual({ status: 'refused', reason });
      server.control.removeRule();
      // This push carries the queued deletion of the activity. The pull after it would bring the
      // activity back as the phase in force if the deletion had not gone out.
      await window.push();
      await window.pull();
      const { readPhaseInForce } = await import('./lifecycleActivities');
      expect(await readPhaseInForce(phaseChange.targetId)).toMatchObject({ status: 'Active' });
      const recorded = () => window.remote('kvt_goallifecycleactivity', phaseChange.historyRowId);
      expect(recorded()).toMatchObject({ deleted: true });
      // The next evaluation may come to the same change.
      expect(await push.applyPhaseChange(phaseChange)).toEqual({ status: 'applied' });
      // The same activity id is used again, so the record that was deleted has to come back to
      // life.
      expect(recorded()).toMatchObject({ deleted: false });
      await window.pull();
      expect(await readPhaseInForce(phaseChange.targetId)).toMatchObject({ status: 'Completed' });
    },
  );

  it('keeps the record of a change whose answer was lost, though somebody has moved the target on since', async () => {
    // The first push is taken and just its answer is lost, so the retry below meets its own
    // earlier work on the server.
    server.control.addRule({ match: { path: '/api/v1/push' }, times: 1, do: { drop: 'after' } });
    expect(await push.applyPhaseChange(phaseChange)).toEqual({ status: 'queued' });
    window.changeElsewhere('msemr_goal', phaseChange.targetId, { kvtemr_lifecyclestatus: 119650004 });
    // The goal line now conflicts, but unchanged for the activity shows that the record was there
    // from the first push. The change was made then, so its record must not be taken back.
    answerWith('kvt_goallifecycleactivity', { unchanged: true });
    await window.push();
    server.control.removeRule();
    // A deletion that was queued by mistake would go out with this second push and show in the
    // check below.
    await window.push();
    expect(await pending.hasPendingPhaseChange(phaseChange.targetId)).toBe(false);
    expect(window.remote('kvt_goallifecycleactivity', phaseChange.historyRowId)).toMatchObject({
      deleted: false,
    });
  });

  it('takes a change that it had refused before: its record isn’t taken back any more', async () => {
    window.changeElsewhere('msemr_goal', phaseChange.targetId, { kvt_instructions: 'Ask twice' });
    expect(await push.applyPhaseChange(phaseChange)).toEqual({ status: 'refused', reason: 'conflict' });
    // The pull fetches the version that the other edit made, so that the second attempt no longer
    // conflicts. The deletion queued by the refusal is still waiting.
    await window.pull();
    expect(await push.applyPhaseChange(phaseChange)).toEqual({ status: 'applied' });
    // If the accepted change had left that deletion in the queue, this push would remove the
    // record again.
    await window.push();
    expect(window.remote('kvt_goallifecycleactivity', phaseChange.historyRowId)).toMatchObject({
      deleted: false,
    });
  });

  it('is asked again with each push until it answers, and other edits of the row wait', async () => {
    // Asking for a retry on both lines is neither a yes nor a no, so the change has to stay
    // pending.
    for (const table of ['msemr_goal', 'kvt_goallifecycleactivity']) answerWith(table, { retry: true });
    expect(await push.applyPhaseChange(phaseChange)).toEqual({ status: 'queued' });
    expect(await phaseOf('mia-trials')).toEqual(['Active', null]);
    await window.databaseService.updateRecord('msemr_goal', phaseChange.targetId, {
      msemr_name: 'Names hues',
    });
    await window.push();
    expect(await window.queued()).toEqual(['update msemr_goal 0']);
    // The first attempt counts as 1 and the push as 2. The name was held back meanwhile, since
    // sending it would change the version that the pending change builds on.
    expect(await window.rows('SELECT attempts FROM pending_phase_change')).toEqual([{ attempts: 2 }]);

    server.control.removeRule();
    // One push is enough for both: the change is settled first, and the waiting name then goes out
    // on its new version.
    await window.push();
    expect(await phaseOf('mia-trials')).toEqual(['Completed', SUSTAINING]);
    expect(await window.queued()).toEqual([]);
  });

  it('that took a change whose answer was lost has accepted it', async () => {
    server.control.addRule({ match: { path: '/api/v1/push' }, times: 1, do: { drop: 'after' } });
    expect(await push.applyPhaseChange(phaseChange)).toEqual({ status: 'queued' });
    await window.push();
    expect(await phaseOf('mia-trials')).toEqual(['Completed', SUSTAINING]);
    expect(await pending.hasPendingPhaseChange(phaseChange.targetId)).toBe(false);
    await window.databaseService.updateRecord('msemr_goal', phaseChange.targetId, { msemr_name: 'Hues' });
    // The retry must have stored the server's current version, or this edit would be refused as a
    // conflict.
    expect(await window.push()).toMatchObject({ pushed: 1 });
    expect(server.control.problems()).toEqual([]);
  });

  it('is given up after five pushes without an answer', async () => {
    server.control.addRule({ match: { path: '/api/v1/push' }, do: { status: 503 } });
    await push.applyPhaseChange(phaseChange);
    const retry = () => push.retryPendingPhaseChanges({});
    // The attempt above was the first, so three retries bring the count to 2, 3 and 4. The fifth
    // push in a row without an answer removes the change.
    for (const attempts of [2, 3, 4]) {
      await retry();
      expect(await window.rows('SELECT attempts FROM pending_phase_change')).toEqual([{ attempts }]);
    }
    await retry();
    expect(await pending.hasPendingPhaseChange(phaseChange.targetId)).toBe(false);
  });
});

it('a change that a pull has brought already is not sent again', async () => {
  // The id is stored in upper case to show that the search for an existing activity ignores case.
  await window.databaseService.executeSql('INSERT INTO kvt_goallifecycleactivity (id) VALUES (?)', [
    phaseChange.historyRowId.toUpperCase(),
  ]);
  server.control.clearRequests();
  expect(await push.applyPhaseChange(phaseChange)).toEqual({ status: 'applied' });
  // The change counts as applied although no request went out: the local activity alone proves
  // that it was made.
  expect(server.control.requests()).toEqual([]);
});

it.each([
  ['while its rules were evaluated', false],
  ['while the change is on the wire', true],
])('a target that is deleted %s stays deleted', async (_when, isOnWire) => {
  const { deleteTarget } = await import('../../../queries/targets/targets');
  // When the push is held, the deletion falls between request and answer, and the accepted change
  // finds its target gone. Otherwise the deletion is pushed before the change is even tried.
  const held = isOnWire ? await holdPush() : null;
  await deleteTarget(phaseChange.targetId);
  if (held) {
    held.release();
    await held.outcome;
  } else {
    await window.push();
    await push.applyPhaseChange(phaseChange);
  }
  // Sends the deletion of the activity, if the server had recorded it.
  await window.push();
  expect(await window.queued()).toEqual([]);
  for (const [table, id] of [
    ['msemr_goal', phaseChange.targetId],
    ['kvt_goallifecycleactivity', phaseChange.historyRowId],
  ] as const) {
    // An activity that never reached the server has no remote row, which counts as deleted here.
    expect([await window.local(table, id), window.remote(table, id)?.deleted ?? true]).toEqual([null, true]);
  }
});

it('attempts at the same time settle a change once', async () => {
  const { release, outcome } = await holdPush();
  // Starts while the first attempt still waits for its answer, so both work on the same pending
  // change. The single request below shows that the retry didn't send it again.
  const retried = push.retryPendingPhaseChanges({});
  release();
  await retried;
  expect(await outcome).toEqual({ status: 'applied' });
  expect(server.control.requests(0, '/api/v1/push')).toHaveLength(1);
});

it('nothing is written once the account has changed', async () => {
  const { SyncCancelledError } = await import('../../../shared/calls/SyncCancelledError');
  let isGone = false;
  const beforeWrite = () => {
    if (isGone) throw new SyncCancelledError();
  };
  const { release, outcome } = await holdPush(beforeWrite);
  // The account changes after the request has left but before its answer is written. The error
  // must reach the caller, and the change stays pending rather than being lost.
  isGone = true;
  release();
  await expect(outcome).rejects.toThrow(SyncCancelledError);
  expect(await phaseOf('mia-trials')).toEqual(['Active', null]);
  expect(await pending.hasPendingPhaseChange(phaseChange.targetId)).toBe(true);
});

// The number is how many prompt levels the target has of its own.
it.each([
  ['begins with the first prompt of its target again', 2],
  ['leaves the prompt in force where its target has none of its own', 0],
])('an added step %s, and its target waits for that', async (_case, count) => {
  const targetId = stepChange.targetId;
  const { databaseService } = window;
  const fadingId = crypto.randomUUID();
  await databaseService.upsertRecord('kvtemr_goaltarget', fadingId, {
    id: fadingId,
    kvtemr_goalid_id: targetId,
    kvtemr_measure_id: (await import('../../../config/measures')).GOALTARGET_MEASURE_PROMPT_FADING,
    kvtemr_detailcode_id: (await import('../../../shared/targets/promptLevels'))
      .PROMPT_FADING_ACROSS_SESSIONS_ID,
  });
  const own = Array.from({ length: count }, () => crypto.randomUUID());
  for (const [index, id] of own.entries()) {
    const level = { id, kvt_target_id: targetId, kvt_name: `Level ${index}`, kvt_sequence: index + 1 };
    await databaseService.upsertRecord('kvt_promptlevel', id, level);
  }
  // The second level is in force, so starting again is visible as a move to the first. Without own
  // levels a shared prompt is in force and has to stay.
  const inForce = own[1] ?? window.id('prompt-gesture');
  const { setActivePromptLevel } = await import('../../../queries/targets/targetPrompts');
  await setActivePromptLevel(targetId, inForce, true);

  expect(await push.applyStepChange({ ...stepChange, restartPrompt: true })).toEqual({ status: 'applied' });
  // The step is written but the prompt still owes its restart. The row therefore stays, marked as
  // applied, and keeps the target pending until finishPromptRestarts has run.
  expect(await pending.hasOwedPromptRestart()).toBe(true);
  expect(await pending.hasPendingPhaseChange(targetId)).toBe(true);
  await push.finishPromptRestarts();
  expect(await pending.hasPendingPhaseChange(targetId)).toBe(false);
  expect(await window.local('msemr_goal', targetId)).toMatchObject({
    kvt_activeprompt_id: own[0] ?? inForce,
  });
});
