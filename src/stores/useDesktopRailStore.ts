// Whether the desktop side rail is collapsed: the user's choice, or the window width until there is one.
// The choice is one preference of the device; a store reset forgets it only until the rail mounts again.
import { useWindowDimensions } from 'react-native';
import { create } from 'zustand';
import { STORAGE_KEYS } from '../config/storageKeys';
import { logger } from '../ground/logger/logger';
import { registerStoreReset } from '../ground/platform/StoreResetRegistry';
import { preferencesStorage } from '../ground/storage/preferencesStorage';
import { RAIL_COLLAPSE_BREAKPOINT } from '../ground/theme/layoutConstants';

const log = logger.child('DesktopRailStore');

export interface DesktopRailState {
  readonly collapsedOverride: boolean | null;
  setCollapsed(collapsed: boolean): void;
  hydrateCollapsed(): Promise<void>;
}

export const useDesktopRailStore = create<DesktopRailState>((set, get) => ({
  collapsedOverride: null,

  setCollapsed(collapsed) {
    set({ collapsedOverride: collapsed });
    preferencesStorage.setString(STORAGE_KEYS.DESKTOP_RAIL_COLLAPSED, String(collapsed));
  },

  async hydrateCollapsed() {
    const stored = await readStoredChoice();
    if (stored !== null && stored !== get().collapsedOverride) set({ collapsedOverride: stored });
  },
}));

export function useDesktopRailCollapsed(): boolean {
  const override = useDesktopRailStore((state) => state.collapsedOverride);
  const { width } = useWindowDimensions();
  return override ?? width < RAIL_COLLAPSE_BREAKPOINT;
}

/** Read past the in-memory preferences, which may not be filled yet when the rail first mounts. */
async function readStoredChoice(): Promise<boolean | null> {
  try {
    const text = await preferencesStorage.earlyGetString(STORAGE_KEYS.DESKTOP_RAIL_COLLAPSED);
    return text === 'true' ? true : text === 'false' ? false : null;
  } catch (error) {
    log.warn('could not read the persisted rail state', error);
    return null;
  }
}

/** The stored choice stays: the rail reads it again when it next mounts. */
registerStoreReset('desktopRailStore', () => useDesktopRailStore.setState({ collapsedOverride: null }));
