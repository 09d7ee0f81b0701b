// Says how a process of the application ended, in the words that its deaths are reported with.

import os from 'node:os';
import type { ChildProcessGoneDetails } from './types';

export type ProcessEnd = Pick<ChildProcessGoneDetails, 'reason' | 'exitCode'>;

/** Null for a process that ended in order. */
export function describeEnd(code: number | null, signal: NodeJS.Signals | null): ProcessEnd | null {
  if (signal) {
    const terminated = ['SIGTERM', 'SIGINT', 'SIGKILL', 'SIGHUP'].includes(signal);
    return { reason: terminated ? 'killed' : 'crashed', exitCode: os.constants.signals[signal] };
  }
  return code ? { reason: 'abnormal-exit', exitCode: code } : null;
}
