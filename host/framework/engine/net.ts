// Requests of the host through the browser engine's network stack, and local files as a page would
// receive them.

import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { engine, session } from '../desktop';
import type { Net } from '../types';
import { EngineRequest } from './EngineRequest';

/**
 * Keys are lower-case extensions with their dot, because `fetch` lower-cases before it looks up:
 * 'LOGO.PNG' gives '.png' and so image/png. A file whose extension has no entry goes out as
 * application/octet-stream.
 */
const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.ttf': 'font/ttf',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.txt': 'text/plain; charset=utf-8',
};

export const net: Net = {
  request(options) {
    const given = typeof options === 'string' ? { url: options } : options;
    // A session that is passed in wins over a partition name. An empty name counts as none and
    // ends at the default session.
    const target =
      given.session ?? (given.partition ? session.fromPartition(given.partition) : session.defaultSession);
    return new EngineRequest(engine, target as typeof session.defaultSession, given);
  },

  // Takes only file: addresses, since `fileURLToPath` throws for other schemes. A missing file
  // rejects the promise; there is no 404 response.
  async fetch(url) {
    const file = fileURLToPath(url);
    const type = CONTENT_TYPES[path.extname(file).toLowerCase()] ?? 'application/octet-stream';
    return new Response(await readFile(file), { headers: { 'content-type': type } });
  },
};
