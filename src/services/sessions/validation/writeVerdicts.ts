// Takes the server's verdicts over into the local rows. They are the server's own, so nothing is queued.

import { IN_ID_LIST, idList } from '../../../database/base/idList';
import type { SqlRunner } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { type SessionFields, updateEncounterAssignmentLocalOnly } from '../../../queries/sessions/sessions';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { isUsableEtag } from '../../../shared/ids/entityTags';
import { parseValidationStatus } from '../../../shared/text/optionLabels';
import type { LiveRead } from './readLiveStatuses';
import type { ServerStatus } from './SessionComparison';
import { SESSIONS } from './validationFields';

/** A session's verdict as its local row holds it. */
export interface LocalVerdict {
  readonly id: string;
  readonly kvt_validationstatus: string | null;
  readonly kvt_form_reasondenied: string | null;
}

const log = logger.child('OnlineValidationStatusService');

/** By session id; empty when the read fails. */
export async function readLocalVerdicts(ids: readonly string[]): Promise<Map<string, LocalVerdict>> {
  try {
    const rows = await databaseService.executeSql<LocalVerdict>(
      `SELECT id, kvt_validationstatus, kvt_form_reasondenied FROM ${SESSIONS} WHERE id ${IN_ID_LIST}`,
      [idList(ids)],
    );
    return new Map(rows.map((row) => [row.id, row]));
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.warn('[OVSS] _getLocalValidationStatuses failed — reclassifying next tick', error);
    return new Map();
  }
}

/** The verdicts on sessions that nobody changes here: a change that isn't pushed yet makes a verdict worthless. */
export async function withoutLocalChanges({
  statuses,
  localChangeAtReadIds,
}: LiveRead): Promise<ServerStatus[]> {
  const ids = statuses.map(({ encounterServiceId }) => encounterServiceId);
  const queued = await databaseService.getEncounterAssignmentIdsWithPendingSync(ids);
  return statuses.filter(({ encounterServiceId: id }) => !queued.has(id) && !localChangeAtReadIds.has(id));
}

export async function writeVerdicts(statuses: readonly ServerStatus[], db?: SqlRunner): Promise<void> {
  if (statuses.length === 0) return;
  const locals = await readLocalVerdicts(statuses.map(({ encounterServiceId }) => encounterServiceId));
  for (const status of statuses) {
    const { encounterServiceId: id, validationStatus } = status;
    await updateEncounterAssignmentLocalOnly(id, verdictFields(status, locals.get(id)), db);
    log.info(`[OVSS] updateLocalStatus: id=${id} status=${validationStatus}`);
  }
}

/** A session that was changed here since its verdict was read keeps its own. Gives the sessions that were written. */
export async function writeVerdictsUnlessQueued(
  statuses: readonly ServerStatus[],
  checkGeneration: () => void,
): Promise<ReadonlySet<string>> {
  if (statuses.length === 0) return new Set();
  let unchanged: ServerStatus[] = [];
  await databaseService.transaction(async (tx) => {
    checkGeneration();
    const queued = await databaseService.getEncounterAssignmentIdsWithPendingSync(
      statuses.map(({ encounterServiceId }) => encounterServiceId),
    );
    unchanged = statuses.filter(({ encounterServiceId }) => !queued.has(encounterServiceId));
    await writeVerdicts(unchanged, tx);
  });
  return new Set(unchanged.map(({ encounterServiceId }) => encounterServiceId));
}

function verdictFields(
  { validationStatus, declinedReason, version }: ServerStatus,
  local: LocalVerdict | undefined,
): SessionFields {
  const fields: SessionFields = { kvt_validationstatus: validationStatus };
  // A reason belongs to the verdict that it came with.
  const isOutdated =
    Boolean(local?.kvt_form_reasondenied) &&
    parseValidationStatus(local?.kvt_validationstatus) !== validationStatus;
  if (declinedReason !== null || isOutdated) fields.kvt_form_reasondenied = declinedReason;
  if (isUsableEtag(version)) fields.version = version;
  return fields;
}
