// What a device's page finds in its window: storage that outlives the process, the bridges of the host, and a clock that
// moves when it is told to. Imported before anything of the interface.
import fs from 'node:fs';
import path from 'node:path';
import practiceSettings from '../../practice-server/settings.practice.json';
import { installBrowserGlobals } from '../support/browserGlobals';
import { installWorkerDb } from '../support/database/workerDb';
import { installHostBridges } from '../support/hostBridges';

/**
 * SyncDevice.start passes all three in the environment of each fork. The clock offset comes along,
 * so a device that is killed and started again keeps its moved clock.
 */
const { DEVICE_FOLDER: folder = '', DEVICE_SERVER: serverUrl = '', DEVICE_CLOCK_MS = '0' } = process.env;

// --- Clock --------------------------------------------------------------------------------------

let offsetMs = Number(DEVICE_CLOCK_MS);

/**
 * Replaces the offset and doesn't add to it. It counts from the next reading of the clock; timers
 * still run on real time.
 */
export function setClockOffset(ms: number): void {
  offsetMs = ms;
}

const RealDate = Date;
class DeviceDate extends RealDate {
  constructor(...args: unknown[]) {
    // Only a Date without arguments is shifted: with an offset of 60000 it lies one minute ahead,
    // while new Date(0) stays the epoch.
    super(...((args.length === 0 ? [DeviceDate.now()] : args) as [number]));
  }
  static override now(): number {
    // Has to ask RealDate, because the global Date is this class from the assignment below on.
    return RealDate.now() + offsetMs;
  }
}
Object.assign(globalThis, { Date: DeviceDate });

// --- Storage ------------------------------------------------------------------------------------

installBrowserGlobals();
const storageFile = path.join(folder, 'localStorage.json');
const stored: Record<string, string> = fs.existsSync(storageFile)
  ? JSON.parse(fs.readFileSync(storageFile, 'utf8'))
  : {};
// Filled before the methods are wrapped below, so that loading doesn't start a flush of what was
// just read.
for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
if (process.env.DEVICE_LOG_LEVEL) localStorage.setItem('brevan.logLevel', process.env.DEVICE_LOG_LEVEL);

/** A browser writes its storage a moment later: a killed window loses the last changes. */
const FLUSH_DELAY_MS = 20;
let isFlushDue = false;

function flushStorage(): void {
  isFlushDue = false;
  const entries = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '');
  const text = JSON.stringify(Object.fromEntries(entries.map((key) => [key, localStorage.getItem(key)])));
  // Written beside the old file and then renamed over it: a kill in the middle of writing leaves
  // the earlier file whole, and the next start can still parse it.
  fs.writeFileSync(`${storageFile}.new`, text);
  fs.renameSync(`${storageFile}.new`, storageFile);
}

for (const change of ['setItem', 'removeItem', 'clear'] as const) {
  const original = localStorage[change].bind(localStorage) as (...args: string[]) => void;
  localStorage[change] = (...args: string[]) => {
    original(...args);
    // The first change starts the timer and later ones join it: changes after 0, 5 and 19 ms are
    // written once, at about 20 ms.
    if (isFlushDue) return;
    isFlushDue = true;
    setTimeout(flushStorage, FLUSH_DELAY_MS);
  };
}

// --- Host ---------------------------------------------------------------------------------------

installHostBridges({ database: false });
installWorkerDb(path.join(folder, 'databases'));

/**
 * The host includes the port, so settings for localhost:8443 point to localhost:9001 when the
 * server runs there.
 */
const settings = JSON.stringify(practiceSettings).replaceAll('localhost:8443', new URL(serverUrl).host);
Object.assign(globalThis, { __SETTINGS_OVERRIDES__: JSON.parse(settings), __DEV__: false });
