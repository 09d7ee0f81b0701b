// After a selection failed: the previous account stays open, or one of another environment is opened again; otherwise the user
// lands signed out on the account list. The failure is always shown and passed on.
import { environmentKeyFor } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { holdDeviceFullRetry, isDeviceFullMessage } from '../../../database/custody/deviceFullNotice';
import { databaseService } from '../../../database/databaseService';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { setActiveAccount } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { slotHolderEmail } from '../../auth/identity/slotIdentity';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { accountParts } from '../accountParts';
import { leaveToSignIn, showAccount } from '../opening/showAccount';
import { isAnybodyHere } from '../records/whoIsHere';
import { reloadSessions } from '../signIn/followingStores';
import { classifyInitialSyncFailure } from '../signIn/initialSyncFailures';
import { loadDbBackedProfile } from '../signIn/loadDbBackedProfile';
import { repopulateEnvPicker } from '../signIn/storedAccounts';
import { syncAfterLanding } from './backgroundSessionRefresh';
import { accountRowIdentity, restoreCredentialSlot } from './credentialSlot';
import { leaveTrail, type PreviousAccount, type Selection, showRowProgress } from './Selection';

/**
 * Cleans up after a failed selection and then rejects on each path. The failure is classified
 * once, and its message goes to the account's row and to the auth state. What follows depends on
 * how far the selection came: an untouched, signed-in account just gets the message, a torn-down
 * one of another environment may be reopened from its snapshot, and in the remaining cases the
 * user ends up signed out. Reopening writes the active-account records, credential slot and key
 * state back before it opens the database, because the failed selection may have changed them all.
 */
const { ACTIVE_ACCOUNT_KEY, DISCOVERED_ENV, ENVIRONMENT, USER_EMAIL } = STORAGE_KEYS;
const NO_PROGRESS = { syncProgressMessage: '', syncProgressFraction: undefined } as const;

const log = logger.child('AuthStore');

/** `retry` starts the same selection again, once there is room on the device. Always rejects. */
export async function recoverFromFailedSelection(
  selection: Selection,
  error: unknown,
  retry: () => Promise<void>,
): Promise<never> {
  const { env, previous, hasTornDown } = selection;
  const failure = classifyInitialSyncFailure(error, 'Environment selection failed. Please try again.');
  const { message, needsReauth, needsAccountSetup } = failure;
  leaveTrail(`failed (env=${env.name})`);
  log.warn('selectDiscoveredEnv failed', failure);
  if (isDeviceFullMessage(message)) holdDeviceFullRetry(retry);
  // The two flags are added only when they are true, so an ordinary failure carries neither key.
  showRowProgress(selection, {
    phase: 'error',
    message,
    ...(needsAccountSetup && { needsAccountSetup }),
    ...(needsReauth && { needsReauth }),
  });

  const auth = accountParts.auth;
  const switchMessage = `Couldn't switch to ${env.name}: ${message}`;
  // An Error is passed on unchanged, so callers can still tell its class; anything else is wrapped
  // with the classified message.
  const thrown = error instanceof Error ? error : new Error(message);
  // Nothing was closed, so the signed-in user stays where they are and only the message and the
  // progress change.
  if (!hasTornDown && auth.getState().isAuthenticated) {
    auth.setState({ error: switchMessage, ...NO_PROGRESS });
    throw thrown;
  }
  if (!hasTornDown) {
    // Undoes what beginSelection cleared; the value is read again further down, when the user is
    // sent to sign in.
    if (selection.wasPreservedForReauth) auth.setState({ sessionPreservedForReauth: true });
  } else if (previous && previous.environmentKey !== environmentKeyFor(env) && (await mayReopen(previous))) {
    // A successful reopening still ends in the rejection. If it returns false, control falls
    // through to the signed-out endings below. A previous account of the same environment never
    // gets here, since its key equals that of env.
    if (await reopenPreviousAccount(selection, previous, switchMessage)) throw thrown;
  }
  if (!isAnybodyHere()) {
    const { sessionPreservedForReauth } = auth.getState();
    // The preserved session survives only if nothing was torn down: a flag that is true with
    // hasTornDown set comes out as false.
    leaveToSignIn({
      sessionPreservedForReauth: sessionPreservedForReauth && !hasTornDown,
      envManagerMode: null,
      error: message,
      ...NO_PROGRESS,
    });
    throw thrown;
  }
  await repopulateEnvPicker('selectDiscoveredEnv');
  auth.setState({
    isAuthenticated: false,
    requiresForgotPinReset: false,
    envManagerMode: null,
    error: message,
    ...NO_PROGRESS,
  });
  throw thrown;
}

/** Nobody gets into an account because opening their own one failed. */
async function mayReopen({ accountKey, userEmail, isSignedIn }: PreviousAccount): Promise<boolean> {
  // Whoever was signed in may return without a look at the slot. Otherwise the slot must be empty
  // or held by the same person: holder A with a previous account of B gives false, and the user
  // lands signed out.
  if (isSignedIn) return true;
  const holder = await slotHolderEmail();
  return !holder || holder === normalizeEmail(await accountRowIdentity(accountKey, userEmail));
}

async function reopenPreviousAccount(
  { previousGate }: Selection,
  previous: PreviousAccount,
  message: string,
): Promise<boolean> {
  const { environmentKey, accountKey, discoveredEnv, userEmail, userId } = previous;
  const auth = accountParts.auth;
  try {
    // Same order as in activateAccount: the active account first, then the stored records that
    // name it.
    setActiveAccount(environmentKey, accountKey);
    await preferencesStorage.setManyStringsAsync([
      [ENVIRONMENT, environmentKey],
      [ACTIVE_ACCOUNT_KEY, accountKey],
      ...(discoveredEnv ? [[DISCOVERED_ENV, discoveredEnv] as const] : []),
    ]);
    if (userEmail) await secureStorage.set(USER_EMAIL, userEmail);
    // A slot that can't be handed back doesn't stop the reopening; it only keeps the background
    // sync below from starting.
    const isSlotBack = await restoreSlot(previous);
    if (previousGate) await databaseKeyService.restoreUnscopedGate(previousGate);
    // The failed selection may have left its own database open, so that one is closed before the
    // previous one is opened.
    await databaseService.close();
    // Deleting is ruled out here: a failed open must not cost the previous account its local data.
    await databaseService.initializeFromDownload({ allowDeleteOnFailure: false });
    // The resolved id is taken out so that it isn't spread into the state below; the id from the
    // snapshot stays in force.
    const { resolvedUserId: _, ...profile } = await loadDbBackedProfile(userEmail, userId);
    showAccount(userEmail, {
      envManagerMode: 'switch',
      userEmail,
      userId,
      ...profile,
      error: message,
      ...NO_PROGRESS,
    });
    analyticsService.setUserId(userId, userEmail);
    await reloadSessions('selectDiscoveredEnv restore');
    // Signed-in state is read again because the awaits above leave time for it to change. The sync
    // isn't awaited, so reopening doesn't wait for it.
    if (auth.getState().isAuthenticated && isSlotBack) void syncAfterLanding();
    return true;
  } catch (error) {
    log.error('selectDiscoveredEnv: restoring previous env failed — dropping to picker', error);
    // The records may name an account that isn't open, so all three go. Each removal has its own
    // catch, so one failure doesn't keep the others from being tried.
    for (const key of [ENVIRONMENT, ACTIVE_ACCOUNT_KEY, DISCOVERED_ENV]) {
      await preferencesStorage.removeAsync(key).catch(() => undefined);
    }
    return false;
  }
}

async function restoreSlot({ accountKey, userEmail }: PreviousAccount): Promise<boolean> {
  try {
    const owner = normalizeEmail(await accountRowIdentity(accountKey, userEmail));
    // An empty owner is passed as null, so a missing address is not taken for a holder.
    return await restoreCredentialSlot(accountKey, owner || null);
  } catch (error) {
    log.warn('selectDiscoveredEnv: the credential slot could not be handed back', error);
    return false;
  }
}
