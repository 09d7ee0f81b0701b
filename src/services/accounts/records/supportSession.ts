// Whether a support engineer has a customer's environment open in this window. While a session is active nothing of the
// customer's is changed or sent, and every platform request carries the session's header. Nothing is stored.
import { ACCOUNT_KEY_SEP, type AccountKey, emailSlug } from '../../../config/environmentKeys';
import { CommandAdmissionClosedError } from '../../../ground/platform/CommandAdmissionClosedError';

export const SUPPORT_READ_ONLY_MESSAGE = 'This is a read-only support session. Nothing was saved or sent.';

export interface SupportSessionState {
  sessionId: string | null;
  /** The server of the environment opened in the session. */
  ostrelUrl: string | null;
  engineerEmail: string | null;
  targetEmail: string | null;
}

const state: SupportSessionState = {
  sessionId: null,
  ostrelUrl: null,
  engineerEmail: null,
  targetEmail: null,
};
let isOpening = false;
let isEnding = false;

/** Changes only the named members. */
export function setSupportSessionState(
  partial: { [Key in keyof SupportSessionState]?: string | null },
): void {
  for (const key of Object.keys(state) as (keyof SupportSessionState)[]) {
    if (key in partial) state[key] = partial[key] ?? null;
  }
}

export function supportSessionId(): string | null {
  return state.sessionId;
}

/** Whether the account is one of the customer's: the session leaves nothing of them on the device. */
export function isSupportedAccount(accountKey: AccountKey): boolean {
  const { sessionId, targetEmail } = state;
  return (
    Boolean(sessionId && targetEmail) && accountKey.endsWith(ACCOUNT_KEY_SEP + emailSlug(targetEmail ?? ''))
  );
}

/** Before a request that would change something on a server. */
export function assertNoSupportSession(): void {
  if (state.sessionId) throw new CommandAdmissionClosedError(SUPPORT_READ_ONLY_MESSAGE);
}

export function supportSessionParties(): Pick<SupportSessionState, 'engineerEmail' | 'targetEmail'> | null {
  const { sessionId, engineerEmail, targetEmail } = state;
  return sessionId ? { engineerEmail, targetEmail } : null;
}

export function supportSessionHeaders(): Record<string, string> {
  return state.sessionId ? { 'X-Brevan-Support-Session': state.sessionId } : {};
}

export function isSupportSessionServer(url: string): boolean {
  if (!state.sessionId || !state.ostrelUrl) return false;
  return comparable(url) === comparable(state.ostrelUrl);
}

/** An environment of the customer is being opened: the open account closes and is wiped meanwhile. */
export function setSupportOpenInProgress(isInProgress: boolean): void {
  isOpening = isInProgress;
}

export const isSupportOpenInProgress = (): boolean => isOpening;

export function setSupportTeardownInProgress(isInProgress: boolean): void {
  isEnding = isInProgress;
}

export const isSupportTeardownInProgress = (): boolean => isEnding;

const comparable = (url: string) => url.replace(/\/+$/, '').toLowerCase();
