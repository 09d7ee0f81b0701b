// Decides, as the app comes back to the foreground, whether it must lock. The host tells a machine that locked or slept
// from a mere change of window; where nobody can tell, the app locks on every return.
import { logger } from '../logger/logger';
import { hostBridge } from './hostBridge';

export type DeviceLockDecision =
  'unsupported' | 'device-locked' | 'background-timeout' | 'device-stayed-unlocked';

export const BACKGROUND_LOCK_TIMEOUT_MS = 120_000;

const REASON_MESSAGES: Readonly<Partial<Record<DeviceLockDecision, string>>> = {
  'device-locked': 'Your device locked while Brevan Vima was in the background.',
  'background-timeout': 'Brevan Vima locked after two minutes in the background.',
};

const log = logger.child('deviceLockService');

export const deviceLockModule = {
  isSupported: (): boolean => hostBridge('__deviceLock')?.isSupported() === true,
  consumeDeviceLocked: (): boolean => hostBridge('__deviceLock')?.consumeDeviceLocked() === true,
};

export function shouldLockAfterBackground(decision: DeviceLockDecision): boolean {
  return decision !== 'device-stayed-unlocked';
}

/** What the lock screens say about the lock; null when there is nothing to explain. */
export function lockReasonMessage(decision: DeviceLockDecision | null): string | null {
  return (decision && REASON_MESSAGES[decision]) ?? null;
}

class DeviceLockService {
  private supported: boolean | null = null;

  /** Decides once for the page whether locks of the machine can be told. */
  initialize(): void {
    if (this.supported !== null) return;
    this.supported = readSupport();
    const outcome = this.supported
      ? 'app locks only when the device locks'
      : 'app locks on every background return';
    log.info(`device-lock detection: nativeModule=present deviceSecure=${this.supported} → ${outcome}`);
  }

  isSupported(): boolean {
    this.initialize();
    return this.supported === true;
  }

  /** Reading clears the host's latch: one lock of the machine locks the app once. */
  consumeLockedSinceBackground(): Exclude<DeviceLockDecision, 'background-timeout'> {
    if (!this.isSupported()) return 'unsupported';
    try {
      return deviceLockModule.consumeDeviceLocked() ? 'device-locked' : 'device-stayed-unlocked';
    } catch (error) {
      log.warn('consumeDeviceLocked() threw; failing closed and locking', error);
      return 'unsupported';
    }
  }

  decideAfterBackground(backgroundMs: number): DeviceLockDecision {
    const decision = this.consumeLockedSinceBackground();
    const isTimeout = decision === 'device-stayed-unlocked' && backgroundMs >= BACKGROUND_LOCK_TIMEOUT_MS;
    return isTimeout ? 'background-timeout' : decision;
  }
}

function readSupport(): boolean {
  try {
    return deviceLockModule.isSupported();
  } catch (error) {
    log.warn('isSupported() threw; treating device-lock detection as unavailable', error);
    return false;
  }
}

export const deviceLockService = new DeviceLockService();
