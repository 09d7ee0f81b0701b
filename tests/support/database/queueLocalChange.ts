// Puts a change into the window's queue as if the user had made it, over a second port to the page's database.
import type { Page } from 'playwright-core';
import type { DbWorkerAnswer, HostBridges } from '../../../host/contract';

/** A window that has had one account open. */
const FIRST_HANDLE = 1;

const QUEUE_CHANGE = `INSERT INTO __pending_changes (id, tableName, recordId, operation, createdAt, attempts)
  SELECT 'made-by-test', 'msemr_goal', id, 'update', strftime('%Y-%m-%dT%H:%M:%fZ'), 0
  FROM msemr_goal LIMIT 1`;

/** Nothing sends the change until a sync runs. */
export async function queueLocalChange(page: Page): Promise<void> {
  const answer = await page.evaluate(
    ({ handle, sql }) =>
      new Promise<DbWorkerAnswer>((resolve) => {
        window.addEventListener('message', ({ data, ports: [port] }) => {
          if (data?.type !== 'brevan-db-port' || !port) return;
          port.onmessage = (event) => resolve(event.data);
          port.postMessage({ id: 1, op: 'exec', handle, sql });
        });
        (globalThis as unknown as HostBridges).__desktopDb.requestPort();
      }),
    { handle: FIRST_HANDLE, sql: QUEUE_CHANGE },
  );
  if (!answer.ok) throw new Error(answer.error.message);
}
