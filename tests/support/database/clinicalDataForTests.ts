// What the clinical queries register with the database, as the smallest thing that answers.
import type { ClinicalDataRules } from '../../../src/database/base/clinicalDataRules';

/** For a test that needs more, spread this and replace the member. */
export const clinicalDataForTests: ClinicalDataRules = {
  reportObservationDataChange: async () => undefined,
  findObservationSessionId: async (db, table, id) => {
    if (table !== 'msemr_observation') return null;
    const [row] = await db.executeSql<{ session: string | null }>(
      'SELECT kvt_encounterservice_id AS session FROM msemr_observation WHERE id = ?',
      [id],
    );
    return row?.session ?? null;
  },
  queuedDescendantsQuery: () => null,
  manualObservationDateRepairSql: () => 'UPDATE msemr_observation SET id = id WHERE 0',
  repairDuplicatedExclusionTrails: async () => 0,
  createSubmittedSessionObservationCheck: async () => () => false,
  parseObservationNote: (storedText) => ({ text: (storedText ?? '').replace(/\n?\[seen-by:[^\]]*\]/g, '') }),
  markSeenBy: (storedText, userId) => {
    const mark = `[seen-by:${userId}]`;
    const lines = storedText ? storedText.split('\n') : [];
    return lines.includes(mark) ? null : [...lines, mark].join('\n');
  },
};
