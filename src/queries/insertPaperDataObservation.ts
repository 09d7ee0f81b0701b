// Stores a value that was recorded on paper during a session.
import { databaseService } from '../database/databaseService';
import { formOfMeasureConceptSql } from './clinicalSql';
import { requirePerformerId } from './observations';
import { insertRow, inTransaction } from './queuedWrites';
import { signedInUserId } from './signedInUser';

export interface PaperDataObservationInput {
  /** A new id. */
  readonly id: string;
  readonly encounterAssignmentId: string;
  readonly targetId: string;
  readonly formOfMeasure: string;
  /** As typed. */
  readonly value: string;
  readonly observedDateIso: string;
}

/** Asks for no push: a sheet's values are stored one after another. */
export async function insertPaperDataObservation(input: PaperDataObservationInput): Promise<void> {
  const { id, encounterAssignmentId, targetId, value, observedDateIso } = input;
  const now = new Date().toISOString();
  const quantity = Number.parseFloat(value);
  const fields = {
    kvt_encounterservice_id: encounterAssignmentId,
    kvt_target_id: targetId,
    msemr_code_id: await readMeasureConcept(targetId),
    msemr_valuetypequantityvalue: Number.isFinite(quantity) ? quantity : null,
    kvtemr_valuetext: value,
    kvt_performer_id: requirePerformerId(signedInUserId()),
    msemr_status: 'final',
    msemr_effectivetypedatetime: observedDateIso,
  };
  await inTransaction((tx) => insertRow(tx, 'msemr_observation', id, fields, now));
}

/** The target's form of measure; of a target without one any other of its measures. */
async function readMeasureConcept(targetId: string): Promise<string | null> {
  const [measure] = await databaseService.executeSql<{ id: string }>(
    `SELECT measure.id FROM kvtemr_goaltarget detail
     JOIN msemr_codeableconcept measure ON measure.id = detail.kvtemr_measure_id
     WHERE detail.kvtemr_goalid_id = ? ORDER BY ${formOfMeasureConceptSql('measure')} DESC LIMIT 1`,
    [targetId],
  );
  return measure?.id ?? null;
}
