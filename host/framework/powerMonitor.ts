// Lock and power events of the machine, read from the login service's messages on Linux. On a machine
// without that service nothing is reported. Pages that show learn that they were covered as soon as the machine locks:
// what they do on their return is then done before anybody sees them again.

import { spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { createInterface } from 'node:readline';
import { BrowserWindow } from './BrowserWindow';
import type { PowerMonitorEvents } from './types';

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

export function powerEventOf(line: string): keyof PowerMonitorEvents | undefined {
  return SIGNALS.find(([pattern]) => pattern.test(line))?.[1];
}

class SystemPowerMonitor extends EventEmitter<PowerMonitorEvents> {
  private lastEvent: keyof PowerMonitorEvents | undefined;

  private watching = false;

  /** The service is watched from the first listener on. */
  override on<Name extends keyof PowerMonitorEvents>(name: Name, listener: () => void): this {
    if (!this.watching) this.watch();
    this.watching = true;
    return super.on(name, listener as never);
  }

  private watch(): void {
    if (process.platform !== 'linux') return;
    const monitor = spawn('gdbus', ['monitor', '--system', '--dest', 'org.freedesktop.login1'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    monitor.on('error', () => {});
    monitor.unref();
    process.on('exit', () => monitor.kill());
    createInterface({ input: monitor.stdout }).on('line', (line) => {
      const event = powerEventOf(line);
      // A locking desktop reports both the request and the locked screen.
      if (!event || event === this.lastEvent) return;
      this.lastEvent = event;
      this.emit(event);
      if (event !== 'lock-screen' && event !== 'suspend') return;
      for (const window of BrowserWindow.getAllWindows()) window.webContents.reportCovered();
    });
  }
}

export const powerMonitor = new SystemPowerMonitor();
