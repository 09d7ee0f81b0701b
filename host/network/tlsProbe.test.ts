/*
 * Probes local servers that present freshly made certificates, and checks the reported chain, the
 * trust, the refused targets and the words for failures, then the device's own trust check and the
 * relay it uses. One root, an intermediate and a leaf are made once and shared. Tests pass chains
 * to `serve`, which notes the server in `servers` for closing after the test. `engineNetwork`
 * plays a device with a given list of trusted roots and notes the partitions asked for, so an
 * empty list shows that the engine was left alone. Probes of these servers need `allowLoopback`,
 * as they are all on this machine.
 */
import { createHash, X509Certificate } from 'node:crypto';
import dns from 'node:dns';
import { once } from 'node:events';
import * as http from 'node:http';
import * as net from 'node:net';
import { Worker } from 'node:worker_threads';
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { type Certificate, makeCertificate, startHttpsServer } from '../../tests/support/certificates';
import { fakeIpcMain } from '../../tests/support/hostFakes';
import { engineNetwork } from '../../tests/support/window/engineNetwork';
import { CALLS } from '../channels';
import { deviceTrustsUrl } from './deviceTrustsUrl';
import { installTlsProbeBridge, isProbeHostAllowed, mapErrorCode, probeUrl } from './tlsProbe';
import { admitRelayedOrigin, startTrustCheckRelay } from './trustCheckRelay';

let root: Certificate;
let intermediate: Certificate;
let leaf: Certificate;
let forged: Certificate;
const servers: { close(): void }[] = [];

beforeAll(async () => {
  root = await makeCertificate({ commonName: 'Test Root', isAuthority: true });
  intermediate = await makeCertificate({ organization: 'Test Issuing', isAuthority: true, issuer: root });
  // The name must be the host in the address that `serve` returns.
  leaf = await makeCertificate({ commonName: 'localhost', issuer: intermediate });
  // Names the genuine issuer, but another key has signed it.
  const impostor = await makeCertificate({ organization: 'Test Issuing', isAuthority: true });
  forged = await makeCertificate({ commonName: 'localhost', issuer: impostor });
});
afterEach(() => {
  // `splice(0)` empties the list as it hands the servers over, so the next test does not close
  // them a second time.
  for (const server of servers.splice(0)) server.close();
});

/**
 * The digest of the certificate's binary form in lower-case hex, as the probe reports it, and not
 * of its PEM text.
 */
const fingerprint = ({ cert }: Certificate) =>
  createHash('sha256').update(new X509Certificate(cert).raw).digest('hex');

/**
 * Takes the leaf first and then the issuers, in the order in which a TLS server sends them. The
 * type asks for one certificate at least.
 */
async function serve(
  chain: [Certificate, ...Certificate[]],
  listener: http.RequestListener = (_request, response) => response.writeHead(204).end(),
): Promise<string> {
  const server = await startHttpsServer(chain, listener);
  servers.push(server);
  return `https://localhost:${server.port}/health`;
}

describe('chain', () => {
  it('lists every verified link up to the root, and leaves the trust to the device', async () => {
    const url = await serve([leaf, intermediate, root]);
    // No engine is passed here, and the made-up root is unknown to the system. The chain is still
    // verified link by link and the probe is `ok`, so neither of these says anything about trust.
    const direct = await probeUrl(url, 5000, { allowLoopback: true });
    expect(direct).toEqual({
      ok: true,
      httpStatus: 204,
      latencyMs: expect.any(Number),
      trustedBySystem: false,
      certsInspected: true,
      chain: [
        { subject: 'localhost', sha256: fingerprint(leaf) },
        { subject: 'Test Issuing', sha256: fingerprint(intermediate) },
        { subject: 'Test Root', sha256: fingerprint(root) },
      ],
      errorCode: '',
      errorMessage: '',
    });
    const trusting = engineNetwork({ trusted: [root.cert] });
    expect(await probeUrl(url, 5000, { allowLoopback: true, ...trusting })).toMatchObject({
      trustedBySystem: true,
    });
    // The same server and the same chain as before; only the device's list differs, and with it
    // the trust.
    const distrusting = engineNetwork({ trusted: [forged.cert] });
    expect(await probeUrl(url, 5000, { allowLoopback: true, ...distrusting })).toMatchObject({
      trustedBySystem: false,
    });
  });

  // In each case only the leaf is listed. A certificate joins the chain only if it is an authority
  // and its key has verified the signature below it; a matching name is not enough.
  it.each([
    ['a genuine issuer that did not sign the leaf', () => [forged, intermediate, root]],
    [
      'an issuer that is no authority',
      async () => {
        const plain = await makeCertificate({ commonName: 'Plain' });
        return [await makeCertificate({ commonName: 'localhost', issuer: plain }), plain];
      },
    ],
    ['a leaf that signed itself', async () => [await makeCertificate({})]],
  ])('ends at %s', async (_case, chain) => {
    // `await` takes both kinds of case, those that return an array at once and those that first
    // make certificates.
    const url = await serve((await chain()) as [Certificate]);
    const { chain: listed } = await probeUrl(url, 5000, { allowLoopback: true });
    expect(listed).toHaveLength(1);
  });

  it('ends at a public root also where an older root has signed its key, for old devices', async () => {
    const older = await makeCertificate({ commonName: 'Older Root', isAuthority: true });
    // Has the name and the key of the test root but the signature of the older one, so the
    // intermediate's signature verifies against either certificate.
    const crossSigned = await makeCertificate({
      commonName: 'Test Root',
      isAuthority: true,
      issuer: older,
      keyOf: root,
    });
    const url = await serve([leaf, intermediate, crossSigned, older]);
    // The server does not send this root. The probe has to find it here and end the list with it,
    // in place of the cross-signed certificate and the older root that were sent.
    const publicRoots = [root.cert];
    const { chain } = await probeUrl(url, 5000, { allowLoopback: true, publicRoots });
    expect(chain.map(({ sha256 }) => sha256)).toEqual([leaf, intermediate, root].map(fingerprint));
    // The name alone makes no root.
    const filter = await makeCertificate({ commonName: 'Test Root', isAuthority: true });
    // This authority bears the root's name but has a key of its own. Its leaf verifies only
    // against that key, so the list must end with the filter's certificate and not with the public
    // root.
    const resigned = await serve([
      await makeCertificate({ commonName: 'localhost', issuer: filter }),
      filter,
    ]);
    const { chain: ofFilter } = await probeUrl(resigned, 5000, { allowLoopback: true, publicRoots });
    expect(ofFilter.at(-1)?.sha256).toBe(fingerprint(filter));
  });

  it('finds the practice server behind its public address, and no filter in its own certificate', async () => {
    const own = await makeCertificate({ commonName: 'localhost' });
    const { port } = new URL(await serve([own]));
    // Ties the public address to the port on which the test's server really listens, and names the
    // certificate expected there.
    const localServer = {
      host: 'localhost:8443',
      port: Number(port),
      certificate: new X509Certificate(own.cert),
    };
    const options = { allowLoopback: true, localServer };
    // With the expected certificate there is nothing to inspect, and the server counts as trusted.
    const known = { ok: true, trustedBySystem: true, certsInspected: false };
    expect(await probeUrl('https://localhost:8443/', 5000, options)).toMatchObject(known);
    // The same options with another server and certificate: the exception does not extend to it,
    // and the chain is inspected as usual.
    const foreign = await probeUrl(await serve([leaf, intermediate]), 5000, options);
    expect(foreign).toMatchObject({ trustedBySystem: false, certsInspected: true });
  });

  it('names a certificate without a name', async () => {
    // The intermediate above, which has only an organization, is listed under that. This
    // certificate has neither a name nor an organization.
    const url = await serve([await makeCertificate({})]);
    expect((await probeUrl(url, 5000, { allowLoopback: true })).chain[0]?.subject).toBe('(unknown)');
  });

  it('keeps what it saw when the service hangs up after the handshake', async () => {
    // The listener runs only after the handshake, so the certificates have been seen by the time
    // the connection breaks. The status -1 means that no answer came.
    const url = await serve([leaf], (request) => request.socket.destroy());
    expect(await probeUrl(url, 5000, { allowLoopback: true })).toMatchObject({
      ok: false,
      httpStatus: -1,
      certsInspected: true,
      chain: [{ subject: 'localhost' }],
      errorCode: 'connect',
      errorMessage: 'socket hang up',
    });
  });
});

describe('targets', () => {
  // The domain itself and names below it pass, whatever their case and with a final dot. A name
  // that merely ends in the same letters, or that has the domain in its middle, does not.
  it.each([
    ['api.brevan.example', true],
    ['brevan.example', true],
    ['BREVAN.example.', true],
    ['notbrevan.example', false],
    ['brevan.example.evil.test', false],
    ['', false],
    ['localhost', false],
    ['[::1]', false],
  ])('probes %j in an installed build: %s', (host, allowed) => {
    expect(isProbeHostAllowed(host, false)).toBe(allowed);
  });

  // The third address has a permitted host and is refused for its port, with the same message as a
  // foreign host.
  it.each([
    ['nonsense', 'invalid-url', 'unparseable URL'],
    ['ftp://api.brevan.example/', 'invalid-url', 'not an http(s) URL'],
    ['https://api.brevan.example:8443/', 'blocked', 'host not in diagnostics allowlist'],
    ['https://elsewhere.test/', 'blocked', 'host not in diagnostics allowlist'],
    ['https://127.0.0.1:443/', 'blocked', 'host not in diagnostics allowlist'],
  ])('refuses %s without a connection', async (url, errorCode, errorMessage) => {
    const engine = engineNetwork({ trusted: [] });
    expect(await probeUrl(url, 1000, { allowLoopback: false, ...engine })).toMatchObject({
      ok: false,
      httpStatus: -1,
      errorCode,
      errorMessage,
    });
    // No partition was asked for, so the refusal came before the engine had any part in it.
    expect(engine.partitions).toEqual([]);
  });

  it('has nothing to inspect on plain http, and gives up on a silent service after at least a second', async () => {
    // Only '/health' is answered. Any other path leaves the request open, which the timeout below
    // relies on.
    const server = http.createServer((request, response) => {
      if (request.url === '/health') response.writeHead(503).end();
    });
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    servers.push({
      close() {
        // `close` alone would wait for the connection of the unanswered request.
        server.closeAllConnections();
        server.close();
      },
    });
    const { port } = server.address() as net.AddressInfo;
    const ipcMain = fakeIpcMain();
    const engine = engineNetwork({ trusted: [] });
    installTlsProbeBridge({ ipcMain, allowLoopback: true, ...engine });
    // Even a 503 is a success for the probe, since the service was reached. Plain http brings no
    // certificates: the chain is empty and nothing stands against the trust.
    expect(await ipcMain.invoke(CALLS.tlsProbe, `http://localhost:${port}/health`)).toMatchObject({
      ok: true,
      httpStatus: 503,
      trustedBySystem: true,
      certsInspected: false,
      chain: [],
    });
    // A limit of -5 is raised to a second. The check below asks for 990 milliseconds and so leaves
    // a little room for the rounding of timers.
    const silent = await ipcMain.invoke(CALLS.tlsProbe, `http://localhost:${port}/silent`, -5);
    expect(silent).toMatchObject({ ok: false, errorCode: 'timeout', errorMessage: 'tls-probe-timeout' });
    expect((silent as { latencyMs: number }).latencyMs).toBeGreaterThanOrEqual(990);
    expect(engine.partitions).toEqual([]);
  });

  it('waits for a slow service that has two addresses', async () => {
    // While its queue is full, the system passes over whoever knocks; they try again after a second.
    const busy = new Worker(
      `const server = require('node:http').createServer((request, response) => response.end());
       server.listen({ port: 0, host: '127.0.0.1', backlog: 1 }, () => {
         require('node:worker_threads').parentPort.postMessage(server.address().port);
         Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 700);
       });`,
      { eval: true },
    );
    const [port] = await once(busy, 'message');
    servers.push({ close: () => void busy.terminate() });
    // The worker sleeps for 700 milliseconds once it has reported its port. These two connections
    // fill its queue meanwhile; the system completes them without the sleeping thread.
    const queue = [net.connect(port, '127.0.0.1'), net.connect(port, '127.0.0.1')];
    await Promise.all(queue.map((socket) => once(socket, 'connect')));
    // By default Node gives an address only a fraction of a second when a host has several, and
    // then tries the next. The test opens nothing on ::1, so a probe that gave up on the first
    // address that early would fail.
    const addresses = ['127.0.0.1', '::1'].map((address) => ({ address, family: net.isIP(address) }));
    const lookup = (_host: string, _options: object, answer: (error: null, found: object) => void) =>
      answer(null, addresses);
    // Once only, so the probe's own lookup gets the two addresses and later ones are real again.
    // The connections above use a numeric address and need no lookup.
    vi.spyOn(dns, 'lookup').mockImplementationOnce(lookup as typeof dns.lookup);
    expect(await probeUrl(`http://localhost:${port}/`, 8000, { allowLoopback: true })).toMatchObject({
      ok: true,
    });
    for (const socket of queue) socket.destroy();
  });

  // The word comes from the error's code. Even a missing error gets one: null is called 'connect'.
  it.each([
    [{ code: 'ENOTFOUND' }, 'dns'],
    [{ code: 'EAI_AGAIN' }, 'dns'],
    [{ code: 'ETIMEDOUT' }, 'timeout'],
    [{ code: 'ERR_SSL_WRONG_VERSION_NUMBER' }, 'tls'],
    [{ code: 'ECONNREFUSED' }, 'connect'],
    [null, 'connect'],
  ])('calls %o a failure of %s', (error, word) => expect(mapErrorCode(error)).toBe(word));
});

describe('device trust', () => {
  // An answer from the service means that the device has accepted its certificate, whatever the
  // status, and a redirect counts without a visit to its target. A 407 is different: it is a proxy
  // asking for credentials and says nothing about the service.
  it.each([
    [500, {}, true],
    [302, { location: 'https://elsewhere.test/' }, true],
    [401, {}, true],
    [407, {}, false],
  ])('takes an answer with status %d %o for trust: %s', async (status, headers, trusted) => {
    const url = await serve([leaf, intermediate], (_request, response) =>
      response.writeHead(status, headers).end(),
    );
    expect(await deviceTrustsUrl(engineNetwork({ trusted: [root.cert] }), url, 5000)).toBe(trusted);
  });

  it('judges nothing that is not https, and gives up in time', async () => {
    const engine = engineNetwork({ trusted: [root.cert] });
    expect(await deviceTrustsUrl(engine, 'http://localhost/', 5000)).toBe(false);
    expect(engine.partitions).toEqual([]);
    // Accepts the request and never answers, so only the limit of 100 milliseconds can end the
    // check.
    const url = await serve([leaf, intermediate], () => {});
    expect(await deviceTrustsUrl(engine, url, 100)).toBe(false);
  });

  it('lends sixteen partitions at a time, and never one whose route is not confirmed', async () => {
    const url = await serve([leaf, intermediate]);
    const engine = engineNetwork({ trusted: [root.cert] });
    // One check more than there are partitions. All succeed with sixteen names, so at least one
    // name is lent a second time.
    const checks = Array.from({ length: 17 }, () => deviceTrustsUrl(engine, url, 10_000));
    expect(await Promise.all(checks)).toEqual(Array(17).fill(true));
    expect(new Set(engine.partitions).size).toBe(16);

    const { fromPartition } = engine.session;
    const leaky = {
      ...engine,
      session: {
        // Answers that requests would go out directly and not through the relay. A check with such
        // a partition must return false, although the device trusts the server.
        fromPartition: (name: string) => ({ ...fromPartition(name), resolveProxy: async () => 'DIRECT' }),
      },
    };
    // Emptied in place, because the engine goes on adding to this same array.
    engine.partitions.length = 0;
    for (let check = 0; check < 40; check += 1) expect(await deviceTrustsUrl(leaky, url, 5000)).toBe(false);
    // Forty failures in a row touch only 32 names, so their number does not grow with each
    // failure. The check that follows shows that failures do not use up the supply for a sound
    // session either.
    expect(new Set(engine.partitions).size).toBe(32);
    expect(await deviceTrustsUrl(engine, url, 5000)).toBe(true);
  });
});

describe('relay', () => {
  const connectTo = async (authority: string): Promise<{ statusCode?: number; socket: net.Socket }> => {
    const port = await startTrustCheckRelay();
    return new Promise((resolve, reject) => {
      const request = http.request({ host: '127.0.0.1', port, method: 'CONNECT', path: authority });
      request.on('error', reject);
      // Node emits 'connect' for every answer to a CONNECT request, also for a refusal. A 403
      // therefore resolves here, and only a broken connection rejects.
      request.on('connect', (response, socket) =>
        resolve({ statusCode: response.statusCode, socket: socket as net.Socket }),
      );
      request.end();
    });
  };

  it('dials only what a running check asks about, and closes its tunnels with the last of them', async () => {
    const echo = net.createServer((socket) => socket.pipe(socket));
    await new Promise<void>((resolve) => echo.listen(0, '127.0.0.1', resolve));
    servers.push(echo);
    const authority = `localhost:${(echo.address() as net.AddressInfo).port}`;
    expect((await connectTo(authority)).statusCode).toBe(403);

    // Two checks may ask about the same origin at once. Each admission has a dismissal of its own,
    // and the origin stays open until both have been called.
    const dismissals = [admitRelayedOrigin(authority), admitRelayedOrigin(authority)];
    // The host is written in capitals here and must still match the admitted one.
    const { statusCode, socket } = await connectTo(authority.toUpperCase());
    expect(statusCode).toBe(200);
    dismissals[0]?.();
    socket.write('still here');
    expect(String(await new Promise((resolve) => socket.once('data', resolve)))).toBe('still here');
    // Set up before the last dismissal, as the socket may close before a later listener is in
    // place.
    const closed = new Promise((resolve) => socket.once('close', resolve));
    // The relay may cut the tunnel with a reset, and an 'error' event without a listener would be
    // thrown.
    socket.on('error', () => {});
    dismissals[1]?.();
    await closed;
    expect((await connectTo(authority)).statusCode).toBe(403);
  });

  it('answers an ordinary request with 405', async () => {
    // The relay serves CONNECT only. An ordinary request is refused and its connection is not kept
    // open.
    const port = await startTrustCheckRelay();
    const response = await fetch(`http://127.0.0.1:${port}/`);
    expect([response.status, response.headers.get('connection')]).toEqual([405, 'close']);
  });
});
