// What the user is asked before accounts are signed out or disconnected, with a warning about work that has not reached the
// server.
import type { ParkedCount } from '../../../services/accounts/records/parkedPendingCounts';
import type { UnsyncedCountProbe } from './countUnsyncedForAccount';

/**
 * Both count warnings end with this sentence; the ones about a queue that couldn't be checked
 * leave it out.
 */
export const UNSYNCED_KEPT_REMINDER = "Changes waiting to sync aren't deleted without asking you first.";

/**
 * The verb goes with the number, so callers continue with a participle: 1 gives "1 change has not
 * synced yet", 3 gives "3 changes have not synced yet".
 */
const changesHave = (count: number) => (count === 1 ? '1 change has' : `${count} changes have`);
const pronounFor = (count: number) => (count === 1 ? 'it' : 'them');
/**
 * Null becomes an empty string, so both questions can append the result without a check. A text
 * gets a blank line before it, which sets it apart from the message.
 */
const asWarning = (text: string | null) => (text === null ? '' : `\n\n\u26A0\uFE0F ${text}`);

/**
 * For work in a queue that can be sent from where the user is now. `action` opens a sentence, so
 * it is passed with a capital, as in "Sign-out".
 */
function openWorkText(count: number, action: string): string {
  return `${changesHave(count)} not synced yet. ${action} tries to sync ${pronounFor(count)} first, and stops if it can't reach the server. ${UNSYNCED_KEPT_REMINDER}`;
}

/**
 * For work in an account that is not open. The advice is to switch first, since these changes sync
 * only from their own environment.
 */
function parkedWorkText(count: number, place: string): string {
  const pronoun = pronounFor(count);
  return `${changesHave(count)} not synced yet, and ${pronoun} can only sync from ${place}. Switch there and let ${pronoun} sync first. ${UNSYNCED_KEPT_REMINDER}`;
}

export interface SignOutQuestion {
  /** May be empty, as the names. */
  readonly authEmail: string;
  readonly environmentName: string;
  /** Of every account of the person, the one asked about first. */
  readonly accountNames: readonly string[];
  /** Null when the open account is not the person's, or its queue could not be counted. */
  readonly openCount: number | null;
  /** Of the person's closed accounts. */
  readonly parked: readonly { readonly name: string; readonly count: ParkedCount }[];
}

export function signOutQuestion(question: SignOutQuestion): { title: string; message: string } {
  const { authEmail, environmentName, accountNames } = question;
  // The list includes the account asked about, so one name means there are no others. With three
  // names the scope reads "all 3 environments (A, B, C)".
  const hasOthers = accountNames.length > 1;
  const scope = hasOthers
    ? `all ${accountNames.length} environments (${accountNames.join(', ')})`
    : environmentName;
  return {
    title: `Sign out of ${authEmail || environmentName}?`,
    message:
      `This signs ${authEmail || 'this user'} out of ${scope} on this device and deletes the downloaded data. ` +
      `Anything that can't be removed is kept, and you're told. You'll need to sign in again to use ${hasOthers ? 'them' : 'it'}.` +
      asWarning(signOutWarning(question)),
  };
}

/**
 * Gives one warning at most, the first that applies: open work, then a parked count that is
 * unknown, then the parked total. An `openCount` of 0 or null falls through to the parked
 * accounts.
 */
function signOutWarning({ openCount, parked }: SignOutQuestion): string | null {
  if (openCount) return openWorkText(openCount, 'Sign-out');
  // One unknown count outranks the known ones: with parked counts of 3 and 'unknown', the text
  // names the unknown environment and leaves the 3 out.
  const unknown = parked.find(({ count }) => count === 'unknown');
  if (unknown) {
    return `Whether ${unknown.name || 'this environment'} has unsynced changes couldn't be checked. Switch to it and let it sync before signing out.`;
  }
  // 'unknown' has returned above, where `Number` would have made the sum NaN. A missing count adds
  // nothing, so 2, missing and 3 give 5.
  const sum = parked.reduce((total, { count }) => total + Number(count ?? 0), 0);
  if (sum === 0) return null;
  // The wording follows the number of parked accounts, not how many of them have work: two
  // accounts with 0 and 4 changes still give "their own environments".
  return parkedWorkText(sum, parked.length > 1 ? 'their own environments' : 'that environment');
}

export function disconnectQuestion(
  name: string,
  probe: UnsyncedCountProbe,
): { title: string; message: string } {
  return {
    title: `Disconnect ${name}?`,
    message:
      `This deletes ${name}'s downloaded data from this device. Anything that can't be removed is kept, and you're told. ` +
      'Your sign-in stays saved, so you can reconnect anytime — reconnecting downloads it again.' +
      asWarning(disconnectWarning(name, probe)),
  };
}

function disconnectWarning(name: string, probe: UnsyncedCountProbe): string | null {
  if (probe.source === 'no-database') return null;
  // An unprovable count is never shown as zero. The advice depends on whether the account is open:
  // waiting may help there, while a closed one has to be opened to sync.
  if (probe.source === 'unprovable') {
    const advice = probe.live ? 'Try again in a moment' : 'Switch to it and let it sync first';
    return `Whether ${name} has unsynced changes couldn't be checked. ${advice}.`;
  }
  if (probe.count === 0) return null;
  // A live queue can be sent during the disconnect itself, while a parked one needs a switch to
  // `name` first.
  return probe.source === 'live'
    ? openWorkText(probe.count, 'Disconnecting')
    : parkedWorkText(probe.count, name);
}
