// What a device has on its disk after each write of an action. It can be started again from each of these moments, as after a
// crash that ended the action there.
//
//   for (const { restore } of await recordDiskMoments(host, () => endSession(id))) {
//     await reopen(restore);
//   }
import fs from 'node:fs';
import path from 'node:path';
import type { InstalledHost } from './hostBridges';
import { page } from './installedBrowserGlobals';

export interface DiskMoment {
  /** To be called while no window is open. */
  restore(): void;
}

export async function recordDiskMoments(
  { workerDb }: InstalledHost,
  action: () => Promise<unknown>,
): Promise<DiskMoment[]> {
  if (!workerDb) throw new Error('This device has no databases');
  const { core, dbDir } = workerDb;
  const { localStorage } = page;
  const { handleRequest } = core;
  const { setItem, removeItem } = localStorage;
  const moments: DiskMoment[] = [];
  const record = () => moments.push(momentOf(localStorage, dbDir));

  let isInTransaction = false;
  core.handleRequest = (request) => {
    const answer = handleRequest(request);
    const [, statement = ''] = (request.op === 'exec' && /^\s*(\w+)/.exec(request.sql)) || [];
    if (/^(BEGIN|COMMIT|ROLLBACK)$/i.test(statement)) isInTransaction = /^BEGIN$/i.test(statement);
    if (!isInTransaction && !/^(SELECT|PRAGMA|WITH|ROLLBACK)$/i.test(statement)) record();
    return answer;
  };
  localStorage.setItem = (...item) => {
    setItem(...item);
    record();
  };
  localStorage.removeItem = (key) => {
    removeItem(key);
    record();
  };
  record();
  try {
    await action();
  } finally {
    core.handleRequest = handleRequest;
    Object.assign(localStorage, { setItem, removeItem });
  }
  return moments;
}

function momentOf(localStorage: Storage, dbDir: string): DiskMoment {
  const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '');
  const items = keys.map((key) => [key, localStorage.getItem(key) ?? ''] as const);
  const names = fs.readdirSync(dbDir).filter((name) => !name.endsWith('-shm'));
  const files = names.map((name) => [name, fs.readFileSync(path.join(dbDir, name))] as const);
  return {
    restore() {
      localStorage.clear();
      for (const [key, value] of items) localStorage.setItem(key, value);
      fs.rmSync(dbDir, { recursive: true, force: true });
      fs.mkdirSync(dbDir);
      for (const [name, content] of files) fs.writeFileSync(path.join(dbDir, name), content);
    },
  };
}
