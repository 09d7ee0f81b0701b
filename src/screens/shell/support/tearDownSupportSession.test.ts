/*
 * Runs the whole teardown against the session, picker and auth stores and the device storage,
 * while the server call, the sweeps, the residue record, the sign-out and the credential slot are
 * replaced by mocks. startSession puts a running support session and three account rows in place
 * and returns the snapshot that the teardown takes. beforeEach sets mocks under which every step
 * succeeds; a test then bends the one or two it is about before the teardown runs, and reads the
 * outcome from the stores and storage.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installHostBridges } from '../../../../tests/support/hostBridges';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { accountKeyFor, type DiscoveredEnv } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import * as access from '../../../services/accounts/records/supportAccess';
import * as residue from '../../../services/accounts/support/supportResidue';
import * as slot from '../../../services/accounts/support/supportSlotHandover';
import { auth0Service } from '../../../services/auth/provider/auth0Service';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useEnvPickerStore } from '../../../stores/auth/useEnvPickerStore';
import { useSupportSessionStore } from '../../../stores/auth/useSupportSessionStore';
import { tearDownSupportSession } from './tearDownSupportSession';

installHostBridges({ database: false });

const CUSTOMER = 'pat@customer.example';
const ENGINEER = 'kit@staff.example';
/**
 * The cast goes through unknown because the object carries just the fields needed here, not a
 * complete DiscoveredEnv.
 */
const environment = (name: string) =>
  ({
    name,
    ostrelUrl: `https://${name}.example`,
    initialSyncUrl: `https://${name}.example/sync`,
    dataverseEnvUrl: `https://${name}.crm.example`,
  }) as unknown as DiscoveredEnv;
const [north, south] = [environment('north'), environment('south')];

const end = vi.spyOn(access, 'endSupportSession');
const sweep = vi.spyOn(residue, 'sweepSupportResidue');
const sweepSession = vi.spyOn(residue, 'sweepSupportSession');
const record = vi.spyOn(residue, 'recordSupportResidue');
const signOut = vi.fn(async () => true);

async function startSession() {
  // This snapshot is used for its actions; the values they set are read afresh at the end.
  const store = useSupportSessionStore.getState();
  store.start({ sessionId: 's1', targetEmail: CUSTOMER, engineerEmail: ENGINEER });
  store.setSelectedEnv(north);
  store.setPriorAccount('own-account', 'production', ENGINEER);
  const rows = [
    { env: north, authEmail: CUSTOMER },
    { env: south, authEmail: CUSTOMER },
    { env: south, authEmail: ENGINEER },
  ];
  // Two rows belong to the customer and one to the engineer, so after a teardown that keeps
  // nothing, south with the engineer's email is the row left over.
  await secureStorage.set(STORAGE_KEYS.DISCOVERED_ENVS_FULL, JSON.stringify(rows));
  await secureStorage.set(STORAGE_KEYS.AUTH_TOKEN, 'stored bearer');
  // The marker names north alone: the customer's south account is on the list but was not opened
  // in this session.
  preferencesStorage.setObject(STORAGE_KEYS.SUPPORT_ACTIVE_ACCOUNT_KEY, [accountKeyFor(north, CUSTOMER)]);
  // Read again, because the snapshot taken above predates the selected environment and the prior
  // account.
  return useSupportSessionStore.getState();
}

beforeEach(() => {
  page.reset();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // mockReset also drops results that an earlier test set, so the defaults have to be given again
  // after it.
  end.mockReset().mockResolvedValue();
  sweep.mockReset().mockResolvedValue([]);
  // Passes on to sweep, so a test that changes sweep changes both the purge of the rows and the
  // sweep of the opened accounts.
  sweepSession.mockReset().mockImplementation((keys) => sweep(keys));
  record.mockReset().mockResolvedValue();
  signOut.mockReset().mockResolvedValue(true);
  vi.spyOn(slot, 'restoreIdentityAfterSupport').mockResolvedValue();
  vi.spyOn(auth0Service, 'getAccessToken').mockResolvedValue('slot token');
  // The engineer holds the slot by default, which makes the teardown use the slot token and not
  // the stored bearer.
  vi.spyOn(auth0Service, 'getSessionCredentials').mockResolvedValue({ accessToken: '', email: ENGINEER });
  // The teardown reads signOutAccount from the store's state at the time of the call, so replacing
  // it there is enough.
  useAuthStore.setState({ signOutAccount: signOut });
});
afterEach(() => vi.clearAllMocks());

const marker = () => preferencesStorage.getString(STORAGE_KEYS.SUPPORT_ACTIVE_ACCOUNT_KEY);

test('the customer leaves the device and the engineer is back, although a step on the way failed', async () => {
  // The rejection is caught inside the teardown, so the call below still resolves and the later
  // steps can be checked.
  signOut.mockRejectedValue(new Error('sign-out stopped'));
  await tearDownSupportSession(await startSession(), ENGINEER);
  expect(end).toHaveBeenCalledWith('slot token', 's1');
  expect(useEnvPickerStore.getState().discoveredEnvs.map(({ authEmail }) => authEmail)).toEqual([ENGINEER]);
  expect(useAuthStore.getState().userEmail).toBe(ENGINEER);
  // The account must be back both in the running app and in storage, or the next start would open
  // a different one.
  expect([getAccountKey(), preferencesStorage.getString(STORAGE_KEYS.ACTIVE_ACCOUNT_KEY)]).toEqual([
    'own-account',
    'own-account',
  ]);
  expect([marker(), useSupportSessionStore.getState().sessionId]).toEqual([undefined, null]);
});

test('an account that is added while the customer’s data go stays in the list', async () => {
  const session = await startSession();
  const added = { env: north, authEmail: ENGINEER };
  // The first sweep is the one in the purge, after the customer's keys were collected and before
  // their rows are dropped. A row stored in that gap would be lost if the purge wrote back the
  // list it had read earlier.
  sweep.mockImplementationOnce(async () => {
    const stored = JSON.parse((await secureStorage.get(STORAGE_KEYS.DISCOVERED_ENVS_FULL)) ?? '');
    await secureStorage.set(STORAGE_KEYS.DISCOVERED_ENVS_FULL, JSON.stringify([...stored, added]));
    return [];
  });
  await tearDownSupportSession(session, ENGINEER);
  expect(useEnvPickerStore.getState().discoveredEnvs).toEqual([{ env: south, authEmail: ENGINEER }, added]);
});

test('data that had to stay keeps its row, and the marker stays when the rest could not be recorded', async () => {
  const kept = accountKeyFor(north, CUSTOMER);
  // North's data can't go and south's can, so one of the customer's two rows stays and the other
  // leaves.
  sweep.mockImplementation(async (keys) => keys.filter((key) => key === kept));
  record.mockRejectedValue(new Error('storage full'));
  await tearDownSupportSession(await startSession(), ENGINEER);
  const rows = useEnvPickerStore.getState().discoveredEnvs;
  expect(rows.map(({ env, authEmail }) => accountKeyFor(env, authEmail))).toEqual([
    kept,
    accountKeyFor(south, ENGINEER),
  ]);
  // Recording failed, so the marker still holds the very value that startSession stored.
  expect(marker()).toBe(JSON.stringify([kept]));
});

test('speaks to the server with the stored bearer when somebody else holds the credential slot', async () => {
  // The holder is neither the engineer nor unknown, which is the one case where the slot token is
  // passed over.
  vi.mocked(auth0Service.getSessionCredentials).mockResolvedValue({
    accessToken: '',
    email: 'third@x.example',
  });
  await tearDownSupportSession(await startSession(), ENGINEER);
  expect(end).toHaveBeenCalledWith('stored bearer', 's1');
});
