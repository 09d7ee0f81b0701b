// Tells whose identity the one credential slot holds before its token is used for an account. What can't be read in
// time is unknown, never foreign: a slow keychain must not look like another person.
import { ACCOUNT_KEY_SEP, type AccountKey } from '../../../config/environmentKeys';
import { getAccountKey, isAccountKeyResolved } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { supportSessionId } from '../../accounts/records/supportSession';
import { credentialSubject, type SessionCredentials } from '../credentials/SessionCredentials';
import { auth0Service } from '../provider/auth0Service';
import { withDeadline } from '../provider/withDeadline';
import { CHECK_TIMEOUT_MS, findOwnerStash, matcherOf, resolveAccountOwners } from './accountOwners';
import { normalizeEmail } from './normalizeEmail';

const RECENT_FOREIGN_MS = 60_000;

export type RepointFailure = 'not-repointable' | 'no-stash' | 'inject-failed' | 'verify-failed';

export type SlotVerdict =
  /** No check applies. */
  | { kind: 'exempt'; why: 'support' | 'unresolved-account' | 'no-account-identity' }
  /** Nothing is proven either way. */
  | { kind: 'unknown-slot' }
  | { kind: 'match'; slot: SessionCredentials }
  | {
      kind: 'foreign';
      slotIdentity: string;
      canRepoint: boolean;
      slot?: SessionCredentials;
      /** Only from `repointSlotToOpenAccount`, in place of `slot`. */
      repointFailure?: RepointFailure;
    }
  /** Only from `repointSlotToOpenAccount`: the slot holds the owner again. */
  | { kind: 'repointed'; identity: string; slot: SessionCredentials };

export interface SlotCheckOptions {
  timeoutMs?: number;
  signal?: AbortSignal;
}

export interface ForeignSlot {
  slotIdentity: string;
  canRepoint: boolean;
}

const log = logger.child('SlotIdentity');

const recentForeignSlots = new Map<AccountKey, ForeignSlot & { at: number }>();

/** Never rejects. */
export async function readSlotIdentity(
  accountKey: AccountKey = getAccountKey(),
  { timeoutMs = CHECK_TIMEOUT_MS, signal }: SlotCheckOptions = {},
): Promise<SlotVerdict> {
  if (supportSessionId()) return { kind: 'exempt', why: 'support' };
  if (!isAccountKeyResolved() && accountKey === getAccountKey()) {
    return { kind: 'exempt', why: 'unresolved-account' };
  }
  if (!accountKey.includes(ACCOUNT_KEY_SEP)) return { kind: 'exempt', why: 'no-account-identity' };

  const inTime = <T>(promise: Promise<T>) => withDeadline(promise, Date.now() + timeoutMs, signal);
  const slot = await inTime(auth0Service.getSessionCredentials());
  const slotIdentity = normalizeEmail(slot?.email);
  if (!slot || !slotIdentity) return { kind: 'unknown-slot' };

  const owners = await inTime(
    resolveAccountOwners([accountKey], { deadline: Date.now() + timeoutMs, signal }),
  );
  const owner = owners?.get(accountKey);
  if (!owner || owner.kind === 'incomplete' || signal?.aborted) return { kind: 'unknown-slot' };
  const isOwner = matcherOf(accountKey, owner);
  if (isOwner(slotIdentity)) return matched(accountKey, slot);

  const subject = credentialSubject(slot);
  if (subject) {
    const stash = await inTime(findOwnerStash(accountKey, isOwner));
    if (stash === undefined) return { kind: 'unknown-slot' };
    if (stash && credentialSubject(stash.creds) === subject) {
      log.note(
        'the credential slot holds the account’s owner under a changed email address — treating it as the owner',
      );
      return matched(accountKey, slot);
    }
  }
  const foreign = { slotIdentity, canRepoint: auth0Service.canRepointCredentialSlot() };
  recentForeignSlots.set(accountKey, { ...foreign, at: Date.now() });
  return { kind: 'foreign', ...foreign, slot };
}

function matched(accountKey: AccountKey, slot: SessionCredentials): SlotVerdict {
  recentForeignSlots.delete(accountKey);
  return { kind: 'match', slot };
}

/** What a check of the last minute found, as long as it found somebody else. */
export function recentForeignSlot(accountKey: AccountKey): ForeignSlot | null {
  if (supportSessionId()) return null;
  const recent = recentForeignSlots.get(accountKey);
  if (!recent) return null;
  if (Date.now() - recent.at > RECENT_FOREIGN_MS) {
    recentForeignSlots.delete(accountKey);
    return null;
  }
  return { slotIdentity: recent.slotIdentity, canRepoint: recent.canRepoint };
}

/** Normalised; null when nobody holds the slot. */
export async function slotHolderEmail(): Promise<string | null> {
  return normalizeEmail(await auth0Service.getHolderEmail()) || null;
}
