// Which windows a page may open. The page asks before; the decision is kept for the window that then appears.

import { fromEngineAddress } from '../engine/addresses';
import type { WindowOpenHandlerResponse } from '../types';

export type WindowOpenHandler = (details: { url: string }) => WindowOpenHandlerResponse;

export class WindowOpenDecisions {
  /** Without one every window may open. */
  handler: WindowOpenHandler | null = null;
  /** The engine's address of the window that the page has opened last. */
  openedUrl = 'about:blank';
  private readonly decisions = new Map<string, WindowOpenHandlerResponse>();

  decide(engineUrl: string): WindowOpenHandlerResponse {
    const decision = this.handler?.({ url: fromEngineAddress(engineUrl) }) ?? { action: 'allow' };
    if (decision.action === 'allow') this.decisions.set(engineUrl, decision);
    return decision;
  }

  /** For the window that the page has just opened; one that it never asked for is decided on now. */
  takeOpened(): { url: string; decision: WindowOpenHandlerResponse } {
    const engineUrl = this.openedUrl;
    const decision = this.decisions.get(engineUrl) ?? this.decide(engineUrl);
    this.decisions.delete(engineUrl);
    return { url: fromEngineAddress(engineUrl), decision };
  }
}
