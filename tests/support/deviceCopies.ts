// Copies of a test device's disk, to be put back later: an app that ends at any moment leaves it as it is then.
//
//   const copies = deviceCopies(host);
//   const copy = copies.take();
//   copy.putBack();
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';
import type { InstalledHost } from './hostBridges';
import { page } from './installedBrowserGlobals';

export interface DeviceCopy {
  /** No window may be open. */
  putBack(): void;
}

export function deviceCopies(host: InstalledHost): { take(): DeviceCopy } {
  const folder = mkdtempSync(join(tmpdir(), 'vima-device-'));
  afterAll(() => rmSync(folder, { recursive: true, force: true }));
  // Each test has a device of its own, on which a copy of an earlier one can be put, too.
  const databases = () => host.workerDb?.dbDir ?? '';

  return {
    take() {
      const { localStorage } = page;
      const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '');
      const entries = keys.map((key) => [key, localStorage.getItem(key) ?? ''] as const);
      const files = mkdtempSync(join(folder, 'copy-'));
      cpSync(databases(), files, { recursive: true });
      return {
        putBack() {
          page.localStorage.clear();
          for (const [key, value] of entries) page.localStorage.setItem(key, value);
          rmSync(databases(), { recursive: true, force: true });
          cpSync(files, databases(), { recursive: true });
        },
      };
    },
  };
}
