// Copies of a test device's disk, to be put back later: an app that ends at any moment leaves it as it is then.
//
//   const copies = deviceCopies(host);
//   const copy = copies.take();
//   copy.putBack();
//   const moments = await copies.takeDuring(signOut);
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

export interface DeviceCopies {
  take(): DeviceCopy;
  /** One before each change of what the page stores. */
  takeDuring(work: () => Promise<unknown>): Promise<DeviceCopy[]>;
}

export function deviceCopies(host: InstalledHost): DeviceCopies {
  const folder = mkdtempSync(join(tmpdir(), 'vima-device-'));
  afterAll(() => rmSync(folder, { recursive: true, force: true }));
  // Each test has a device of its own, on which a copy of an earlier one can be put, too.
  const databases = () => host.workerDb?.dbDir ?? '';

  return {
    async takeDuring(work) {
      const moments: DeviceCopy[] = [];
      const { localStorage } = page;
      const { setItem, removeItem } = localStorage;
      localStorage.setItem = (key, value) => {
        if (localStorage.getItem(key) !== value) moments.push(this.take());
        setItem.call(localStorage, key, value);
      };
      localStorage.removeItem = (key) => {
        if (localStorage.getItem(key) !== null) moments.push(this.take());
        removeItem.call(localStorage, key);
      };
      try {
        await work();
      } finally {
        Object.assign(localStorage, { setItem, removeItem });
      }
      return moments;
    },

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
