/*
 * Guards the names under which data lies on a device: a shared name would let one entry overwrite
 * another, and a changed one would hide what is already stored.
 */
import { expect, test } from 'vitest';
import { dbKeyStorageKey, ENV_SCOPED_PREF_KEY_BASES, STORAGE_KEYS } from './storageKeys';

test('no two entries share a stored name', () => {
  const names = Object.values(STORAGE_KEYS);
  expect(names).toHaveLength(85);
  // The Set drops repeats, so its size falls below the list's length as soon as two entries share
  // a name.
  expect(new Set(names).size).toBe(names.length);
});

test('clearing an account leaves what belongs to the device and its repair enrolment', () => {
  expect(new Set(ENV_SCOPED_PREF_KEY_BASES).size).toBe(23);
  for (const kept of [
    STORAGE_KEYS.ENVIRONMENT,
    STORAGE_KEYS.ACTIVE_ACCOUNT_KEY,
    STORAGE_KEYS.BIOMETRIC_ENABLED,
    STORAGE_KEYS.STRANDED_CONFIG_REPAIR_ENROLLED,
  ]) {
    expect(ENV_SCOPED_PREF_KEY_BASES).not.toContain(kept);
  }
});

test('an account key stays whole in a storage name', () => {
  expect(dbKeyStorageKey('production~a-b')).toBe('database_key_production~a-b');
});
