// Connects the page with what the host tells and asks: update events, processes that died, and the save before the
// window closes. Each part is skipped where its bridge is absent.
import { flushSync } from 'react-dom';
import type { DesktopUpdateEventName, ProcessGoneRecord } from '../../host/contract';
import { commitTypedText } from '../components/page/focusHandoff';
import { databaseService } from '../database/databaseService';
import { logger } from '../ground/logger/logger';
import { drainCommands } from '../ground/platform/commandGate';
import { hostBridge } from '../ground/platform/hostBridge';
import { shellCollaborator } from '../ground/platform/shellCollaborators';
import { errorReporter } from '../ground/reporting/errorReporter';
import { startUnattendedUpdateInstaller } from '../services/desktopUpdate/startUnattendedUpdateInstaller';
import { syncService } from '../services/sync/syncService';
import { settleWithin } from '../shared/time/waiting';
import { saveBeforeReload } from './saveBeforeReload';

/** These say something by themselves; the others only tell that an earlier error is over. */
const ALWAYS_TAGGED: ReadonlySet<string> = new Set<DesktopUpdateEventName>([
  'error',
  'downloaded',
  'disabled',
]);
const TAGGED_AFTER_AN_ERROR: ReadonlySet<string> = new Set<DesktopUpdateEventName>([
  'checking',
  'available',
  'not-available',
]);

/** Leaves the rest of the host's two seconds to the save itself. */
const WRITES_WAIT_MS = 1_500;
const PUSH_WAIT_MS = 1_000;

const quitLog = logger.child('DesktopQuitFlush');
let updateState: string | null = null;

export function connectHost(): void {
  hostBridge('__desktopUpdate')?.subscribe?.((event) => {
    if (!event?.name) return;
    errorReporter.addLogBreadcrumb(`desktop-update: ${event.name}`, { ...event.data });
    tagUpdateState(event.name);
  });
  startUnattendedUpdateInstaller();
  hostBridge('__desktopProcessGone')?.subscribe?.(reportDeadProcess);
  const lifecycle = hostBridge('__appLifecycle');
  if (!lifecycle) return;
  lifecycle.onFlushBeforeQuit?.(flushBeforeQuit);
  saveBeforeReload(flushBeforeQuit);
}

function tagUpdateState(name: DesktopUpdateEventName): void {
  if (updateState === 'downloaded') return;
  const followsError = updateState === 'error' || TAGGED_AFTER_AN_ERROR.has(updateState ?? '');
  if (!ALWAYS_TAGGED.has(name) && !(TAGGED_AFTER_AN_ERROR.has(name) && followsError)) return;
  updateState = name;
  errorReporter.setTag('desktop_update_state', name);
}

/** Also told of processes that died in an earlier run. */
function reportDeadProcess(record: ProcessGoneRecord): void {
  if (!record?.kind) return;
  const child = record.kind === 'child' ? record : null;
  const process = child ? (child.serviceName ?? 'unknown') : record.kind;
  const reason = record.reason || 'unknown';
  errorReporter.captureMessage(
    `desktop ${process} process gone: ${reason}`,
    'error',
    {
      exitCode: record.exitCode ?? null,
      processType: child?.processType ?? null,
      serviceName: child?.serviceName ?? null,
      name: child?.name ?? null,
    },
    ['desktop-process-gone', process, reason],
    {
      desktop_process_gone_kind: record.kind,
      desktop_process_gone_process: process,
      desktop_process_gone_reason: reason,
    },
  );
}

/** The host holds the window until this settles, for two seconds at most. */
async function flushBeforeQuit(): Promise<void> {
  flushSync(commitTypedText);
  await Promise.all([shellCollaborator('sessionNotes')?.saveDrafts(), flushDatabase()]);
}

async function flushDatabase(): Promise<void> {
  if (!databaseService.isReady()) {
    quitLog.info('no database open at close; nothing to flush');
    return;
  }
  await settleWithin(awaitWrites(), WRITES_WAIT_MS);
  const lastPush = syncService.waitForPushSettled();
  if (await databaseService.persistNow()) quitLog.info('flushed the database for a pending close');
  else quitLog.warn('could not write the database before closing — see the persist failures above');
  await settleWithin(lastPush, PUSH_WAIT_MS);
}

/** What was just recorded or saved may still be on its way to the database, behind a sync for instance. */
async function awaitWrites(): Promise<void> {
  await shellCollaborator('dataCollection')?.awaitPendingWrites();
  await drainCommands();
  await databaseService.readUnderWriteLock(async () => undefined);
}
