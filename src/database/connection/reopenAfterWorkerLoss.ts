// The worker that holds the open database may end. The file has every write that was answered, so the account goes on with
// the next worker.
import { logger } from '../../ground/logger/logger';
import { sleep } from '../../shared/time/waiting';
import { databaseParts } from '../base/databaseParts';
import { isDesktopDbAvailable } from '../files/isDesktopDbAvailable';
import type { DatabaseConnection } from './DatabaseConnection';
import type { OpenOptions } from './DatabaseOpener';

interface ReopenableService {
  closeConnection(): Promise<unknown>;
  initializeFromDownload(options: OpenOptions): Promise<void>;
}

const REOPEN_ATTEMPTS = 3;
const REOPEN_PAUSE_MS = 500;

const log = logger.child('DatabaseService.web');

export async function reopenAfterWorkerLoss(
  service: ReopenableService,
  connection: DatabaseConnection,
): Promise<void> {
  const lost = connection.workerDb;
  if (!lost || !isDesktopDbAvailable()) return;
  log.warn('the database worker ended — opening the database again');
  await databaseParts.withAccountLifecycle(async () => {
    // Whoever closed or replaced the connection meanwhile has decided about it.
    if (connection.workerDb !== lost) return;
    // No command is waited for: none can write any more.
    await service.closeConnection();
    // An empty database must not come in the place of the lost one.
    await retry(() => service.initializeFromDownload({ allowDeleteOnFailure: false, requireOpenKey: true }));
  });
}

/** The host may hand out a port of the worker that ended, until it has heard of the end itself. */
async function retry(open: () => Promise<void>): Promise<void> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await open();
    } catch (error) {
      if (attempt === REOPEN_ATTEMPTS) throw error;
      await sleep(REOPEN_PAUSE_MS);
    }
  }
}
