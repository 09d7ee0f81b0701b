/*
 * Runs the whole login check, from the list of servers to the verdicts, against a fake host bridge
 * in place of the network. Each test describes deviations from a good answer by host name, and the
 * bridge merges them in when it is asked. The addresses it was asked for are recorded, so tests
 * can also tell what was probed. Two cases put in a bridge of their own and a stubbed fetch, to
 * follow the way from the host to the page.
 */
import '../../../tests/support/installedBrowserGlobals';
import { beforeEach, expect, it, vi } from 'vitest';
import type { HostBridges } from '../../../host/contract';
import { setE2eDisableSync } from '../../config/e2eMode';
import { resultsForEnvironment, runLoginNetworkCheck } from './loginNetworkCheck';
import type { TlsProbeResult } from './networkCheckTypes';
import { PUBLIC_ROOT_CA_FINGERPRINTS } from './publicRootCertificates';

const ISRG_ROOT_X1 = '96bcec06264976f37460779acf28c5a7cfe8a3c0aae11a8ffcee05c0bddf08c6';
/**
 * Has the 64 hexadecimal digits of a SHA-256 fingerprint, but belongs to no public authority, as
 * the first test confirms.
 */
const FILTER_ROOT = 'ab'.repeat(32);

/**
 * The answer of a healthy server. Its root is in upper case on purpose: the check must convert it
 * before looking it up among lower-case fingerprints.
 */
const ANSWERED: TlsProbeResult = {
  ok: true,
  httpStatus: 200,
  latencyMs: 12,
  trustedBySystem: true,
  certsInspected: true,
  chain: [
    { subject: 'server', sha256: 'cd'.repeat(32) },
    { subject: 'root', sha256: ISRG_ROOT_X1.toUpperCase() },
  ],
  errorCode: '',
  errorMessage: '',
};
/**
 * Replaces the whole chain, since the merge is shallow. The other fields stay good, so the server
 * still answers and the device still trusts it.
 */
const RESIGNED = { chain: [{ subject: 'Filter', sha256: FILTER_ROOT }] };
/**
 * Leaves trustedBySystem true from the good answer; with nothing inspected, that field has no
 * bearing on the status.
 */
const TIMED_OUT = { ok: false, httpStatus: -1, certsInspected: false, chain: [], errorCode: 'timeout' };

let answers: Record<string, Partial<TlsProbeResult>>;
let probed: string[];

beforeEach(() => {
  answers = {};
  probed = [];
  // Looks answers up at the time of the call, so a test may assign a new object after this setup.
  // A host without an entry gets the good answer.
  const probe = async (url: string) => {
    probed.push(url);
    return { ...ANSWERED, ...answers[new URL(url).hostname] };
  };
  // Set anew before each test, which also replaces the bridge that an earlier test put in.
  (globalThis as Partial<HostBridges>).__tlsProbe = { probe };
});

const IDENTITY = 'vima.identity.example';
const REPORTING = 'ingest.sentry.io';

it('knows the public authorities and no other', () => {
  for (const fingerprint of [
    ISRG_ROOT_X1,
    'cb3ccbb76031e5e0138f8dd39a23f9de47ffc35e43c1144cea27d46a5ab1cb5f',
    '8ecde6884f3d87b1125ba31ac3fcb13d7016de7f57cc904fe1cb97c6ae98196e',
    'e793c9b02fd8aa13e21c31228accb08119643b749c898964b1746d46c3d4cbd2',
  ]) {
    expect(PUBLIC_ROOT_CA_FINGERPRINTS.has(fingerprint)).toBe(true);
  }
  expect(PUBLIC_ROOT_CA_FINGERPRINTS.has(FILTER_ROOT)).toBe(false);
});

// Each row gives the deviating answers, the overall status, and the verdict and status of the
// sign-in server. Sign-in is critical, so its timeout makes the report an error; error reporting
// isn't, so the same timeout gives a warning and leaves sign-in at 'original ok'.
it.each<[string, Record<string, Partial<TlsProbeResult>>, string, string]>([
  ['genuine chains', {}, 'ok', 'original ok'],
  ['a filter that the device trusts', { [IDENTITY]: RESIGNED }, 'warning', 'resigned warning'],
  [
    'a filter that the device rejects',
    { [IDENTITY]: { ...RESIGNED, trustedBySystem: false } },
    'error',
    'resigned error',
  ],
  [
    'a genuine chain that the device rejects',
    { [IDENTITY]: { trustedBySystem: false } },
    'error',
    'original error',
  ],
  ['no sign-in server', { [IDENTITY]: TIMED_OUT }, 'error', 'not-checked error'],
  ['no error reporting', { [REPORTING]: TIMED_OUT }, 'warning', 'original ok'],
  ['a page that sees no chain', { [IDENTITY]: { certsInspected: false, chain: [] } }, 'ok', 'not-checked ok'],
])('judges %s', async (_case, given, overall, identity) => {
  answers = given;
  const report = await runLoginNetworkCheck();
  expect(report?.overall).toBe(overall);
  // The order matters as well: the next lines take the first result for the sign-in server.
  expect(report?.results.map(({ key }) => key)).toEqual(['auth0', 'brevan-api', 'sentry']);
  const [first] = report?.results ?? [];
  expect(`${first?.certVerdict} ${first?.status}`).toBe(identity);
});

it('checks the servers of environments, each host once', async () => {
  const north = {
    name: 'North',
    ostrelUrl: 'https://north.example/records',
    initialSyncUrl: 'https://north.example/sync',
  };
  const south = {
    name: 'South',
    ostrelUrl: 'https://south.example',
    initialSyncUrl: 'https://sync.south.example/start',
  };
  // Neither a relative nor an empty address has an origin, so this environment adds nothing to the
  // report.
  const broken = { name: 'Broken', ostrelUrl: '/api-qa', initialSyncUrl: '' };
  // North has one host for both addresses and gives one entry; South is listed twice but gives its
  // two entries once.
  const report = await runLoginNetworkCheck({ includeEnvHosts: true, envs: [north, south, south, broken] });
  expect(report?.results.map(({ key, label }) => `${key} ${label}`)).toEqual([
    'auth0 Sign-in (Auth0)',
    'brevan-api Brevan API',
    'ostrel Clinical data server',
    'initial-sync Initial sync service',
    'sentry Error reporting',
    'env-north.example North',
    'env-south.example South',
    'env-sync.south.example South — sync',
  ]);
  // The environment's own path, /records, has given way to that of the health check.
  expect(probed).toContain('https://north.example/api/version/blacklist');
  expect(probed).toContain('https://sync.south.example/');
  expect(resultsForEnvironment(report, south).map(({ host }) => host)).toEqual([
    'south.example',
    'sync.south.example',
  ]);
});

// In the first row the host's rejection counts as no answer, so the page's 'connect' is reported.
// In the second the host did answer, and its 'timeout' is kept because the page fails too.
it.each([
  ['gives no answer', () => Promise.reject(new Error('gone')), 'connect'],
  ['finds no way, as where only a proxy leads out', async () => ({ ...ANSWERED, ...TIMED_OUT }), 'timeout'],
])('asks the page when the host %s, and survives an unreachable server', async (_case, probe, errorCode) => {
  (globalThis as Partial<HostBridges>).__tlsProbe = { probe };
  vi.stubGlobal('fetch', async (url: string) => {
    // Only sign-in is unreachable for the page. The other two servers show that a successful fetch
    // overrides the host's failure and leaves the error code empty.
    if (url.includes(IDENTITY)) throw new TypeError('Failed to fetch');
    return new Response();
  });
  const report = await runLoginNetworkCheck();
  // Done before the assertion, so that a failing one doesn't leave fetch stubbed for later tests.
  vi.unstubAllGlobals();
  expect(report?.results.map((result) => `${result.reachable} ${result.errorCode}`)).toEqual([
    `false ${errorCode}`,
    'true ',
    'true ',
  ]);
});

it('stays off the network in the test mode', async () => {
  setE2eDisableSync(true);
  expect(await runLoginNetworkCheck()).toBeNull();
  // The flag outlives the test, so it is put back before the last assertion.
  setE2eDisableSync(false);
  expect(probed).toEqual([]);
});
