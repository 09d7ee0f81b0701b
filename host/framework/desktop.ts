// The framework's single instances: the browser engine with its loopback server, and the sessions.

import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { BrowserEngine } from './engine/BrowserEngine';
import { DesktopSessions } from './engine/DesktopSession';
import { OriginServer } from './engine/OriginServer';
import { userDataDir } from './machine/userDataDir';
import { answerWindowOpen } from './window/answerWindowOpen';
import { connectPort } from './window/messagePorts';

export const originServer = new OriginServer({
  serve: (request) => session.defaultSession.protocol.serve(request),
  answer: answerWindowOpen,
  obstacle: () => engine.obstacle,
  readmitOrigin: (origin) => engine.readmitOrigin(origin),
  connectPort,
});

export const engine = new BrowserEngine(userDataDir, originServer);

/** Renders hidden windows; lives only while there are any, and nothing of its profile is kept. */
export const hiddenEngine = new BrowserEngine(temporaryProfileDir, originServer, true);

export const session = new DesktopSessions(engine);

function temporaryProfileDir(): string {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'vima-hidden-'));
  process.once('exit', () => fs.rmSync(dir, { recursive: true, force: true }));
  return dir;
}
