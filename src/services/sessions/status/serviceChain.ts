// Sessions whose service can't be told on this device, because a row between the two is missing. Each is reported once
// in a run, after the server was asked whether it still has the missing benefit.

import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { isGuid } from '../../../ground/ids/ids';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import {
  chunkIds,
  isInactiveStatecode,
  readServerRecords,
  recordEntries,
} from '../../sync/push/rows/readServerRecords';
import type { ListedSession } from '../list/Session';

/**
 * 'notLive' covers a benefit that the server returns as inactive as well as one missing from its
 * answer. 'unchecked' means that no usable benefit id was found or that no answer came.
 */
export type ServiceChainVerdict =
  /** The server has the benefit: this device should have it too. */
  'live' | 'notLive' | 'unchecked';

type Gapped = Pick<ListedSession, 'id' | 'serviceChainGap'>;

const log = logger.child('SessionStatus');
/**
 * Shared by all calls for as long as the module is loaded. An id stays in it even if its report
 * fails.
 */
const reported = new Set<string>();

/** Runs in the background and never rejects. */
export async function reportServiceChainGaps(sessions: readonly Gapped[]): Promise<void> {
  const gapped = sessions.filter(({ id, serviceChainGap }) => serviceChainGap && !reported.has(id));
  if (gapped.length === 0) return;
  // Marked before the first await, so that a second call arriving while the server is being asked
  // doesn't report the same sessions again.
  for (const { id } of gapped) reported.add(id);
  try {
    await report(gapped);
  } catch (error) {
    log.note('[sessions] service chain gap report failed', error);
  }
}

/**
 * Goes from the sessions to their benefit ids in the local database, and from those to the server.
 * Each given id gets a verdict; a failing local read rejects.
 */
export async function checkServiceChain(
  sessionIds: readonly string[],
): Promise<Map<string, ServiceChainVerdict>> {
  const benefitOf = new Map<string, string>();
  for (const ids of chunkIds(sessionIds)) {
    // The benefit's id stands in the authorization service's row, so it can be read although the
    // benefit itself is missing. Where that row is missing too, the join drops the session and it
    // ends as 'unchecked'.
    const rows = await databaseService.executeSql<{ sessionId: string; benefitId: string | null }>(
      `SELECT ea.id AS sessionId, aus.kvt_servicecode_id AS benefitId FROM kvt_encounterassignment ea
       JOIN kvtemr_authorizationservice aus ON aus.id = ea.kvt_authorizationservice_id
       WHERE ea.id ${IN_ID_LIST}`,
      [idList(ids)],
    );
    for (const { sessionId, benefitId } of rows) {
      // Lower case here and in `checkBenefits`, or the ids of device and server might not match as
      // map keys.
      if (isGuid(benefitId)) benefitOf.set(sessionId, benefitId.toLowerCase());
    }
  }
  // Sessions that share a benefit cause one question only.
  const verdicts = await checkBenefits([...new Set(benefitOf.values())]);
  return new Map(sessionIds.map((id) => [id, verdicts.get(benefitOf.get(id) ?? '') ?? 'unchecked']));
}

/** Without a verdict where the server didn't answer. */
async function checkBenefits(benefitIds: readonly string[]): Promise<Map<string, ServiceChainVerdict>> {
  const verdicts = new Map<string, ServiceChainVerdict>();
  if (benefitIds.length === 0) return verdicts;
  const batches = chunkIds(benefitIds);
  const answers = await readServerRecords(
    'kvt_insuranceplanbenefit',
    ['statecode'],
    batches,
    '[sessions] service chain check',
    true,
  );
  // Answers are matched to batches by position. A batch without an answer is skipped, which leaves
  // its ids without a verdict.
  for (const [index, answer] of answers.entries()) {
    if (!answer) continue;
    // Must come before the loop over the records, which overwrites it for those returned. Of three
    // ids asked, with one returned active and one inactive, one ends 'live' and two 'notLive'.
    for (const id of batches[index] ?? []) verdicts.set(id, 'notLive');
    for (const [id, { statecode }] of recordEntries(answer)) {
      verdicts.set(id.toLowerCase(), isInactiveStatecode(statecode) ? 'notLive' : 'live');
    }
  }
  return verdicts;
}

async function report(gapped: readonly Gapped[]): Promise<void> {
  const missingBenefits = gapped.filter(({ serviceChainGap }) => serviceChainGap === 'benefit');
  const checked = await checkMissingBenefits(missingBenefits.map(({ id }) => id));
  let notLive = 0;
  let unchecked = 0;
  const live = new Map<string, number>();
  for (const { id, serviceChainGap = '' } of gapped) {
    // Only a missing benefit is checked; any other gap counts as 'live' unasked, and so reaches
    // the warning below.
    const verdict = serviceChainGap === 'benefit' ? (checked.get(id) ?? 'unchecked') : 'live';
    if (verdict === 'notLive') notLive += 1;
    else if (verdict === 'unchecked') unchecked += 1;
    else live.set(serviceChainGap, (live.get(serviceChainGap) ?? 0) + 1);
  }
  if (notLive + unchecked > 0) {
    log.note(
      '[sessions] service type did not resolve: the benefit is not live on the server, or could not be checked',
      { notLive, unchecked },
    );
  }
  if (live.size > 0) {
    // The number of sessions equals the sum of the counts in `missing`: of five gapped sessions
    // with one 'notLive' and one 'unchecked', three are warned about.
    log.warn('[sessions] service type did not resolve; keeping the server status', {
      sessions: gapped.length - notLive - unchecked,
      missing: [...live].map(([gap, count]) => `${gap}:${count}`).join(','),
    });
  }
}

/**
 * A failure gives an empty map, so the missing benefits count as 'unchecked' and the other gaps
 * are still reported.
 */
async function checkMissingBenefits(
  sessionIds: readonly string[],
): Promise<Map<string, ServiceChainVerdict>> {
  try {
    return await checkServiceChain(sessionIds);
  } catch (error) {
    log.note('[sessions] could not check missing benefits with the server', { message: errorMessage(error) });
    return new Map();
  }
}
