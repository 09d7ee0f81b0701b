// The slots of the layout that had one account per browser. They name no account: the database in them is never
// opened as anybody's own, and goes only when it is proved clean or its copy is proved to be at support.

import { dbFilenameForEnv } from '../../ground/environment/accountStorageNames';
import { getAccountKey, getEnvironmentName } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { markLegacyPlainSlotDeclined } from '../files/declinedLegacySlots';
import { probeDesktopDbFile } from '../files/desktopDb';
import { isDesktopDbAvailable } from '../files/isDesktopDbAvailable';
import { activeBlobSlot, activePlainSlot, INITIAL_BLOB_KEY, PLAIN_DB_KEY } from '../files/slotKeys';
import { slotStore } from '../files/slotStore';
import { removeSlotWithOwners, withSharedSlots, writeOwnedSlot } from '../files/slots';
import { sharedSlotUnprovenError } from './custodyErrors';
import type { StoredSlotCounter } from './StoredSlotCounter';
import { type DiscardOptions, hasParkedPendingWork } from './unsyncedWork';

export type LegacyClaimVerdict =
  'none' | 'no-key' | 'set-aside' | 'uncountable' | 'nothing-pending' | 'failed';

export interface LegacyClaim {
  verdict: LegacyClaimVerdict;
  /** Why the claim failed. */
  error?: unknown;
}

export interface LegacyCopy {
  bytes: Uint8Array;
  /** SHA-256 in lower-case hex: identifies exactly these bytes. */
  digest: string;
}

const log = logger.child('DatabaseService.web');

/** Serves both warnings about a database left in the legacy slot: one for each run. */
let hasWarned = false;

export function warnLegacyCopySetAside(unsyncedRows: number | null, bytes: number): void {
  if (hasWarned) return;
  hasWarned = true;
  log.warn('a pre-multi-account database was left unclaimed for support', { unsyncedRows, bytes });
}

export class LegacySlots {
  /** The digest of a copy that support confirmed. */
  private sentDigest: string | null = null;

  constructor(private readonly counter: StoredSlotCounter) {}

  /** Decides at an open what the legacy slots mean for the account; a downloaded image is brought into use. */
  async claimLegacySlotsAtOpen(mayDecline: boolean): Promise<LegacyClaim> {
    const accountKey = getAccountKey();
    const decline = () => {
      if (mayDecline) markLegacyPlainSlotDeclined(accountKey);
    };
    try {
      if (await holdsAny([activeBlobSlot(), activePlainSlot()])) return { verdict: 'none' };
      const blob = await slotStore.readBytes(INITIAL_BLOB_KEY);
      if (blob) {
        await writeOwnedSlot(activeBlobSlot(), blob);
        await slotStore.remove(INITIAL_BLOB_KEY);
        log.info(`claimed legacy encrypted blob for env "${getEnvironmentName()}"`);
      }
      const plain = await slotStore.readBytes(PLAIN_DB_KEY);
      if (!plain) return { verdict: 'none' };
      const count = await this.counter.countStoredSlotOrNoKey(PLAIN_DB_KEY, { throwNonKeyFailures: true });
      if (count === 'no-key') return { verdict: 'no-key' };
      if (typeof count !== 'number') {
        decline();
        warnLegacyCopySetAside(null, plain.length);
        return { verdict: count === 'uncounted' ? 'set-aside' : 'uncountable' };
      }
      markLegacyPlainSlotDeclined(accountKey);
      if (count > 0 || (await hasParkedPendingWork(accountKey))) {
        warnLegacyCopySetAside(count, plain.length);
        return { verdict: 'set-aside' };
      }
      log.info('a pre-multi-account database holds no pending work — not brought into use, building fresh');
      return { verdict: 'nothing-pending' };
    } catch (error) {
      log.warn('legacy slot claim failed — every slot kept', error);
      decline();
      return { verdict: 'failed', error };
    }
  }

  /** Whether the legacy slot is the only place where the current account could have a database. */
  async holdsOnlyLegacyCopy(): Promise<boolean> {
    try {
      if (isDesktopDbAvailable()) {
        const file = await probeDesktopDbFile(dbFilenameForEnv(getAccountKey()));
        if (file.exists) return false;
      }
      if (!(await slotStore.readBytes(PLAIN_DB_KEY))) return false;
      return !(await holdsAny([activePlainSlot(), activeBlobSlot()]));
    } catch {
      return false;
    }
  }

  /** The old database with its digest, or null when there is none or it is proved clean. */
  readLegacyPlainSlotForCopy(): Promise<LegacyCopy | null> {
    return withSharedSlots(async () => {
      const bytes = await slotStore.readBytes(PLAIN_DB_KEY);
      if (!bytes || (await this.counter.countStoredSlot(PLAIN_DB_KEY)) === 0) return null;
      try {
        return { bytes, digest: await sha256Hex(bytes) };
      } catch (cause) {
        throw new Error("the old copy's digest could not be taken", { cause });
      }
    });
  }

  noteLegacyPlainSlotCopySent(digest: string): void {
    this.sentDigest = digest;
  }

  deleteLegacyPlainSlotIfClean(site: string, options: DiscardOptions = {}): Promise<boolean> {
    return withSharedSlots(() => this.deleteLegacyPlainSlotIfCleanLocked(site, options));
  }

  /** True when the slot is gone. A wipe that cannot attribute it fails instead, and so stays owed. */
  async deleteLegacyPlainSlotIfCleanLocked(site: string, options: DiscardOptions = {}): Promise<boolean> {
    const unsyncedRows = await this.counter.countStoredSlot(PLAIN_DB_KEY);
    if (unsyncedRows !== 0 && !(await this.mayDiscard(site, options, unsyncedRows))) return false;
    await removeSlotWithOwners(PLAIN_DB_KEY);
    return true;
  }

  private async mayDiscard(
    site: string,
    { discardUnsyncedWork: reason }: DiscardOptions,
    unsyncedRows: number | null,
  ): Promise<boolean> {
    switch (reason) {
      case undefined:
        log.warn(`${site}: the pre-multi-account database slot could not be counted clean — keeping it`);
        return false;
      case 'remote-wipe':
        log.warn(`${site}: the pre-multi-account database slot names no account — kept, the wipe stays owed`);
        throw sharedSlotUnprovenError(site);
      case 'account-deleted':
        log.warn(
          `${site}: removing the pre-multi-account database slot on ${reason}, without a clean count`,
          { unsyncedRows },
        );
        return true;
      case 'sign-out-confirmed':
        return this.isCopyAtSupport(site, unsyncedRows);
      default:
        log.warn(`${site}: the pre-multi-account database slot was not part of this copy — kept`, {
          unsyncedRows,
        });
        return false;
    }
  }

  private async isCopyAtSupport(site: string, unsyncedRows: number | null): Promise<boolean> {
    const bytes = await slotStore.readBytes(PLAIN_DB_KEY);
    if (this.sentDigest !== null && bytes && (await sha256Hex(bytes)) === this.sentDigest) {
      log.warn(`${site}: removing the pre-multi-account database slot — its copy reached support first`, {
        unsyncedRows,
      });
      this.sentDigest = null;
      return true;
    }
    if (!hasWarned) {
      hasWarned = true;
      log.warn(
        `${site}: a pre-multi-account database with no confirmed copy at support is kept through Sign Out`,
        { unsyncedRows },
      );
    }
    return false;
  }
}

async function holdsAny(slots: string[]): Promise<boolean> {
  for (const slot of slots) if (await slotStore.readBytes(slot)) return true;
  return false;
}

async function sha256Hex(bytes: Uint8Array): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', bytes as BufferSource);
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}
