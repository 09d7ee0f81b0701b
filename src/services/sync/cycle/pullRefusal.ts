// Why the last cycle could not pull, for the messages that screens show until the next one.

import type { ServerPullRefusal } from '../../http/requestErrors';

/** "wrongIdentity" is found on the device: the credential slot holds somebody else. */
export type PullRefusalKind = ServerPullRefusal | 'wrongIdentity';

interface RecordedRefusal {
  kind: PullRefusalKind | null;
  /** Who holds the slot, or whose address is not verified. */
  email: string | null;
  /** A verification link was sent. */
  isLinkSent: boolean;
}

const NO_REFUSAL: RecordedRefusal = { kind: null, email: null, isLinkSent: true };

let last = NO_REFUSAL;

export function recordPullRefusal(kind: PullRefusalKind, email: string | null, isLinkSent = true): void {
  last = { kind, email, isLinkSent };
}

export function clearPullRefusal(): void {
  last = NO_REFUSAL;
}

export const lastPullRefusal = (): PullRefusalKind | null => last.kind;

export const lastPullRefusalEmail = (): string | null => last.email;

export const lastPullRefusalLinkSent = (): boolean => last.isLinkSent;
