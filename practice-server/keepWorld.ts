// Keeps what people did at the practice server from one start of the application to the next: otherwise a session that they
// had submitted would wait for it again. Tests begin anew each time, and keep nothing.

import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { deserialize, serialize } from 'node:v8';
import type { PracticeWorld } from './PracticeWorld';
import { addLaterDay } from './seed/addSessions';
import { SeedBuilder } from './seed/SeedBuilder';
import type { KeptRecord } from './store/Organisation';

const SAVE_INTERVAL_MS = 2_000;

interface KeptWorld {
  /** The day around which the sessions lie. */
  day: string;
  records: Map<string, KeptRecord>;
  databaseKeys: Map<string, string>;
  blobs: PracticeWorld['blobs']['stored'];
}

/** Takes over what the file holds, and writes into it from now on. Gives what saves a last time. */
export function keepWorld(world: PracticeWorld, file: string): () => void {
  const kept = read(file);
  if (kept) takeOver(world, kept);
  let saved = kept?.day === today(world) ? stateOf(world) : '';
  const save = () => {
    const state = stateOf(world);
    if (state === saved) return;
    const now: KeptWorld = {
      day: today(world),
      records: new Map(world.organisations.map((each) => [each.profile.key, each.kept()])),
      databaseKeys: world.databaseKeys,
      blobs: world.blobs.stored,
    };
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(`${file}.new`, serialize(now));
    renameSync(`${file}.new`, file);
    saved = state;
  };
  const timer = setInterval(save, SAVE_INTERVAL_MS);
  return () => {
    clearInterval(timer);
    // A verdict that is still to come would be forgotten, and its session would wait for ever.
    world.delayedWork.finish();
    save();
  };
}

function read(file: string): KeptWorld | null {
  try {
    return deserialize(readFileSync(file));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      console.warn(`${file} can't be read, so the practice begins anew:`, error);
    }
    return null;
  }
}

function takeOver(world: PracticeWorld, { day, records, databaseKeys, blobs }: KeptWorld): void {
  const { clock, options } = world;
  for (const organisation of world.organisations) {
    const record = records.get(organisation.profile.key);
    if (record) organisation.takeOver(record);
    if (day !== today(world)) {
      addLaterDay(new SeedBuilder(organisation, options.settings.codeSystemDomain, clock));
    }
  }
  for (const [name, key] of databaseKeys) world.databaseKeys.set(name, key);
  for (const [name, blob] of blobs) world.blobs.stored.set(name, blob);
}

const today = (world: PracticeWorld): string => world.clock.at(0).toDateString();

/** Changes with everything that is kept. */
const stateOf = ({ organisations, databaseKeys, blobs }: PracticeWorld): string =>
  [
    ...organisations.map((organisation) => organisation.kept().lastVersion),
    ...databaseKeys.values(),
    blobs.stored.size,
  ].join();
