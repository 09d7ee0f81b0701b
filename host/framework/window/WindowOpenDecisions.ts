// Which windows a page may open. The page asks before; the decision is kept for the window that then appears.

import { fromEngineAddress } from '../engine/addresses';
import type { WindowOpenDetails, WindowOpenHandlerResponse } from '../types';

export type WindowOpenHandler = (details: WindowOpenDetails) => WindowOpenHandlerResponse;

export class WindowOpenDecisions {
  /** Without one every window may open. */
  handler: WindowOpenHandler | null = null;
  /** The window that the page has opened last, with the engine's address. */
  opened: WindowOpenDetails = { url: 'about:blank' };
  private readonly decisions = new Map<string, WindowOpenHandlerResponse>();

  decide(engineUrl: string, hasAddressBar?: boolean): WindowOpenHandlerResponse {
    const details = { url: fromEngineAddress(engineUrl), hasAddressBar };
    const decision = this.handler?.(details) ?? { action: 'allow' };
    if (decision.action === 'allow') this.decisions.set(engineUrl, decision);
    return decision;
  }

  /** For the window that the page has just opened; one that it never asked for is decided on now. */
  takeOpened(): { url: string; decision: WindowOpenHandlerResponse } {
    const { url: engineUrl, hasAddressBar } = this.opened;
    const decision = this.decisions.get(engineUrl) ?? this.decide(engineUrl, hasAddressBar);
    this.decisions.delete(engineUrl);
    return { url: fromEngineAddress(engineUrl), decision };
  }
}
