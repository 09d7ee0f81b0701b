/*
 * Checks the pure functions behind the accounts screen: the order and grouping of accounts, the
 * state of a row, the questions before signing out or disconnecting, and the note under a group.
 * Nothing is rendered; plain facts go in and the wording is compared. Most tests are tables in
 * which a case overrides a few fields of an idle base, so a case shows just what matters to it.
 * The first import is there for its effects and has to run before the modules under test load.
 */
import '../../../tests/support/installedBrowserGlobals';
import { expect, it } from 'vitest';
import { accountKeyFor } from '../../config/environmentKeys';
import type { DiscoveredAccount } from '../../services/accounts/records/accountLists';
import { groupByOwner, listedAccounts } from './accountRows';
import { type IdentityFacts, identityFooter } from './groups/identityNote';
import { type EnvRowFacts, envRowState } from './rows/envRowState';
import { disconnectQuestion, signOutQuestion } from './signOut/leavingQuestions';

/**
 * Builds an entry whose addresses all derive from the name, so a different name means a different
 * environment.
 */
const account = (name: string, authEmail: string): DiscoveredAccount => ({
  env: {
    name,
    environmentUrl: `https://${name}.crm.example`,
    ostrelUrl: `https://${name}.example`,
    initialSyncUrl: `https://sync.${name}.example`,
  },
  authEmail,
});

it('lists each account once, by name, under the person who signs in to it', () => {
  // The hidden key belongs to an account that isn't among the entries, so all three stay. Sorting
  // ignores case: north comes first, then South before south, as the names tie and its missing
  // address sorts first.
  const rows = listedAccounts(
    [account('south', 'b@x.example'), account('South', ''), account('north', 'B@x.example')],
    new Set([accountKeyFor(account('gone', 'b@x.example').env, 'b@x.example')]),
  );
  const groups = groupByOwner(rows, 'a@x.example');
  expect(groups.map(({ email, rows: own }) => `${email}: ${own.map(({ env }) => env.name)}`)).toEqual([
    'B@x.example: north,south',
    'a@x.example: South',
  ]);
});

/**
 * An idle, downloaded account that isn't the active one; on its own it reads "Ready" and can be
 * tapped.
 */
const ROW: EnvRowFacts = {
  kind: 'switch',
  name: 'North',
  email: 'a@x.example',
  progress: undefined,
  isActive: false,
  isBusy: false,
  isRemoving: false,
  isOtherBusy: false,
  hasDatabase: true,
  unsynced: undefined,
  isSupportSessionEnding: false,
};

// Several cases pin down which fact wins. A sync at 0.4 shows "40%" and leaves out the unsynced
// change; account setup outranks a needed sign-in; a busy active row that is being removed still
// reads "Active", not "Opening…". Failed rows stay enabled, because tapping them is the way to
// retry.
it.each<[Partial<EnvRowFacts>, string, string, boolean]>([
  [{}, 'Ready', 'Switch to account a@x.example on North', true],
  [{ hasDatabase: false, kind: 'pick' }, 'Not on this device', 'Select account', true],
  [{ isActive: true, unsynced: 2 }, 'Active · 2 unsynced changes', 'Switch to', false],
  [
    { isActive: true, unsynced: 'unknown' },
    'Active · Unsynced work — couldn’t be checked',
    'Switch to',
    false,
  ],
  [{ progress: { phase: 'syncing', fraction: 0.4 }, unsynced: 1 }, 'Connecting… 40%', 'Switch to', false],
  [{ progress: { phase: 'error' } }, 'Sync failed — tap to retry', 'Retry sync for', true],
  [{ progress: { phase: 'error', needsReauth: true } }, 'Sign in needed', 'Sign in again for', true],
  [
    { progress: { phase: 'error', needsReauth: true, needsAccountSetup: true } },
    'Setup needed — tap to continue',
    'Switch to',
    true,
  ],
  [{ isBusy: true }, 'Opening…', 'Switch to', false],
  [{ isBusy: true, isRemoving: true, isActive: true }, 'Active', 'Switch to', false],
  [{ isOtherBusy: true }, 'Ready', 'Switch to', false],
])('a row with %j', (given, statusLine, spoken, isEnabled) => {
  const state = envRowState({ ...ROW, ...given });
  expect(state).toMatchObject({ statusLine, isEnabled });
  // Only a fragment is compared, so most cases give just the opening words of the spoken action.
  expect(state.spokenAction).toContain(spoken);
});

const SIGN_OUT = {
  authEmail: 'a@x.example',
  environmentName: 'North',
  accountNames: ['North'],
  openCount: 0,
  parked: [],
};
/**
 * Closes the warnings about counted changes. The case with an unknown count ends without it.
 */
const REMINDER = "Changes waiting to sync aren't deleted without asking you first.";

// `openCount` stands for changes that sign-out itself tries to sync, whereas `parked` ones can
// sync only from their own environment, hence the different advice.
it.each([
  [{}, "You'll need to sign in again to use it."],
  [
    { accountNames: ['North', 'South'], openCount: 3 },
    `use them.\n\n⚠️ 3 changes have not synced yet. Sign-out tries to sync them first, and stops if it can't reach the server. ${REMINDER}`,
  ],
  [
    { parked: [{ name: 'South', count: 1 }] },
    `⚠️ 1 change has not synced yet, and it can only sync from that environment. Switch there and let it sync first. ${REMINDER}`,
  ],
  [
    {
      parked: [
        { name: 'South', count: 4 },
        { name: 'East', count: 'unknown' as const },
      ],
    },
    "⚠️ Whether East has unsynced changes couldn't be checked. Switch to it and let it sync before signing out.",
  ],
])('a sign-out with %j warns of what would be left behind', (given, ending) => {
  // Compares the ending alone. With 4 changes in South and an unknown count in East, only the
  // closing words about East are checked.
  expect(signOutQuestion({ ...SIGN_OUT, ...given }).message.endsWith(ending)).toBe(true);
});

// When the check proves nothing, `live` decides the advice: try again in a moment, or switch to
// the environment first.
it.each([
  [{ source: 'no-database' } as const, 'reconnecting downloads it again.'],
  [{ source: 'unprovable', live: true } as const, "couldn't be checked. Try again in a moment."],
  [{ source: 'unprovable', live: false } as const, 'Switch to it and let it sync first.'],
  [
    { source: 'parked', count: 1 } as const,
    `⚠️ 1 change has not synced yet, and it can only sync from North. Switch there and let it sync first. ${REMINDER}`,
  ],
])('a disconnect after %j', (probe, ending) => {
  expect(disconnectQuestion('North', probe).message.endsWith(ending)).toBe(true);
});

it.each<[string, Partial<IdentityFacts['slot']> & { isSupportSession?: boolean; isOpen?: boolean }, string]>([
  ['the owner', { identity: 'a@x.example' }, 'deletable'],
  [
    'somebody else',
    {},
    'This device is signed in as b@x.example. Switch back to a@x.example to sync or delete this account.',
  ],
  [
    'the owner under a changed address',
    { isOpenAccounts: true },
    'This device is signed in as b@x.example, whose address differs from the one on file for this account. Contact Brevan support to delete it.',
  ],
  [
    'an engineer',
    { isSupportSession: true },
    'This device is signed in as b@x.example for a support session.',
  ],
  ['anybody', { isOpen: false }, 'To delete this account, open one of its environments first.'],
])('the device signed in as %s', (_who, { isSupportSession = false, isOpen = true, ...slot }, expected) => {
  // With `isOpen` false the active key is "another", which matches no row of the group.
  const row = account('north', 'a@x.example');
  const footer = identityFooter({
    group: { key: 'a@x.example', email: 'a@x.example', rows: [row] },
    slot: { identity: 'b@x.example', isOpenAccounts: false, ...slot },
    storedEmail: '',
    activeKey: isOpen ? accountKeyFor(row.env, row.authEmail) : 'another',
    isSupportSession,
  });
  expect(footer.kind === 'note' ? footer.text : footer.kind).toBe(expected);
  const offersSwitch = expected.includes('Switch back');
  // A note offers the owner's address or null. For a footer of another kind the left side is
  // false, so false is expected there.
  expect(footer.kind === 'note' && footer.switchBackTo).toBe(
    offersSwitch ? 'a@x.example' : footer.kind === 'note' ? null : false,
  );
});
