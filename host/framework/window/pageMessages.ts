// What travels between a page's isolated script and this process over the debugging protocol. Values are
// packed as text; byte blocks go over the private origin and are named here by their ids.

import type { ContextMenuParams, MenuItemOptions } from '../types';

/** Name of the isolated world that the page scripts of the host run in. */
export const PAGE_WORLD = 'host-bridge';
/** Function of that world that hands a message to this process. */
export const CALL_BINDING = 'hostCall';
/** Function of that world that takes a message of this process. */
export const RECEIVE_FUNCTION = 'hostReceive';

export interface PackedValue {
  value: string;
  blocks: string[];
}

/** What a pressed key asks of the window. */
export type WindowKey = 'close' | 'fullScreen';

export type PageMessage =
  | ({ type: 'invoke'; id: number; channel: string } & PackedValue)
  | ({ type: 'send'; channel: string } & PackedValue)
  | { type: 'preloadError'; message: string; stack: string | undefined }
  | { type: 'navigate'; url: string }
  | { type: 'visibility'; visible: boolean }
  | { type: 'resized'; width: number; height: number }
  | { type: 'windowKey'; command: WindowKey }
  /** The word under the pointer comes along; whether it is misspelled is for the host to say. */
  | { type: 'contextMenu'; params: Omit<ContextMenuParams, 'dictionarySuggestions'> }
  | { type: 'menuItem'; index: number };

/** An item of a menu that a page draws; the index comes back when the user picks it. */
export type DrawnMenuItem = Pick<MenuItemOptions, 'type' | 'label' | 'enabled' | 'accelerator'>;

export type HostMessage =
  | ({ type: 'answer'; id: number; ok: boolean } & PackedValue)
  | ({ type: 'event'; channel: string; ports: string[] } & PackedValue)
  | { type: 'menu'; items: DrawnMenuItem[] }
  | { type: 'selectWord' }
  | { type: 'wasCovered' };

export interface PageConfiguration {
  contentsId: number;
  /** Leads to byte blocks, questions and ports. */
  secretPath: string;
  /** Whether a bridge script follows; without one the page has no way to the host's handlers. */
  hasPreload: boolean;
  argv: string[];
  devTools: boolean;
}

/** A page asks whether it may open a window before it opens it. */
export interface WindowOpenQuestion {
  contentsId: number;
  url: string;
}
