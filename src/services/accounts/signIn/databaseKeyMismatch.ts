// Reports key slots that disagree when a database does not open. Key material never leaves the device: a report knows
// only lengths and whether the slots agree.

import { dbKeyStorageKey, STORAGE_KEYS } from '../../../config/storageKeys';
import { databaseKeyMismatchReportedKey, reportOnce } from '../../../database/base/reportFlags';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { errorReporter } from '../../../ground/reporting/errorReporter';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { keyByteLength } from '../../auth/keys/databaseKeyParts';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { initialSyncService } from '../../sync/initial/initialSyncService';

/**
 * Gathers what is known about a database key failure and sends it to the log, the error reporter
 * and analytics. A caller can take the slot snapshot at the moment of failure and hand it in
 * later; without one the slots are measured when the report is made. Flags about the key layout
 * are added, and a stored marker keeps repeated reports of some stages from the error reporter.
 * Failures along the way are logged and swallowed, so reporting can't disturb the opening it
 * describes.
 */
const EVENT = 'DATABASE_KEY_MISMATCH_BUG';

export type MismatchStage =
  | 'kept-at-open'
  | 'destructive-open'
  | 'recovered-with-account-key'
  | 'recovered-with-server-key'
  | 'blocked-identity'
  | 'blocked-offline'
  | 'opened-at-terminal-rung'
  | 'kept-at-terminal-rung'
  | 'emailed-and-redownloaded';

/** Reported once for each account, failure and agreement of the slots. */
const ONCE_ONLY: ReadonlySet<MismatchStage> = new Set([
  'kept-at-open',
  'kept-at-terminal-rung',
  'blocked-offline',
  'blocked-identity',
]);

export interface KeySlotSnapshot {
  keySlotsAgree: boolean;
  accountKeyBytes: number;
  unscopedKeyBytes: number;
}

const log = logger.child('AuthStore');

/** To be taken at the failure, before any key changes. Null when the slots can't be read. */
export async function captureKeySlotSnapshot(): Promise<KeySlotSnapshot | null> {
  try {
    // Strict reads reject when a slot can't be read, and one rejection makes the whole snapshot
    // null; an unreadable slot thus never passes for an empty one.
    const [accountKey, unscopedKey] = await Promise.all([
      secureStorage.getStrict(dbKeyStorageKey(getAccountKey())),
      secureStorage.getStrict(STORAGE_KEYS.DATABASE_KEY),
    ]);
    // Two missing slots don't count as agreeing: null equals null, but the Boolean test makes the
    // result false.
    return {
      keySlotsAgree: Boolean(accountKey) && accountKey === unscopedKey,
      accountKeyBytes: keyByteLength(accountKey ?? ''),
      unscopedKeyBytes: keyByteLength(unscopedKey ?? ''),
    };
  } catch (error) {
    log.warn('captureKeySlotSnapshot: could not read the key slots', error);
    return null;
  }
}

/** Never rejects. */
export async function reportDatabaseKeyMismatch(
  entryPath: string,
  stage: MismatchStage,
  openFailure: string,
  snapshot?: KeySlotSnapshot | null,
  hadCompletedSync?: boolean,
): Promise<void> {
  try {
    const slots = snapshot ?? (await captureKeySlotSnapshot());
    const layout = await readLayout(hadCompletedSync);
    // When slots is null its spread adds nothing, so the fields are absent instead of holding
    // made-up lengths. slotsMeasuredAt tells whether the keys may have changed since the failure.
    const context = {
      appEnvironment: getEnvironmentName(),
      entryPath,
      stage,
      openFailure,
      accountKey: getAccountKey(),
      ...slots,
      slotsMeasuredAt: snapshot ? 'failure' : 'report',
      ...layout,
    };
    // For stages outside ONCE_ONLY the test stops at its first half, so no marker is written and
    // each occurrence counts as new.
    const isNew = !ONCE_ONLY.has(stage) || (await isFirstReport(stage, openFailure, slots));
    log.note(
      `${EVENT} [${entryPath}/${stage}] ${openFailure} — slotsAgree=${slots?.keySlotsAgree} accountKeyBytes=${slots?.accountKeyBytes} unscopedKeyBytes=${slots?.unscopedKeyBytes} whole=${layout.wholeFlag} split=${layout.splitFlag} hadCompletedSync=${layout.hadCompletedSync}${isNew ? '' : ' reportedBefore=true'}`,
    );
    // Only this call depends on isNew; the log line and the analytics event go out for repeats
    // too.
    if (isNew) errorReporter.captureException(new Error(EVENT), context, [EVENT]);
    // Tags are strings, and an unknown value becomes 'false' here; the lengths under data stay
    // undefined in that case.
    analyticsService.logEvent('database_key_mismatch', {
      tags: {
        trigger: entryPath,
        reason: stage,
        errorName: openFailure,
        keySlotsAgree: String(slots?.keySlotsAgree === true),
        hadCompletedSync: String(layout.hadCompletedSync === true),
      },
      data: { accountKeyBytes: slots?.accountKeyBytes, unscopedKeyBytes: slots?.unscopedKeyBytes },
    });
  } catch (error) {
    log.warn('reportDatabaseKeyMismatch: emitting the report failed', error);
  }
}

async function readLayout(
  knownCompletedSync: boolean | undefined,
): Promise<{ wholeFlag?: boolean; splitFlag?: boolean; hadCompletedSync?: boolean }> {
  try {
    // A known false is used as it stands, since ?? asks the service only for null or undefined.
    const [wholeFlag, splitFlag, hadCompletedSync] = await Promise.all([
      databaseKeyService.isWhole(),
      databaseKeyService.isSplit(),
      knownCompletedSync ?? initialSyncService.hasCompletedInitialSync(),
    ]);
    return { wholeFlag, splitFlag, hadCompletedSync };
  } catch (error) {
    log.warn('reportDatabaseKeyMismatch: could not collect full diagnostics', error);
    // One failed read drops both flags, but what the caller already knew is kept, so the report
    // still goes out.
    return { hadCompletedSync: knownCompletedSync };
  }
}

function isFirstReport(
  stage: MismatchStage,
  openFailure: string,
  slots: KeySlotSnapshot | null,
): Promise<boolean> {
  // The marker joins stage, failure and agreement, so a change in any of them is reported anew.
  // Unreadable slots give slotsAgree=false, the same marker as slots that differ. The key it is
  // stored under belongs to the active account.
  const marker = `${stage}:${openFailure}:slotsAgree=${slots?.keySlotsAgree === true}`;
  return reportOnce(preferencesStorage, databaseKeyMismatchReportedKey(getAccountKey()), marker);
}
