/*
 * Runs the three upload functions against a local HTTPS server, and the time limits against fake
 * requests under a fake clock. The server reads a request to its end, records it in `received` and
 * then calls `respond`, which a test replaces to play another answer. Both are reset before each
 * test, so a test counts its own requests only. The server, the network and the directory last for
 * the whole file, so files written by one test are still there for the next.
 */
import { createHash } from 'node:crypto';
import { EventEmitter } from 'node:events';
import * as fs from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import os from 'node:os';
import path from 'node:path';
import { Readable } from 'node:stream';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { makeCertificate, startHttpsServer } from '../../tests/support/certificates';
import { type EngineNetwork, engineNetwork } from '../../tests/support/window/engineNetwork';
import type { ClientRequest } from '../framework/types';
import type { UploadNetwork } from './blobPut';
import { uploadBlobContent, uploadDatabaseBytes, uploadDatabaseFile } from './supportDbUpload';

/**
 * The signature holds percent escapes and a bare plus, so an address that was decoded on its way
 * would no longer equal this one.
 */
const SAS = 'https://store.blob.core.windows.net/support/a.db?sv=2024&sig=a%2Fb+c%3D';
/**
 * 32 lower-case hex digits, the one form that the upload accepts as an attempt. Its upper-case
 * copy serves below as one that is left out.
 */
const ATTEMPT = '0123456789abcdef0123456789abcdef';

interface Received {
  url: string;
  headers: IncomingMessage['headers'];
  body: Buffer;
}
let received: Received[];
let respond: (response: ServerResponse) => void;
let server: { port: number; close(): void };
let network: EngineNetwork;
let dbDir: string;

beforeAll(async () => {
  const certificate = await makeCertificate({ commonName: 'localhost' });
  server = await startHttpsServer([certificate], async (request, response) => {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk);
    // Recorded before the answer goes out, so a test that has its result also finds the request
    // here.
    received.push({ url: String(request.url), headers: request.headers, body: Buffer.concat(chunks) });
    respond(response);
  });
  network = engineNetwork({ trusted: [certificate.cert], serverPort: server.port });
  dbDir = fs.mkdtempSync(path.join(os.tmpdir(), 'upload-'));
});
afterAll(() => {
  server.close();
  fs.rmSync(dbDir, { recursive: true, force: true });
});
beforeEach(() => {
  received = [];
  respond = (response) => response.writeHead(201).end('accepted');
});
// Runs after failed tests too. Otherwise a fake clock would stay on for the tests that talk to the
// real server.
afterEach(() => vi.useRealTimers());

/**
 * The defaults pass every check, so a test names only what it changes. The overrides come last and
 * can replace even `net` or `fs`.
 */
const upload = (overrides: Partial<Parameters<typeof uploadDatabaseFile>[0]> = {}) =>
  uploadDatabaseFile({ ...network, dbDir, fileName: 'a.db', url: SAS, ...overrides });

describe('database file', () => {
  it('goes whole up to the block size, with its attempt, at exactly the issued address', async () => {
    fs.writeFileSync(path.join(dbDir, 'a.db'), 'database');
    // Eight bytes with blocks of eight still go in a single request, because the limit is
    // inclusive. A ninth byte would lead to blocks and a list.
    expect(await upload({ attemptId: ATTEMPT, blockBytes: 8 })).toEqual({
      ok: true,
      status: 201,
      sizeBytes: 8,
    });
    expect(received).toHaveLength(1);
    const [{ url, headers, body }] = received as [Received];
    // The server sees only path and query. With the host put back in front, the text must equal
    // the issued address character for character, since the signature covers the query as it was
    // written.
    expect(`https://store.blob.core.windows.net${url}`).toBe(SAS);
    expect(String(body)).toBe('database');
    expect(headers).toMatchObject({
      'x-ms-blob-type': 'BlockBlob',
      'content-type': 'application/octet-stream',
      'content-length': '8',
      'x-ms-meta-uploadattempt': ATTEMPT,
    });
    expect(network.partitions).toContain('support-db-upload');

    // An empty file also takes the single request: the range read asks for byte 0 at the least,
    // receives nothing, and zero of zero bytes counts as complete.
    fs.writeFileSync(path.join(dbDir, 'empty.db'), '');
    // An attempt in the wrong form does not fail the upload. Its header is left out, as the
    // request shows below.
    expect(await upload({ fileName: 'empty.db', attemptId: ATTEMPT.toUpperCase() })).toMatchObject({
      sizeBytes: 0,
    });
    expect(received[1]?.headers).not.toHaveProperty('x-ms-meta-uploadattempt');
  });

  it('goes in blocks beyond that, which the store can put together again', async () => {
    // One byte more than the default block. The loop reads 1048576 bytes from 0 and then
    // min(1048576, 1) = 1 byte from 1048576, which makes two block requests and one for the list.
    const content = Buffer.alloc(1024 * 1024 + 1, 'clinical evidence ');
    fs.writeFileSync(path.join(dbDir, 'big.db'), content);
    const sizeBytes = content.length;
    expect(await upload({ fileName: 'big.db', attemptId: ATTEMPT })).toEqual({
      ok: true,
      status: 201,
      sizeBytes,
    });

    const [first, second, list] = received as [Received, Received, Received];
    // The recorded address is relative, so it needs a base. `searchParams` undoes the escaping of
    // the id, which makes it comparable with the plain id in the list.
    const blocks = [first, second].map(({ url, body }) => [
      new URL(url, SAS).searchParams.get('blockid'),
      body,
    ]);
    expect(blocks.map(([, body]) => body?.length)).toEqual([sizeBytes - 1, 1]);
    // The attempt travels only with the request that completes the blob, here the list, and not
    // with single blocks.
    expect(first.headers).not.toHaveProperty('x-ms-meta-uploadattempt');
    expect(list.url).toBe(`${SAS.replace('https://store.blob.core.windows.net', '')}&comp=blocklist`);
    // The ids are the block numbers padded to six digits, in base64: 000000 gives MDAwMDAw and
    // 000001 gives MDAwMDAx. The padding keeps them equally long.
    expect(String(list.body)).toBe(
      '<?xml version="1.0" encoding="utf-8"?><BlockList>' +
        '<Latest>MDAwMDAw</Latest><Latest>MDAwMDAx</Latest></BlockList>',
    );
    expect(list.headers).toMatchObject({
      'x-ms-blob-content-type': 'application/octet-stream',
      'x-ms-meta-uploadattempt': ATTEMPT,
    });
    // Plays the store: looks up each listed id among the received blocks and joins the bodies in
    // the order of the list. A wrong id or order would change the digest.
    const stored = new Map(blocks as [string, Buffer][]);
    const ids = [...String(list.body).matchAll(/<Latest>(.*?)</g)].map(
      ([, id]) => stored.get(String(id)) as Buffer,
    );
    const digest = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex');
    expect(digest(Buffer.concat(ids))).toBe(digest(content));
  });

  // An error code of letters is passed on, while one with digits or of 65 letters is dropped from
  // the result. A redirect is reported like any other refusal and not followed.
  it.each([
    [
      403,
      { 'x-ms-error-code': 'AuthorizationPermissionMismatch' },
      { errorCode: 'AuthorizationPermissionMismatch' },
    ],
    [404, { 'x-ms-error-code': 'Error404' }, {}],
    [404, { 'x-ms-error-code': 'E'.repeat(65) }, {}],
    [307, { location: 'https://elsewhere.example/' }, {}],
    [401, {}, {}],
  ])('reports a refusal with status %d and %o, and sends nothing more', async (status, headers, result) => {
    fs.writeFileSync(path.join(dbDir, 'a.db'), 'database');
    respond = (response) => response.writeHead(status, headers).end('<Error>secret</Error>');
    // Two blocks of four bytes and a list would be three requests. The single one received shows
    // that the first refusal ends the loop. The comparison is exact, so text from the answer's
    // body would fail it.
    expect(await upload({ blockBytes: 4 })).toEqual({ ok: false, reason: 'status', status, ...result });
    expect(received).toHaveLength(1);
  });

  // Only 201 without a page counts as arrival. An HTML page is a network failure with any of these
  // statuses, even 201, and so is another success status without one.
  it.each([
    [200, 'text/html', '<html>Sign in', 'HTTP 200 with a page'],
    [201, 'text/html', '<html>Sign in', 'HTTP 201 with a page'],
    [403, 'text/html', '<html>Sign in', 'HTTP 403 with a page'],
    [200, 'application/json', '{"error":"blocked"}', 'HTTP 200 in place of 201'],
    [200, 'text/plain', '', 'HTTP 200 in place of 201'],
    [204, 'text/plain', '', 'HTTP 204 in place of 201'],
  ])(
    'has not arrived when a network answers in the store’s place: %d, %s, %s',
    async (status, type, body, message) => {
      fs.writeFileSync(path.join(dbDir, 'a.db'), 'database');
      respond = (response) => response.writeHead(status, { 'content-type': type }).end(body);
      // One request, or the first of several blocks.
      for (const blockBytes of [8, 4]) {
        expect(await upload({ blockBytes })).toEqual({ ok: false, reason: 'network', message });
      }
      const drawing = { url: SAS, content: '<svg/>', contentType: 'image/svg+xml' };
      expect(await uploadBlobContent({ ...network, ...drawing })).toMatchObject({
        ok: false,
        reason: 'network',
      });
      // One request for each block size and one for the drawing: the block upload stopped at its
      // first block.
      expect(received).toHaveLength(3);
    },
  );

  // The first row has a wrong name and a wrong address, and the name is judged first.
  // '..missing.db' begins with two dots but is a bare name, so it gets as far as the missing file.
  // '.sub' is a directory: its size can be read, its content cannot.
  it.each([
    [{ fileName: '', url: 'x' }, 'bad-filename'],
    [{ fileName: '..' }, 'bad-filename'],
    [{ fileName: '../a.db' }, 'bad-filename'],
    [{ fileName: 'x\\a.db' }, 'bad-filename'],
    [{ url: 'http://store.blob.core.windows.net/a' }, 'bad-url'],
    [{ url: 'store/a' }, 'bad-url'],
    [{ fileName: '..missing.db' }, 'not-found'],
    [{ fileName: '.sub' }, 'read'],
  ])('refuses %o as %s', async (overrides, reason) => {
    // Runs again for each row. `recursive` lets it pass over the directory that an earlier row has
    // made.
    fs.mkdirSync(path.join(dbDir, '.sub'), { recursive: true });
    expect(await upload(overrides)).toEqual({ ok: false, reason });
    expect(received).toEqual([]);
  });

  it('sends the size read at the start of a file that grows, and never a part of one that shrinks', async () => {
    const file = path.join(dbDir, 'moving.db');
    // Keeps the real `createReadStream` but reports an invented size, as if the file had changed
    // between the two calls.
    const sized = (size: number) => ({ ...fs, promises: { stat: async () => ({ size }) } });
    fs.writeFileSync(file, '0123456789');
    expect(await upload({ fileName: 'moving.db', fs: sized(4) })).toMatchObject({ ok: true, sizeBytes: 4 });
    expect(String(received[0]?.body)).toBe('0123');
    // Ten bytes, said to be eleven, in blocks of eight: the first block is sent, the second asks
    // for three bytes and finds two. The upload ends there, without a list, so the store never
    // puts the blob together.
    expect(await upload({ fileName: 'moving.db', fs: sized(11), blockBytes: 8 })).toEqual({
      ok: false,
      reason: 'read',
    });
    // One request from the upload of four bytes and one block from the failed one.
    expect(received).toHaveLength(2);
  });

  it('reports a transport failure in bounded words', async () => {
    fs.writeFileSync(path.join(dbDir, 'a.db'), 'database');
    respond = (response) => response.destroy();
    expect(await upload()).toEqual({ ok: false, reason: 'network', message: 'socket hang up' });
    const net = {
      request() {
        // Thrown by the call itself, before there is a request. This also becomes a result and not
        // a rejection, with its message cut to 200 characters.
        throw new Error('x'.repeat(300));
      },
    };
    expect(await upload({ net })).toEqual({ ok: false, reason: 'network', message: 'x'.repeat(200) });
  });
});

describe('time limits', () => {
  /** Requests that never end by themselves; the test moves their progress and answers. */
  function silentNetwork() {
    // Each request handed out is kept here, so that a test can move `current` and read `aborted`
    // from outside.
    const requests: (EventEmitter & { current: number; aborted: boolean })[] = [];
    const request = () => {
      const made = Object.assign(new EventEmitter(), {
        current: 0,
        aborted: false,
        setHeader() {},
        end() {},
        abort() {
          made.aborted = true;
        },
        // Reads `current` anew at each call, which is how a later change by the test reaches the
        // poll.
        getUploadProgress: () => ({ active: true, started: true, current: made.current, total: 0 }),
      });
      requests.push(made);
      return made as unknown as ClientRequest;
    };
    return { requests, net: { request }, session: network.session } satisfies UploadNetwork & {
      requests: unknown;
    };
  }
  // Three bytes without a disk, so the upload reaches its request without real file access while
  // the clock is fake. The range is ignored because the one chunk is the whole file.
  const memoryFs = {
    promises: { stat: async () => ({ size: 3 }) },
    createReadStream: () => Readable.from([Buffer.from('abc')]),
  };

  it('ends a database upload after five minutes without progress, however long it takes with it', async () => {
    vi.useFakeTimers();
    const { requests, ...silent } = silentNetwork();
    const result = upload({ ...silent, fs: memoryFs });
    // The size and the content are read asynchronously first, so the request does not exist yet
    // when `upload` returns.
    await vi.waitFor(() => expect(requests).toHaveLength(1));
    // Progress made at 298 seconds is seen by the poll, which runs each second, and starts the
    // five minutes anew by about 299. At 597 seconds the upload is therefore still alive, and at
    // 600 it has ended.
    await vi.advanceTimersByTimeAsync(298_000);
    (requests[0] as { current: number }).current = 1;
    await vi.advanceTimersByTimeAsync(299_000);
    expect(requests[0]?.aborted).toBe(false);
    await vi.advanceTimersByTimeAsync(3000);
    expect(await result).toEqual({ ok: false, reason: 'timeout' });
    expect(requests[0]?.aborted).toBe(true);
  });

  it('brings a database over a slow line, on which the engine reports nothing before the answer', async () => {
    vi.useFakeTimers();
    // Eight mebibytes take about 419 seconds at this rate, more than the limit, but one block
    // takes only about 52. The upload succeeds because the limit starts anew after each block,
    // although the reported progress stays at 0.
    const BYTES_PER_MS = 20;
    const request = () => {
      const made = Object.assign(new EventEmitter(), {
        setHeader() {},
        abort() {},
        getUploadProgress: () => ({ active: true, started: true, current: 0, total: 0 }),
        end(body: Uint8Array) {
          // Emits neither data nor an end, so the upload has to be content with the status and the
          // headers.
          const answer = Object.assign(new EventEmitter(), { statusCode: 201, headers: {} });
          setTimeout(() => made.emit('response', answer), body.length / BYTES_PER_MS);
        },
      });
      return made as unknown as ClientRequest;
    };
    const bytes = new Uint8Array(8 * 1024 * 1024);
    const result = uploadDatabaseBytes({ ...network, net: { request }, url: SAS, bytes });
    // The extra second covers the block list, whose few hundred bytes take their time on the line
    // as well.
    await vi.advanceTimersByTimeAsync(bytes.length / BYTES_PER_MS + 1000);
    expect(await result).toMatchObject({ ok: true, sizeBytes: bytes.length });
  });

  it('ends a drawing after five minutes whatever it has sent', async () => {
    vi.useFakeTimers();
    const { requests, ...silent } = silentNetwork();
    // No progress is watched for a drawing, so the advance at 200 seconds gains it nothing and it
    // ends at 300.
    const result = uploadBlobContent({
      ...silent,
      url: SAS,
      content: '<svg/>',
      contentType: 'image/svg+xml',
    });
    await vi.advanceTimersByTimeAsync(200_000);
    (requests[0] as { current: number }).current = 1;
    await vi.advanceTimersByTimeAsync(100_000);
    expect(await result).toEqual({ ok: false, reason: 'timeout' });
  });
});

it('sends the bytes of a database in memory to the blob store and nowhere else', async () => {
  const bytes = new TextEncoder().encode('in memory');
  expect(await uploadDatabaseBytes({ ...network, url: SAS, bytes, blockBytes: 4 })).toEqual({
    ok: true,
    status: 201,
    sizeBytes: 9,
  });
  // Nine bytes in blocks of four make 4, 4 and 1. The fourth request is the list and is left out
  // here.
  expect(received.slice(0, 3).map(({ body }) => String(body))).toEqual(['in m', 'emor', 'y']);
  // The host must end with a dot and the blob domain: the first has no label before the domain,
  // the second no dot, and the third is another host.
  for (const url of [
    'https://blob.core.windows.net/a',
    'https://xblob.core.windows.net/a',
    'https://x.example/a',
  ]) {
    expect(await uploadDatabaseBytes({ ...network, url, bytes })).toEqual({ ok: false, reason: 'bad-url' });
  }
  expect(await uploadDatabaseBytes({ ...network, url: SAS, bytes: 'text' })).toEqual({
    ok: false,
    reason: 'bad-body',
  });
  // One byte over the limit. The address is wrong too, so the answer also shows that the size is
  // judged before it.
  const tooLarge = new Uint8Array(1024 ** 3 + 1);
  expect(await uploadDatabaseBytes({ ...network, url: 'x', bytes: tooLarge })).toEqual({
    ok: false,
    reason: 'too-large',
  });
});

it('sends a drawing as text, and nothing but a drawing', async () => {
  // A drawing may go to any https host, unlike the bytes of a database in memory.
  const drawing = {
    url: 'https://any.example/s.svg?sig=1',
    content: '<svg>é</svg>',
    contentType: 'image/svg+xml',
  };
  expect(await uploadBlobContent({ ...network, ...drawing })).toEqual({ ok: true, status: 201 });
  expect(received[0]?.headers).toMatchObject({
    'content-type': 'image/svg+xml',
    'x-ms-blob-type': 'BlockBlob',
  });
  expect(String(received[0]?.body)).toBe('<svg>é</svg>');
  // 524289 characters are one more than 512 × 1024. Each of the three is refused before a request
  // is made, so the count below stays at one.
  for (const wrong of [{ contentType: 'text/html' }, { content: 'x'.repeat(524_289) }, { content: 5 }]) {
    expect(await uploadBlobContent({ ...network, ...drawing, ...wrong })).toEqual({
      ok: false,
      reason: 'bad-content',
    });
  }
  expect(received).toHaveLength(1);
});
