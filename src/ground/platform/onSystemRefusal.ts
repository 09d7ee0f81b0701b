// Hears from the host what the system refused after the page had handed it over: an address that no program opens, a
// document that can't be written. For the page itself either has gone well by then.
import type { SystemRefusalMessage } from '../../../host/contract';

const MESSAGE_TYPE: SystemRefusalMessage['type'] = 'brevan-system-refusal';

const handedOver = new Map<string, () => void>();

/** The address itself, or that of the document. */
export function onSystemRefusal(url: string, tell: () => void): void {
  handedOver.set(new URL(url).href, tell);
  window.addEventListener('message', hear);
}

function hear({ source, data }: MessageEvent): void {
  if (source === window && data?.type === MESSAGE_TYPE) handedOver.get(data.url)?.();
}
