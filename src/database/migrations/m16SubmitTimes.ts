import { tableExists } from '../base/schemaProbes';
import type { Migration } from './Migration';

/** Confirmations that were made up at once take the time at which the session was submitted. */
export const m16SubmitTimes: Migration = {
  version: 16,
  run: async (connection) => {
    if (!(await tableExists(connection, 'kvt_encounterassignment'))) return;
    const submittedOn = `(SELECT strftime('%Y-%m-%dT%H:%M:%fZ', ea.kvt_submittedon)
       FROM kvt_encounterassignment ea WHERE ea.id = session_submit_confirmation.assignmentId)`;
    await connection.executeSql(
      `UPDATE session_submit_confirmation SET submittedOn = ${submittedOn} WHERE ${submittedOn} IS NOT NULL`,
      [],
    );
  },
};
