// A toast may name people, and lies above everything: a locked window shows none. What is told meanwhile, and what nobody had
// time to read, is for the person who unlocks it.
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';

export interface ToastHost {
  /** Draws nothing until `uncover`. */
  cover(): void;
  /** Draws its latest toast, or forgets it. */
  uncover(isShown: boolean): void;
}

const hosts = new Set<ToastHost>();
let areAside = false;

export const areToastsAside = (): boolean => areAside;

export function addToastHost(host: ToastHost): () => void {
  hosts.add(host);
  return () => {
    hosts.delete(host);
  };
}

/** Gives what ends it; `isSamePerson`: the toasts are still for whoever sits there now. */
export function setToastsAside(): (isSamePerson: boolean) => void {
  areAside = true;
  for (const host of hosts) host.cover();
  return (isSamePerson) => {
    areAside = false;
    for (const host of hosts) host.uncover(isSamePerson);
  };
}

// Another account takes the place of the one that they told of.
registerStoreReset('toasts', () => {
  for (const host of hosts) host.uncover(false);
});
