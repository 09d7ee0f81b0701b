// Answers pulls with a recorded stream and takes every pushed change, in a thread of its own: a bench measures the
// device, and not the server.
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

const SERVER = `
const { createReadStream } = require('node:fs');
const { createServer } = require('node:http');
const { parentPort } = require('node:worker_threads');
let recording = null;
parentPort.on('message', (file) => { recording = file; });

// A client that was busy for a while still finds its connection.
createServer({ keepAliveTimeout: 600_000 }, async (request, response) => {
  const { pathname } = new URL(request.url, 'http://localhost');
  if (pathname === '/api/v1/pull' && recording) {
    response.writeHead(200, { 'Content-Type': 'application/x-ndjson' });
    createReadStream(recording).pipe(response);
    return;
  }
  if (pathname !== '/api/v1/push') {
    response.writeHead(404).end();
    return;
  }
  let body = '';
  for await (const piece of request) body += piece;
  const answers = body.split('\\n').map((line) => {
    const { t, id } = JSON.parse(line);
    return JSON.stringify({ t, id, ok: true, version: '2' });
  });
  response.writeHead(200, { 'Content-Type': 'application/x-ndjson' });
  response.end([...answers, '{"done":true}'].join('\\n'));
}).listen(0, '127.0.0.1', function () { parentPort.postMessage(this.address().port); });
`;

export interface ReplayServer {
  url: string;
  /** What the next pulls are answered with: a file of lines. */
  answerPullsWith(file: string): void;
  stop(): Promise<void>;
}

export async function startReplayServer(): Promise<ReplayServer> {
  const worker = new Worker(SERVER, { eval: true });
  const [port] = await once(worker, 'message');
  return {
    url: `http://127.0.0.1:${port}`,
    answerPullsWith: (file) => worker.postMessage(file),
    stop: async () => void (await worker.terminate()),
  };
}
