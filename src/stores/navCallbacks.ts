// Lets a screen hand a callback to a screen that it opens: route parameters carry the key, not the
// function. Each callback runs at most once, and no key is used twice.

type NavCallback = (...args: never[]) => void;

const callbacks = new Map<string, NavCallback>();
let registered = 0;

export function registerNavCallback(callback: NavCallback): string {
  registered += 1;
  const key = `nav_cb_${registered}`;
  callbacks.set(key, callback);
  return key;
}

/** Does nothing when the callback has run already or its screen is gone. */
export function invokeNavCallback(key: string | null | undefined, ...args: unknown[]): void {
  if (!key) return;
  const callback = callbacks.get(key);
  callbacks.delete(key);
  callback?.(...(args as never[]));
}

export function dropNavCallback(key: string | null | undefined): void {
  if (key) callbacks.delete(key);
}

export function clearNavCallbacks(): void {
  callbacks.clear();
}
