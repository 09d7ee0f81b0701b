import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openPushWindow, type PushWindow } from '../../../tests/support/pushWindow';
import { serveTests } from '../../../tests/support/serveTests';
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import type { PhaseRule } from './phases/phaseRules';

/** What is logged, info included, tells how an evaluation ended. */
const records = vi.hoisted((): { message: string; context: unknown }[] => []);
vi.mock('../../ground/logger/logger', async (importOriginal) => {
  const note = (message: string, context: unknown) => void records.push({ message, context });
  const logger = { debug: note, info: note, warn: note, note, error: note, child: () => logger };
  return { ...(await importOriginal<typeof import('../../ground/logger/logger')>()), logger };
});

const server = await serveTests();
let window: PushWindow;
let triggers: typeof import('./phaseProgressionTriggers');
let storage: typeof import('./phases/phaseRuleStorage');
let sync: typeof import('../sync/syncService').syncService;
let notifySessionEnded: typeof import('./sessionEnded').notifySessionEnded;
let stop: () => void;

beforeEach(async () => {
  window = await openPushWindow(server, 'platform');
  const { featureFlagService } = await import('../../ground/flags/featureFlagService');
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  triggers = await import('./phaseProgressionTriggers');
  // Loaded with the first change, which takes long on a busy machine.
  await import('./evaluateChangedTargets');
  storage = await import('./phases/phaseRuleStorage');
  window.connectSync({
    ...(await import('./phases/pendingPhaseChanges')),
    ...(await import('./phases/phaseChangePush')),
  });
  ({ syncService: sync } = await import('../sync/syncService'));
  ({ notifySessionEnded } = await import('./sessionEnded'));
  records.length = 0;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  stop = triggers.startPhaseProgressionTriggers();
});
afterEach(() => {
  stop();
  sync.reset();
  vi.useRealTimers();
});

/** Any session moves the target on. */
const rule: Omit<PhaseRule, 'id'> = {
  phase: 'in-progress',
  changeTo: 'maintenance',
  comparison: 'atOrAbove',
  score: 0,
  count: 1,
  basis: 'sessions',
  minimumProviders: null,
};
const saveRule = (name = 'mia-trials') =>
  storage.savePhaseProgressionConfig(
    { kind: 'target', targetId: window.id(name) },
    {
      enabled: true,
      phases: ['in-progress', 'maintenance', 'mastered'],
      rules: [{ ...rule, id: crypto.randomUUID() }],
    },
  );
const statusOf = async (name: string) =>
  (await window.local('msemr_goal', window.id(name)))?.kvtemr_lifecyclestatus;

/** The change of "mia-trials" that names this session as the last one that met the rule. */
async function automaticChangeAfter(session: string) {
  const { phaseChangeHistoryId } = await import('./phases/evaluatePhaseRules');
  const [rule] = await window.rows<{ id: string }>(
    'SELECT id FROM kvt_phasechangecriteria WHERE kvt_target_id = ?',
    window.id('mia-trials'),
  );
  const id = phaseChangeHistoryId(window.id('mia-trials'), rule?.id ?? '', window.id(session));
  const change = await window.local('kvt_goallifecycleactivity', id);
  const start = (await window.local('kvt_encounterassignment', window.id(session)))?.kvt_periodstart;
  return (
    change && { secondsAfterStart: (Date.parse(`${change.kvt_changedon}`) - Date.parse(`${start}Z`)) / 1000 }
  );
}

/** The next time that this is logged; gives what stands beside it. */
async function logged(message: string): Promise<unknown> {
  await vi.advanceTimersByTimeAsync(triggers.PHASE_PROGRESSION_DEBOUNCE_MS);
  return vi.waitFor(() => {
    const index = records.findIndex((record) => record.message === message);
    if (index < 0) throw new Error(`Not logged: ${message}`);
    return records.splice(0, index + 1).at(-1)?.context;
  });
}

it('a target moves when its rules are saved, but not on submitted data alone', async () => {
  const serverClock = await import('../../ground/platform/serverClock');
  vi.spyOn(serverClock, 'serverNow').mockReturnValue(Date.now() + 86_400_000);
  await saveRule();
  expect(await logged('automatic phase change')).toMatchObject({ to: 'maintenance', status: 'applied' });
  expect(await statusOf('mia-trials')).toBe('Completed');
  expect(await automaticChangeAfter('session-pending')).toMatchObject({ secondsAfterStart: 1 });

  for (const session of ['session-ready', 'session-pending']) {
    window.changeElsewhere('kvt_encounterassignment', window.id(session), { statuscode: 'Submitted' });
  }
  await saveRule('mia-prompted');
  await logged('phase rule met only on submitted data: a rule save moves nothing');
  expect(await statusOf('mia-prompted')).toBe('Active');

  const { connectionGeneration } = window.databaseService;
  notifySessionEnded(window.id('session-ready'), connectionGeneration);
  expect(await logged('automatic phase change')).toMatchObject({ to: 'maintenance', status: 'applied' });
  expect(await statusOf('mia-prompted')).toBe('Completed');
});

it('data count once they are complete: of ended sessions, and entries made without one', async () => {
  await saveRule('mia-trials');
  await saveRule('mia-prompted');
  await saveRule('mia-baseline');
  await saveRule('mia-count');
  stop();
  stop = triggers.startPhaseProgressionTriggers();
  const record = (target: string, sessionId: string | null, code: string) => {
    const id = crypto.randomUUID();
    return window.databaseService.upsertRecord('msemr_observation', id, {
      id,
      kvt_performer_id: window.id('clinician'),
      kvt_target_id: window.id(target),
      kvt_encounterservice_id: sessionId,
      msemr_code_id: code,
      statecode: 'Active',
    });
  };
  await record('mia-trials', null, OBSERVATION_CODE_IDS.DTTGoal);
  await record('mia-prompted', window.id('session-today-1300'), OBSERVATION_CODE_IDS.DTTGoal);
  for (const target of ['mia-baseline', 'mia-count']) {
    await record(target, null, OBSERVATION_CODE_IDS.SessionNarrative);
  }
  vi.spyOn(sync, 'getIsOnline').mockReturnValue(false);
  expect(await logged('evaluating after a data change')).toMatchObject({ targets: 1, ruleSaveOnly: 0 });
  await logged('phase progression skipped: offline');
});

it('nothing moves while the server cannot give a table of what was recorded: a colleague may have had other scores', async () => {
  server.control.addRule({ match: { path: '/api/v1/pull' }, do: { pullError: 'msemr_observation' } });
  // From the second failure on a sync goes without the table.
  for (let failure = 0; failure < 2; failure += 1) await sync.sync('manual');
  await saveRule();
  await logged('phase progression skipped: recorded data are still missing');
  expect(await statusOf('mia-trials')).toBe('Active');
});

it('a target moves where the server lacks a column that sessions wait for: their rows have all come', async () => {
  const { oweFullRepull, owedRepulls } = await import('../sync/pull/owed/owedRepulls');
  const awaiting = { table: 'msemr_encounter', awaitedColumn: 'not_there_yet' };
  await oweFullRepull([awaiting]);
  await saveRule();
  expect(await logged('automatic phase change')).toMatchObject({ to: 'maintenance', status: 'applied' });
  expect(owedRepulls()).toContainEqual(awaiting);
});

it('what happened on the connection before is dropped', async () => {
  await saveRule();
  const { connectionGenerations } = await import('../../database/base/connectionGeneration');
  const before = connectionGenerations.connectionGeneration;
  connectionGenerations.advance();
  notifySessionEnded(window.id('session-pending'), before);
  notifySessionEnded(window.id('session-ready'), connectionGenerations.connectionGeneration);
  expect(await logged('evaluating after a data change')).toMatchObject({ endedSessions: 1, ruleSaveOnly: 0 });
});

it('a step that is learned adds the next one, and tells of it', async () => {
  const { saveStepRules } = await import('./steps/stepRuleStorage');
  const { defaultStepRule } = await import('./steps/stepRules');
  const { subscribeStepChangeNotices } = await import('./steps/stepChangeNotices');
  const notice = vi.fn();
  subscribeStepChangeNotices(notice);
  const addStep = { ...defaultStepRule('addStep'), score: 0, count: 1 };
  await window.databaseService.updateRecord('msemr_goal', window.id('mia-chain'), { kvt_minimumtrials: 1 });
  await saveStepRules(window.id('mia-chain'), { addStep, moveBack: null });
  expect(await logged('automatic step change')).toMatchObject({ from: 1, to: 2, status: 'applied' });
  await vi.waitFor(() => expect(notice).toHaveBeenCalledOnce());
  expect(notice.mock.calls[0]?.[0]).toMatchObject({
    message:
      'Puts on a shirt: Rule met — Step 2 (Take a shirt) is now being taught. Logged in History and marked on the graph.',
  });
});
