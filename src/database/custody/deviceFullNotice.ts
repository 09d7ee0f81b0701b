// What the user is told when the device refused to store the database, and the one action that failed for lack
// of space: it is held for ten minutes, so that "Try again" can repeat it once there is room.
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';

export const DEVICE_FULL_TITLE = 'Your device is full';
export const DEVICE_FULL_MESSAGE =
  "Vima can't save anything until there's more free space. Delete some photos, videos or apps you don't need, then open Vima again. Nothing has been deleted, and your unsynced work is safe.";
export const DEVICE_FULL_RETRY_LABEL = 'Try again';

const HOLD_LIFETIME_MS = 600_000;

type RetryAction = () => Promise<unknown>;

let held: { action: RetryAction; heldAt: number } | null = null;

export function isDeviceFullMessage(value: unknown): boolean {
  return typeof value === 'string' && value.includes(DEVICE_FULL_MESSAGE);
}

export function holdDeviceFullRetry(action: RetryAction): void {
  held = { action, heldAt: Date.now() };
}

export function hasHeldDeviceFullRetry(): boolean {
  return currentHold() !== null;
}

export function heldDeviceFullRetryRemainingMs(): number {
  const hold = currentHold();
  return hold ? HOLD_LIFETIME_MS - (Date.now() - hold.heldAt) : 0;
}

/** The action reports its own failure through the account layer, so it is not raised here again. */
export async function runHeldDeviceFullRetry(): Promise<void> {
  const hold = currentHold();
  held = null;
  try {
    await hold?.action();
  } catch {
    // Reported by the action itself.
  }
}

export function clearHeldDeviceFullRetry(): void {
  held = null;
}

/** A hold also ends when the clock went back behind it: its age can no longer be told. */
function currentHold() {
  if (held) {
    const age = Date.now() - held.heldAt;
    if (age < 0 || age > HOLD_LIFETIME_MS) held = null;
  }
  return held;
}

registerStoreReset('deviceFullRetry', clearHeldDeviceFullRetry);
