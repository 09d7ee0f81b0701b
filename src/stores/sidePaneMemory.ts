// View state that desktop side panes keep while an account stays open: search text, collapsed groups, scroll
// offsets per pane key. Every map made here is emptied together when the account goes away.
import { registerStoreReset } from '../ground/platform/StoreResetRegistry';

const memories: Map<string, unknown>[] = [];

export function createSidePaneMemory<T>(): Map<string, T> {
  const memory = new Map<string, T>();
  memories.push(memory);
  return memory;
}

export function clearSidePaneMemory(): void {
  for (const memory of memories) memory.clear();
}

registerStoreReset('desktopSidePaneMemory', clearSidePaneMemory);
