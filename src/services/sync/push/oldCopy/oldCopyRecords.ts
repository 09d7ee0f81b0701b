// What an old copy itself remembers of its push: which changes are being sent, were sent, or are held for support. A
// later pass, also after a restart or in another window, goes on from there.

import type { SqlCommand } from '../../../../database/base/types';
import type { OldCopyHandle } from '../../../../database/custody/oldCopySession';

export type OldCopyHoldReason =
  /** A phase change of the record waits in the copy. */
  | 'phase-change-pair'
  | 'clinical-delete'
  | 'no-base'
  | 'no-local-row'
  | 'no-version'
  | 'version-disagrees'
  | 'no-base-clinical'
  | 'unverifiable-id'
  | 'no-server-row'
  | 'version-moved'
  | 'row-exists'
  /** An earlier send may have landed, and nothing proves either. */
  | 'outcome-unknown'
  | 'not-acknowledged'
  | 'conflict'
  | 'refused';

export interface OldCopyRecord {
  /** The queued change's id, or "signature:" and the attestation's. */
  changeId: string;
  state: 'sending' | 'sent' | 'held';
  reason: OldCopyHoldReason | null;
  attempts: number;
  /** For a signature that failed, when it is tried again. */
  at: string;
}

const TABLE = '__old_copy_push';

/** A mark that couldn't be written ends the pass: without it the next one wouldn't know what was sent. */
export class OldCopyWriteFailed extends Error {
  override readonly name = 'OldCopyWriteFailed';

  constructor(readonly writeError: unknown) {
    super('an old copy write failed');
  }
}

export async function readOldCopyRecords(copy: OldCopyHandle): Promise<Map<string, OldCopyRecord>> {
  if (!(await oldCopyTableExists(copy, TABLE))) {
    await copy.write([
      [
        `CREATE TABLE IF NOT EXISTS ${TABLE} (changeId TEXT PRIMARY KEY, state TEXT NOT NULL, reason TEXT,
           attempts INTEGER NOT NULL DEFAULT 0, at TEXT NOT NULL)`,
        [],
      ],
    ]);
  }
  const records = await copy.db.executeSql<OldCopyRecord>(`SELECT * FROM ${TABLE}`);
  return new Map(records.map((record) => [record.changeId, record]));
}

export function writeOldCopyRecord(
  changeId: string,
  state: OldCopyRecord['state'],
  { reason = null, attempts = 0, at = new Date().toISOString() }: Partial<OldCopyRecord> = {},
): SqlCommand {
  return [
    `INSERT OR REPLACE INTO ${TABLE} (changeId, state, reason, attempts, at) VALUES (?, ?, ?, ?, ?)`,
    [changeId, state, reason, attempts, at],
  ];
}

export async function oldCopyTableExists({ db }: OldCopyHandle, name: string): Promise<boolean> {
  const found = await db.executeSql("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?", [name]);
  return found.length > 0;
}
