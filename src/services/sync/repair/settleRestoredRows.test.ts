/*
 * Plays devices against a test server to check what becomes of new rows that were still queued
 * when a database was opened. The cases record notes, kill the device and start it or a copy of it
 * again, which makes the notes rows left from before the opening. Then they send and look at the
 * server's rows. The server is shared, so each case resets it first.
 */
import { randomUUID } from 'node:crypto';
import { expect, it } from 'vitest';
import { serveDevices } from '../../../../tests/support/serveDevices';
import { compareDevices } from '../../../../tests/syncDevices/compareDevices';
import type { SyncDevice } from '../../../../tests/syncDevices/SyncDevice';

const TABLE = 'msemr_observation';

const { server, createDevice } = await serveDevices();

const remote = (id: string) => server.control.row('north', TABLE, id);
const change = (id: string, values: Record<string, unknown> | null) =>
  server.control.changeRow('north', TABLE, id, values);

/** New notes of a session that wait to be sent; gives their ids. */
async function recordNotes(device: SyncDevice, comments: readonly string[]): Promise<string[]> {
  const from = server.ids['session-ready-note'] ?? '';
  const code = 'msemr_code_id';
  // Borrows a code from a row that the device already holds; without such a row the notes get
  // null.
  const [other] = await device.call('query', {
    sql: `SELECT ${code} FROM ${TABLE} WHERE kvt_target_id IS NOT NULL LIMIT 1`,
  });
  const edits = comments.map((comment) => {
    const values = { msemr_comment: comment, [code]: other?.[code] ?? null };
    // A version 4 UUID has a 4 as its fifteenth character and 8, 9, a or b as its twentieth.
    // settleRestoredRows asks only for ids of that form, so a readable made-up id would bypass
    // what is tested here.
    return { kind: 'insert' as const, table: TABLE, id: randomUUID(), from, values };
  });
  await device.call('edit', edits);
  return edits.map(({ id }) => id);
}

it.each(['all', 'all-record'] as const)(
  'takes nothing back that became of new rows since a copy of the database was made, with the flags %s',
  async (flags) => {
    server.control.reset({ flags });
    const [original, copy] = [createDevice('original'), createDevice('copy')];
    await original.start();
    const ids = await recordNotes(original, ['Corrected', 'Deleted', 'Kept', 'Edited in the copy']);
    const [corrected = '', deleted = '', kept = '', edited = ''] = ids;
    await original.kill();
    copy.copyFrom(original);

    await original.start();
    await original.call('sync');
    // The copy still has both rows queued as inserts and knows of neither change. Sent as they
    // are, they would undo the correction and bring back the deleted row.
    change(corrected, { msemr_comment: 'Put right' });
    change(deleted, null);

    await copy.start();
    // Work done after the copy was opened has to survive: the edit wins over the text the original
    // sent, and the note added next is new to the server.
    await copy.call('edit', [
      { kind: 'update', table: TABLE, id: edited, values: { msemr_comment: 'Newer' } },
    ]);
    const [added = ''] = await recordNotes(copy, ['New']);
    await copy.call('sync');
    expect(remote(corrected)).toMatchObject({ msemr_comment: 'Put right' });
    expect(remote(deleted)).toMatchObject({ deleted: true });
    expect(remote(kept)).toMatchObject({ msemr_comment: 'Kept' });
    expect(remote(edited)).toMatchObject({ msemr_comment: 'Newer' });
    expect(remote(added)).toMatchObject({ msemr_comment: 'New' });
    // The original synced before the copy pushed 'Newer' and 'New', so it needs another round
    // before the two can be equal.
    for (const device of [original, copy]) await device.call('sync');
    expect(await copy.call('query', { sql: 'SELECT * FROM __pending_changes' })).toEqual([]);
    expect(await compareDevices(original, copy, flags === 'all')).toEqual([]);
  },
);

it('sends what was recorded in days without a network, and asks for a few rows only', async () => {
  server.control.reset({ flags: 'all' });
  const device = createDevice('ordinary');
  await device.start();
  const ids = await recordNotes(
    device,
    Array.from({ length: 30 }, (_, index) => `Day ${index}`),
  );
  await device.kill();
  await device.start();
  // Leaves only the requests of sendAll to be counted below.
  server.control.clearRequests();
  await device.call('sendAll');
  for (const [index, id] of ids.entries())
    expect(remote(id)).toMatchObject({ msemr_comment: `Day ${index}` });
  const asked = server.control.requests().filter(({ path }) => path.startsWith(`/api/v1/pull/${TABLE}/`));
  // Of 30 waiting rows the first 8 are asked for. The server has none of them, and 0 is not more
  // than half of 8, so the other rows are never asked for.
  expect(asked).toHaveLength(8);
});

// Neither case tells anything about the row. The question is given up after 5 seconds at the
// latest and its failure is only logged, so the push goes ahead.
it.each([
  ['somebody on the way answers', { status: 200, body: {} }],
  ['nobody answers', { hold: true }],
])('soon sends new rows when %s the question for them', { timeout: 60_000 }, async (_case, effect) => {
  server.control.reset({ flags: 'all' });
  const device = createDevice('behind a filter');
  await device.start();
  const [id = ''] = await recordNotes(device, ['Recorded']);
  await device.kill();
  await device.start();
  const rule = server.control.addRule({ match: { path: `/api/v1/pull/${TABLE}/${id}` }, do: effect });
  await device.call('sendAll');
  server.control.removeRule(rule);
  expect(remote(id)).toMatchObject({ msemr_comment: 'Recorded' });
});
