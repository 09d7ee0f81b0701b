// Whether an ABC observation that is unfinished here was finished on another device since the last sync: a deletion would take
// it away there as well.
import { OBSERVATION_STATUS_CODES } from '../../config/optionSets';
import { databaseService } from '../../database/databaseService';
import { hasServerEtag } from '../../database/tables/pushColumns';
import { optionLabel, type StoredOption } from '../../shared/text/optionLabels';
import { sleep } from '../../shared/time/waiting';
import { readServerRecords, recordEntries } from '../sync/push/rows/readServerRecords';

const TABLE = 'msemr_observation';
const STATUS = 'msemr_status';
/** Somebody waits. */
const LONGEST_WAIT_MS = 3_000;

/** False when the server doesn't tell, as without a network. */
export async function isFinishedElsewhere(observationId: string): Promise<boolean> {
  const [stored] = await databaseService.executeSql<{ version: string | null }>(
    `SELECT version FROM ${TABLE} WHERE id = ?`,
    [observationId],
  );
  if (!hasServerEtag(stored?.version)) return false;
  const answers = await Promise.race([
    readServerRecords(TABLE, [STATUS], [[observationId]], '[abc-discard]', true),
    sleep(LONGEST_WAIT_MS).then(() => []),
  ]);
  const statuses = answers
    .flatMap((answer) => (answer ? recordEntries(answer) : []))
    .map(([, row]) => optionLabel(row[STATUS] as StoredOption, OBSERVATION_STATUS_CODES));
  return statuses.some((status) => status !== null && status.toLowerCase() !== 'preliminary');
}
