/*
 * Runs receipt writes in sequence against one database and reads the table back after them.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database/testDatabase';
import { recordCommentDeviceReceipts } from './commentDeviceReceipts';

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase('memory');
});
afterEach(() => db.close());

it('keeps one receipt for each reader of a comment, and no table without any', async () => {
  // An empty map returns before the table is created, so the select below must fail.
  await recordCommentDeviceReceipts(db, 'o', new Map(), 'text');
  await expect(db.executeSql('SELECT * FROM __bt_comment_device_receipts')).rejects.toThrow('no such table');
  await recordCommentDeviceReceipts(db, 'o', new Map([['u', null]]), 'old');
  // Same comment and reader, so the primary key makes this replace the row: null becomes 's1',
  // 'old' becomes 'new'.
  await recordCommentDeviceReceipts(db, 'o', new Map([['u', 's1']]), 'new\n[seen-by:v]');
  expect(
    await db.executeSql('SELECT encounterServiceId, noteText FROM __bt_comment_device_receipts'),
  ).toEqual([{ encounterServiceId: 's1', noteText: 'new' }]);
});
