// Puts the support engineer into the device's one credential slot for a session, and takes them out afterwards. A slot
// that can't be handed back to its earlier holder is cleared: nobody works on another person's session.
import { ACCOUNT_KEY_SEP, type AccountKey, emailSlug } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { isDesktopWindow } from '../../../ground/platform/isDesktopWindow';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { loadAccountCredentials } from '../../auth/credentials/accountCredentials';
import { publishCredentialToStashes } from '../../auth/credentials/credentialStashSync';
import type { SessionCredentials } from '../../auth/credentials/SessionCredentials';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { auth0Service } from '../../auth/provider/auth0Service';
import { accountKeyOfEntry, parseAccountList } from '../records/accountLists';
import { rosterOwner } from './supportIdentityCandidates';

/**
 * These three keys are all this module touches in secure storage: the bearer it writes or removes,
 * and the two lists that tell who else has something on the device.
 */
const { AUTH_TOKEN, DISCOVERED_ENVS_FULL, SUPPORT_IDENTITIES } = STORAGE_KEYS;

/**
 * Raised wherever activation ends without a usable sign-in for the engineer, so a caller can tell
 * this refusal from other failures by type. The identity is kept exactly as it was passed in, not
 * normalized.
 */
export class SupportIdentityUnavailable extends Error {
  override readonly name = 'SupportIdentityUnavailable';

  constructor(readonly identity: string) {
    super(`support access: no usable credential on this device for ${identity}`);
  }
}

export interface ActivatedSupportIdentity {
  jwt: string;
  /** Who held the slot before. */
  priorIdentity: string | null;
  /**
   * Null when the engineer already held the slot, when the slot was empty, or when the holder has
   * no roster entry. Together with priorIdentity it is what restoreIdentityAfterSupport takes as
   * arguments.
   */
  priorAccountKey: AccountKey | null;
}

/** The engineer's state before a support session, as it was stored. */
export interface SupportPriorState {
  userEmail: string | null;
  environment: string | null;
  activeAccountKey: string | null;
  discoveredEnv: string | null;
}

const log = logger.child('supportIdentity');
const residueLog = logger.child('supportResidue');

/**
 * Returns a bearer for the engineer and stores it as AUTH_TOKEN. If the engineer already holds the
 * slot, a token is enough; otherwise the present holder's credentials go to the stashes first and
 * an interactive sign-in follows. Keep the returned prior values: the teardown can't find them out
 * later.
 */
export async function activateSupportIdentity(
  identity: string,
  accountKey: AccountKey | null,
): Promise<ActivatedSupportIdentity> {
  const engineer = normalizeEmail(identity);
  const slot = await auth0Service.getSessionCredentials();
  const holder = normalizeEmail(slot?.email) || null;
  // No key is needed for a later restore here: the prior identity will equal the holder, and that
  // branch only refreshes the token.
  if (holder === engineer) {
    const jwt = await auth0Service.getAccessToken();
    if (!jwt) throw new SupportIdentityUnavailable(identity);
    await secureStorage.set(AUTH_TOKEN, jwt);
    return { jwt, priorIdentity: holder, priorAccountKey: null };
  }
  if (!accountKey) throw new SupportIdentityUnavailable(identity);
  // Must come before the sign-in, which replaces the slot. The teardown later loads the holder's
  // stash, and this refresh is what keeps it current.
  await publishOutgoing(slot, 'could not refresh the outgoing stash (continuing)');
  if (!isDesktopWindow()) throw new SupportIdentityUnavailable(identity);
  const priorAccountKey = await priorAccountKeyFor(holder);
  const jwt = await signInAs(engineer, identity, () => restoreIdentityAfterSupport(holder, priorAccountKey));
  await secureStorage.set(AUTH_TOKEN, jwt);
  log.info('support access: the eligible engineer signed in for the session');
  return { jwt, priorIdentity: holder, priorAccountKey };
}

async function signInAs(
  engineer: string,
  identity: string,
  handSlotBack: () => Promise<void>,
): Promise<string> {
  let credentials: SessionCredentials;
  try {
    credentials = await auth0Service.login({ loginHint: identity });
  } catch (error) {
    log.note('support access: the engineer did not complete the sign-in', error);
    throw new SupportIdentityUnavailable(identity);
  }
  // The login hint only suggests an account, so a different person may have completed the sign-in.
  // Both sides are normalized before they are compared.
  if (normalizeEmail(credentials.email) !== engineer) {
    log.warn('support access: somebody other than the eligible engineer signed in — not starting');
    // By now the slot holds the stranger's credentials, so it goes back to the earlier holder, or
    // is cleared, before the error leaves.
    await handSlotBack();
    throw new SupportIdentityUnavailable(identity);
  }
  const jwt = (await auth0Service.getAccessToken()) ?? credentials.accessToken;
  if (!jwt) throw new SupportIdentityUnavailable(identity);
  return jwt;
}

/**
 * Three outcomes: the prior person still holds the slot and only the bearer is renewed; their
 * stash is injected; or the slot and bearer are cleared. With an empty slot and nobody to restore,
 * nothing is touched.
 */
export async function restoreIdentityAfterSupport(
  priorIdentity: string | null,
  priorAccountKey: AccountKey | null,
): Promise<void> {
  const slot = await auth0Service.getSessionCredentials();
  const holder = normalizeEmail(slot?.email) || null;
  const prior = normalizeEmail(priorIdentity);
  if (prior && holder === prior) {
    // There is no fallback here, so if no fresh token comes the stored bearer stays as it is.
    await storeFreshToken(null);
  } else if (prior && priorAccountKey) {
    await publishOutgoing(slot, 'support teardown: outgoing stash refresh failed (continuing)');
    const stash = await loadAccountCredentials(priorAccountKey);
    // Both a stash and a successful injection are required. If either is lacking, control falls
    // through to the clearing below.
    if (stash && (await auth0Service.injectCredentials(stash))) {
      await storeFreshToken(stash.accessToken);
      return;
    }
    log.warn('support teardown: could not restore the prior identity — clearing the slot instead');
    await clearSlotAndBearer();
  } else if (holder) {
    log.note('support teardown: no prior identity to restore — clearing the credential slot');
    await publishOutgoing(slot, 'support teardown: outgoing stash refresh failed (continuing)');
    await clearSlotAndBearer();
  }
}

/** After a restart in the middle of a session: the slot stays only when nobody else has anything on this device. */
export async function settleSlotAfterLostSupportSession(prior: SupportPriorState | null): Promise<void> {
  const identity = normalizeEmail((await auth0Service.getSessionCredentials())?.email);
  if (identity) {
    // A refusal is only logged; what removes the credentials is the call below with two nulls,
    // which skips every restore branch.
    const refusal = await slotKeepRefusal(identity, prior);
    if (!refusal) {
      residueLog.info("support residue: the credential slot holds this device's only identity — keeping it");
      return;
    }
    residueLog.info(`support residue: not keeping the credential slot (${refusal})`);
  }
  await restoreIdentityAfterSupport(null, null);
}

/**
 * Null means the slot may stay, and text gives the reason it may not. Doubt counts as a refusal,
 * so unreadable lists and failed reads return text too.
 */
async function slotKeepRefusal(identity: string, prior: SupportPriorState | null): Promise<string | null> {
  // An account key ends with the separator and the slug of its owner's email, so the suffix shows
  // whose account it is.
  if (prior?.activeAccountKey && !prior.activeAccountKey.endsWith(ACCOUNT_KEY_SEP + emailSlug(identity))) {
    return 'restored account belongs to another identity';
  }
  if (prior?.userEmail && normalizeEmail(prior.userEmail) !== identity) {
    return 'restored email belongs to another identity';
  }
  try {
    const roster = await secureStorage.getStrict(DISCOVERED_ENVS_FULL);
    // A missing roster passes, but text that isn't a JSON array is refused here, so that it can't
    // pass for a device without other accounts.
    if (roster && !isJsonArray(roster)) return 'account roster unreadable';
    if (parseAccountList(roster).some((entry) => rosterOwner(entry) !== identity)) {
      return 'another identity has an account on this device';
    }
    const remembered = await secureStorage.getStrict(SUPPORT_IDENTITIES);
    if (remembered && !isJsonArray(remembered)) return 'env-less identity list unreadable';
    const others: unknown[] = remembered ? JSON.parse(remembered) : [];
    // An entry that isn't a string can't be matched to the identity, so it counts as somebody
    // else.
    return others.some((other) => typeof other !== 'string' || normalizeEmail(other) !== identity)
      ? 'another env-less identity is on this device'
      : null;
  } catch (error) {
    residueLog.warn('support residue: could not read who else is on this device', error);
    return 'device identities unreadable';
  }
}

/** An account of the person whose sign-in the engineer's replaces. */
async function priorAccountKeyFor(holder: string | null): Promise<AccountKey | null> {
  if (!holder) return null;
  const roster = parseAccountList(await secureStorage.get(DISCOVERED_ENVS_FULL));
  // The first entry of the holder wins if they have several accounts.
  const entry = roster.find((candidate) => rosterOwner(candidate) === holder);
  return entry ? accountKeyOfEntry(entry) : null;
}

/**
 * Never rejects: a stash that can't be refreshed is logged with the caller's text, and the
 * handover goes on.
 */
async function publishOutgoing(slot: SessionCredentials | null, failure: string): Promise<void> {
  if (!slot) return;
  await publishCredentialToStashes(slot).catch((error: unknown) => log.warn(failure, error));
}

async function storeFreshToken(fallback: string | null): Promise<void> {
  const token = (await auth0Service.getAccessToken().catch(() => null)) ?? fallback;
  if (token) await secureStorage.set(AUTH_TOKEN, token);
}

/**
 * Each step catches its own failure, so the bearer is removed even when clearing the slot fails.
 */
async function clearSlotAndBearer(): Promise<void> {
  await auth0Service
    .clearCredentials()
    .catch((error: unknown) => log.warn('support teardown: clearing the credential slot failed', error));
  await secureStorage
    .remove(AUTH_TOKEN)
    .catch((error: unknown) => log.warn('support teardown: removing the stored bearer failed', error));
}

/**
 * Valid JSON of another shape, such as {} or null, gives false just like broken text.
 */
function isJsonArray(text: string): boolean {
  try {
    return Array.isArray(JSON.parse(text));
  } catch {
    return false;
  }
}
