// A device calls every function that writes a synced table and sends what it wrote. Another one, which begins with what
// the server has then, must hold the same rows, column by column.
import { setTimeout } from 'node:timers/promises';
import type { Problem } from '../../practice-server/traffic/Problems';
import type { LoggedRequest } from '../../practice-server/traffic/RequestLog';
import type { SqlRow } from '../../src/database/base/types';
import { pushesOf } from './checkRound';
import { compareDevices, isLeftOut } from './compareDevices';
import { randomNumbers } from './randomNumbers';
import { ORGANISATION } from './roundSubjects';
import type { RoundOptions } from './runRandomRound';
import { SyncDevice } from './SyncDevice';

/** Later calls find what earlier ones have written. */
const PASSES = 3;
/** With other rows, while none of those that are picked fit. */
const ATTEMPTS = 5;
const LAST_PUSHES = 5;
const LONGEST_DELAY_MS = 1_500;

/** Gives the functions for which no row fitted in any pass. */
export async function runWriterRound({
  seed,
  server,
  program,
  sendsByPlatform,
}: Omit<RoundOptions, 'steps'>): Promise<string[]> {
  // They wait until the platform takes changes again.
  const isHeldBack = ({ tableName, dirtyFields }: SqlRow) =>
    (JSON.parse(String(dirtyFields)) as string[] | null)?.every((column) =>
      isLeftOut(String(tableName), column, sendsByPlatform),
    );
  const random = randomNumbers(seed);
  const writer = new SyncDevice('writing', program, server.url);
  const reader = new SyncDevice('reading', program, server.url);
  const calls: string[] = [];
  // A row may name one that is still on the wire, and is sent again; one that nobody ever sent is a fault.
  const isFault = ({ kind, detail }: Problem) => {
    const id = kind === 'reference' && /\/([^/]+), which does not exist$/.exec(detail)?.[1];
    const isSent = ({ method, path, body }: LoggedRequest) =>
      method !== 'GET' && (path.endsWith(`/${id}`) || body.includes(`"id":"${id}"`));
    return !id || !server.control.requests().some(isSent);
  };
  // What the server itself says of a session would differ, too.
  server.control.verdict('*', 'hold');
  // Later calls change rows that are on the wire.
  const sendSlowly = () => {
    const path = random.pick(['/api/v1/push', `/record/${ORGANISATION}/tables/*`]);
    server.control.addRule({ match: { path }, times: 1, do: { delayMs: random.below(LONGEST_DELAY_MS) } });
    return writer.call('push');
  };
  try {
    await writer.start();
    const names = await writer.call('writerNames');
    const uncalled = new Set(names);
    for (let pass = 0; pass < PASSES; pass++) {
      const left = [...names];
      while (left.length > 0) {
        const [name = ''] = left.splice(random.below(left.length), 1);
        calls.push(name);
        if (random.chance(0.3)) await sendSlowly();
        for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
          if (!(await writer.call('write', { name, seed: random.below(2 ** 31) }))) continue;
          uncalled.delete(name);
          break;
        }
        if (random.chance(0.2)) await writer.call('sendAll');
      }
    }
    // What the sync after a session's end brings is scored, and sent, too.
    await writer.call('waitForSync');
    let unsent = await queued(writer);
    // Another push may have some of them on the wire.
    for (let push = 0; push < LAST_PUSHES && unsent.length > 0; push++) {
      if (push > 0) await setTimeout(LONGEST_DELAY_MS);
      await writer.call('sendAll');
      unsent = await queued(writer);
    }
    await reader.start();
    const faults = [
      ...unsent.filter((row) => !isHeldBack(row)).map((row) => `not sent: ${Object.values(row).join(' ')}`),
      ...server.control
        .problems()
        .filter(isFault)
        .map((problem) => `problem: ${JSON.stringify(problem)}`),
      ...(await compareDevices(writer, reader, sendsByPlatform)).flatMap((difference) => [
        difference,
        ...pushesOf(server, difference.split(/[/ ]/)[1] ?? ''),
      ]),
    ];
    if (faults.length > 0) throw new Error(`${faults.length} fault(s)\n${faults.slice(0, 60).join('\n')}`);
    return [...uncalled];
  } catch (error) {
    const log = writer.log.join('').slice(-Number(process.env.DEVICE_LOG_LENGTH ?? 5_000));
    throw new Error(`The writers with seed ${seed} failed after ${calls.at(-1)}: ${String(error)}\n${log}`, {
      cause: error,
    });
  } finally {
    server.control.removeRule();
    await Promise.all([writer, reader].map((device) => device.dispose()));
  }
}

const queued = (device: SyncDevice) =>
  device.call('query', { sql: 'SELECT operation, tableName, recordId, dirtyFields FROM __pending_changes' });
