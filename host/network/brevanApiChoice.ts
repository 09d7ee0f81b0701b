// The host's copy of the choice between the staging and the production API. The page falls back to it
// when its own storage comes up empty, so a killed write must leave the old choice or the new one.

import type { WriteFileOptions } from 'node:fs';
import { CALLS } from '../channels';
import type { ApiEnvironmentChoice } from '../contract';
import type { IpcMain } from '../framework/types';

const CHOICES: readonly unknown[] = ['staging', 'production'] satisfies ApiEnvironmentChoice[];

export interface BrevanApiChoiceStore {
  /** Null when no choice is stored or it can't be read. */
  get(): ApiEnvironmentChoice | null;
  /** True when the choice was stored. */
  set(choice: unknown): boolean;
}

export interface ChoiceFileSystem {
  readFileSync(path: string, encoding: 'utf8'): string;
  writeFileSync(path: string, data: string, options?: WriteFileOptions): void;
  renameSync(from: string, to: string): void;
  rmSync(path: string): void;
}

export function createBrevanApiChoiceStore({
  load,
  save,
}: {
  load(): unknown;
  save(choice: ApiEnvironmentChoice): void;
}): BrevanApiChoiceStore {
  return {
    get() {
      try {
        const value = load();
        return isChoice(value) ? value : null;
      } catch {
        return null;
      }
    },
    set(choice) {
      if (!isChoice(choice)) return false;
      try {
        save(choice);
        return true;
      } catch {
        return false;
      }
    },
  };
}

export function createBrevanApiChoiceFileStore(filePath: string, fs: ChoiceFileSystem): BrevanApiChoiceStore {
  const temporaryPath = `${filePath}.tmp`;
  return createBrevanApiChoiceStore({
    load: () => JSON.parse(fs.readFileSync(filePath, 'utf8')),
    save(choice) {
      const text = JSON.stringify(choice);
      try {
        fs.writeFileSync(temporaryPath, text);
        fs.renameSync(temporaryPath, filePath);
      } catch (error) {
        attempt(() => fs.rmSync(temporaryPath));
        // A stale choice would send the device to the wrong servers: better the new one, or none.
        if (!attempt(() => fs.writeFileSync(filePath, text))) attempt(() => fs.rmSync(filePath));
        throw error;
      }
    },
  });
}

export function installBrevanApiChoiceBridge(
  ipcMain: Pick<IpcMain, 'handle'>,
  store: BrevanApiChoiceStore,
): void {
  ipcMain.handle(CALLS.apiChoiceGet, () => store.get());
  ipcMain.handle(CALLS.apiChoiceSet, (_event, choice: unknown) => store.set(choice));
}

function isChoice(value: unknown): value is ApiEnvironmentChoice {
  return CHOICES.includes(value);
}

function attempt(step: () => void): boolean {
  try {
    step();
    return true;
  } catch {
    return false;
  }
}
