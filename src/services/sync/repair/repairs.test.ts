/*
 * Runs the repairs that precede a push against a clinical test database. Most cases write rows,
 * queue them through databaseService and compare what the repair leaves in the tables. Queue
 * entries matter as much as the rows: one without an entry stays as it was.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import { repairBeforePush } from './repairBeforePush';
import { stampBlankPerformer } from './stampBlankPerformer';

const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());

const PRACTITIONER = 'practitioner';

describe('before a push', () => {
  it('gives bare option numbers of queued rows their labels', async () => {
    // An older schema kept numbers as they came.
    await clinical.rows('ALTER TABLE msemr_careplan RENAME TO old_careplan');
    // Without a declared type SQLite keeps a value as it was bound. In a TEXT column 935000001
    // would become a string, and the repair would meet no bare number.
    await clinical.rows('CREATE TABLE msemr_careplan (id TEXT PRIMARY KEY, statecode, msemr_planintent)');
    const { clearColumnMapCache } = await import('../pull/writes/columnMaps');
    clearColumnMapCache();
    for (const [id, intent] of [
      ['known', 935000001],
      ['real', 935000001.0],
      ['unknown', 5],
      ['unqueued', 935000001],
    ]) {
      await clinical.rows('INSERT INTO msemr_careplan VALUES (?, 1, ?)', id, intent);
      if (id !== 'unqueued') await databaseService.enqueueChange('msemr_careplan', String(id), 'update');
    }
    await repairBeforePush(databaseService.connectionGeneration);
    // Each column is judged by itself: in 'unknown' the 5 has no label and stays, while statecode
    // 1 still becomes 'Inactive'.
    expect(
      await clinical.rows('SELECT id, statecode, msemr_planintent AS intent FROM msemr_careplan'),
    ).toEqual([
      { id: 'known', statecode: 'Inactive', intent: 'Plan' },
      { id: 'real', statecode: 'Inactive', intent: 'Plan' },
      { id: 'unknown', statecode: 'Inactive', intent: 5 },
      { id: 'unqueued', statecode: 1, intent: 935000001 },
    ]);
    // The swap outlasts this case unless it is undone here, and the column maps have to be
    // forgotten again with it.
    await clinical.rows('DROP TABLE msemr_careplan');
    await clinical.rows('ALTER TABLE old_careplan RENAME TO msemr_careplan');
    clearColumnMapCache();
  });

  it('stamps the signed-in practitioner on new observations whose performer is blank', async () => {
    for (const [id, performer] of [
      ['blank', '  '],
      ['missing', null],
      ['other', 'somebody'],
    ]) {
      await clinical.put('msemr_observation', { id: String(id), kvt_performer_id: performer });
      await databaseService.enqueueChange('msemr_observation', String(id), 'insert');
    }
    // Makes a reset visible: only the entry whose row gets stamped goes from 7 to 0.
    await clinical.rows('UPDATE __pending_changes SET attempts = 7');
    // An id of blanks trims to nothing, so the call returns before it writes.
    expect(await stampBlankPerformer(' ')).toBe(0);
    clinical.connectQueries({ signedInUserId: () => PRACTITIONER });
    await repairBeforePush();
    const stored = await clinical.rows(
      `SELECT o.id, kvt_performer_id AS performer, attempts FROM msemr_observation o
       JOIN __pending_changes p ON p.recordId = o.id ORDER BY o.id`,
    );
    // In SQL TRIM(NULL) = '' is not true, so 'missing' keeps both its null and its 7 attempts.
    expect(stored).toEqual([
      { id: 'blank', performer: PRACTITIONER, attempts: 0 },
      { id: 'missing', performer: null, attempts: 7 },
      { id: 'other', performer: 'somebody', attempts: 7 },
    ]);
  });

  it('touches nothing once another database may be open', async () => {
    await expect(repairBeforePush(databaseService.connectionGeneration - 1)).rejects.toMatchObject({
      name: 'SyncCancelledError',
    });
  });
});
