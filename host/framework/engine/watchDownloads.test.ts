import { expect, test, vi } from 'vitest';
import { watchDownloads } from './watchDownloads';

/** As the engine reports them: the news, and how long after the news before. */
const ARRIVED = [0, 'inProgress', 200] as const;
const CHOSEN = [4000, 'inProgress', 200] as const;

test.each([
  ['a place that takes no files', [ARRIVED, CHOSEN, [25, 'canceled', 0]], true],
  // The engine then repeats its news until the person has chosen.
  [
    'a disk that was full before',
    [
      [0, 'inProgress', 60],
      [500, 'inProgress', 60],
      [400, 'canceled', 0],
    ],
    true,
  ],
  ['a person who cancels', [ARRIVED, [500, 'canceled', 0]], false],
  ['a place that takes the file', [ARRIVED, CHOSEN, [5, 'completed', 200]], false],
] as const)('%s', (_case, news, isRefused) => {
  vi.useFakeTimers();
  const refused: string[][] = [];
  const hear = watchDownloads((...document) => refused.push(document));
  const document = { guid: '1', frameId: 'page', url: 'blob:report' };
  hear('Browser.downloadWillBegin', document);
  for (const [pause, state, receivedBytes] of news) {
    vi.advanceTimersByTime(pause);
    hear('Browser.downloadProgress', { guid: '1', totalBytes: 200, receivedBytes, state });
  }
  vi.useRealTimers();
  expect(refused).toEqual(isRefused ? [['page', 'blob:report']] : []);
});
