// Which parts of the interface are in the middle of an edit. While any is, the desktop navigation stays on the screen
// and an unattended update waits.
import { create } from 'zustand';
import { registerStoreReset } from './StoreResetRegistry';

export interface DesktopEditLockState {
  /** One identifier for each component that holds the lock; replaced, never changed in place. */
  readonly lockedBy: ReadonlySet<string>;
  lock(holder: string): void;
  unlock(holder: string): void;
}

export const useDesktopEditLockStore = create<DesktopEditLockState>((set) => ({
  lockedBy: new Set(),

  lock: (holder) =>
    set((state) => (state.lockedBy.has(holder) ? state : { lockedBy: new Set([...state.lockedBy, holder]) })),

  unlock: (holder) =>
    set((state) => {
      if (!state.lockedBy.has(holder)) return state;
      const lockedBy = new Set(state.lockedBy);
      lockedBy.delete(holder);
      return { lockedBy };
    }),
}));

registerStoreReset('desktopEditLockStore', () => useDesktopEditLockStore.setState({ lockedBy: new Set() }));
