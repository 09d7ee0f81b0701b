/*
 * Checks that a write still queued when the connection generation and the account change is
 * rejected without running, while the same write runs when enqueued afterwards.
 */
import { expect, it, vi } from 'vitest';
import '../../../../tests/support/installedBrowserGlobals';
import { connectionGenerations } from '../../../database/base/connectionGeneration';
import { setActiveAccount } from '../../../ground/environment/environments';
import { enqueueDataCollectionWrite } from './dataCollectionWrites';

it('writes nothing into the next account that was recorded in the last one', async () => {
  let finishFirst = () => {};
  const first = enqueueDataCollectionWrite(() => new Promise<void>((resolve) => (finishFirst = resolve)));
  const write = vi.fn(async () => undefined);
  // Has to be enqueued before the generation advances, as the guard is taken at that moment, and
  // waits behind the unfinished first write.
  const second = enqueueDataCollectionWrite(write);
  await Promise.resolve();
  connectionGenerations.advance();
  setActiveAccount('production', 'production~colleague');
  finishFirst();
  await first;
  await expect(second).rejects.toMatchObject({ name: 'SyncCancelledError' });
  expect(write).not.toHaveBeenCalled();
  await enqueueDataCollectionWrite(write);
  expect(write).toHaveBeenCalled();
});
