// Sends everything of a submitted session straight to the server, in the order in which its rows refer to each other. The
// session itself goes last, so that the server never holds a submit without its data.
import { makeConnectionGenerationGuard } from '../../../database/base/connectionGeneration';
import { databaseService } from '../../../database/databaseService';
import type { DirectPushOutcome } from '../../sync/push/submit/directPushFailure';
import { ostrelDirectPushService } from '../../sync/push/submit/ostrelDirectPushService';
import { type DirectPushDeliveryMap, stampRecordVersions } from '../../sync/push/submit/stampRecordVersions';

const SESSIONS = 'kvt_encounterassignment';
const COMPONENTS_OF_SESSION = `msemr_observationcomponent c JOIN msemr_observation o ON o.id = c.msemr_observation_id
  WHERE o.kvt_encounterservice_id = ?`;

export async function pushSubmittedSession(
  sessionId: string,
  generation: number,
): Promise<DirectPushOutcome> {
  const checkGeneration = makeConnectionGenerationGuard(generation);
  const { updateRecords, upsertRecords } = ostrelDirectPushService;

  const readIds = async (sql: string): Promise<string[]> => {
    checkGeneration();
    const rows = await databaseService.executeSql<{ id: string | null }>(sql, [sessionId]);
    return rows.flatMap(({ id }) => id ?? []);
  };
  const send = async (
    sendRecords: typeof updateRecords,
    table: string,
    ids: readonly string[],
    claims = true,
  ): Promise<DirectPushDeliveryMap> => {
    checkGeneration();
    const delivered = await sendRecords(table, table, ids, claims, generation);
    await stampRecordVersions(table, delivered, generation);
    return delivered;
  };

  const encounters = await readIds(`SELECT kvt_encounter_id AS id FROM ${SESSIONS} WHERE id = ?`);
  const observations = await readIds('SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ?');
  const components = await readIds(`SELECT c.id FROM ${COMPONENTS_OF_SESSION}`);
  const responses = await readIds(
    `SELECT DISTINCT c.kvt_componentresponse_id AS id FROM ${COMPONENTS_OF_SESSION}`,
  );

  await send(updateRecords, 'msemr_encounter', encounters);
  await send(upsertRecords, 'msemr_observation', observations);
  await send(upsertRecords, 'kvt_observationresponse', responses);
  await send(upsertRecords, 'msemr_observationcomponent', components);
  // The session itself is sent with or without a queued change. That change stays: the queue's push makes sure once more.
  const sessions = await send(updateRecords, SESSIONS, [sessionId], false);
  return {
    ok: true,
    versionEchoed: (sessions[sessionId] ?? null) !== null,
    lookupCheckFailed: false,
    refusedByServer: false,
    versionConflict: false,
  };
}
