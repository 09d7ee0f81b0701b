// The system refuses an address, or the document that stands at it, after the page has handed it over: what the host's
// bridge script then tells the page.
import type { SystemRefusalMessage } from '../../../host/contract';

export function refuseBySystem(url: string): void {
  const data: SystemRefusalMessage = { type: 'brevan-system-refusal', url };
  window.dispatchEvent(new MessageEvent('message', { data, source: window }));
}
