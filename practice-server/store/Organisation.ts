// The record of one organisation: the rows of every table with their versions and modification
// times. Every change takes the next version of one growing counter.

import type { PracticeClock } from './PracticeClock';
import type { Value } from './storedValue';
import { TABLES, tableNamed, wireColumnsOf } from './tables';

export interface Row {
  id: string;
  version: number;
  createdAt: number;
  updatedAt: number;
  deleted: boolean;
  values: Record<string, Value>;
}

export interface OrganisationProfile {
  /** Short name, used in paths. */
  key: string;
  name: string;
  /** Identifies the organisation in requests; never contacted. */
  environmentUrl: string;
}

/** What outlives the server where a practice goes on. */
export interface KeptRecord {
  tables: Map<string, Map<string, Row>>;
  noteVersions: Map<string, number>;
  lastVersion: number;
}

export type WireRow = Record<string, Value>;

export class Organisation {
  readonly tables = new Map<string, Map<string, Row>>();
  flags: Record<string, boolean> = {};
  memberFlags = new Map<string, Record<string, boolean>>();
  /** Submits of each session; the number of its note's version. */
  noteVersions = new Map<string, number>();
  private lastVersion = 0;

  constructor(
    readonly profile: OrganisationProfile,
    private readonly clock: PracticeClock,
  ) {
    this.clear();
  }

  clear(): void {
    for (const name of TABLES.keys()) this.tables.set(name, new Map());
    this.flags = {};
    this.memberFlags.clear();
    this.noteVersions.clear();
    // Versions of an earlier run stay below those of this one.
    this.lastVersion = Math.max(this.lastVersion, Date.now());
  }

  kept(): KeptRecord {
    const { tables, noteVersions, lastVersion } = this;
    return { tables, noteVersions, lastVersion };
  }

  /** Rows that are new since stay. */
  takeOver({ tables, noteVersions, lastVersion }: KeptRecord): void {
    for (const [name, rows] of tables) {
      for (const [id, row] of rows) this.tables.get(name)?.set(id, row);
    }
    for (const [id, version] of noteVersions) this.noteVersions.set(id, version);
    this.lastVersion = Math.max(this.lastVersion, lastVersion);
  }

  rows(table: string): Map<string, Row> {
    const rows = this.tables.get(table);
    if (!rows) throw new Error(`Unknown table ${table}`);
    return rows;
  }

  /** The row, unless it is deleted. */
  find(table: string, id: Value | undefined): Row | undefined {
    if (typeof id !== 'string') return undefined;
    const row = this.tables.get(table)?.get(id.toLowerCase());
    return row?.deleted ? undefined : row;
  }

  live(table: string): Row[] {
    return [...this.rows(table).values()].filter((row) => !row.deleted);
  }

  /** Stores values that are already in stored form; columns that are missing stay as they were. */
  put(table: string, id: string, values: Record<string, Value>): Row {
    const now = this.clock.now();
    const rows = this.rows(table);
    const known = rows.get(id);
    const row: Row =
      known && !known.deleted
        ? { ...known, values: { ...known.values, ...values } }
        : {
            id,
            version: 0,
            createdAt: now,
            updatedAt: now,
            deleted: false,
            values: { statecode: 0, ...values },
          };
    row.version = ++this.lastVersion;
    row.updatedAt = now;
    rows.set(id, row);
    return row;
  }

  /** Makes all rows look as if they had been written that much earlier. */
  age(ms: number): void {
    for (const rows of this.tables.values()) {
      for (const row of rows.values()) {
        row.createdAt -= ms;
        row.updatedAt -= ms;
      }
    }
  }

  remove(table: string, id: string): void {
    const row = this.rows(table).get(id);
    if (!row || row.deleted) return;
    this.rows(table).set(id, {
      ...row,
      deleted: true,
      version: ++this.lastVersion,
      updatedAt: this.clock.now(),
    });
  }

  assignmentsOf(encounterId: string): Row[] {
    return this.live('kvt_encounterassignment').filter((row) => row.values.kvt_encounter_id === encounterId);
  }

  hasData(sessionId: string): boolean {
    return this.live('msemr_observation').some((row) => row.values.kvt_encounterservice_id === sessionId);
  }

  /** The person's row, by the e-mail address of a sign-in. */
  contactByEmail(email: string): Row | undefined {
    return this.live('contact').find((row) => row.values.emailaddress1 === email);
  }

  /** The first lookup among the values whose row does not exist. */
  missingLookup(table: string, values: Record<string, Value>): { t: string; id: string } | null {
    const { columns } = tableNamed(table);
    for (const column in values) {
      const value = values[column];
      const target = columns.get(column)?.lookup;
      if (!target || typeof value !== 'string') continue;
      const tables = target === 'any table' ? [...this.tables.keys()] : [target.table];
      if (!tables.some((name) => this.find(name, value))) {
        return { t: target === 'any table' ? column : target.table, id: value };
      }
    }
    return null;
  }
}

/** Most rows share their time with the one before. */
let lastText = { time: 0, text: '' };

function iso(time: number): string {
  if (lastText.time !== time) lastText = { time, text: new Date(time).toISOString() };
  return lastText.text;
}

/** A row as clients read it: every column by name, the version as text. */
export function wireRow(table: string, row: Row): WireRow {
  return Object.fromEntries(
    wireColumnsOf(tableNamed(table)).map((column) => [column, wireValue(row, column)]),
  );
}

export function wireValue(row: Row, column: string): Value {
  switch (column) {
    case 'id':
      return row.id;
    case 'version':
      return String(row.version);
    case 'createdat':
      return iso(row.createdAt);
    case 'updatedat':
      return iso(row.updatedAt);
    case 'deleted':
      return row.deleted;
    default:
      return row.values[column] ?? null;
  }
}

/** The weak entity tag of a version, as the record tables write it. */
export function etagOf(version: number): string {
  return `W/"${Buffer.from(`'${version}'`).toString('base64')}"`;
}

/** The version that digits or an entity tag name; null for the tag of a row that was never synced. */
export function versionOf(value: unknown): number | null {
  const text = typeof value === 'number' ? String(value) : value;
  if (typeof text !== 'string') return null;
  if (/^\d+$/.test(text)) return Number(text);
  const quoted = /^(?:W\/)?"([^"]*)"$/.exec(text)?.[1];
  const digits = quoted && /^'(\d+)'$/.exec(Buffer.from(quoted, 'base64').toString())?.[1];
  return digits && Number(digits) > 0 ? Number(digits) : null;
}
