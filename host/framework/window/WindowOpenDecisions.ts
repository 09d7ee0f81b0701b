// Which windows a page may open. The page asks before; the decision is kept for the window that then appears.

import { fromEngineAddress } from '../engine/addresses';
import type { WindowOpenDetails, WindowOpenHandlerResponse } from '../types';

export type WindowOpenHandler = (details: WindowOpenDetails) => WindowOpenHandlerResponse;

/** As the engine reports it. The features are those of `window.open`; a link, too, has some. */
export interface OpenedWindow {
  url: string;
  windowFeatures: string[];
}

export interface OpenedWindowDecision {
  url: string;
  decision: WindowOpenHandlerResponse;
  /** What the page asked for, in the display's pixels. */
  place: Partial<Record<'left' | 'top' | 'width' | 'height', number>>;
}

export class WindowOpenDecisions {
  /** Without one every window may open. */
  handler: WindowOpenHandler | null = null;
  /** The window that the page has opened last, with the engine's address. */
  private opened: OpenedWindow = { url: 'about:blank', windowFeatures: [] };
  private readonly decisions = new Map<string, WindowOpenHandlerResponse>();

  decide(engineUrl: string, hasAddressBar?: boolean): WindowOpenHandlerResponse {
    const details = { url: fromEngineAddress(engineUrl), hasAddressBar };
    const decision = this.handler?.(details) ?? { action: 'allow' };
    if (decision.action === 'allow') this.decisions.set(engineUrl, decision);
    return decision;
  }

  onOpened(opened: OpenedWindow): void {
    this.opened = opened;
  }

  /** For the window that the page has just opened; one that it never asked for is decided on now. */
  takeOpened(): OpenedWindowDecision {
    const { url: engineUrl, windowFeatures } = this.opened;
    const decision =
      this.decisions.get(engineUrl) ?? this.decide(engineUrl, windowFeatures.includes('toolbar'));
    this.decisions.delete(engineUrl);
    const place = Object.fromEntries(
      windowFeatures
        .map((feature) => /^(left|top|width|height)=(\d+)/.exec(feature))
        .map((match) => [match?.[1], Number(match?.[2])])
        .filter(([name]) => name !== undefined),
    );
    return { url: fromEngineAddress(engineUrl), decision, place };
  }
}
