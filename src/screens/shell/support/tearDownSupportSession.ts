// The end of a support session on this device: the customer's data goes, the engineer's own account, identity and
// credentials come back. A step that fails doesn't keep the others from running, and what can't be proved safe to
// delete stays, recorded for the next start.
import { accountKeyFor, environmentKeyFor } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { databaseService } from '../../../database/databaseService';
import { setActiveAccount } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { accountKeyOfEntry } from '../../../services/accounts/records/accountLists';
import { endSupportSession } from '../../../services/accounts/records/supportAccess';
import { setSupportTeardownInProgress } from '../../../services/accounts/records/supportSession';
import { dropStoredAccounts, loadStoredAccounts } from '../../../services/accounts/signIn/storedAccounts';
import {
  parseEmailList,
  recordSupportResidue,
  sweepSupportResidue,
  sweepSupportSession,
} from '../../../services/accounts/support/supportResidue';
import { restoreIdentityAfterSupport } from '../../../services/accounts/support/supportSlotHandover';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import { databaseKeyService } from '../../../services/auth/keys/databaseKeyService';
import { auth0Service } from '../../../services/auth/provider/auth0Service';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useEnvPickerStore } from '../../../stores/auth/useEnvPickerStore';
import { useSupportSessionStore } from '../../../stores/auth/useSupportSessionStore';

/**
 * A snapshot of the store's state. The teardown works from it throughout, so clearing the store at
 * the end takes nothing away from a step.
 */
type Session = ReturnType<typeof useSupportSessionStore.getState>;

const { AUTH_TOKEN, USER_EMAIL } = STORAGE_KEYS;
const { ACTIVE_ACCOUNT_KEY, ENVIRONMENT, SUPPORT_ACTIVE_ACCOUNT_KEY, SUPPORT_PRIOR_STATE } = STORAGE_KEYS;

const log = logger.child('supportSessionExit');

export interface TeardownOptions {
  /** Somebody else has signed in: the credential slot is theirs already, and so is the step of the account lifecycle. */
  readonly isReplaced?: boolean;
}

export async function tearDownSupportSession(
  session: Session,
  engineerEmail: string | null,
  { isReplaced = false }: TeardownOptions = {},
): Promise<void> {
  // The order matters. The server is told first, because that reads the credential slot which
  // restoreSlot works on later. The picker is filled last, when the rows that go have gone. The
  // finally block lowers the flag and clears the session even when a step throws, so the app
  // doesn't stay in a half-ended session.
  try {
    setSupportTeardownInProgress(true);
    await endOnServer(session, engineerEmail);
    await signCustomerOut(session, isReplaced);
    await purgeSupportAccountRows(session.targetEmail);
    await restoreEngineer(session);
    // With isReplaced set, putting the earlier identity back would take the slot from the person
    // who has just signed in.
    if (!isReplaced) await restoreSlot(session);
    await attempt('support teardown: clearing the customer key registry failed', () =>
      forgetCustomerKeys(session),
    );
    await sweepOpenedAccounts();
    await attempt('support teardown: repopulating the picker failed', async () => {
      // Loaded again from storage, so the picker shows rows that had to stay and rows added during
      // the teardown.
      useEnvPickerStore.getState().setDiscoveredEnvs(await loadStoredAccounts());
    });
  } finally {
    setSupportTeardownInProgress(false);
    useSupportSessionStore.getState().clear();
  }
}

/** The session's own engineer speaks for its end; the stored bearer does when somebody else holds the slot. */
export async function resolveTeardownBearer(engineerEmail: string | null): Promise<string | null> {
  // Read up front because three of the paths below return it.
  const stored = await secureStorage.get(AUTH_TOKEN);
  try {
    const holder = normalizeEmail((await auth0Service.getSessionCredentials())?.email);
    // Both emails must be known to count as a mismatch. With kit as the engineer and third in the
    // slot, the stored bearer is used; with an empty slot or no known engineer, the slot's token
    // is still tried first.
    if (engineerEmail && holder && holder !== normalizeEmail(engineerEmail)) {
      log.warn(
        'support teardown: the credential slot no longer holds the session engineer — ending with the stored bearer',
      );
      return stored;
    }
    // A token that can't be fetched counts as none, so the stored bearer steps in. The result is
    // null when there is neither.
    return (await auth0Service.getAccessToken().catch(() => null)) ?? stored;
  } catch (error) {
    log.warn('support teardown: could not read the credential slot; using the stored bearer', error);
    return stored;
  }
}

/** Takes the customer's rows off the device's account list, save those whose data had to stay. */
export async function purgeSupportAccountRows(targetEmail: string | null): Promise<void> {
  if (!targetEmail) return;
  await attempt('support teardown: purging residual account rows failed', async () => {
    // Both sides are normalized before they are compared, so a difference that normalizeEmail
    // removes doesn't leave a customer's row behind.
    const customer = normalizeEmail(targetEmail);
    const keys = (await loadStoredAccounts())
      .filter(({ authEmail }) => normalizeEmail(authEmail) === customer)
      .map(accountKeyOfEntry);
    if (keys.length === 0) return;
    // The sweep returns the keys whose data it could not delete. For keys north and south with
    // north returned, south's row is dropped and north's stays, so the remaining data still has an
    // entry on the list.
    const kept = new Set(await sweepSupportResidue(keys));
    if (kept.size > 0) {
      log.warn(
        `support teardown: ${kept.size} account database(s) kept on the device — their rows stay for support`,
      );
    }
    // Takes keys rather than a list to write back, because the stored list may have gained rows
    // while the sweep ran.
    const removed = await dropStoredAccounts(keys.filter((key) => !kept.has(key)));
    log.info(`support teardown: removed ${removed} residual account row(s)`);
  });
}

async function endOnServer({ sessionId }: Session, engineerEmail: string | null): Promise<void> {
  // Without a bearer or a session id the server isn't called, and the local teardown goes on all
  // the same.
  const bearer = await resolveTeardownBearer(engineerEmail);
  if (bearer && sessionId) await endSupportSession(bearer, sessionId);
  else log.warn('No token available to end the support session server-side; tearing down locally.');
}

async function signCustomerOut({ selectedEnv, targetEmail }: Session, lifecycleHeld: boolean): Promise<void> {
  // Both values are needed to name the account to sign out. The purge of rows and the sweep of
  // opened accounts still follow.
  if (!selectedEnv || !targetEmail) {
    log.info('Support session ended before an environment was selected; nothing to wipe.');
    return;
  }
  // isReplaced arrives as lifecycleHeld, since the lifecycle step then already belongs to the new
  // sign-in.
  await attempt('support teardown: signing the customer out stopped — continuing with the sweeps', () =>
    useAuthStore
      .getState()
      .signOutAccount(
        { env: selectedEnv, authEmail: targetEmail },
        { keepIdentitySession: true, lifecycleHeld },
      ),
  );
}

async function restoreEngineer(session: Session): Promise<void> {
  const { priorAccountKey, priorEnvKey, priorUserEmail } = session;
  // The account and the identity are restored apart from each other, so either can come back when
  // the other is missing or fails. The account needs both of its keys.
  if (priorAccountKey && priorEnvKey) {
    await attempt("support teardown: restoring the engineer's account failed", async () => {
      setActiveAccount(priorEnvKey, priorAccountKey);
      preferencesStorage.setString(ENVIRONMENT, priorEnvKey);
      preferencesStorage.setString(ACTIVE_ACCOUNT_KEY, priorAccountKey);
      // Comes last and may fail; the active account set above then stays in place, and the failure
      // is logged.
      await databaseKeyService.activateAccountKey(priorAccountKey);
      log.info("support teardown: restored the engineer's own account");
    });
  }
  if (priorUserEmail) {
    await attempt("support teardown: restoring the engineer's identity failed", async () => {
      // The email lives in secure storage, in the preferences and in the store. The secure write
      // goes first, so if it fails the other two are left as they were.
      await secureStorage.set(USER_EMAIL, priorUserEmail);
      preferencesStorage.setString(USER_EMAIL, priorUserEmail);
      useAuthStore.setState({ userEmail: priorUserEmail });
    });
  }
}

async function restoreSlot({ priorSlotIdentity, priorSlotAccountKey }: Session): Promise<void> {
  await attempt('support teardown: restoring the credential slot failed', () =>
    restoreIdentityAfterSupport(priorSlotIdentity, priorSlotAccountKey),
  );
}

function forgetCustomerKeys({ selectedEnv, targetEmail }: Session): void {
  // Cleared even when no environment was selected, since this key isn't tied to an account.
  databaseService.setSessionDatabaseKey('');
  if (!selectedEnv || !targetEmail) return;
  // A server key can be held under the account key or under the environment key, so both entries
  // are cleared.
  databaseService.clearEnvServerDatabaseKey(accountKeyFor(selectedEnv, targetEmail));
  databaseService.clearEnvServerDatabaseKey(environmentKeyFor(selectedEnv));
}

/** The marker of the session goes last: while it is there, the next start sweeps everything again. */
async function sweepOpenedAccounts(): Promise<void> {
  // The marker holds a list of account keys, although the parser is named for emails.
  const opened = parseEmailList(await preferencesStorage.earlyGetString(SUPPORT_ACTIVE_ACCOUNT_KEY));
  const kept = await sweepSupportSession(opened);
  await attempt("support teardown: clearing the opened envs' server keys failed", () => {
    // Covers every opened account, including those whose data stays on the device.
    for (const accountKey of opened) databaseService.clearEnvServerDatabaseKey(accountKey);
  });
  if (kept.length > 0) {
    const isRecorded = await attempt(
      'support teardown: recording the kept residue failed — the session marker is kept, so the next launch sweeps it again',
      () => recordSupportResidue(kept),
    );
    // Returning here leaves both stored entries in place, so the accounts that were opened are
    // still known at the next start.
    if (!isRecorded) return;
  }
  await preferencesStorage.removeAsync(SUPPORT_ACTIVE_ACCOUNT_KEY);
  await preferencesStorage.removeAsync(SUPPORT_PRIOR_STATE);
}

/**
 * Runs one step and turns a failure into a logged warning and false. The step is called inside the
 * try and awaited, so a synchronous throw is caught as well as a rejection. Most callers ignore
 * the result; recording the residue depends on it.
 */
async function attempt(failure: string, step: () => unknown): Promise<boolean> {
  try {
    await step();
    return true;
  } catch (error) {
    log.warn(failure, error);
    return false;
  }
}
