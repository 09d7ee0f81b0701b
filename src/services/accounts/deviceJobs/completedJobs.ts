// Remembers the jobs that this installation finished last: a job delivered again is acknowledged without running.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { createStoredList } from '../records/createStoredList';

const MAX_REMEMBERED = 50;

const ledger = createStoredList<string>({
  key: STORAGE_KEYS.DEVICE_JOBS_COMPLETED,
  lock: 'brevan-vima.completed-jobs',
  required: true,
  parseItem: (item) => (typeof item === 'string' ? item : null),
});

export const readCompletedJobs = (): Promise<string[]> => ledger.read();

export async function rememberCompletedJobs(jobIds: readonly string[]): Promise<void> {
  if (jobIds.length === 0) return;
  await ledger.change((list) =>
    [...list.filter((jobId) => !jobIds.includes(jobId)), ...jobIds].slice(-MAX_REMEMBERED),
  );
}
