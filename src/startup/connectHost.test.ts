import { afterEach, expect, test, vi } from 'vitest';
import { installBrowserGlobals } from '../../tests/support/browserGlobals';
import { installHostBridges } from '../../tests/support/hostBridges';
import { sleep } from '../shared/time/waiting';

installBrowserGlobals();
const host = installHostBridges({ database: false });
afterEach(() => vi.restoreAllMocks());

async function connect() {
  // `connectHost` keeps the last update state in its module, so it has to be loaded anew for each
  // test. The services are imported after the reset, or the spies would sit on other instances
  // than those it calls.
  vi.resetModules();
  const { errorReporter } = await import('../ground/reporting/errorReporter');
  const { databaseService } = await import('../database/databaseService');
  const { connectHost } = await import('./connectHost');
  const setTag = vi.spyOn(errorReporter, 'setTag');
  const captureMessage = vi.spyOn(errorReporter, 'captureMessage').mockReturnValue();
  connectHost();
  const updateTags = () =>
    setTag.mock.calls.filter(([name]) => name === 'desktop_update_state').map(([, state]) => state);
  return { databaseService, captureMessage, updateTags };
}

test('the update tag tells of errors and of their end, and keeps a finished download', async () => {
  const { updateTags } = await connect();
  const names = [
    'checking',
    'error',
    'checking',
    'retry-scheduled',
    'not-available',
    'downloaded',
    'checking',
  ];
  for (const name of names) host.fireUpdate({ name: name as 'error', data: {} });
  // The first "checking" follows no error and is skipped, "retry-scheduled" is in neither set, and
  // "not-available" counts because the state before it was tagged after an error. After
  // "downloaded" nothing replaces the tag.
  expect(updateTags()).toEqual(['error', 'checking', 'not-available', 'downloaded']);
});

test('reports a process that died, and saves the open database before the window closes', async () => {
  const { databaseService, captureMessage } = await connect();
  host.fireProcessGone({
    kind: 'child',
    processType: 'Utility',
    reason: 'crashed',
    exitCode: 5,
    serviceName: null,
    name: null,
  });
  // Without a service name the process is called "unknown"; its type, "Utility", goes into the
  // details only.
  expect(captureMessage.mock.calls[0]?.slice(0, 2)).toEqual([
    'desktop unknown process gone: crashed',
    'error',
  ]);

  const persist = vi.spyOn(databaseService, 'persistNow').mockResolvedValue(true);
  // No database is open yet, so the flush returns before it reaches `persistNow`.
  await host.flushBeforeQuit();
  expect(persist).not.toHaveBeenCalled();
  vi.spyOn(databaseService, 'isReady').mockReturnValue(true);
  const { registerShellCollaborator } = await import('../ground/platform/shellCollaborators');
  // The check inside runs at the moment of the call, and so proves that pending writes are awaited
  // before the save.
  const awaitPendingWrites = vi.fn(async () => expect(persist).not.toHaveBeenCalled());
  registerShellCollaborator('dataCollection', {
    awaitPendingWrites,
    describeTargets: () => null,
    hasUnsavedCorrections: () => false,
  });
  await host.flushBeforeQuit();
  expect(awaitPendingWrites).toHaveBeenCalledOnce();
  expect(persist).toHaveBeenCalledOnce();
});

test('a closing window saves and sends what is being typed into a field that saves when it is left', async () => {
  const { databaseService } = await connect();
  const { runCarePlanCommand } = await import('../ground/platform/commandGate');
  vi.spyOn(databaseService, 'isReady').mockReturnValue(true);
  vi.spyOn(databaseService, 'readUnderWriteLock').mockResolvedValue(undefined);
  const done: string[] = [];
  // `push` returns the new length, so the comparison makes this resolve to true, a successful
  // save.
  vi.spyOn(databaseService, 'persistNow').mockImplementation(async () => done.push('persisted') > 0);
  const save = () => sleep(5).then(() => void done.push('typed text'));
  const { syncService } = await import('../services/sync/syncService');
  const send = () => sleep(5).then(() => void done.push('sent'));
  vi.spyOn(syncService, 'waitForPushSettled').mockImplementationOnce(send);
  // Leaving the field starts the save as a command, which the flush must then find running and
  // wait for.
  vi.stubGlobal('document', { activeElement: { blur: () => void runCarePlanCommand(save) } });
  await host.flushBeforeQuit();
  vi.unstubAllGlobals();
  // The push is asked for before the save but takes 5 ms, so it ends last; the flush still waits
  // for it.
  expect(done).toEqual(['typed text', 'persisted', 'sent']);
});

test('a closing window waits for running commands and for writes that wait their turn, but not for ever', async () => {
  const { databaseService } = await connect();
  const { runCarePlanCommand } = await import('../ground/platform/commandGate');
  vi.spyOn(databaseService, 'isReady').mockReturnValue(true);
  const done: string[] = [];
  vi.spyOn(databaseService, 'persistNow').mockImplementation(async () => done.push('persisted') > 0);

  void runCarePlanCommand(async () => {
    await sleep(20);
    done.push('command');
  });
  // Holding the lock plays a sync: the write below queues behind it until the release after 60 ms,
  // and the flush queues behind that write.
  const releaseSync = await databaseService.acquireWriteLock();
  void databaseService.readUnderWriteLock(async () => done.push('write'));
  setTimeout(releaseSync, 60);
  await host.flushBeforeQuit();
  expect(done).toEqual(['command', 'write', 'persisted']);

  vi.useFakeTimers();
  // This command never ends, so only the limit of 1,500 ms lets the flush go on.
  void runCarePlanCommand(() => new Promise(() => {}));
  const flushed = host.flushBeforeQuit();
  await vi.advanceTimersByTimeAsync(1_500);
  await flushed;
  vi.useRealTimers();
  // The fourth entry is the second "persisted": the save is made although the command still runs.
  expect(done).toHaveLength(4);
});
