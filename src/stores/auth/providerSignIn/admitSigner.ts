// Decides whose device this is. An owner of a shown account goes on, a new person is admitted to an empty device, and
// anybody else takes the device over: the other accounts are put away, never deleted.
import { accountKeyFor, type DiscoveredEnv } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { ask } from '../../../ground/platform/ask';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { deviceSwitch, forgetSecurityMethod } from '../../../services/accounts/leaving/deviceSwitch';
import {
  NEAR_DUPLICATE_ACCOUNT_MESSAGE,
  NOTHING_CHANGED_SUFFIX,
} from '../../../services/accounts/leaving/leavingDialogs';
import {
  type OutgoingWork,
  summarizeOutgoingPending,
} from '../../../services/accounts/leaving/summarizeOutgoingPending';
import { UNREADABLE_DEVICE_MESSAGE } from '../../../services/accounts/opening/accountMessages';
import { type DiscoveredAccount, entryOwnerEmail } from '../../../services/accounts/records/accountLists';
import { clearSlot } from '../../../services/accounts/selection/credentialSlot';
import { lacksSecurityGate } from '../../../services/accounts/signIn/deviceGate';
import { signInFailureMessage } from '../../../services/accounts/signIn/signInFailures';
import {
  noEnvironmentMessage,
  reportNoVerifiedEmail,
  verifyEmailMessage,
  verifyEmailTargetOf,
} from '../../../services/accounts/signIn/verifyEmail';
import { envDiscoveryService } from '../../../services/auth/discovery/envDiscoveryService';
import { findAccountOwnedByOther } from '../../../services/auth/identity/accountOwners';
import { identityEmailOf } from '../../../services/auth/identity/identityEmailOf';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import { clearBiometricCredential } from '../../../services/auth/unlock/biometricService';
import type { AuthState } from '../AuthState';
import { type Admission, endSignIn, type ProviderSignIn } from './ProviderSignIn';
import { readDeviceAccounts } from './resetForgottenPin';

/**
 * What the account lists say about the signer. Only a switch carries lists, because the other two
 * verdicts put nothing away.
 */
export type DeviceMembership =
  | { verdict: 'member' | 'admit' }
  | {
      verdict: 'switch';
      /** Shown accounts of other people. */
      outgoing: DiscoveredAccount[];
      /** All that were put away earlier. */
      hidden: DiscoveredAccount[];
      /**
       * True exactly when outgoing has entries. With only hidden accounts and no signed-in name,
       * the switch goes ahead without asking.
       */
      othersVisible: boolean;
    };

/**
 * Returned in place of the environments when a switch can't go on; admitSigner tells the two apart
 * by whether the result is an array.
 */
type Refusal = Pick<AuthState, 'error'> & Partial<Pick<AuthState, 'verifyEmailFor'>>;

/**
 * Appended directly to the text of the dialog, so each entry brings its own blank line and 'none'
 * adds nothing.
 */
const OUTGOING_WORK_TEXTS: Record<OutgoingWork, string> = {
  none: '',
  some: '\n\nSome of those accounts have changes that have not synced yet.',
  unknown: '\n\nWe could not check whether those accounts have unsynced changes.',
};

const log = logger.child('AuthStore');

/** Null when the sign-in was refused or given up; nothing on the device has changed then. */
export async function admitSigner(signIn: ProviderSignIn): Promise<Admission | null> {
  const { store, credentials } = signIn;
  const { userEmail, sessionPreservedForReauth } = store.getState();
  const signerEmail = identityEmailOf(credentials.accessToken, credentials);
  // The signer is normalized here because classifyDeviceMembership compares it with the owners of
  // the entries by strict equality.
  const membership = await classifyDeviceMembership(normalizeEmail(signerEmail), userEmail);
  if (!membership) {
    endSignIn(store, { error: `${UNREADABLE_DEVICE_MESSAGE} ${NOTHING_CHANGED_SUFFIX}` });
    return null;
  }
  // Only for a device with nobody else's accounts: a member keeps the lock that is in use.
  if (membership.verdict === 'admit') await dropLeftLock();
  // An admission without prefetchedEnvs tells the caller that no switch took place and that
  // discovery is still to come.
  if (membership.verdict !== 'switch') return {};

  const { outgoing, hidden, othersVisible } = membership;
  store.setState({ isLoading: true, discoveringEnvs: true, authenticating: false });
  // The credentials of the person who was turned away must not stay in the slot. The refusal is
  // spread last, so an address to verify in it replaces the null.
  const abandon = async (refusal: Refusal) => {
    await clearSlot('an abandoned device switch');
    endSignIn(store, { verifyEmailFor: null, ...refusal });
    return null;
  };
  const found = await discoverForSwitch(signIn);
  // Anything but an array is a refusal, and at this point no account has been put away.
  if (!Array.isArray(found)) return abandon(found);
  // The question is for a device that visibly belongs to somebody: other accounts are shown, or a
  // name is signed in. If all others were put away earlier and nobody is named, there is nothing
  // to confirm.
  if (othersVisible || userEmail) {
    // Has to be known before the dialog opens, because its text warns about changes that have not
    // synced.
    const work = await summarizeOutgoingPending(outgoing, sessionPreservedForReauth);
    if (!(await confirmSwitch(work))) {
      log.info('loginWithAuth0: the user cancelled the device switch');
      return abandon({ error: null });
    }
  }
  // The first step that changes the accounts. Discovery, the collision check and the consent all
  // come before it, since each of them may still end the sign-in.
  await deviceSwitch({
    signerEmail,
    credentials,
    accessToken: credentials.accessToken,
    outgoing,
    hidden,
    sessionPreserved: sessionPreservedForReauth,
  });
  // The old practitioner id goes with the old person, so it can't be taken for the new one's.
  store.setState({ sessionPreservedForReauth: false, userId: null });
  // Handing the environments on spares a second discovery. Their presence also tells the caller
  // that the device changed hands, so it doesn't treat the earlier e-mail as one to put back.
  return { prefetchedEnvs: found };
}

/**
 * Whoever locked this device has signed out of it: their PIN must not open the next person's data. That person may be
 * known here from before, when the device went to somebody else.
 */
async function dropLeftLock(): Promise<void> {
  // Leaves things alone when there is no lock to drop, or when somebody is still signed in and the
  // lock may be theirs.
  if ((await lacksSecurityGate()) || (await isSomebodySignedIn())) return;
  await forgetSecurityMethod();
  await clearBiometricCredential();
  log.info('loginWithAuth0: whoever locked this device has signed out — a new way to unlock it is chosen');
}

/** A name that can't be read counts as one. */
async function isSomebodySignedIn(): Promise<boolean> {
  // Uses the strict read because a failure must be noticed: it counts as a name, so the lock stays
  // when in doubt.
  return secureStorage.getStrict(STORAGE_KEYS.USER_EMAIL).then(Boolean, () => true);
}

/** Null when the account lists can't be read. */
export async function classifyDeviceMembership(
  signer: string,
  userEmail: string | null,
): Promise<DeviceMembership | null> {
  const lists = await readDeviceAccounts('— refusing rather than guessing');
  if (!lists) return null;
  const isSigners = (entry: DiscoveredAccount) => entryOwnerEmail(entry) === signer;
  // One shown account of the signer is enough, even beside accounts of colleagues. With accounts
  // of A and B shown, B is a member and A's stay where they are.
  if (lists.shown.some(isSigners)) return { verdict: 'member' };

  const outgoing = lists.shown.filter((entry) => !isSigners(entry));
  // Hidden accounts of the signer don't count. Somebody whose own accounts were put away, on a
  // device with no others, is admitted without a switch.
  const othersHidden = lists.hidden.some((entry) => !isSigners(entry));
  // A missing name can't be another's; without the first test an empty userEmail would force a
  // switch on an empty device.
  const namesAnother = Boolean(userEmail) && normalizeEmail(userEmail) !== signer;
  if (outgoing.length === 0 && !othersHidden && !namesAnother) return { verdict: 'admit' };
  // For example, one shown account of A and signer B give one outgoing entry and othersVisible
  // true. If A's account is hidden instead, outgoing is empty and othersVisible false, yet it is
  // still a switch. The hidden list is passed on whole, including entries of the signer.
  return { verdict: 'switch', outgoing, hidden: lists.hidden, othersVisible: outgoing.length > 0 };
}

/** Before anything is put away: the new person must have somewhere to go. */
async function discoverForSwitch({
  credentials,
  signUp,
}: ProviderSignIn): Promise<DiscoveredEnv[] | Refusal> {
  const { accessToken, idToken } = credentials;
  let environments: DiscoveredEnv[];
  try {
    // Takes no callback for single environments, unlike the discovery in discoverAndPresentEnvs:
    // the picker must not show the new person's environments before the switch is agreed to.
    environments = await envDiscoveryService.discoverStreaming(accessToken);
  } catch (error) {
    log.note('loginWithAuth0: discovery failed for a device switch', error);
    reportNoVerifiedEmail(error, 'loginWithAuth0', idToken);
    // Set only when the failure comes down to an address to verify; otherwise the general text for
    // a failed sign-in is used.
    const verifyEmailFor = verifyEmailTargetOf(error, idToken, signUp);
    const message = verifyEmailFor ? verifyEmailMessage(verifyEmailFor) : signInFailureMessage(error);
    return { error: `${message} ${NOTHING_CHANGED_SUFFIX}`, verifyEmailFor };
  }
  // An empty answer is a refusal too, or the device would be cleared for somebody who has nothing
  // to open.
  if (environments.length === 0) {
    const { message, verifyEmailFor } = noEnvironmentMessage(idToken, signUp);
    return { error: `${message} ${NOTHING_CHANGED_SUFFIX}`, verifyEmailFor };
  }
  const signer = identityEmailOf(accessToken, credentials);
  try {
    // The keys that the new person's accounts would get. If one of them already belongs to
    // somebody else, the two would share an account, so the switch is refused while everything is
    // still in place.
    const keys = environments.map((env) => accountKeyFor(env, signer));
    if (!(await findAccountOwnedByOther(signer, keys))) return environments;
    log.warn('loginWithAuth0: refusing a switch whose account key collides with a stored one');
    return { error: NEAR_DUPLICATE_ACCOUNT_MESSAGE };
  } catch (error) {
    // Lists that can't be read can't rule a collision out, so this refuses as well.
    log.note('loginWithAuth0: could not read the account lists to check for a key collision', error);
    return { error: `${UNREADABLE_DEVICE_MESSAGE} ${NOTHING_CHANGED_SUFFIX}` };
  }
}

/**
 * Resolves to false for Cancel, which admitSigner turns into an abandoned switch with no error
 * shown.
 */
function confirmSwitch(work: OutgoingWork): Promise<boolean> {
  return ask(
    'Switch this device to your account?',
    `Accounts already on this device will be put away, not deleted. Anything they have not synced stays on this device and uploads when that person signs in here again. You will choose how to lock this device next.${OUTGOING_WORK_TEXTS[work]}`,
    [
      { text: 'Cancel', style: 'cancel', answer: false },
      { text: 'Continue', answer: true },
    ],
    { overLock: true },
  );
}
