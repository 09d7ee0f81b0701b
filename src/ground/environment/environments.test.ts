/*
 * Checks how the active environment and account are chosen, how endpoints are resolved, and who
 * reaches the staging platform API. Both modules keep their choices in module variables, so these
 * are put back after each test. Registered environments can't be removed and stay for later tests,
 * which is why lists are compared with a copy taken beforehand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../config/settings';
import { errorReporter } from '../reporting/errorReporter';
import {
  getBrevanApiBaseUrl,
  getBrevanApiEnvironment,
  getBrevanPullOrgId,
  isStaffEmail,
  PRODUCTION_API_BASE_URL,
  resolveApiBaseUrl,
  STAGING_API_BASE_URL,
  setBrevanApiEnvironment,
  setBrevanApiIdentity,
  subscribeBrevanApiEnvironment,
} from './brevanApi';
import {
  clearActiveAccount,
  environmentDisplayNameFor,
  getAccountKey,
  getAvailableEnvironments,
  getConfig,
  getEnvironmentName,
  PROXY_ORIGINS,
  registerDiscoveredEnvironment,
  setActiveAccount,
  setEnvironment,
} from './environments';

const NORTH = {
  name: 'North Clinic',
  environmentUrl: ' https://north.crm.example ',
  ostrelUrl: 'https://records.example/north//',
  initialSyncUrl: 'https://functions.example:8443/api/start?code=1',
};
/**
 * Built from the configured domain, so the staff tests hold for whichever domain is set.
 */
const STAFF = `jane@${settings.staffEmailDomain}`;

beforeEach(() => {
  // The spies still call the real methods; they only record the calls.
  vi.spyOn(errorReporter, 'setOstrelEnvironment');
  vi.spyOn(errorReporter, 'setBrevanApiEnvironment');
});

afterEach(() => {
  vi.restoreAllMocks();
  clearActiveAccount();
  setEnvironment('production');
  setBrevanApiEnvironment('production');
  setBrevanApiIdentity(null);
});

test('route prefixes of a built-in environment become server addresses', () => {
  const config = getConfig();
  expect(config.apiBaseUrl).toBe(PROXY_ORIGINS['/api-prod']);
  expect(config.initialSyncEndpoint).toBe(
    `${PROXY_ORIGINS['/api-functions-prod']}/api/InitialSync_HttpStart`,
  );
  // This path begins with none of the route prefixes, so it is left without a server.
  expect(config.pinEndpoint).toBe('/api/user/pin');
  expect(getBrevanPullOrgId()).toBeUndefined();
});

test('a discovered environment is used once it is active', () => {
  const before = getAvailableEnvironments();
  const key = registerDiscoveredEnvironment(NORTH);
  registerDiscoveredEnvironment(NORTH);
  // Registering twice under the same key replaces the entry, so the list grows by one.
  expect(getAvailableEnvironments()).toEqual([...before, key]);
  expect(getEnvironmentName()).toBe('production');

  setEnvironment(key);
  // The record address loses its trailing slashes and the sync address is kept whole, query
  // included. The narrative address takes only scheme, host and port from the sync address.
  expect(getConfig()).toMatchObject({
    apiBaseUrl: 'https://records.example/north',
    initialSyncEndpoint: NORTH.initialSyncUrl,
    aiNarrativeEndpoint: 'https://functions.example:8443/api/SessionNarrativeAI',
  });
  // The configuration keeps the spaces around the address; they are trimmed when the organisation
  // is read.
  expect(getBrevanPullOrgId()).toBe('https://north.crm.example');
  expect(errorReporter.setOstrelEnvironment).toHaveBeenLastCalledWith('North Clinic');
});

test('an environment whose sync address is not absolute is not registered', () => {
  const before = getAvailableEnvironments();
  // Parsing the address throws before anything is stored, so neither the key list nor the display
  // names change.
  expect(() => registerDiscoveredEnvironment({ ...NORTH, name: 'South', initialSyncUrl: '/api' })).toThrow();
  expect(getAvailableEnvironments()).toEqual(before);
  expect(environmentDisplayNameFor('south-north-crm-example')).toBe('south-north-crm-example');
});

test('the account key falls back to the environment', () => {
  expect(getAccountKey()).toBe('production');
  setActiveAccount('qa', 'qa~jane');
  expect([getAccountKey(), getEnvironmentName()]).toEqual(['qa~jane', 'qa']);
  // An unknown environment is ignored, but the account key is taken all the same, so the
  // environment stays `qa`.
  setActiveAccount('unknown', 'unknown~jane');
  expect([getAccountKey(), getEnvironmentName()]).toEqual(['unknown~jane', 'qa']);
  clearActiveAccount();
  expect(getAccountKey()).toBe('qa');
});

test('only staff reach the staging platform API', () => {
  const listener = vi.fn();
  const unsubscribe = subscribeBrevanApiEnvironment(listener);
  setBrevanApiIdentity('jane@clinic.example');
  setBrevanApiEnvironment('staging');
  // The staging request is remembered but has no effect for this address. Listeners hear only of a
  // change in the effective environment, so none is called.
  expect(getBrevanApiEnvironment()).toBe('production');
  expect(listener).not.toHaveBeenCalled();

  // The earlier request takes effect as soon as a staff address is known, without being made
  // again.
  setBrevanApiIdentity(STAFF);
  expect(getBrevanApiBaseUrl()).toBe(STAGING_API_BASE_URL);
  expect(errorReporter.setBrevanApiEnvironment).toHaveBeenLastCalledWith('staging');
  expect(listener).toHaveBeenCalledTimes(1);

  setBrevanApiIdentity(null);
  expect(getBrevanApiBaseUrl()).toBe(PRODUCTION_API_BASE_URL);
  expect(listener).toHaveBeenCalledTimes(2);

  unsubscribe();
  // This switches to staging once more, yet the count stays at 2 because the listener was removed.
  setBrevanApiIdentity(STAFF);
  expect(listener).toHaveBeenCalledTimes(2);
});

// Case and outer spaces don't count, but something must stand before the `@`. The domain must end
// the address and follow the `@` directly, so longer or prefixed domains fail.
test.each([
  [` ${STAFF.toUpperCase()} `, true],
  [`@${settings.staffEmailDomain}`, false],
  [`${STAFF}.evil.example`, false],
  [`jane@x${settings.staffEmailDomain}`, false],
  [null, false],
])('%s is staff: %s', (email, expected) => {
  expect(isStaffEmail(email)).toBe(expected);
});

test('an explicit platform API address outweighs the environment', () => {
  expect(resolveApiBaseUrl('https://local.example//', 'staging')).toBe('https://local.example');
});
