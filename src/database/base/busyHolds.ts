// Busy holds: work that must not be interrupted marks the app as busy while it runs, and an unattended
// update install waits for it.

let holds = 0;

/** Takes a hold and returns its release; releasing twice has no further effect. */
export function acquireBusyHold(): () => void {
  holds += 1;
  let held = true;
  return () => {
    if (!held) return;
    held = false;
    holds -= 1;
  };
}

export function isAppBusy(): boolean {
  return holds > 0;
}

/** Wraps an action that finds out only while it runs whether it needs a hold: it calls its first argument then. */
export function withLazyBusyHold<Args extends unknown[], T>(
  action: (hold: () => void, ...args: Args) => Promise<T>,
): (...args: Args) => Promise<T> {
  return async (...args) => {
    let release: (() => void) | undefined;
    const hold = () => {
      release ??= acquireBusyHold();
    };
    try {
      return await action(hold, ...args);
    } finally {
      release?.();
    }
  };
}
