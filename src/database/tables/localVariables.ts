// One text value per name, kept in the account's database and never synchronized; among them which session runs
// on this device.
import { SESSION_STATUS_CODES } from '../../config/optionSets';
import { logger } from '../../ground/logger/logger';
import { sqlLowerIn, withOptionSetCodes } from '../../shared/text/sqlText';
import type { SqlRunner } from '../base/types';
import { InProgressAdoption } from './InProgressAdoption';

/** Names the session that runs on this device. */
export const IN_PROGRESS_SESSION = 'InProgressSessionId';

const CREATE_TABLE = `CREATE TABLE IF NOT EXISTS AppLocalVariable (
  variable_name TEXT PRIMARY KEY NOT NULL,
  variable_value TEXT NOT NULL
)`;

const log = logger.child('DatabaseService.web');

export async function createLocalVariableTable(db: SqlRunner): Promise<void> {
  await db.executeSql(CREATE_TABLE);
}

export class LocalVariables {
  private readonly adoption: InProgressAdoption;

  constructor(private readonly db: SqlRunner) {
    this.adoption = new InProgressAdoption(db);
  }

  /** Waits for no other write where the table is there. */
  async ensureAppSessionsTable(): Promise<void> {
    try {
      const found = await this.db.executeSql("SELECT 1 FROM sqlite_master WHERE name = 'AppLocalVariable'");
      if (found.length === 0) await createLocalVariableTable(this.db);
    } catch (error) {
      log.warn('ensureAppSessionsTable skipped:', error);
    }
  }

  async getLocalVariable(name: string): Promise<string | null> {
    const [row] = await this.db.executeSql<{ variable_value: string }>(
      'SELECT variable_value FROM AppLocalVariable WHERE variable_name = ?',
      [name],
    );
    return row?.variable_value ?? null;
  }

  async setLocalVariable(name: string, value: string): Promise<void> {
    await this.db.executeSql(
      'INSERT OR REPLACE INTO AppLocalVariable (variable_name, variable_value) VALUES (?, ?)',
      [name, value],
    );
  }

  async deleteLocalVariable(name: string): Promise<void> {
    await this.db.executeSql('DELETE FROM AppLocalVariable WHERE variable_name = ?', [name]);
  }

  /**
   * The session that this device runs, as long as it is still in progress; else the practitioner's own session
   * of today that is; else an empty text.
   */
  async getInProgressSessionId(practitionerId?: string | null): Promise<string> {
    const marked = await this.getLocalVariable(IN_PROGRESS_SESSION);
    if (marked && (await this.isInProgress(marked))) return marked;
    return practitionerId ? this.adoption.find(practitionerId) : '';
  }

  async setInProgressSessionId(sessionId: string): Promise<void> {
    await this.setLocalVariable(IN_PROGRESS_SESSION, sessionId);
  }

  /** With an id, only the marker of that session goes, and the device remembers that it left the session. */
  async clearInProgressSessionId(sessionId?: string | null): Promise<void> {
    if (!sessionId) return this.deleteLocalVariable(IN_PROGRESS_SESSION);
    await this.adoption.markLeft(sessionId);
    await this.db.executeSql('DELETE FROM AppLocalVariable WHERE variable_name = ? AND variable_value = ?', [
      IN_PROGRESS_SESSION,
      sessionId,
    ]);
  }

  /** The template of a recurring series never counts as a session. */
  private async isInProgress(sessionId: string): Promise<boolean> {
    const status = sqlLowerIn('ea.statuscode', withOptionSetCodes(SESSION_STATUS_CODES, ['InProgress']));
    const rows = await this.db.executeSql(
      `SELECT ea.id FROM kvt_encounterassignment ea
       JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id
       WHERE ea.id = ? AND ${status}
         AND COALESCE(CAST(e.kvt_scheduletype AS TEXT), '') NOT IN ('RecurringEncounter', '606210000')`,
      [sessionId],
    );
    return rows.length > 0;
  }
}
