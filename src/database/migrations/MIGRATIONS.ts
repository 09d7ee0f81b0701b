import { logger } from '../../ground/logger/logger';
import { quoteIdentifier } from '../base/quoteIdentifier';
import { selectRows, tableExists } from '../base/schemaProbes';
import { moveCommentReadStateOntoComments } from '../repairs/moveCommentReadStateOntoComments';
import {
  manualObservationDateRepairSql,
  repairDuplicatedExclusionTrails,
} from '../repairs/observationRepairs';
import { repairPreliminaryObservations } from '../repairs/repairPreliminaryObservations';
import { restoreTemplateServiceTypeCodes } from '../repairs/restoreTemplateServiceTypeCodes';
import { ensureObservationSessionCodeIndex } from '../tables/appLocalSchema';
import type { Migration } from './Migration';
import { m04ConditionObservations } from './m04ConditionObservations';
import { m07LifecycleLabels } from './m07LifecycleLabels';
import { m15SubmitConfirmation } from './m15SubmitConfirmation';
import { m26FloatOptionCodes } from './m26FloatOptionCodes';
import { m39RearmParkedCreates } from './m39RearmParkedCreates';

/** What version 13 drops. */
const EXCLUSION_TABLES = [
  'observation_analysis_exclusion',
  'observation_analysis_exclusion_event',
  'kvtemr_provenance',
];

/**
 * Every migration in the order of its number. A number that is missing here never had work of its own. Longer work
 * has a file of its own. An entry that was released stays as it is. The tables and columns that came with a number are
 * there before its work begins: the descriptions of the tables name it.
 */
export const MIGRATIONS: readonly Migration[] = [
  // Phase change rules gain the name of their condition.
  { version: 2 },
  // Statuses of observations take the spelling of the option set.
  {
    version: 3,
    run: (connection) =>
      connection.executeSql(
        // Readers know an excluded observation by this one spelling.
        `UPDATE msemr_observation
         SET msemr_status = CASE msemr_status WHEN 'EnteredInError' THEN 'entered-in-error' ELSE LOWER(msemr_status) END
         WHERE msemr_status IN ('Final', 'Preliminary', 'Registered', 'Amended', 'Corrected', 'Cancelled',
           'EnteredInError', 'Unknown')`,
        [],
      ),
  },
  m04ConditionObservations,
  // Rows that the server had marked deleted leave the device.
  {
    version: 5,
    run: async (connection) => {
      const tables = await selectRows<{ name: string }>(
        connection,
        `SELECT name FROM sqlite_master WHERE type = 'table'
           AND substr(name, 1, 7) <> 'sqlite_' AND substr(name, 1, 1) <> '_'`,
      );
      for (const { name } of tables) {
        try {
          await connection.executeSql(`DELETE FROM ${quoteIdentifier(name)} WHERE Deleted = 1`, []);
        } catch {
          // Tables of this device only have no such mark.
        }
      }
    },
  },
  // Looking up a session's observations by code becomes fast.
  { version: 6, run: ensureObservationSessionCodeIndex },
  m07LifecycleLabels,
  // Each user's comments are tracked from a known time on.
  { version: 8 },
  // Manual entries that were dated by a bare day move to the start of that day in local time.
  {
    version: 9,
    run: (connection) => connection.executeSql(manualObservationDateRepairSql(0), []),
  },
  // Exclusions from analysis stand in the observations themselves; their tables and queued changes go.
  {
    version: 13,
    run: async (connection) => {
      for (const table of EXCLUSION_TABLES) await connection.executeSql(`DROP TABLE IF EXISTS ${table}`, []);
      if (!(await tableExists(connection, '__pending_changes'))) return;
      await connection.executeSql('DELETE FROM __pending_changes WHERE tableName IN (?, ?, ?)', [
        ...EXCLUSION_TABLES,
      ]);
    },
  },
  // The session note is kept as it stood when it was signed.
  { version: 14 },
  m15SubmitConfirmation,
  // Confirmations that were made up at once take the time at which the session was submitted.
  {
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
  },
  // Encounters of a series name their parent.
  { version: 17 },
  // The number was given out; its work is gone.
  { version: 18 },
  // Observations with enough trials that were left preliminary become final.
  { version: 19, run: repairPreliminaryObservations },
  // The same repair over whatever was left preliminary since.
  { version: 20, run: repairPreliminaryObservations },
  // The number was given out; its work is gone.
  { version: 21 },
  // Whether a condition change belongs into the narrative stands in its note text; the table goes.
  {
    version: 22,
    run: (connection) =>
      connection.executeSql('DROP TABLE IF EXISTS local_condition_change_narrative_inclusion', []),
  },
  // Audit lines of exclusions that had been written twice are removed.
  {
    version: 23,
    run: repairDuplicatedExclusionTrails,
  },
  // Benefits say whether they require an assignment.
  {
    version: 24,
    repull: { kvt_insuranceplanbenefit: 'kvt_requiresassignment' },
  },
  // Databases whose re-pull of the benefits had not brought the column fetch them once more.
  { version: 25, repull: { kvt_insuranceplanbenefit: 'kvt_requiresassignment' } },
  m26FloatOptionCodes,
  // The organisation's note templates are kept on the device.
  { version: 27 },
  // Who has read a comment is written into the comment.
  { version: 28, run: moveCommentReadStateOntoComments },
  // Concepts have an order; trials and observations hold texts.
  { version: 29, repull: { msemr_codeableconcept: 'kvt_sequence' } },
  // Fetches the note templates for the tables that stand ready for them.
  {
    version: 30,
    repull: {
      kvt_sessionnotetemplate: null,
      kvt_templateservicetype: null,
      kvt_section: null,
      kvt_sectionfield: null,
    },
  },
  // Templates are assigned by procedure code and payer.
  {
    version: 31,
    repull: { kvt_templateassignment: null, kvt_insuranceplanbenefit: 'kvt_procedurecode_id' },
  },
  // Templates name their service type by code again.
  {
    version: 32,
    run: async (connection) => {
      const restored = await restoreTemplateServiceTypeCodes(connection);
      if (restored === 0) return;
      logger.child('migrations').info(`migration 32: restored ${restored} template service-type code(s)`);
    },
  },
  // Learners gain gender and school, coverages the subscriber.
  {
    version: 33,
    repull: { contact: 'gendercode', msemr_coverage: 'msemr_subscriberid' },
  },
  // Signed notes name the template and revision that they were written with.
  { version: 34 },
  // Fetches the texts of the care-team notes.
  { version: 35, repull: { annotation: null } },
  // Template fields choose the parts of the data that they show.
  { version: 36, repull: { kvt_sectionfield: null } },
  // Fetches coverages with their plans, payers and billing rules.
  {
    version: 37,
    repull: {
      msemr_coverage: 'msemr_subscriberid',
      kvtemr_insuranceplan: null,
      account: null,
      kvt_insuranceplanbillingrequirement: null,
    },
  },
  m39RearmParkedCreates,
  // Template sections and fields carry prompts.
  { version: 40, repullIfNotOwed: { kvt_section: null, kvt_sectionfield: null } },
  // Template fields carry a sentence, signed notes their structured narrative.
  {
    version: 41,
    repullIfNotOwed: { kvt_sectionfield: null },
  },
  // Planned activities name their practitioner.
  {
    version: 43,
    repull: { msemr_careplanactivity: 'kvtemr_practitioner_id' },
  },
  // Signature drawings wait on the device until they are uploaded.
  { version: 44 },
  // Fetches the sessions anew.
  { version: 45, repullIfNotOwed: { kvt_encounterassignment: null } },
  // Templates say which signatures a note needs.
  { version: 47, repullIfNotOwed: { kvt_sessionnotetemplate: null } },
  // Coverages and what belongs to them are fetched once more where nothing owes them yet.
  {
    version: 48,
    repullIfNotOwed: {
      msemr_coverage: 'msemr_subscriberid',
      kvtemr_insuranceplan: null,
      account: null,
      kvt_insuranceplanbillingrequirement: null,
    },
  },
  // Fetches the care teams with the people and roles in them.
  {
    version: 49,
    repullIfNotOwed: {
      msemr_careteam: null,
      msemr_careteamparticipant: null,
      msemr_practitionerrole: null,
      msemr_practitionerrolecode: null,
      contact: null,
    },
  },
  // Signature uploads remember why the server refused them.
  { version: 50 },
  // Signature uploads remember when they were first refused.
  { version: 51 },
  // Fetches the code systems, the library and the locations.
  {
    version: 52,
    repullIfNotOwed: {
      kvtemr_codesystem: null,
      kvtemr_codesystemconcept: null,
      msemr_codeableconcept: null,
      msemr_plandefinitiongoal: null,
      msemr_plandefinitiongoaltarget: null,
      msemr_location: null,
    },
  },
  // Fetches the people anew.
  { version: 53, repullIfNotOwed: { contact: null } },
  // Resolved sync conflicts wait on the device until they are uploaded.
  { version: 54 },
  // Signatures keep where and on what they were captured, on this device only.
  { version: 55 },
  // Phase change rules gain comparison, basis and providers; phase changes can wait to be applied.
  { version: 56, repullIfNotOwed: { kvt_phasechangecriteria: null } },
  // Encounters keep the UTC offset of their place.
  { version: 57, repull: { msemr_encounter: 'kvt_utcoffset' } },
  // The server serves these tables in a wider scope: what was pulled before is incomplete.
  {
    version: 58,
    repullIfNotOwed: {
      msemr_coverage: null,
      kvtemr_insuranceplan: null,
      account: null,
      kvt_insuranceplanbillingrequirement: null,
      msemr_careteam: null,
      msemr_careteamparticipant: null,
      msemr_practitionerrole: null,
      msemr_practitionerrolecode: null,
      contact: null,
      kvtemr_codesystem: null,
      kvtemr_codesystemconcept: null,
      msemr_codeableconcept: null,
      msemr_plandefinitiongoal: null,
      msemr_plandefinitiongoaltarget: null,
      msemr_location: null,
    },
  },
  // Sessions keep where they began and ended, and the way between.
  { version: 59, repull: { kvt_encounterassignment: 'kvt_location_id' } },
  // Phase change rules can count steps and restart prompting.
  {
    version: 60,
    repullIfNotOwed: { kvt_phasechangecriteria: null, kvt_goallifecycleactivity: null },
  },
  // Template fields choose the details that they show.
  { version: 61, repullIfNotOwed: { kvt_sectionfield: null } },
  // Templates are assigned by service as well.
  { version: 62, repullIfNotOwed: { kvt_templateassignment: null } },
  // Fetches the care-team notes.
  { version: 63, repull: { kvt_careteamnote: null } },
  // Fetches the authorizations, and the care-team notes where nothing owes them yet.
  { version: 64, repullIfNotOwed: { kvtemr_authorization: null, kvt_careteamnote: null } },
  // Signed note versions wait on the device until the server has them.
  { version: 65 },
  // Waiting note versions say what they were signed for.
  { version: 66 },
  // Fetches the fields of the client profile.
  {
    version: 67,
    repull: { kvt_clientfieldsection: null, kvt_clientfielddefinition: null, kvt_clientfieldvalue: null },
  },
];

export const DB_SCHEMA_VERSION = Math.max(...MIGRATIONS.map(({ version }) => version));
