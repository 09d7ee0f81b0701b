/*
 * Exercises what a device remembers between runs: its unlock gate, the people it knows and its
 * list of accounts. The cases write through the services themselves and then ask the functions
 * under test, so stored state is the only link between the two. Spies stand in just where a read
 * or write has to fail. Storage is emptied before each case, which lets cases reuse the same ids
 * and names.
 */
import { beforeEach, expect, it, test, vi } from 'vitest';
import { installHostBridges } from '../../../../tests/support/hostBridges';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { KeychainUnavailableError } from '../../../ground/storage/keystoreErrors';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { useEnvPickerStore } from '../../../stores/auth/useEnvPickerStore';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { devicePinService } from '../../auth/unlock/devicePinService';
import { accountParts, connectAccounts } from '../accountParts';
import { keysOutsideTeardownProof } from '../leaving/cleanProofs';
import { accountKeyOfEntry, type DiscoveredAccount } from '../records/accountLists';
import { writeRemovedMark } from '../records/accountMarks';
import {
  deviceGateWipeIncomplete,
  deviceGateWipeSettled,
  isPinGateEnabled,
  lacksSecurityGate,
  queueDeviceGateWipe,
} from './deviceGate';
import { deviceHasAnyRecordedName } from './deviceIdentities';
import { loadStoredAccounts, persistDiscoveredEnvs } from './storedAccounts';

installHostBridges({ database: false });
connectAccounts({ ...accountParts, envPicker: useEnvPickerStore });
beforeEach(() => {
  vi.restoreAllMocks();
  preferencesStorage.clearAll();
  page.reset();
});

/**
 * A function, so that a fresh rejection is made per call; one made ahead would be reported as
 * unhandled before anybody awaited it.
 */
const unreadable = () => Promise.reject(new KeychainUnavailableError('has_pin', new Error('locked')));

/**
 * The accounts share one owner and differ only in their environment, so a merge has to tell them
 * apart by more than the email.
 */
const account = (name: string): DiscoveredAccount => {
  const url = `https://${name}.practice.example`;
  return {
    env: { name, environmentUrl: url, ostrelUrl: url, initialSyncUrl: url },
    authEmail: 'a@practice.example',
  };
};

// The last column is true only where no choice stands. A refused read gives false, because doubt
// must not lead to setting up a new gate over an existing one.
test.each<[name: string, prepare: () => unknown, lacks: boolean]>([
  ['nothing recorded', () => undefined, true],
  ['a PIN', () => devicePinService.setDevicePin('1234'), false],
  ['the password each time', () => devicePinService.setSecurityMethod('password'), false],
  [
    'an earlier choice against a PIN',
    async () => {
      await secureStorage.set('user_id', 'u1');
      // Having decided against a PIN is still a choice, so the person is not asked again.
      await databaseKeyService.setHasPin(false, 'u1');
    },
    false,
  ],
  [
    'a gate that was wiped since an earlier choice',
    async () => {
      await secureStorage.set('user_id', 'u1');
      await databaseKeyService.setHasPin(true, 'u1');
      // Has to follow the choice: the mark voids what was recorded before it, even a PIN noted as
      // present.
      await devicePinService.markDeviceGateWiped();
    },
    true,
  ],
  [
    'a keystore that does not answer',
    () => vi.spyOn(secureStorage, 'getStrict').mockImplementation(unreadable),
    false,
  ],
])('asks for a way to unlock: %s', async (_name, prepare, lacks) => {
  await prepare();
  expect(await lacksSecurityGate()).toBe(lacks);
});

it('takes what it cannot read for a PIN and for a known person', async () => {
  // Written before the strict read is replaced, so that the device does hold a key record while
  // reading fails.
  await secureStorage.set('database_key_split', 'true');
  vi.spyOn(secureStorage, 'getStrict').mockImplementation(unreadable);
  expect(await isPinGateEnabled()).toBe(true);
  expect(await deviceHasAnyRecordedName()).toBe(true);
});

it('keeps the PIN when its removal could not be recorded, and still runs the next wipe', async () => {
  await devicePinService.setDevicePin('1234');
  // Fails once only; the second wipe reaches the real method.
  vi.spyOn(devicePinService, 'markDeviceGateWiped').mockRejectedValueOnce(new Error('full'));
  queueDeviceGateWipe('first');
  // Queueing returns before the wipe has run, so the state is read only after it settled.
  await deviceGateWipeSettled();
  expect([deviceGateWipeIncomplete(), await devicePinService.hasDevicePin()]).toEqual([true, true]);
  queueDeviceGateWipe('second');
  await deviceGateWipeSettled();
  expect([deviceGateWipeIncomplete(), await devicePinService.hasDevicePin()]).toEqual([false, false]);
});

it('merges its changes into the stored accounts, without accounts that were removed', async () => {
  const [north, south, east, west] = ['north', 'south', 'east', 'west'].map(account) as [
    DiscoveredAccount,
    DiscoveredAccount,
    DiscoveredAccount,
    DiscoveredAccount,
  ];
  const names = async () => (await loadStoredAccounts()).map(({ env }) => env.name);
  await persistDiscoveredEnvs([north, south]);
  // Another window adds an account after this one read the list.
  await persistDiscoveredEnvs([north, south, east]);
  // The mark comes first, because persisting consults it and drops west although the new list
  // names it.
  writeRemovedMark(accountKeyOfEntry(west));
  // The second list is what this window started from. North is in it but not in the new list, so
  // it goes; east is in neither, so it stays.
  await persistDiscoveredEnvs([south, west], [north, south]);
  expect(await names()).toEqual(['south', 'east']);
  expect(useEnvPickerStore.getState().discoveredEnvs).toHaveLength(2);

  // An empty list removes the stored entry instead of writing an empty array.
  await persistDiscoveredEnvs([]);
  expect(await secureStorage.get('discovered_envs_full')).toBeNull();
});

// Account a has a proof and a failed one, so it stays outside; c has no record at all. The server
// key is covered, although the failed record names it too.
it('lets one unproved record outweigh the proof of the same account', () => {
  const proofs = [
    { accountKey: 'a', serverKey: 'server', proven: true },
    { accountKey: 'a', serverKey: 'server', proven: false },
    { accountKey: 'b', serverKey: 'server', proven: true },
  ];
  expect([...keysOutsideTeardownProof(proofs, ['a', 'b', 'server', 'c'])]).toEqual(['a', 'c']);
});
