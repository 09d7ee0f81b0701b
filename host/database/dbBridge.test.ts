/*
 * Installs the bridge with a fake process launcher, channel constructor and message receiver, then
 * follows the ports: one end of each channel must reach the worker and the other the page that
 * asked. Workers are event emitters, so the test can end one by emitting "exit".
 */
import { EventEmitter } from 'node:events';
import { expect, it, vi } from 'vitest';
import { fakeIpcMain } from '../../tests/support/hostFakes';
import { EVENTS, MESSAGES } from '../channels';
import type { MessageChannelMainConstructor, UtilityProcess } from '../framework/types';
import { installDesktopDbBridge } from './dbBridge';

it('connects every page to the one worker, and to a new one after it has died', () => {
  const workers: (EventEmitter & { ports: unknown[] })[] = [];
  const fork = vi.fn(() => {
    const worker = Object.assign(new EventEmitter(), {
      ports: [] as unknown[],
      postMessage: (_message: unknown, ports: unknown[]) => void worker.ports.push(...ports),
    });
    workers.push(worker);
    return worker;
  });
  let channels = 0;
  // A plain function, since an arrow function cannot be called with new; the object it returns
  // takes the place of the new instance. The running number shows which two ends belong together.
  const MessageChannelMain = function channel() {
    channels += 1;
    return { port1: `worker ${channels}`, port2: `page ${channels}` };
  } as unknown as MessageChannelMainConstructor;
  const ipcMain = fakeIpcMain();
  const { ensureWorker } = installDesktopDbBridge({
    ipcMain,
    utilityProcess: { fork } as unknown as UtilityProcess,
    MessageChannelMain,
    getUserDataDir: () => '/data',
    workerEntry: '/app/dbWorker.js',
  });
  ensureWorker();
  // PATH stands for the host's own environment, which the worker must receive along with its
  // directory.
  const env = expect.objectContaining({ BREVAN_DB_DIR: '/data/brevan-db', PATH: process.env.PATH });
  expect(fork).toHaveBeenCalledWith('/app/dbWorker.js', [], { serviceName: 'brevan-db', env });

  const postMessage = vi.fn();
  const page = { postMessage } as never;
  ipcMain.receive(MESSAGES.requestDbPort, page);
  ipcMain.receive(MESSAGES.requestDbPort, page);
  // One worker holds both ports: the requests reused the one started by ensureWorker().
  expect(workers.map(({ ports }) => ports)).toEqual([['worker 1', 'worker 2']]);
  expect(postMessage.mock.calls.map(([channel, , ports]) => [channel, ports])).toEqual([
    [EVENTS.dbPort, ['page 1']],
    [EVENTS.dbPort, ['page 2']],
  ]);

  // The exit listener forgets the worker, so the next request starts a second one. The channel
  // count runs on, hence "worker 3".
  workers[0]?.emit('exit', 137);
  ipcMain.receive(MESSAGES.requestDbPort, page);
  expect(workers[1]?.ports).toEqual(['worker 3']);
});
