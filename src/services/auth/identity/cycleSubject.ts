// Ties the person whom a check verified to every bearer that is obtained after it: a token that names somebody else is
// refused before it is used or stored.
import type { AccountKey } from '../../../config/environmentKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { bearerSubject, type SessionCredentials } from '../credentials/SessionCredentials';
import { auth0Service } from '../provider/auth0Service';
import { SlotIdentityMismatchError } from './identityErrors';
import { readSlotIdentity, type SlotVerdict } from './slotIdentity';
import { subClaimOf } from './tokenClaims';

const log = logger.child('SlotIdentity');

/** By the abort signal of the sync cycle that verified the subject. */
const cycleSubjects = new WeakMap<AbortSignal, string>();

/** Refuses a cycle whose slot holds somebody other than the account's owner. */
export async function verifySlotForCycle(
  signal: AbortSignal,
  accountKey: AccountKey = getAccountKey(),
): Promise<void> {
  const verdict = await readSlotIdentity(accountKey, { signal });
  if (verdict.kind === 'foreign') {
    throw new SlotIdentityMismatchError(accountKey, verdict.slotIdentity, verdict.canRepoint);
  }
  if (verdict.kind === 'match') rememberCycleSubject(signal, verdict.slot);
}

export function rememberCycleSubject(signal: AbortSignal, credentials: SessionCredentials): void {
  const subject = bearerSubject(credentials);
  if (subject) cycleSubjects.set(signal, subject);
}

/** For the request option `expectSubject`. */
export function cycleVerifiedSubject(signal: AbortSignal | null | undefined): string | undefined {
  return signal ? cycleSubjects.get(signal) : undefined;
}

/** A bearer that doesn't say whom it belongs to passes. */
export function assertBearerMatchesCycle(signal: AbortSignal | null | undefined, bearer: string): void {
  if (namesAnother(cycleVerifiedSubject(signal), bearer)) {
    refuse(
      'a bearer minted mid-cycle names somebody other than the identity the cycle verified — refusing',
      getAccountKey(),
    );
  }
}

export function assertBearerMatchesSlot(
  verdict: SlotVerdict,
  bearer: string,
  accountKey: AccountKey = getAccountKey(),
): void {
  if (verdict.kind !== 'match' && verdict.kind !== 'repointed') return;
  if (namesAnother(bearerSubject(verdict.slot), bearer)) {
    refuse(
      'a bearer minted after the slot check names somebody other than the person it verified — refusing',
      accountKey,
    );
  }
}

function namesAnother(verified: string | undefined, bearer: string): boolean {
  const subject = subClaimOf(bearer);
  return Boolean(verified && subject && subject !== verified);
}

function refuse(reason: string, accountKey: AccountKey): never {
  log.note(reason);
  throw new SlotIdentityMismatchError(accountKey, null, auth0Service.canRepointCredentialSlot());
}
