// The loopback server behind the private schemes: it answers the pages of this process and nobody else.
// A page's files need the secret cookie, which only this engine holds. What the host's own page scripts
// exchange with it (byte blocks, questions, worker ports) needs the secret in its path.

import { randomUUID, timingSafeEqual } from 'node:crypto';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import { ANSWER, BYTES, PORT, SECRET_PATH, START_PATH } from '../machine/hostPaths';
import { fromEngineAddress } from './addresses';
import { describeObstacle, ENGINE_SILENT } from './storageRoom';

export const SECRET_COOKIE = 'host-secret';

const MAX_TEXT_BYTES = 64 * 1024;
/** How long a starting window waits for the engine before it says that this doesn't answer. */
export const PATIENCE_MS = 20_000;
const NEXT_TRY_S = 5;

export interface OriginServerHandlers {
  /** Serves a page's request for a private address. */
  serve(request: Request): Promise<Response>;
  /** A question that the page waits for. */
  answer(question: unknown): boolean;
  /** Why no page of the application may run: the code of a failure. */
  obstacle(): string | null;
  /** Gives the engine its cookie for the origin anew; false when no page of the application belongs there. */
  readmitOrigin(origin: string): Promise<boolean>;
  /** A page connects to the port with this id; the other end takes the socket over. */
  connectPort(id: string, request: http.IncomingMessage, socket: Duplex, head: Buffer): void;
}

export class OriginServer {
  readonly secret = randomUUID();
  /** What the host's page scripts put in front of their paths. */
  readonly secretPath = SECRET_PATH + this.secret;
  private readonly server = http.createServer((request, response) => {
    this.handle(request, response).catch(() => response.destroy());
  });
  private port: Promise<number> | null = null;
  private readonly startTargets = new Map<
    string,
    { url: string; admitted: Promise<unknown>; patientUntil: number }
  >();
  /** By host: settles when the newest window that starts there is prepared. */
  private readonly preparations = new Map<string, Promise<unknown>>();
  private readonly blocks = new Map<string, Uint8Array>();

  constructor(private readonly handlers: OriginServerHandlers) {
    this.server.on('upgrade', (request: http.IncomingMessage, socket: Duplex, head: Buffer) => {
      socket.on('error', () => socket.destroy());
      const portPath = this.secretPath + PORT;
      const id = request.url?.startsWith(portPath) ? request.url.slice(portPath.length) : '';
      if (id) this.handlers.connectPort(id, request, socket, head);
      else socket.destroy();
    });
  }

  /** The port, always the same. */
  listen(): Promise<number> {
    this.port ??= new Promise((resolve, reject) => {
      this.server.once('error', reject);
      this.server.listen(0, '127.0.0.1', () => resolve((this.server.address() as AddressInfo).port));
    });
    return this.port;
  }

  /**
   * The address that a new window starts on leads on to the given one once that is admitted. The window may then ask for
   * its page already, and gets it when it is prepared itself. Pages of other hosts don't wait for it.
   */
  leadFromStart(id: string, url: string, admitted: Promise<unknown>, prepared: Promise<unknown>): void {
    this.startTargets.set(id, { url, admitted, patientUntil: Date.now() + PATIENCE_MS });
    this.preparations.set(new URL(url).host, prepared);
  }

  /** Answers a request that nobody has made: the first answer loads Node's whole fetch. */
  async rehearse(address: string): Promise<void> {
    await (await this.handlers.serve(new Request(address))).arrayBuffer();
  }

  /** Keeps the block until a page has fetched it. */
  offerBlock(block: Uint8Array): string {
    const id = randomUUID();
    this.blocks.set(id, block);
    return id;
  }

  /** The block that a page left here; it can be taken once. */
  takeBlock(id: string): Uint8Array {
    const block = this.blocks.get(id);
    if (!block) throw new Error('A byte block of the message is missing');
    this.blocks.delete(id);
    return block;
  }

  private async handle(request: http.IncomingMessage, response: http.ServerResponse): Promise<void> {
    const url = request.url ?? '/';
    if (url.startsWith(START_PATH)) await this.leadOn(url.slice(START_PATH.length), response);
    else if (url.startsWith(`${this.secretPath}/`)) {
      // The page may come from a development server, which is another origin.
      response.setHeader('access-control-allow-origin', '*');
      const path = url.slice(this.secretPath.length);
      if (path.startsWith(BYTES)) await this.exchangeBlock(path.slice(BYTES.length), request, response);
      else if (path === ANSWER) await this.answerQuestion(request, response);
      else response.writeHead(404).end();
    } else if (this.isOwnPage(request)) await this.servePage(request, response);
    else await this.refuse(request, response);
  }

  private async leadOn(id: string, response: http.ServerResponse): Promise<void> {
    // Answered as often as somebody asks: a program of another user could otherwise take the window's answer.
    const target = this.startTargets.get(id);
    if (!target) {
      response.writeHead(404).end();
      return;
    }
    const obstacle = this.handlers.obstacle() ?? (await findSilence(target));
    if (!obstacle) {
      response.writeHead(302, { location: target.url }).end();
      return;
    }
    response.setHeader('content-type', 'text/html; charset=utf-8');
    if (obstacle === ENGINE_SILENT) response.setHeader('refresh', NEXT_TRY_S);
    response.end(describeObstacle(obstacle));
  }

  private async answerQuestion(request: http.IncomingMessage, response: http.ServerResponse): Promise<void> {
    const question = JSON.parse((await readBody(request, MAX_TEXT_BYTES)).toString('utf8'));
    response.writeHead(200, { 'content-type': 'application/json' });
    response.end(JSON.stringify(this.handlers.answer(question)));
  }

  private async exchangeBlock(
    id: string,
    request: http.IncomingMessage,
    response: http.ServerResponse,
  ): Promise<void> {
    if (request.method === 'POST') {
      this.blocks.set(id, await readBody(request, Number.POSITIVE_INFINITY));
      response.writeHead(200).end();
    } else response.writeHead(200, { 'content-type': 'application/octet-stream' }).end(this.takeBlock(id));
  }

  private async servePage(request: http.IncomingMessage, response: http.ServerResponse): Promise<void> {
    const address = fromEngineAddress(`http://${request.headers.host}${request.url}`);
    const answer = await this.handlers.serve(new Request(address, { method: request.method ?? 'GET' }));
    const body = Buffer.from(await answer.arrayBuffer());
    await this.preparations.get(request.headers.host ?? '');
    response.writeHead(answer.status, Object.fromEntries(answer.headers)).end(body);
  }

  /** The engine, should it have lost its cookie, asks once more and has it then. Nobody else gets any further by that. */
  private async refuse(request: http.IncomingMessage, response: http.ServerResponse): Promise<void> {
    const origin = `http://${request.headers.host}`;
    if (await this.handlers.readmitOrigin(origin)) {
      response.writeHead(307, { location: origin + request.url }).end();
    } else response.writeHead(403).end();
  }

  private isOwnPage(request: http.IncomingMessage): boolean {
    const host = request.headers.host ?? '';
    const cookies = (request.headers.cookie ?? '').split(/;\s*/);
    return host.endsWith('.localhost') && cookies.some((cookie) => this.isSecretCookie(cookie));
  }

  private isSecretCookie(cookie: string): boolean {
    const expected = Buffer.from(`${SECRET_COOKIE}=${this.secret}`);
    const given = Buffer.from(cookie);
    return given.length === expected.length && timingSafeEqual(given, expected);
  }
}

/** Only a page's first request may wait for the engine: one whose next request waits never goes on. */
async function findSilence(target: { admitted: Promise<unknown>; patientUntil: number }) {
  const patience = sleep(Math.max(0, target.patientUntil - Date.now()), ENGINE_SILENT, { ref: false });
  return Promise.race([target.admitted.then(() => null), patience]);
}

async function readBody(request: http.IncomingMessage, maxBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let length = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    length += chunk.length;
    if (length > maxBytes) throw new Error('The request is too long');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
