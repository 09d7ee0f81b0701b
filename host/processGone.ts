// Records deaths of renderers and child processes in a file, and hands them to the page at the next start:
// the page that died could not carry its own report. Records reach error reporting unscrubbed, so they hold
// fixed words, numbers and bounded framework identifiers only, never a path or anything a user typed.

import type * as fs from 'node:fs';
import type { ProcessGoneRecord } from './contract';
import type { App, ChildProcessGoneDetails, PowerMonitor, RenderProcessGoneDetails } from './framework/types';

export const PENDING_FILE_NAME = 'process-gone-pending.json';
const MAX_PENDING_RECORDS = 20;
const MAX_FIELD_LENGTH = 100;

/** Unsigned: another process, shut-down or log-off, console or session end, debugger gone. */
const WINDOWS_TERMINATION_EXIT_CODES = new Set([1, 0x40010004, 0xc000013a, 0xc0000354]);
/** Interrupt and termination; the kill signal is also how memory pressure ends a process. */
const POSIX_TERMINATION_SIGNALS = new Set([2, 15]);

export type PendingFs = Pick<typeof fs, 'readFileSync' | 'writeFileSync' | 'unlinkSync'>;

export interface ProcessGoneOptions {
  app: Pick<App, 'on'>;
  pendingFile: string;
  fs: PendingFs;
  emit(record: ProcessGoneRecord): void;
  platform: string;
  powerMonitor?: Pick<PowerMonitor, 'on'> | null;
}

export function installProcessGoneReporting(options: ProcessGoneOptions): {
  /** Replays the earlier deaths to the page; to be called once, when the first page has loaded. */
  flush(): ProcessGoneRecord[];
} {
  const { app, pendingFile, fs: files, emit, platform, powerMonitor } = options;
  let quitting = false;
  const markQuitting = () => {
    quitting = true;
  };
  app.on('before-quit', markQuitting);
  app.on('will-quit', markQuitting);
  powerMonitor?.on('shutdown', markQuitting);

  // Written inside the notification: the host itself may be about to end.
  const record = (death: ProcessGoneRecord) => {
    if (!isExternalTermination(death, platform, quitting)) appendPendingRecord(pendingFile, death, files);
  };
  app.on('render-process-gone', (_event, _page, details) => record(describeRenderProcessGone(details)));
  app.on('child-process-gone', (_event, details) => record(describeChildProcessGone(details)));

  return {
    flush() {
      // Files of earlier versions may hold terminations that are no longer recorded.
      const deaths = drainPendingRecords(pendingFile, files).filter(
        (death) => !isExternalTermination(death, platform),
      );
      for (const death of deaths) emit(death);
      return deaths;
    },
  };
}

export function describeRenderProcessGone(details: Partial<RenderProcessGoneDetails>): ProcessGoneRecord {
  return {
    kind: 'renderer',
    reason: boundedText(details.reason) ?? 'unknown',
    exitCode: finite(details.exitCode),
  };
}

export function describeChildProcessGone(details: Partial<ChildProcessGoneDetails>): ProcessGoneRecord {
  return {
    kind: 'child',
    processType: boundedText(details.type) ?? 'unknown',
    reason: boundedText(details.reason) ?? 'unknown',
    exitCode: finite(details.exitCode),
    serviceName: boundedText(details.serviceName),
    name: boundedText(details.name),
  };
}

/** True for a process that was ended from outside rather than by a fault. */
export function isExternalTermination(
  record: ProcessGoneRecord | null | undefined,
  platform: string,
  quitting = false,
): boolean {
  if (record?.reason !== 'killed') return false;
  if (quitting) return true;
  if (typeof record.exitCode !== 'number') return false;
  return platform === 'win32'
    ? WINDOWS_TERMINATION_EXIT_CODES.has(record.exitCode >>> 0)
    : POSIX_TERMINATION_SIGNALS.has(record.exitCode);
}

export function readPendingRecords(file: string, files: PendingFs): ProcessGoneRecord[] {
  try {
    const records: unknown = JSON.parse(files.readFileSync(file, 'utf8'));
    return Array.isArray(records) ? records : [];
  } catch {
    return [];
  }
}

export function appendPendingRecord(
  file: string,
  record: ProcessGoneRecord,
  files: PendingFs,
): ProcessGoneRecord[] {
  const records = [...readPendingRecords(file, files), record].slice(-MAX_PENDING_RECORDS);
  try {
    files.writeFileSync(file, JSON.stringify(records));
  } catch {
    // A death that cannot be written down must not cause a second one.
  }
  return records;
}

export function drainPendingRecords(file: string, files: PendingFs): ProcessGoneRecord[] {
  const records = readPendingRecords(file, files);
  if (records.length === 0) return records;
  try {
    files.unlinkSync(file);
  } catch {
    // Reported again by the next run: a duplicate harms less than a lost record.
  }
  return records;
}

function boundedText(value: unknown): string | null {
  return typeof value === 'string' && value !== '' ? value.slice(0, MAX_FIELD_LENGTH) : null;
}

function finite(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null;
}
