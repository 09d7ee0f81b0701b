// Tells of each document that the system refused to store: the folder doesn't allow it, or the stick is full. The engine
// calls it canceled, as it does when a person closes the save dialog.

import type { ProtocolObject } from './ProtocolConnection';

interface Download {
  frameId: string;
  url: string;
  /** All its bytes have reached the disk, though not yet the place that the person chooses. */
  isWhole: boolean;
  newsAt: number;
}

/** The engine gives up a few milliseconds after its last news, a person half a second after it at the earliest. */
const REFUSAL_MS = 300;

/** Gives the receiver of the engine's events. */
export function watchDownloads(
  onRefused: (frameId: string, url: string) => void,
): (method: string, params: ProtocolObject) => void {
  const running = new Map<string, Download>();
  return (method, { guid, ...params }) => {
    if (method === 'Browser.downloadWillBegin') {
      running.set(guid, { frameId: params.frameId, url: params.url, isWhole: false, newsAt: 0 });
      return;
    }
    const download = running.get(guid);
    if (method !== 'Browser.downloadProgress' || !download) return;
    const now = performance.now();
    if (params.state === 'inProgress') {
      download.isWhole = params.receivedBytes === params.totalBytes;
      download.newsAt = now;
      return;
    }
    running.delete(guid);
    const isRefused = !download.isWhole || now - download.newsAt < REFUSAL_MS;
    if (params.state === 'canceled' && isRefused) onRefused(download.frameId, download.url);
  };
}
