// The way to one's own data, on the normal and the large caseload: from the start to the PIN gate, and from the last digit
// to today's sessions. Every time is taken twice, with a server that answers and with one that never does.

import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { type PracticeServer, startPracticeServer } from '../../practice-server/startPracticeServer';
import { launchDesktopApp, startHost } from '../support/desktopApp';
import { evaluateInWindow } from '../support/evaluateInWindow';
import { PIN, signInWithPin } from '../support/practiceUser';

export const name = 'Start and unlock, with two sizes of caseload';

const ROUNDS = 3;
const GOAL = '130 % or less';

interface Times {
  start: number;
  unlock: number;
}

export async function run() {
  const normal = await measureCaseload('normal');
  const large = await measureCaseload('large');
  return (['start', 'unlock'] as const).flatMap((step) =>
    (['answering', 'silent'] as const).map((kind) => ({
      work: step === 'start' ? 'start to PIN gate' : 'unlock to sessions',
      server: kind,
      normal: `${Math.round(normal[kind][step])} ms`,
      large: `${Math.round(large[kind][step])} ms`,
      ratio: `${Math.round((100 * large[kind][step]) / normal[kind][step])} %`,
      goal: GOAL,
    })),
  );
}

async function measureCaseload(size: 'normal' | 'large'): Promise<{ answering: Times; silent: Times }> {
  const server = await startPracticeServer({ port: 0, publicUrl: 'https://localhost:8443', size });
  const userDataDir = fs.mkdtempSync(path.join(os.tmpdir(), 'bench-'));
  try {
    const app = await launchDesktopApp({ practiceServer: server, userDataDir });
    await signInWithPin(app, 'Ada Moss');
    await app.page.getByTestId('session-card').first().waitFor();
    await app.close();
    // The first start after the sign-in still fills the engine's caches.
    await measureStart(server, userDataDir);
    const best = { answering: slowest(), silent: slowest() };
    for (let round = 0; round < ROUNDS; round += 1) {
      keepFastest(best.answering, await measureStart(server, userDataDir));
      const silence = server.control.addRule({ do: { hold: true } });
      keepFastest(best.silent, await measureStart(server, userDataDir));
      server.control.removeRule(silence);
    }
    return best;
  } finally {
    await server.stop();
    fs.rmSync(userDataDir, { recursive: true, force: true, maxRetries: 5 });
  }
}

const slowest = (): Times => ({ start: Number.POSITIVE_INFINITY, unlock: Number.POSITIVE_INFINITY });

function keepFastest(best: Times, times: Times): void {
  best.start = Math.min(best.start, times.start);
  best.unlock = Math.min(best.unlock, times.unlock);
}

async function measureStart(server: PracticeServer, userDataDir: string): Promise<Times> {
  const startedAt = Date.now();
  const host = await startHost({ practiceServer: server, userDataDir });
  const times = await evaluateInWindow(host.debugPort, `(${unlockInPage})('${PIN}')`);
  await host.close();
  const { gateAt, sessionsAt } = times as Awaited<ReturnType<typeof unlockInPage>>;
  return { start: gateAt - startedAt, unlock: sessionsAt - gateAt };
}

/** Runs in the page; both times are those of the frame that shows it. */
async function unlockInPage(pin: string): Promise<{ gateAt: number; sessionsAt: number }> {
  const shows = async (testId: string) => {
    for (;;) {
      await new Promise(requestAnimationFrame);
      const element = document.querySelector<HTMLInputElement>(`[data-testid="${testId}"]`);
      if (element) return element;
    }
  };
  const field = await shows('pin-input');
  const gateAt = Date.now();
  // As typing does it: the framework has a setter of its own on the element.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, pin);
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await shows('session-card');
  return { gateAt, sessionsAt: Date.now() };
}
