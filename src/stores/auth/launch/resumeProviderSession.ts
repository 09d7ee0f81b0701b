// What a start makes of a session that the identity provider's client still holds.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { isDesktopWindow } from '../../../ground/platform/isDesktopWindow';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  PUT_AWAY_IDENTITY_MESSAGE,
  UNREADABLE_DEVICE_MESSAGE,
  UNVERIFIABLE_IDENTITY_MESSAGE,
} from '../../../services/accounts/opening/accountMessages';
import { noteProven } from '../../../services/accounts/records/whoIsHere';
import { clearSlot } from '../../../services/accounts/selection/credentialSlot';
import { isPinGateEnabled } from '../../../services/accounts/signIn/deviceGate';
import { deviceIdentitiesStrict } from '../../../services/accounts/signIn/deviceIdentities';
import { launchHadNoEnvironmentChosen } from '../../../services/accounts/signIn/launchEnvironment';
import { verifyEmailMessage, verifyEmailTargetOf } from '../../../services/accounts/signIn/verifyEmail';
import { webColdStartAction } from '../../../services/accounts/signIn/webColdStartAction';
import type { SessionCredentials } from '../../../services/auth/credentials/SessionCredentials';
import { identityEmailOf } from '../../../services/auth/identity/identityEmailOf';
import { SlotIdentityMismatchError } from '../../../services/auth/identity/identityErrors';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import { slotHeldByAnotherMessage } from '../../../services/auth/identity/slotMessages';
import { jwtIsReadable } from '../../../services/auth/identity/tokenClaims';
import { auth0Service } from '../../../services/auth/provider/auth0Service';
import { readOwnerEmail } from '../readOwnerEmail';
import type { Launch } from './Launch';

const log = logger.child('AuthStore');

/** True when the start ends here. */
export async function resumeProviderSession(launch: Launch): Promise<boolean> {
  const action = await webColdStartAction();
  // Every action but "none" takes over the start, and may take long or wait for a person, so the
  // timer is stopped before any of them begins.
  if (action !== 'none') launch.trace.clearSafetyTimer();
  switch (action) {
    case 'pin-gate':
      // Nothing is restored yet: the start ends at the PIN screen.
      launch.store.setState({ needsPinEntry: true, isPinEnabled: true, isLoading: false });
      return true;
    case 'silent-restore':
      return restoreSilently(launch);
    case 'discover':
      return discover(launch);
    case 'none':
      return false;
  }
}

async function restoreSilently({ store, isBiometricEnabled }: Launch): Promise<boolean> {
  // Without an environment the token would go to a server that the person never chose.
  if (launchHadNoEnvironmentChosen()) return false;
  // A gate that can't be read counts as a PIN, so a read error leads to a locked session and not
  // to an open one.
  const isPinEnabled = await isPinGateEnabled().catch(() => true);
  const isGuarded = isPinEnabled || isBiometricEnabled;
  // In a desktop window a silent restore needs a PIN or biometrics. Returning false lets the start
  // go on without this session.
  if (!isGuarded && isDesktopWindow()) {
    log.info('initialize: nothing guards this device but the password — asking for it');
    return false;
  }
  const userEmail = await secureStorage.get(STORAGE_KEYS.USER_EMAIL);
  // Without a gate nobody will be asked for more, so the stored email is taken as proven now.
  // Behind a gate that has to wait until the person has passed it.
  if (!isGuarded) noteProven(userEmail);
  try {
    // The gate is handed over with the login, so that the session comes up locked. isPinEnabled is
    // false in there when only biometrics guard the device.
    await store.getState().login({
      silent: true,
      userEmail: userEmail ?? undefined,
      ...(isGuarded && { lockedBehindGate: { isPinEnabled } }),
    });
  } catch (error) {
    log.note('initialize: silent restore failed', error);
    // Only a slot held by another identity gets a message, because the person can act on it by
    // signing in as the right one. Other failures are just logged.
    if (error instanceof SlotIdentityMismatchError) {
      const owner = await readOwnerEmail(getAccountKey());
      store.setState({ error: slotHeldByAnotherMessage(error.slotIdentity, owner) });
    }
  }
  // The store decides, not the absence of an exception; after a failed login this is normally
  // false and the start continues.
  return store.getState().isAuthenticated;
}

/**
 * The session has no account on this device yet, and so nothing guards it: its owner signs in again. A page in a plain
 * browser may just be coming back from that very sign-in.
 */
async function discover({ store }: Launch): Promise<boolean> {
  if (isDesktopWindow()) return false;
  const credentials = await auth0Service.getSessionCredentials();
  // There may be a token without full credentials. credentials is then null, and findRefusal() and
  // the catch below have no id token to go by.
  const token = credentials?.accessToken ?? (await auth0Service.getAccessToken());
  if (!token) return false;
  try {
    // The check stands before noteProven() and the discovery, so a refused person is neither noted
    // as proven nor shown any environments.
    const refusal = await findRefusal(token, credentials);
    if (refusal) {
      store.setState({ isLoading: false, error: refusal });
      // A refusal ends the start as well: its message has to stay on the screen.
      return true;
    }
    noteProven(identityEmailOf(token, credentials));
    await store.getState().discoverAndPresentEnvs(token, credentials);
    return true;
  } catch (error) {
    log.note('initialize: resuming the session of the identity provider failed', error);
    // Gives a target only when the failure is about an unverified email. In other cases the spread
    // below adds nothing, and the error already in the store is left as it is.
    const verifyEmailFor = verifyEmailTargetOf(error, credentials?.idToken, false);
    store.setState({
      discoveringEnvs: false,
      ...(verifyEmailFor && { error: verifyEmailMessage(verifyEmailFor), verifyEmailFor }),
    });
    return false;
  }
}

/** Why this person may not go on here; null when they may. */
async function findRefusal(token: string, credentials: SessionCredentials | null): Promise<string | null> {
  let identities: ReadonlySet<string>;
  try {
    // The strict read throws instead of giving an empty set. That matters because an empty set
    // means "no accounts here" below and lets anyone in.
    identities = await deviceIdentitiesStrict();
  } catch (error) {
    log.warn('initialize: the accounts of this device could not be read', error);
    await clearSlot('an unreadable device');
    return UNREADABLE_DEVICE_MESSAGE;
  }
  const signer = normalizeEmail(identityEmailOf(token, credentials));
  // A device without accounts accepts every signer, even one whose email is unknown. Otherwise the
  // normalized email must be among the known identities.
  if (identities.size === 0 || identities.has(signer)) return null;
  // A known signer who doesn't belong here loses the stored session, so the next start doesn't
  // pick it up and refuse it again.
  if (signer) {
    await clearSlot('an identity that is not on this device');
    return PUT_AWAY_IDENTITY_MESSAGE;
  }
  // No email could be found. With a readable id token that is a final result, and the slot is
  // cleared; without one there was nothing to judge, so the session is kept for a later try. The
  // person is refused either way.
  if (jwtIsReadable(credentials?.idToken)) await clearSlot('an unverifiable identity');
  else log.warn('initialize: no id token to judge — refusing this attempt but KEEPING the session');
  return UNVERIFIABLE_IDENTITY_MESSAGE;
}
