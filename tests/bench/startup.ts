// The way to one's own data, on the normal and the large caseload: from the start to the PIN gate, and from the last digit
// to today's sessions. Every time is taken twice, with a server that answers and with one that never does.

import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { type PracticeServer, startPracticeServer } from '../../practice-server/startPracticeServer';
import { PIN, signInWithPin } from '../support/practiceUser';
import { launchDesktopApp, startHost } from '../support/window/desktopApp';
import { evaluateInWindow } from '../support/window/evaluateInWindow';

export const name = 'Start and unlock, with two sizes of caseload';

const ROUNDS = 3;
const GOAL = '130 % or less';

type Work = 'start to PIN gate' | 'unlock to sessions';
type Times = Record<Work, number>;

const SIZES = ['normal', 'large'] as const;
const SERVERS = ['answering', 'silent'] as const;
const WORKS: readonly Work[] = ['start to PIN gate', 'unlock to sessions'];

export async function run(isQuick = false) {
  const normal = await openCaseload('normal', isQuick);
  // One caseload against itself shows that everything can still be measured.
  const caseloads = { normal, large: isQuick ? normal : await openCaseload('large') };
  try {
    // In turns, so that whatever else the machine does slows both down.
    for (let round = 0; round < (isQuick ? 1 : ROUNDS); round += 1) {
      for (const caseload of new Set(Object.values(caseloads))) await measureRound(caseload);
    }
    return WORKS.flatMap((work) =>
      SERVERS.map((server) => {
        const [ofNormal, ofLarge] = SIZES.map((size) => caseloads[size].best[server][work]) as [
          number,
          number,
        ];
        return {
          work,
          server,
          normal: `${Math.round(ofNormal)} ms`,
          large: `${Math.round(ofLarge)} ms`,
          ratio: `${Math.round((100 * ofLarge) / ofNormal)} %`,
          goal: GOAL,
        };
      }),
    );
  } finally {
    for (const caseload of new Set(Object.values(caseloads))) await caseload.close();
  }
}

async function openCaseload(size: (typeof SIZES)[number], isQuick = false) {
  const server = await startPracticeServer({ port: 0, publicUrl: 'https://localhost:8443', size });
  const userDataDir = fs.mkdtempSync(path.join(os.tmpdir(), 'bench-'));
  const app = await launchDesktopApp({ practiceServer: server, userDataDir });
  await signInWithPin(app, 'Ada Moss');
  await app.page.getByTestId('session-card').first().waitFor();
  await app.close();
  // The first start after the sign-in still fetches the history.
  if (!isQuick) await measureStart(server, userDataDir);
  return {
    server,
    userDataDir,
    best: { answering: slowest(), silent: slowest() },
    async close() {
      await server.stop();
      fs.rmSync(userDataDir, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

async function measureRound({
  server,
  userDataDir,
  best,
}: Awaited<ReturnType<typeof openCaseload>>): Promise<void> {
  keepFastest(best.answering, await measureStart(server, userDataDir));
  const silence = server.control.addRule({ do: { hold: true } });
  keepFastest(best.silent, await measureStart(server, userDataDir));
  server.control.removeRule(silence);
}

const slowest = (): Times => ({
  'start to PIN gate': Number.POSITIVE_INFINITY,
  'unlock to sessions': Number.POSITIVE_INFINITY,
});

function keepFastest(best: Times, times: Times): void {
  for (const work of WORKS) best[work] = Math.min(best[work], times[work]);
}

async function measureStart(server: PracticeServer, userDataDir: string): Promise<Times> {
  const startedAt = Date.now();
  const host = await startHost({ practiceServer: server, userDataDir });
  const times = await evaluateInWindow(host.debugPort, `(${unlockInPage})('${PIN}')`);
  await host.close();
  const { gateAt, sessionsAt } = times as Awaited<ReturnType<typeof unlockInPage>>;
  return { 'start to PIN gate': gateAt - startedAt, 'unlock to sessions': sessionsAt - gateAt };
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
  while (document.querySelector('[data-testid="app-lock-overlay"]')) await new Promise(requestAnimationFrame);
  return { gateAt, sessionsAt: Date.now() };
}
