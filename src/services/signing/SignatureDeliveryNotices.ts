// Tells the user once whether the signatures of submitted sessions reached the organisation.

import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { joinWithAnd } from '../notes/narrative/textRules';
import { postSyncNotice } from '../sync/status/syncNotices';
import { type SignatureDeliveryState, signatureDeliveryState } from './signatureRecords';

/**
 * Keeps groups of signatures in memory until it is known how they ended, and posts at most one
 * notice for each flush. A flush takes the whole list, drops groups written on another connection,
 * and sorts the rest by delivery state. Pending groups go back on the list for the next flush. A
 * refusal takes precedence: the notice for delivered groups is posted only when no group was
 * refused.
 */
interface WatchedSignatures {
  readonly attestationIds: readonly string[];
  /** The connection on which they were written. */
  readonly generation: number;
  /** The session's date as the user saw it. */
  readonly label: string | null;
}

const log = logger.child('SignatureDeliveryNotices');
let watched: WatchedSignatures[] = [];

export function watchSignatureDelivery(
  attestationIds: readonly string[],
  generation: number,
  label: string | null,
): void {
  if (attestationIds.length > 0) watched.push({ attestationIds, generation, label });
}

/** Never rejects. */
export async function flushSignatureDeliveryNotices(): Promise<void> {
  const { connectionGeneration } = databaseService;
  const groups = watched.filter(({ generation }) => generation === connectionGeneration);
  // Emptied before the first await: a group added while the states are read lands in the new list,
  // and an overlapping flush can't report the same group twice.
  watched = [];
  const byState: Record<SignatureDeliveryState, WatchedSignatures[]> = {
    refused: [],
    pending: [],
    delivered: [],
  };
  for (const group of groups) {
    byState[await readState(group)].push(group);
    // After a change of connection the old groups are dropped without a notice, while groups added
    // meanwhile stay in the list.
    if (databaseService.connectionGeneration !== connectionGeneration) return;
  }
  watched = [...byState.pending, ...watched];
  if (byState.refused.length > 0) {
    postSyncNotice(
      `Signatures not accepted for ${describeSessions(byState.refused)}: your organization’s server did not accept them. Please contact support.`,
    );
  } else if (byState.delivered.length > 0) {
    postSyncNotice(`Signatures sent for ${describeSessions(byState.delivered)}.`);
  }
}

async function readState({ attestationIds }: WatchedSignatures): Promise<SignatureDeliveryState> {
  try {
    return await signatureDeliveryState(attestationIds);
  } catch (error) {
    log.note('could not read how far watched signatures got; checking again later', error);
    return 'pending';
  }
}

function describeSessions(groups: readonly WatchedSignatures[]): string {
  // Null and empty labels fall out and equal ones merge: 'May 3', null, 'May 3' gives "the session
  // on May 3".
  const labels = [...new Set(groups.flatMap(({ label }) => label || []))];
  if (labels.length === 0) return groups.length > 1 ? 'submitted sessions' : 'a submitted session';
  if (labels.length === 1) return `the session on ${labels[0]}`;
  return `the sessions on ${joinWithAnd(labels)}`;
}
