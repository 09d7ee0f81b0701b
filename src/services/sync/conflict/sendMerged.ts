// Sends the row that a merge has made, once.

import type { SqlRow } from '../../../database/types';
import { errorMessage } from '../../logger/errorMessage';
import { logger } from '../../logger/logger';
import { BREADCRUMB_ONLY } from '../../logger/logRecord';
import { oweActivePrompt, withoutNewActivePrompt } from '../push/activePrompt';
import { assignedVersionOf } from '../push/assignedVersionOf';
import { buildPushBody } from '../push/buildPushBody';
import { rebaseFor } from '../push/rebaseFor';
import { settleSubmittedRetryRefusal } from '../push/refusals/settleSubmittedRefusal';
import { isSubmittedSessionRefusal } from '../push/versionConflicts';
import { conflictOutcomeTelemetry } from '../status/conflictOutcomeTelemetry';
import { failureKindOf } from '../status/failureKinds';
import { type Merge, type MergeResult, removeQueueRow } from './Merge';
import { deliveredOperation, sendAgain } from './sendAgain';

const log = logger.child('Sync');

export async function sendMerged(merge: Merge, row: SqlRow, version: string): Promise<MergeResult> {
  const { attempt, localValues, base, conflicts, equals, flagsSource } = merge;
  const { change, context } = attempt;
  const { tableName: table, recordId } = change;
  const merged = { ...row, version };
  const sent = await withoutNewActivePrompt(table, merged);
  const body = await buildPushBody(change, sent, 'PATCH', context);
  log.info(`[sync] property-groups merge: retrying PATCH for ${table}/${recordId} with version=${version}`);
  const outcome = await sendAgain(attempt, body, merged, async (answer) => {
    const next = assignedVersionOf(answer, version) ?? version;
    const delivered = sent === merged ? merged : await oweActivePrompt(recordId, merged);
    const record = { ...(base ?? localValues), ...delivered, version: next };
    await removeQueueRow(attempt, {
      delivered: deliveredOperation(change),
      ...rebaseFor(table, record, next),
    });
    log.info(`[sync] property-groups merge: retry succeeded for ${table}/${recordId}`);
    conflictOutcomeTelemetry.noteMergeResend(table, conflicts, flagsSource, equals);
  });
  if (outcome.kind === 'resolved') return outcome.resolution;
  if (outcome.kind === 'conflict') {
    if (isSubmittedSessionRefusal(outcome.conflict)) {
      return settleSubmittedRetryRefusal(attempt, merged, outcome.conflict, 'property-groups retry');
    }
    log.warn(
      `[sync] property-groups merge: retry got another conflict for ${table}/${recordId} — falling through to generic resolution with latest server item`,
      BREADCRUMB_ONLY,
    );
    return outcome.conflict;
  }
  const { error, resolution } = outcome;
  log.warn(
    `[sync] property-groups merge: retry failed for ${table}/${recordId}: ${errorMessage(error)} (status=${failureKindOf(error).toUpperCase()})`,
    BREADCRUMB_ONLY,
  );
  return resolution;
}
