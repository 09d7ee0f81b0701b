// The wipes that this device still owes. A record is written before anything is deleted and goes only when nothing of the
// account is left, so that an app that stops in the middle finishes the wipe later.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { createStoredList } from '../records/createStoredList';

export interface OwedWipeRecord {
  accountKey: string;
  jobId: string;
  /** Lower-case e-mail of the person whose sign-ins end with this account. */
  endedIdentity?: string;
  /** The biometric credential may open this account's data. */
  heldBiometricKey?: true;
  forced?: true;
  /** Hashed e-mail of the account's owner: only that person can report the job done. */
  who?: string;
  mixedSlotReported?: true;
  /** The wipe is done; only its report is owed. */
  reportOwed?: true;
}

const HOLD_MS = 300_000;

export const owedWipes = createStoredList<OwedWipeRecord>({
  key: STORAGE_KEYS.OWED_WIPE_CLEANUP,
  lock: 'brevan-vima.owed-wipes',
  required: true,
  parseItem: (item) =>
    typeof (item as Partial<OwedWipeRecord> | null)?.accountKey === 'string'
      ? (item as OwedWipeRecord)
      : null,
});

/** Polls do not try to finish owed wipes before this time. */
let heldUntil = 0;

export const isFinishingHeld = (): boolean => Date.now() < heldUntil;

/** Lets the next polls rest for some minutes while wipes stay owed. */
export async function holdFinishingWhileOwed(): Promise<void> {
  const isOwed = await owedWipes.read().then(
    (records) => records.some(isUnfinished),
    () => true,
  );
  heldUntil = isOwed ? Date.now() + HOLD_MS : 0;
}

export const isUnfinished = (record: OwedWipeRecord): boolean => record.reportOwed !== true;

export async function findOwedWipe(accountKey: string): Promise<OwedWipeRecord | null> {
  const records = await owedWipes.read();
  return records.find((record) => record.accountKey === accountKey && isUnfinished(record)) ?? null;
}

export async function hasOwedWipe(accountKey: string): Promise<boolean> {
  return (await findOwedWipe(accountKey)) !== null;
}

/** Fields that are not set leave those of an earlier record of the same job. */
export async function recordOwedWipe({ accountKey, jobId, ...marks }: OwedWipeRecord): Promise<void> {
  const isSame = (other: OwedWipeRecord) => other.accountKey === accountKey && other.jobId === jobId;
  const known = Object.fromEntries(Object.entries(marks).filter(([, value]) => Boolean(value)));
  await owedWipes.change((records) => {
    if (records.some(isSame)) return records.map((other) => (isSame(other) ? { ...other, ...known } : other));
    heldUntil = 0;
    return [...records, { accountKey, jobId, ...known }];
  });
}
