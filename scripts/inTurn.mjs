// Of several starts at once one installs and builds, and the others wait: they would write into each other's files. A socket
// holds the turn, because the system takes it back however the process ends.

import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

const folder = createHash('sha1')
  .update(resolve(import.meta.dirname, '..'))
  .digest('hex')
  .slice(0, 12);
const TURN =
  process.platform === 'win32' ? `\\\\.\\pipe\\vima-${folder}` : join(tmpdir(), `vima-${folder}.sock`);

export async function inTurn(work) {
  const waiting = new Set();
  const server = createServer((socket) => waiting.add(socket.on('error', () => {})));
  for (let isFirst = true; !(await takes(server)); isFirst = false) {
    if (isFirst) console.log('Another start installs or builds here; this one goes on after it …');
    await turnOfAnother();
  }
  try {
    await work();
  } finally {
    server.close();
    for (const socket of waiting) socket.destroy();
  }
}

async function takes(server) {
  server.listen(TURN);
  try {
    await once(server, 'listening');
    return true;
  } catch (error) {
    if (error.code === 'EADDRINUSE') return false;
    throw error;
  }
}

/** Until its process is through, or has ended. */
function turnOfAnother() {
  return new Promise((done) => {
    const socket = connect(TURN);
    socket.on('error', ({ code }) => {
      // Left over from a process that was killed.
      if (code === 'ECONNREFUSED') rmSync(TURN, { force: true });
    });
    socket.on('close', done);
  });
}
