// Of several starts at once one installs and builds, and the others wait: they would write into each other's files. A socket
// holds the turn, because the system takes it back however the process ends.

import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

const place = `${resolve(import.meta.dirname, '..')} ${process.getuid?.()}`;
const name = `vima-${createHash('sha1').update(place).digest('hex').slice(0, 12)}`;
const TURN = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`);

export async function inTurn(work) {
  const waiting = new Set();
  const server = createServer((socket) => waiting.add(socket.on('error', () => {})));
  let isTold = false;
  const tell = () => {
    if (!isTold) console.log('Another start installs or builds here; this one goes on after it …');
    isTold = true;
  };
  while (!(await takes(server))) await turnOfAnother(tell);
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
function turnOfAnother(onWait) {
  return new Promise((done) => {
    const socket = connect(TURN, onWait);
    socket.on('error', ({ code }) => {
      // Left over from a process that was killed.
      if (code === 'ECONNREFUSED') rmSync(TURN, { force: true });
    });
    socket.on('close', done);
  });
}
