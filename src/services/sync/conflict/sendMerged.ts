// Sends the row that a merge has made, once.

import type { SqlRow } from '../../../database/base/types';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { settleSubmittedRetryRefusal } from '../push/refusals/settleSubmittedRefusal';
import { isSubmittedSessionRefusal } from '../push/rows/versionConflicts';
import { conflictOutcomeTelemetry } from '../status/conflictOutcomeTelemetry';
import { failureKindOf } from '../status/failureKinds';
import type { Merge, MergeResult } from './Merge';
import { sendRowAgain } from './sendRowAgain';

const log = logger.child('Sync');

/**
 * Sends the row over the version that it names and turns the outcome into what the merge passes
 * on. A resolution ends the conflict. A VersionConflictError is handed back with the server's
 * latest answer, and that type is what mergeWithServerRow looks for before it merges once more.
 */
export async function sendMerged(merge: Merge, row: SqlRow & { version: string }): Promise<MergeResult> {
  const { attempt, conflicts, equals, flagsSource } = merge;
  const { tableName: table, recordId } = attempt.change;
  const { version } = row;
  log.info(`[sync] property-groups merge: retrying PATCH for ${table}/${recordId} with version=${version}`);
  const outcome = await sendRowAgain(attempt, row, () => {
    log.info(`[sync] property-groups merge: retry succeeded for ${table}/${recordId}`);
    conflictOutcomeTelemetry.noteMergeResend(table, conflicts, flagsSource, equals);
  });
  if (outcome.kind === 'resolved') return outcome.resolution;
  if (outcome.kind === 'conflict') {
    // Has to be sorted out first: handed back like other conflicts, it could set off another merge
    // for a session that is already submitted.
    if (isSubmittedSessionRefusal(outcome.conflict)) {
      return settleSubmittedRetryRefusal(attempt, outcome.conflict, 'property-groups retry');
    }
    log.note(
      `[sync] property-groups merge: retry got another conflict for ${table}/${recordId} — falling through to generic resolution with latest server item`,
    );
    return outcome.conflict;
  }
  // Only a failed send is left: `resolution` is RETRY_TRANSIENT if the failure may pass, and false
  // if it counts as an attempt.
  const { error, resolution } = outcome;
  log.note(
    `[sync] property-groups merge: retry failed for ${table}/${recordId}: ${errorMessage(error)} (status=${failureKindOf(error).toUpperCase()})`,
  );
  return resolution;
}
