// The tables that exist on this device only, the note templates, and the columns that clinical tables gained over
// time. A fresh database runs every step once; an older one gets each through its migration. Steps may run again.

import { errorMessage } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { ensureColumn } from '../base/ensureColumn';
import type { ResultSetConnection } from '../base/types';

export type SchemaStep = (connection: ResultSetConnection) => Promise<void>;

const SERVER_COLUMNS =
  'version TEXT, CreatedAt DATETIME, UpdatedAt DATETIME, Deleted BOOLEAN, statecode TEXT';

export const ensureConditionName = columns({ kvt_phasechangecriteria: { kvt_conditionname: 'TEXT' } });

/** Makes the look-up of a session's observations by code fast; no result depends on it. */
export const ensureObservationSessionCodeIndex: SchemaStep = async (connection) => {
  try {
    await connection.executeSql(
      `CREATE INDEX IF NOT EXISTS idx_msemr_observation_encounterservice_code
         ON msemr_observation(kvt_encounterservice_id, msemr_code_id)`,
      [],
    );
  } catch (error) {
    logger
      .child('migrationSchema')
      .warn('observation index create failed (perf-only, continuing):', errorMessage(error));
  }
};

export const ensureCommentTracking = statements(
  'CREATE TABLE IF NOT EXISTS __bt_comment_tracking_state (userId TEXT PRIMARY KEY, initializedAt TEXT NOT NULL)',
);

export const ensureSignedSnapshot = statements(
  `CREATE TABLE IF NOT EXISTS session_note_signed_snapshot (
     assignmentId TEXT PRIMARY KEY NOT NULL, narrativeText TEXT NOT NULL, signedAt TEXT NOT NULL,
     signedByName TEXT, locationName TEXT, locationStreet TEXT, locationCity TEXT, locationState TEXT,
     locationZip TEXT, startLatitude REAL, startLongitude REAL, endLatitude REAL, endLongitude REAL,
     createdAt TEXT NOT NULL)`,
);

export const ensureSnapshotTemplate = columns({
  session_note_signed_snapshot: { templateId: 'TEXT', templateRevision: 'TEXT' },
});

export const ensureSnapshotNarrative = columns({ session_note_signed_snapshot: { narrativeJson: 'TEXT' } });

export const ensureSubmitConfirmation = statements(
  `CREATE TABLE IF NOT EXISTS session_submit_confirmation (
     assignmentId TEXT PRIMARY KEY NOT NULL, submittedOn TEXT NOT NULL, confirmedAt TEXT,
     lastCheckedAt TEXT, escalatedAt TEXT, checks INTEGER NOT NULL DEFAULT 0,
     repushes INTEGER NOT NULL DEFAULT 0)`,
);

export const ensureParentEncounter = columns({
  msemr_encounter: { msemr_encounterparentencounter_id: 'TEXT' },
});

export const ensureRequiresAssignment = columns({
  kvt_insuranceplanbenefit: { kvt_requiresassignment: 'BOOLEAN' },
});

export const ensureCodeSequenceAndValues = columns({
  msemr_codeableconcept: { kvt_sequence: 'INTEGER' },
  msemr_observationcomponent: { msemr_valuestring: 'TEXT' },
  msemr_observation: { msemr_comment: 'TEXT' },
});

export const ensureLearnerAndCoverage = columns({
  contact: { gendercode: 'TEXT', kvt_schoolname: 'TEXT' },
  msemr_coverage: { msemr_subscriberid: 'TEXT' },
});

export const ensureActivityPractitioner = columns({
  msemr_careplanactivity: { kvtemr_practitioner_id: 'TEXT' },
});

// The generated columns repeat the id under the name that the server gives it.
export const ensureNoteTemplates = statements(
  `CREATE TABLE IF NOT EXISTS kvt_sessionnotetemplate (
     id TEXT PRIMARY KEY, kvt_name TEXT, kvt_templatecategory TEXT, kvt_templatetype TEXT,
     kvt_servicecode TEXT, kvt_headerfields TEXT, kvt_summaryinputs TEXT, kvt_summarysequence INTEGER,
     kvt_publishedon DATETIME, kvt_issystem BOOLEAN, kvt_signaturerequirements TEXT, statuscode TEXT,
     ${SERVER_COLUMNS},
     kvt_sessionnotetemplateid TEXT GENERATED ALWAYS AS (id) VIRTUAL)`,
  `CREATE TABLE IF NOT EXISTS kvt_templateservicetype (
     id TEXT PRIMARY KEY, kvt_name TEXT, kvt_template_id TEXT, kvt_servicetype TEXT, kvt_islocked BOOLEAN,
     ${SERVER_COLUMNS})`,
  `CREATE TABLE IF NOT EXISTS kvt_section (
     id TEXT PRIMARY KEY, kvt_name TEXT, kvt_regardingtype TEXT, kvt_regarding_id TEXT, kvt_systemkey TEXT,
     kvt_sequence INTEGER, kvt_candelete BOOLEAN, kvt_canrename BOOLEAN, kvt_canreorder BOOLEAN,
     kvt_hidefieldlabelwhensinglefield BOOLEAN, kvt_sectionprompt TEXT, ${SERVER_COLUMNS},
     kvt_sectionid TEXT GENERATED ALWAYS AS (id) VIRTUAL)`,
  `CREATE TABLE IF NOT EXISTS kvt_sectionfield (
     id TEXT PRIMARY KEY, kvt_section_id TEXT, kvt_name TEXT, kvt_sectionfieldtype TEXT,
     kvt_fieldoptions TEXT, kvt_sequence INTEGER, kvt_isrequired BOOLEAN, kvt_candelete BOOLEAN,
     kvt_canrename BOOLEAN, kvt_dataparts TEXT, kvt_fieldprompt TEXT, kvt_sentence TEXT,
     kvt_detailoptions TEXT, ${SERVER_COLUMNS},
     kvt_sectionfieldid TEXT GENERATED ALWAYS AS (id) VIRTUAL)`,
  `CREATE INDEX IF NOT EXISTS "IX_TemplateServiceType_ServiceType"
     ON kvt_templateservicetype(kvt_servicetype)`,
  'CREATE INDEX IF NOT EXISTS "IX_Section_RegardingId" ON kvt_section(kvt_regarding_id)',
  'CREATE INDEX IF NOT EXISTS "IX_SectionField_SectionId" ON kvt_sectionfield(kvt_section_id)',
);

export const ensureTemplateAssignment = steps(
  statements(
    `CREATE TABLE IF NOT EXISTS kvt_templateassignment (
       id TEXT PRIMARY KEY, kvt_name TEXT, kvt_template_id TEXT, kvt_payer_id TEXT,
       kvt_procedurecode_id TEXT, kvt_healthcareservice_id TEXT, ${SERVER_COLUMNS})`,
    `CREATE INDEX IF NOT EXISTS "IX_TemplateAssignment_ProcedureCode"
       ON kvt_templateassignment(kvt_procedurecode_id)`,
  ),
  columns({ kvt_insuranceplanbenefit: { kvt_procedurecode_id: 'TEXT' } }),
);

export const ensureFieldDataParts = columns({ kvt_sectionfield: { kvt_dataparts: 'TEXT' } });

export const ensurePrompts = columns({
  kvt_section: { kvt_sectionprompt: 'TEXT' },
  kvt_sectionfield: { kvt_fieldprompt: 'TEXT' },
});

export const ensureFieldSentence = columns({ kvt_sectionfield: { kvt_sentence: 'TEXT' } });

export const ensureSignatureUploadQueue = steps(
  statements(
    `CREATE TABLE IF NOT EXISTS signature_upload_queue (
       attestationId TEXT PRIMARY KEY NOT NULL, svg TEXT NOT NULL, attempts INTEGER NOT NULL DEFAULT 0,
       nextAttemptAt TEXT, createdAt TEXT NOT NULL, refusedAt TEXT, refusalCode TEXT, firstRefusedAt TEXT)`,
  ),
  columns({ signature_upload_queue: { refusalCode: 'TEXT', firstRefusedAt: 'TEXT' } }),
);

export const ensureSignatureRequirements = columns({
  kvt_sessionnotetemplate: { kvt_signaturerequirements: 'TEXT' },
});

export const ensureConflictQueue = statements(
  `CREATE TABLE IF NOT EXISTS sync_conflict_queue (
     id TEXT PRIMARY KEY NOT NULL, tableName TEXT NOT NULL, recordId TEXT NOT NULL,
     detectedOn TEXT NOT NULL, conflicts TEXT NOT NULL, deviceId TEXT,
     attempts INTEGER NOT NULL DEFAULT 0, nextAttemptAt TEXT, invalidAt TEXT)`,
);

/** Stays on the device: it is never pushed. */
export const ensureCaptureContext = columns({ kvt_attestation: { captureContext: 'TEXT' } });

export const ensurePhaseCriteriaAndQueue = steps(
  columns({
    kvt_phasechangecriteria: {
      kvt_plandefinitiongoal_id: 'TEXT',
      kvt_comparison: 'INTEGER',
      kvt_basis: 'INTEGER',
      kvt_minimumproviders: 'INTEGER',
    },
  }),
  statements(
    `CREATE TABLE IF NOT EXISTS pending_phase_change (
       id TEXT PRIMARY KEY NOT NULL, targetId TEXT NOT NULL, goalLine TEXT NOT NULL,
       historyLine TEXT NOT NULL, createdAt TEXT NOT NULL, attempts INTEGER NOT NULL DEFAULT 0,
       restartPrompt INTEGER NOT NULL DEFAULT 0, applied INTEGER NOT NULL DEFAULT 0)`,
  ),
);

export const ensureUtcOffset = columns({ msemr_encounter: { kvt_utcoffset: 'INTEGER' } });

export const ensureVisitLocations = columns({
  kvt_encounterassignment: {
    kvt_location_id: 'TEXT',
    kvt_endlocation_id: 'TEXT',
    kvt_mileage: 'REAL',
    kvt_mileagesource: 'INTEGER',
  },
});

export const ensureStepRules = columns({
  kvt_phasechangecriteria: { kvt_scoreused: 'INTEGER', kvt_promptreset: 'INTEGER' },
  kvt_goallifecycleactivity: { kvt_stepstaught: 'INTEGER' },
  kvt_goaltargetobservation: { kvt_promptlevel_id: 'TEXT' },
  pending_phase_change: {
    restartPrompt: 'INTEGER NOT NULL DEFAULT 0',
    applied: 'INTEGER NOT NULL DEFAULT 0',
  },
});

export const ensureDetailOptions = columns({ kvt_sectionfield: { kvt_detailoptions: 'TEXT' } });

export const ensureAssignmentService = columns({
  kvt_templateassignment: { kvt_healthcareservice_id: 'TEXT' },
});

export const ensureNoteVersionQueue = steps(
  statements(
    `CREATE TABLE IF NOT EXISTS session_note_version_pending (
       assignmentId TEXT PRIMARY KEY NOT NULL, submittedAt TEXT NOT NULL,
       attempts INTEGER NOT NULL DEFAULT 0, nextAttemptAt TEXT, reason TEXT)`,
  ),
  columns({ session_note_version_pending: { reason: 'TEXT' } }),
);

/** Every step in order, for a database that is built from nothing. */
export const ensureAppLocalSchema: SchemaStep = steps(
  ensureConditionName,
  ensureObservationSessionCodeIndex,
  ensureCommentTracking,
  ensureSignedSnapshot,
  ensureSnapshotTemplate,
  ensureSnapshotNarrative,
  ensureSubmitConfirmation,
  ensureParentEncounter,
  ensureRequiresAssignment,
  ensureCodeSequenceAndValues,
  ensureLearnerAndCoverage,
  ensureActivityPractitioner,
  ensureNoteTemplates,
  ensureTemplateAssignment,
  ensureFieldDataParts,
  ensurePrompts,
  ensureFieldSentence,
  ensureSignatureUploadQueue,
  ensureSignatureRequirements,
  ensureConflictQueue,
  ensureCaptureContext,
  ensurePhaseCriteriaAndQueue,
  ensureUtcOffset,
  ensureVisitLocations,
  ensureStepRules,
  ensureDetailOptions,
  ensureAssignmentService,
  ensureNoteVersionQueue,
);

function statements(...sql: string[]): SchemaStep {
  return async (connection) => {
    for (const statement of sql) await connection.executeSql(statement, []);
  };
}

function columns(byTable: Record<string, Record<string, string>>): SchemaStep {
  return async (connection) => {
    for (const [table, added] of Object.entries(byTable)) {
      for (const [column, type] of Object.entries(added)) await ensureColumn(connection, table, column, type);
    }
  };
}

function steps(...all: SchemaStep[]): SchemaStep {
  return async (connection) => {
    for (const step of all) await step(connection);
  };
}
