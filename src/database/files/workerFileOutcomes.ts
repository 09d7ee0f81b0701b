// What the last deletion of each worker file left on disk, for this run of the window. Whoever removes an
// account's flags and key asks here first, so that they stay with data that stayed.
import type { DeleteOutcome } from './desktopDb';

const kept = new Map<string, Exclude<DeleteOutcome, 'deleted'>>();

export function recordWorkerFileDeleteOutcome(name: string, outcome: DeleteOutcome): void {
  if (outcome === 'deleted') kept.delete(name);
  else kept.set(name, outcome);
}

export function forgetWorkerFileDeleteOutcome(name: string): void {
  kept.delete(name);
}

export const workerFileLiveKept = (name: string): boolean => kept.get(name) === 'live-kept';
export const workerFileParkedKept = (name: string): boolean => kept.get(name) === 'parked-kept';
