// The framework's single instances: the browser engine with its loopback server, and the sessions.

import { BrowserEngine } from './BrowserEngine';
import { DesktopSessions } from './DesktopSession';
import { connectPort } from './messagePorts';
import { OriginServer } from './OriginServer';
import { userDataDir } from './userDataDir';
import { answerWindowOpen } from './windowOpen';

export const originServer = new OriginServer({
  serve: (request) => session.defaultSession.protocol.serve(request),
  answer: answerWindowOpen,
  connectPort,
});

export const engine = new BrowserEngine(userDataDir(), originServer);

export const session = new DesktopSessions(engine);
