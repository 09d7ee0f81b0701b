import { expect, it, vi } from 'vitest';
import { connectionGenerations } from '../../../database/base/connectionGeneration';
import { enqueueDataCollectionWrite } from './dataCollectionWrites';

it('writes nothing into the next account that was recorded in the last one', async () => {
  let finishFirst = () => {};
  const first = enqueueDataCollectionWrite(() => new Promise<void>((resolve) => (finishFirst = resolve)));
  const write = vi.fn(async () => undefined);
  const second = enqueueDataCollectionWrite(write);
  await Promise.resolve();
  connectionGenerations.advance();
  finishFirst();
  await first;
  await expect(second).rejects.toMatchObject({ name: 'SyncCancelledError' });
  expect(write).not.toHaveBeenCalled();
  await enqueueDataCollectionWrite(write);
  expect(write).toHaveBeenCalled();
});
