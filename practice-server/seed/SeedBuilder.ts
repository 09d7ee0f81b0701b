// Writes synthetic rows by name: "@name" in a value stands for the id of the row with that name,
// and moments are given as days from today with a local time.

import type { Organisation } from '../store/Organisation';
import type { PracticeClock } from '../store/PracticeClock';
import { storedValue, type Value } from '../store/storedValue';
import { tableNamed } from '../store/tables';
import { FIXED_CONCEPTS, FIXED_ROWS } from './fixedIds';
import { guidFromName } from './guids';

export type SeedValues = Record<string, Value | undefined>;

export class SeedBuilder {
  /** Ids of the rows so far, by name. */
  readonly ids: Record<string, string> = {};

  constructor(
    readonly organisation: Organisation,
    readonly codeSystemDomain: string,
    private readonly clock: PracticeClock,
  ) {}

  id(name: string): string {
    const known = this.ids[name] ?? FIXED_CONCEPTS[name] ?? FIXED_ROWS[name];
    return known ?? guidFromName(`${this.organisation.profile.key}/${name}`);
  }

  add(table: string, name: string, values: SeedValues): string {
    const id = this.id(name);
    this.ids[name] = id;
    this.addWithId(table, id, values);
    return id;
  }

  /** Gives a row that is still to come an id that does not follow from its name. */
  reserve(name: string, id: string): void {
    this.ids[name] = id;
  }

  /** For rows whose id follows a rule of its own. */
  addWithId(table: string, id: string, values: SeedValues): void {
    const { columns } = tableNamed(table);
    const stored: Record<string, Value> = {};
    for (const name in values) {
      const value = values[name];
      if (value === undefined || value === null) continue;
      const column = columns.get(name);
      if (!column) throw new Error(`${table} has no column ${name}`);
      const isName = typeof value === 'string' && value.startsWith('@');
      stored[name] = isName ? this.id(value.slice(1)) : storedValue(column, value);
    }
    // A row that was changed since goes back to what it was.
    this.organisation.rows(table).delete(id);
    this.organisation.put(table, id, stored);
  }

  /** A moment in UTC; `day` counts from today, `time` is local. */
  at(day: number, time?: string): string {
    return isoText(this.clock.at(day, time));
  }

  /** A moment relative to now. */
  fromNow(minutes: number): string {
    const minute = Math.floor(this.clock.now() / 60_000) + minutes;
    return isoText(new Date(minute * 60_000));
  }
}

const isoText = (date: Date) => date.toISOString().replace('.000Z', 'Z');
