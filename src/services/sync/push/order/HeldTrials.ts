// Trials that wait because the observation or the prompt level that they belong to isn't on the server yet. Their
// sessions are marked: a submitted one must not go before its data.

import { IN_ID_LIST, idList, inAnyCaseSql } from '../../../../database/base/idList';
import type { PendingChange } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { errorMessage } from '../../../../ground/logger/errorMessage';
import { logger } from '../../../../ground/logger/logger';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { rowKeyOf } from '../pushTypes';
import { TRIAL_TABLES } from './pushTables';

/**
 * The session is null where the query doesn't look it up or a join finds none.
 */
interface TrialRow {
  tableName: string;
  recordId: string;
  session: string | null;
}

const log = logger.child('Sync');

/**
 * Fill it through the two hold methods before asking has() or isSessionMarked(). An empty list
 * from them means the rows were read and held one by one; a list of tables means that nothing was
 * added and the caller has to hold those tables itself.
 */
export class HeldTrials {
  /** Keys of queued rows. */
  private readonly held = new Set<string>();
  /**
   * Ids in lower case, as isSessionMarked() lowers its argument too: "AB-1" and "ab-1" are the
   * same session.
   */
  private readonly sessions = new Set<string>();

  constructor(private readonly candidates: readonly PendingChange[]) {}

  /** What is held now; later holds don't change it. */
  copy(): HeldTrials {
    // The sets are filled anew, while the candidates are shared, as nothing here changes them.
    const copy = new HeldTrials(this.candidates);
    for (const key of this.held) copy.held.add(key);
    for (const session of this.sessions) copy.sessions.add(session);
    return copy;
  }

  has(change: PendingChange): boolean {
    // While nothing is held, no key has to be built.
    return this.held.size > 0 && this.held.has(rowKeyOf(change));
  }

  isSessionMarked(sessionId: string): boolean {
    return this.sessions.has(sessionId.toLowerCase());
  }

  /** The trials under these observations. Gives the tables that must wait whole because they couldn't be read. */
  async holdUnderObservations(observations: readonly PendingChange[]): Promise<readonly string[]> {
    if (observations.length === 0) return [];
    const ids = idList(observations.map(({ recordId }) => recordId));
    try {
      // The observations are selected too, although hold() never holds them: their rows carry the
      // session that has to be marked. The same id list is bound three times, once for each part
      // of the union.
      this.hold(
        await databaseService.executeSql<TrialRow>(
          `SELECT 'msemr_observation' AS tableName, id AS recordId, kvt_encounterservice_id AS session
             FROM msemr_observation WHERE id ${IN_ID_LIST}
           UNION ALL
           SELECT 'msemr_observationcomponent', id, NULL
             FROM msemr_observationcomponent WHERE msemr_observation_id ${IN_ID_LIST}
           UNION ALL
           SELECT 'kvt_goaltargetobservation', a.id, NULL FROM kvt_goaltargetobservation a
             JOIN msemr_observationcomponent c ON c.id = a.kvt_observationcomponent_id
             WHERE c.msemr_observation_id ${IN_ID_LIST}`,
          [ids, ids, ids],
        ),
      );
      return [];
    } catch (error) {
      return this.holdWholeTables(error);
    }
  }

  /** The trials that name one of these prompt levels. */
  async holdOfPromptLevels(promptLevels: readonly PendingChange[]): Promise<readonly string[]> {
    if (promptLevels.length === 0) return [];
    // Just queued trials can be held, so without one in the queue the database isn't asked.
    const trials = this.candidates.filter(({ tableName }) => tableName === 'kvt_goaltargetobservation');
    if (trials.length === 0) return [];
    try {
      // The left joins keep a trial whose component or observation isn't stored locally. It is
      // still held, but without a session to mark. Ids are compared regardless of case here.
      this.hold(
        await databaseService.executeSql<TrialRow>(
          `SELECT 'kvt_goaltargetobservation' AS tableName, a.id AS recordId, o.kvt_encounterservice_id AS session
           FROM kvt_goaltargetobservation a
           LEFT JOIN msemr_observationcomponent c ON c.id ${inAnyCaseSql('a.kvt_observationcomponent_id')}
           LEFT JOIN msemr_observation o ON o.id ${inAnyCaseSql('c.msemr_observation_id')}
           WHERE a.id ${IN_ID_LIST} AND lower(a.kvt_promptlevel_id) ${IN_ID_LIST}`,
          [
            idList(trials.map(({ recordId }) => recordId)),
            idList(promptLevels.map(({ recordId }) => recordId.toLowerCase())),
          ],
        ),
      );
      return [];
    } catch (error) {
      return this.holdWholeTables(error);
    }
  }

  /**
   * Marking a session and holding a row are separate. Given an observation with session S, a
   * queued component and a trial that isn't queued, S is marked and just the component is held.
   */
  private hold(rows: readonly TrialRow[]): void {
    const queued = new Set(this.candidates.map(rowKeyOf));
    for (const row of rows) {
      if (row.session) this.sessions.add(row.session.toLowerCase());
      const key = rowKeyOf(row);
      if (row.tableName !== 'msemr_observation' && queued.has(key)) this.held.add(key);
    }
  }

  private holdWholeTables(error: unknown): readonly string[] {
    // A cancelled sync must end here and not pass for a failed read, which would let the push go
    // on with whole tables held.
    if (error instanceof SyncCancelledError) throw error;
    log.note(
      '[sync] could not read the trials under unsent observations — holding the trial tables whole this cycle',
      { error: errorMessage(error) },
    );
    // Which rows wait is unknown after a failed read, so the trial tables wait whole rather than
    // risk sending a trial before its observation.
    return TRIAL_TABLES;
  }
}
