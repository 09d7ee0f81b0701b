// Lock and power events of the machine, read from the login service's messages on Linux. On a machine without that service
// nothing is reported. Pages learn that they were covered as soon as the machine locks: they lock before anybody sees them
// again. They learn it once more as the machine wakes: their timers stood still, and what they show may be days old.

import { spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { createInterface } from 'node:readline';
import type { PowerMonitorEvents } from '../types';
import { BrowserWindow } from '../window/BrowserWindow';

/** The service's signals, as its monitor prints them, and what each means. */
const SIGNALS: [RegExp, keyof PowerMonitorEvents][] = [
  [/\.Session\.Lock \(\)/, 'lock-screen'],
  [/\.Session\.Unlock \(\)/, 'unlock-screen'],
  [/'LockedHint': <true>/, 'lock-screen'],
  [/'LockedHint': <false>/, 'unlock-screen'],
  [/\.PrepareForSleep \(true,\)/, 'suspend'],
  [/\.PrepareForSleep \(false,\)/, 'resume'],
  [/\.PrepareForShutdown \(true,\)/, 'shutdown'],
];

/** A locking desktop reports both the request and the locked screen; what comes later is another lock. */
const SAME_EVENT_MS = 5000;
const SESSION_PATH = '/org/freedesktop/login1/session/';

/** Undefined also for the session of somebody else who is logged in to the machine. */
export function powerEventOf(
  line: string,
  sessionId = process.env.XDG_SESSION_ID,
): keyof PowerMonitorEvents | undefined {
  const ownSession = sessionId && `${SESSION_PATH}${toPathElement(sessionId)}:`;
  if (ownSession && line.startsWith(SESSION_PATH) && !line.startsWith(ownSession)) return undefined;
  return SIGNALS.find(([pattern]) => pattern.test(line))?.[1];
}

/** As the service names its sessions: '2' is '_32', 'c1' stays. */
function toPathElement(sessionId: string): string {
  return sessionId.replace(/^\d|[^a-zA-Z\d]/g, (sign) => `_${sign.charCodeAt(0).toString(16)}`);
}

class SystemPowerMonitor extends EventEmitter<PowerMonitorEvents> {
  private lastEvent = { name: '', at: 0 };
  private watching = false;

  /** The service is watched from the first listener on, but the engine of a window that opens now starts before. */
  override on<Name extends keyof PowerMonitorEvents>(name: Name, listener: () => void): this {
    if (!this.watching) setImmediate(() => this.watch());
    this.watching = true;
    return super.on(name, listener as never);
  }

  private watch(): void {
    if (process.platform !== 'linux') return;
    holdShutdown();
    const monitor = spawn('gdbus', ['monitor', '--system', '--dest', 'org.freedesktop.login1'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    monitor.on('error', () =>
      console.log(
        '[power] gdbus is missing (Debian and Ubuntu: "apt-get install libglib2.0-bin"): the application does not lock with the machine',
      ),
    );
    monitor.unref();
    process.on('exit', () => monitor.kill());
    createInterface({ input: monitor.stdout }).on('line', (line) => {
      const event = powerEventOf(line);
      const { name, at } = this.lastEvent;
      if (!event || (event === name && Date.now() - at < SAME_EVENT_MS)) return;
      this.lastEvent = { name: event, at: Date.now() };
      this.emit(event);
      if (event === 'shutdown') return;
      for (const window of BrowserWindow.getAllWindows()) window.webContents.reportCovered();
    });
  }
}

/**
 * Has a machine that shuts down wait a few seconds for the end of this process, which also ends the input of the one that
 * holds the shutdown. Without the service there is nothing to hold.
 */
function holdShutdown(): void {
  const command = ['--what=shutdown', '--mode=delay', '--who=Vima ABA', '--why=Saves what was typed', 'cat'];
  const holder = spawn('systemd-inhibit', command, { stdio: ['pipe', 'ignore', 'ignore'] });
  holder.on('error', () => {});
  holder.unref();
}

export const powerMonitor = new SystemPowerMonitor();
