// The one judge of who is here, and so of what this window may show and write. Somebody is here from the moment they proved
// who they are (the identity provider's sign-in, the PIN, biometry) until the next lock, sign-out or start. Whatever ends by
// showing an account asks `accessTo` its owner, and the gate of the writes asks `mayWrite`.
import { supportSessionId, supportSessionParties } from './supportSession';

export type Access =
  /** Its owner is here. */
  | 'open'
  /** Its owner was here when the window locked: it may stand behind the lock. */
  | 'locked'
  /** Only after its owner's sign-in. */
  | 'sign-in';

/** E-mail addresses, normalised; the empty one is of somebody whom the provider doesn't name. */
let here: ReadonlySet<string> = new Set();
let behindLock: ReadonlySet<string> = new Set();
let locks = 0;

// --- Questions ------------------------------------------------------------------------------------

/** What the person at the window may see of an account. A support session shows the customer's account to the engineer. */
export function accessTo(owner: string | null | undefined): Access {
  const person = personFor(owner);
  if (here.has(person)) return 'open';
  return behindLock.has(person) ? 'locked' : 'sign-in';
}

/** Whether that very person has proved who they are, as somebody must who starts a support session. */
export const isHere = (identity: string | null | undefined): boolean => here.has(normalized(identity));

/** Whether the open account may be changed from this window: a support session only reads. */
export const mayWrite = (): boolean => supportSessionId() === null;

/** Otherwise a list of accounts guards nothing: whoever comes has to sign in. */
export const isAnybodyHere = (): boolean => here.size > 0;

// --- What happens at the window ------------------------------------------------------------------------

/** Somebody proved who they are. */
export function noteProven(identity: string | null | undefined): void {
  here = new Set([...here, normalized(identity)]);
}

export interface Proof {
  /** No lock came since: that would be for whoever is at the window by now. */
  isCurrent(): boolean;
  /** It turned out right, and speaks for this person. */
  speakFor(identity: string | null | undefined): void;
}

/** For a PIN or biometry that takes a while to check, and what follows from it. */
export function beginProof(): Proof {
  const lock = locks;
  const isCurrent = () => locks === lock;
  return {
    isCurrent,
    speakFor: (identity) => (isCurrent() ? noteProven(identity) : noteBehindLock(identity)),
  };
}

/** An account was opened: from now on its owner is the only one here. A support session leaves everybody their place. */
export function noteOpened(owner: string | null | undefined): void {
  if (supportSessionId()) return;
  const person = normalized(owner);
  const keep = (people: ReadonlySet<string>) => new Set([...people].filter((one) => one === person));
  here = keep(here);
  behindLock = keep(behindLock);
}

/** The device remembers somebody, and its lock stands before their account. */
export function noteBehindLock(identity: string | null | undefined): void {
  behindLock = new Set([...behindLock, normalized(identity)]);
}

/** The PIN or biometry will let those who are here come back. */
export function noteLocked(): void {
  locks += 1;
  behindLock = new Set([...behindLock, ...here]);
  here = new Set();
}

export function noteUnlocked(): void {
  here = new Set([...here, ...behindLock]);
  behindLock = new Set();
}

/** Somebody signed out; without a name, everybody, also those behind the lock: each has to sign in again. */
export function noteGone(identity?: string): void {
  const stays = (people: ReadonlySet<string>) =>
    new Set(identity === undefined ? [] : [...people].filter((one) => one !== normalized(identity)));
  here = stays(here);
  behindLock = stays(behindLock);
}

function personFor(owner: string | null | undefined): string {
  const session = supportSessionParties();
  const isCustomer = session?.engineerEmail && normalized(session.targetEmail) === normalized(owner);
  return normalized(isCustomer ? session.engineerEmail : owner);
}

const normalized = (identity: string | null | undefined) => (identity ?? '').trim().toLowerCase();
