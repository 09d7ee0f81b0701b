/*
 * Sends the four power events through a plain emitter and checks that a window in good order
 * receives each one on its channel, in order, although its neighbours fail.
 */
import { EventEmitter } from 'node:events';
import { expect, it, vi } from 'vitest';
import { fakeWindow } from '../../tests/support/hostFakes';
import { EVENTS } from '../channels';
import type { PowerMonitor } from '../framework/types';
import { installDeviceLockBridge } from './deviceLockBridge';

it('tells every open window of a lock, also when one of them is going away', () => {
  const powerMonitor = new EventEmitter();
  const [leaving, gone, open] = [fakeWindow(), fakeWindow(), fakeWindow()];
  gone.destroy();
  // Not destroyed, yet its send throws. It stands first in the list, so an error that escaped the
  // loop would keep the event from the open window.
  vi.spyOn(leaving.webContents, 'send').mockImplementation(() => {
    throw new Error('gone');
  });
  const lines: string[] = [];
  installDeviceLockBridge({
    powerMonitor: powerMonitor as unknown as PowerMonitor,
    appWindows: () => [leaving, gone, open],
    log: (line) => lines.push(line),
  });
  for (const event of ['suspend', 'resume', 'lock-screen', 'unlock-screen']) powerMonitor.emit(event);
  expect(open.sent).toEqual([
    [EVENTS.machineLocked, 'suspend'],
    [EVENTS.machineAwake, 'resume'],
    [EVENTS.machineLocked, 'lock-screen'],
    [EVENTS.machineAwake, 'unlock-screen'],
  ]);
  expect(lines[0]).toBe('[device-lock] suspend');
});
