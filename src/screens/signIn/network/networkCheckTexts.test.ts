/*
 * Pins down the wording that users read for a single server and for a whole check. Both tables
 * start from one healthy result and override a few fields, so a row shows just what makes its case
 * different. The first table compares complete sentences, while the second compares the badge
 * exactly and the summary by a telling fragment.
 */
import { expect, it } from 'vitest';
import type { CheckStatus, NetworkCheckResult } from '../../../services/networkDiagnostics/networkCheckTypes';
import { networkBadgeLabel, networkCheckSummary, serviceVerdictText } from './networkCheckTexts';

/**
 * Reachable, original and accepted by the device. The cases spread their overrides over a copy, so
 * this object stays unchanged between them.
 */
const RESULT: NetworkCheckResult = {
  key: 'auth0',
  label: 'Sign-in (Auth0)',
  url: 'https://identity.example/',
  critical: true,
  host: 'identity.example',
  reachable: true,
  httpStatus: 200,
  latencyMs: 20,
  certVerdict: 'original',
  trustedBySystem: true,
  chain: [{ subject: 'server', sha256: 'ab' }],
  errorCode: '',
  status: 'ok',
};

// A timeout is named in the text, whereas 'dns' reads as plain "Not reachable".
it.each<[Partial<NetworkCheckResult>, string]>([
  [{}, 'Original certificate'],
  [{ trustedBySystem: false }, 'Original certificate — rejected by this device (check its date and time)'],
  [{ certVerdict: 'resigned' }, 'Certificate re-signed in transit'],
  [{ certVerdict: 'resigned', trustedBySystem: false }, 'Re-signed certificate — rejected by this device'],
  [
    { certVerdict: 'resigned', reachable: false, errorCode: 'timeout' },
    'Not reachable (timed out) — certificate re-signed in transit',
  ],
  [{ reachable: false, errorCode: 'dns', certVerdict: 'not-checked' }, 'Not reachable'],
  [{ certVerdict: 'not-checked' }, 'Reachable (certificate not checked here)'],
])('%j reads %s', (given, text) => {
  expect(serviceVerdictText({ ...RESULT, ...given })).toBe(text);
});

// `overall` is given by hand and not worked out from the results, so a case must set a matching
// `status` itself. The summary for errors depends on it: a re-signed result counts there if its
// own status is 'error'.
it.each<[CheckStatus, Partial<NetworkCheckResult>, string, RegExp]>([
  ['ok', {}, 'You’re connected', /certificates verified as original/],
  ['ok', { certVerdict: 'no-tls' }, 'You’re connected', /can’t be checked on this device/],
  ['warning', { certVerdict: 'resigned', status: 'warning' }, 'Network filtered', /being inspected/],
  [
    'warning',
    { reachable: false, status: 'warning' },
    'Network changed',
    /^An optional service can’t be reached/,
  ],
  ['error', { certVerdict: 'resigned', status: 'error' }, 'Can’t reach Brevan', /this device rejects it/],
  ['error', { reachable: false, status: 'error' }, 'Can’t reach Brevan', /^Some required services/],
])('a check that ends with "%s" and %j', (overall, given, badge, summary) => {
  // `checkedAt` can be zero because neither of the two functions reads it.
  const report = { overall, checkedAt: 0, results: [{ ...RESULT, ...given }] };
  expect(networkBadgeLabel(report)).toBe(badge);
  expect(networkCheckSummary(report)).toMatch(summary);
});
