// Resets of pieces that don't register their own. Start-up imports this: they count before any screen loads a store.
import { registerStoreReset } from '../ground/platform/StoreResetRegistry';
import { clearSidePaneMemory } from './sidePaneMemory';
import { useDesktopRailStore } from './useDesktopRailStore';

/** The stored choice stays: the rail reads it again when it next mounts. */
registerStoreReset('desktopRailStore', () => useDesktopRailStore.setState({ collapsedOverride: null }));
registerStoreReset('desktopSidePaneMemory', clearSidePaneMemory);
