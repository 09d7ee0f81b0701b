/*
 * Checks which source wins for a flag: app default, organisation default, server value or device
 * toggle. The service is a singleton that reads storage when its module loads, so each test gets a
 * freshly loaded copy from startApp, and calling startApp again within a test stands for
 * restarting the app over the same storage. openAccount registers an environment and makes an
 * account in it the active one; the service notices the change at its next read.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { settings } from '../../config/settings';

const page = installBrowserGlobals();
const STAFF = `Sam@${settings.staffEmailDomain}`;

/**
 * Typed through typeof import, which loads nothing at run time. The values are set by startApp and
 * replaced at each restart, so a test must not keep an older copy of them.
 */
let flags: typeof import('./featureFlagService').featureFlagService;
let environments: typeof import('../environment/environments');
let changes: typeof import('./featureFlagChanges');

async function startApp() {
  vi.resetModules();
  const { preferencesStorage } = await import('../storage/preferencesStorage');
  // Storage has to be ready before featureFlagService is imported, because the constructor already
  // reads from it.
  await preferencesStorage.init();
  environments = await import('../environment/environments');
  changes = await import('./featureFlagChanges');
  ({ featureFlagService: flags } = await import('./featureFlagService'));
}

function openAccount(email: string, environmentUrl = 'https://other.crm.example') {
  const key = environments.registerDiscoveredEnvironment({
    name: 'North',
    environmentUrl,
    ostrelUrl: 'https://records.example',
    initialSyncUrl: 'https://functions.example/api/sync',
  });
  const account = `${key}~${email}`;
  environments.setActiveAccount(key, account);
  return account;
}

beforeEach(async () => {
  page.reset();
  await startApp();
});

test('a customer gets app defaults, then the organisation, then the server', () => {
  flags.setUserEmail('jane@clinic.example');
  expect(flags.isEnabled('enableAbcObservation')).toBe(false);
  const fragment = settings.orgDefaultFlagsHostFragment;
  // Capitals, a path and a query in the address must not keep the organisation's host from being
  // recognised.
  const account = openAccount('jane', `HTTPS://${fragment.toUpperCase()}.crm.example/path?x`);
  expect(flags.isEnabled('enableAbcObservation')).toBe(true);
  expect(flags.getAppDefault('enableHomeDashboard')).toBe(true);

  const changed = vi.fn();
  changes.onFeatureFlagsChanged(changed);
  // The string 'false' counts as false. 'yes' is not a usable value, so the home dashboard keeps
  // the organisation's true, and the unknown key is ignored.
  const answer = {
    'feature:abc-observation': 'false',
    'feature:home-dashboard': 'yes',
    'feature:dark-mode': true,
    'feature:unknown': true,
  };
  const details = { sources: { 'feature:dark-mode': 'member' }, orgValues: { 'feature:dark-mode': 'false' } };
  flags.saveServerValues(account, answer, details);
  expect(
    ['enableAbcObservation', 'enableHomeDashboard', 'enableDarkMode'].map(
      (flag) => flags.getAll()[flag as 'enableDarkMode'],
    ),
  ).toEqual([false, true, true]);
  // The abc-observation value came without a source and is reported as 'org'; home-dashboard has
  // no entry because its value was dropped.
  expect(flags.getServerDetails()).toEqual({
    sources: { enableAbcObservation: 'org', enableDarkMode: 'member' },
    orgValues: { enableDarkMode: false },
  });
  // Two flags changed, abc-observation to false and dark mode to true, yet listeners are called
  // once per save. The repeated answer and the one for an account that is not open add no call.
  expect(changed).toHaveBeenCalledOnce();
  flags.saveServerValues(account, answer, details);
  flags.saveServerValues('another~account', { 'feature:dark-mode': false });
  expect(changed).toHaveBeenCalledOnce();
});

test('server values follow the open account and outlive a restart', async () => {
  const first = openAccount('one');
  flags.saveServerValues(first, { 'feature:dark-mode': true });
  expect(flags.isEnabled('enableDarkMode')).toBe(true);
  openAccount('two');
  expect(flags.isEnabled('enableDarkMode')).toBe(false);
  await startApp();
  openAccount('one');
  expect(flags.isEnabled('enableDarkMode')).toBe(true);
  // An array holds no flag values, so the stored true is replaced rather than kept, and dark mode
  // falls back to its default.
  flags.saveServerValues(first, []);
  expect(flags.isEnabled('enableDarkMode')).toBe(false);
});

test("staff use the device's toggles, which follow them across accounts", async () => {
  const account = openAccount('sam');
  flags.saveServerValues(account, {
    'feature:abc-observation': false,
    'feature:care-team-note-composer': true,
  });
  flags.setUserEmail(STAFF);
  // The server's false does not count here, since this flag is not in SERVER_FOLLOWED_FLAGS; the
  // note composer is, and so follows the server's true.
  expect(flags.isEnabled('enableAbcObservation')).toBe(true);
  expect(flags.isEnabled('enableCareTeamNoteComposer')).toBe(true);
  expect(flags.isEnabled('enableBrevanPush')).toBe(false);

  flags.overrideAll(['enableCareTeamNoteComposer', 'enableGeoLocation'], false);
  flags.override('enableBrevanPush', true);
  await startApp();
  openAccount('another');
  flags.setUserEmail(STAFF.toUpperCase());
  expect(flags.isEnabled('enableBrevanPush')).toBe(true);
  expect(flags.isEnabled('enableCareTeamNoteComposer')).toBe(false);
  // enableGeoLocation is pinned, so the attempt to turn it off was dropped.
  expect(flags.isEnabled('enableGeoLocation')).toBe(true);
});

test('shared toggles count for everyone on the device', () => {
  flags.setUserEmail('jane@clinic.example');
  flags.setSharedWithOtherAccounts(true);
  expect(flags.isSharedWithOtherAccounts()).toBe(false);

  flags.setUserEmail(STAFF);
  flags.override('enableBrevanPush', true);
  flags.setSharedWithOtherAccounts(true);
  flags.setUserEmail('jane@clinic.example');
  expect(flags.usesDeviceFlags()).toBe(true);
  expect(flags.isEnabled('enableBrevanPush')).toBe(true);
  // The customer's toggle is written to the set of the staff member who shared it, which is why
  // that person then finds the flag off.
  flags.override('enableBrevanPush', false);
  flags.setUserEmail(STAFF);
  expect(flags.isEnabled('enableBrevanPush')).toBe(false);
  flags.setUserEmail(null);
  expect(flags.usesDeviceFlags()).toBe(false);
});

test('marks the features that only a toggle of this device turned on', () => {
  flags.setUserEmail(STAFF);
  const marked = (
    [
      'enableSessionActivityReminder',
      'enableDarkMode',
      'enableInSessionActivityStatus',
      'enableLocalFlagMarkers',
    ] as const
  ).filter((flag) => flags.showsLocalFlagMarker(flag));
  // Dark mode is off for staff at the start, the activity status is on by app default, and the
  // marker flag never marks itself.
  expect(marked).toEqual(['enableSessionActivityReminder']);
  expect(flags.isEnabled('toString' as 'enableDarkMode')).toBe(false);
});
