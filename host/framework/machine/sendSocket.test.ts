/*
 * Plays the host between two real child processes: a page that opens upgrade connections and a
 * worker that echoes. Each connection reaches the server here and goes through sendSocket to the
 * worker, whose handshake answer lets the page send its request. The page opens the next
 * connection only after an echo and reports to the host after the last.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import http from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { expect, it } from 'vitest';
import { sendSocket } from './sendSocket';

/** Sends back what it gets, from the first moment. */
const WORKER = `process.on('message', (_, socket) => {
  socket.on('data', (data) => socket.write(data));
  socket.write('HTTP/1.1 101 Switching Protocols\\r\\nConnection: Upgrade\\r\\nUpgrade: echo\\r\\n\\r\\n');
});`;
/** One connection after another, each with one request. */
const PAGE = `const connect = (left) => {
  if (left === 0) return process.send('all answered');
  require('node:http')
    .get({ port: process.argv[2], headers: { Connection: 'Upgrade', Upgrade: 'echo' } })
    .on('upgrade', (_, socket) => {
      socket.once('data', () => {
        socket.destroy();
        connect(left - 1);
      });
      socket.write('request');
    });
};
connect(400);`;

it('loses nothing of what arrives while a socket changes hands', async () => {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'socket-'));
  const start = (name: string, script: string, args: string[] = []) => {
    const file = path.join(dir, `${name}.cjs`);
    fs.writeFileSync(file, script);
    return fork(file, args, { serialization: 'advanced' });
  };
  const worker = start('worker', WORKER);
  const server = http.createServer().on('upgrade', (_, socket) => {
    sendSocket(worker, 'socket', socket as Socket, () => {});
    // The host has other things to do meanwhile.
    const end = performance.now() + 5 * Math.random();
    while (performance.now() < end);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const page = start('page', PAGE, [String((server.address() as AddressInfo).port)]);
  try {
    // A lost request leaves the page waiting without a message, so that failure shows as the
    // test's limit of 20 seconds.
    expect(await once(page, 'message')).toContain('all answered');
  } finally {
    page.kill();
    worker.kill();
    server.close();
    fs.rmSync(dir, { recursive: true });
  }
}, 20_000);
