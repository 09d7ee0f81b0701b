// Announces that the person must sign in again. The request client emits, the root navigator listens; neither
// knows the other.

/** "unauthorized": there is no session. "reauthRequired": the stored sign-in is refused. */
export type ApiEventName = 'unauthorized' | 'reauthRequired';

type Listener = () => void;

const listeners = new Map<ApiEventName, Listener[]>();

export const apiEvents = {
  on(name: ApiEventName, listener: Listener): void {
    listeners.set(name, [...(listeners.get(name) ?? []), listener]);
  },

  off(name: ApiEventName, listener: Listener): void {
    listeners.set(
      name,
      (listeners.get(name) ?? []).filter((other) => other !== listener),
    );
  },

  emit(name: ApiEventName): void {
    for (const listener of listeners.get(name) ?? []) listener();
  },
};
