// An exclusion of a data point, or its restore, is a line at the end of the comment: where the comment itself is the
// same, the line is added to the server's current text instead of choosing between the two texts.

import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import type { ServerRecord } from '../../../database/tables/serverRowWriter';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { isExcludedStatus } from '../../../queries/observations/exclusionStatus';
import {
  appendExclusionEvents,
  parseExclusionEvents,
  parseSeenByMarkers,
  type SeenByMarkers,
  withSeenByMarkers,
} from '../../../shared/observations/observationNotes';
import { missingExclusionEvents } from '../push/refusals/missingExclusionEvents';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { replaceValueText } from './replaceValueText';
import { fieldValue, keyOf } from './rowFields';

export interface RedoneExclusion {
  kvtemr_valuetext: string;
  msemr_status: SqlRow[string];
}

const log = logger.child('Sync');

/** Null when there is none to redo. */
export async function redoExclusionOnServerText(
  attempt: RowAttempt,
  serverItem: ServerRecord | null,
): Promise<RedoneExclusion | null> {
  const { tableName: table, recordId } = attempt.change;
  if (table !== 'msemr_observation' || !serverItem || keyOf(serverItem, 'kvtemr_valuetext') === undefined) {
    return null;
  }
  const local = await databaseService.getRecordById(table, recordId);
  if (!local) return null;
  const localText = local.kvtemr_valuetext ?? null;
  const serverText = fieldValue(serverItem, 'kvtemr_valuetext') ?? '';
  const [ours, theirs] = [parseSeenByMarkers(localText), parseSeenByMarkers(serverText)];
  const [ourTrail, theirTrail] = [parseExclusionEvents(ours.text), parseExclusionEvents(theirs.text)];
  if (ourTrail.originalText !== theirTrail.originalText) return null;
  const missing = missingExclusionEvents(ourTrail.events, theirTrail.events);
  const [first] = missing;
  const isExcludedThere = isExcludedStatus(fieldValue(serverItem, 'msemr_status'));
  if (!first || (first.kind === 'excluded') === isExcludedThere) return null;

  const deviceOnly = await deviceOnlyMarkers(table, recordId, ours.seenBy, theirs.seenBy);
  const text =
    deviceOnly.size === 0
      ? appendExclusionEvents(String(serverText), missing)
      : withSeenByMarkers(
          appendExclusionEvents(theirs.text, missing),
          new Map([...theirs.seenBy, ...deviceOnly]),
        );
  if (!(await replaceValueText(attempt, localText, text))) return null;
  log.info(`[sync] exclusion on ${table}/${recordId}: redone on the server's current text`, BREADCRUMB_ONLY);
  return { kvtemr_valuetext: text, msemr_status: local.msemr_status ?? null };
}

/** Marks of a reader that neither the server nor the text before this change has; none when that text isn't known. */
async function deviceOnlyMarkers(
  table: string,
  id: string,
  ours: SeenByMarkers,
  theirs: SeenByMarkers,
): Promise<SeenByMarkers> {
  const base = await databaseService.getConflictBase(table, id);
  const baseText = base && !('id' in base) ? base.kvtemr_valuetext : null;
  if (typeof baseText !== 'string') return new Map();
  const before = parseSeenByMarkers(baseText).seenBy;
  const lacks = (markers: SeenByMarkers, user: string, session: string | null) =>
    !markers.has(user) || markers.get(user) !== session;
  return new Map(
    [...ours].filter(([user, session]) => lacks(theirs, user, session) && lacks(before, user, session)),
  );
}
