// Stores values that were recorded on paper during a session.
import { databaseService } from '../../database/databaseService';
import { presentTime } from '../../ground/platform/serverClock';
import { leadingNumber } from '../../shared/text/typedText';
import { formOfMeasureConceptSql } from '../clinicalSql';
import { changeAndSend, insertRow } from '../queuedWrites';
import { signedInUserId } from '../signedInUser';
import { requirePerformerId } from './observations';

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

/** For callers outside this program. */
export const insertPaperDataObservation = (input: PaperDataObservationInput): Promise<void> =>
  insertPaperData([input]);

/** All of them or none: a value that is corrected after a failure must not stand beside the first one. */
export async function insertPaperData(inputs: readonly PaperDataObservationInput[]): Promise<void> {
  const now = presentTime().toISOString();
  const performerId = requirePerformerId(signedInUserId());
  const measures = await Promise.all(inputs.map(({ targetId }) => readMeasureConcept(targetId)));
  await changeAndSend(async (tx) => {
    for (const [index, input] of inputs.entries()) {
      const { id, encounterAssignmentId, targetId, value, observedDateIso } = input;
      const fields = {
        kvt_encounterservice_id: encounterAssignmentId,
        kvt_target_id: targetId,
        msemr_code_id: measures[index],
        msemr_valuetypequantityvalue: leadingNumber(value),
        kvtemr_valuetext: value,
        kvt_performer_id: performerId,
        msemr_status: 'final',
        msemr_effectivetypedatetime: observedDateIso,
      };
      await insertRow(tx, 'msemr_observation', id, fields, now);
    }
  });
}

/** The target's form of measure; of a target without one any other of its measures. */
async function readMeasureConcept(targetId: string): Promise<string | null> {
  const [measure] = await databaseService.executeSql<{ id: string }>(
    `SELECT measure.id FROM kvtemr_goaltarget detail
     JOIN msemr_codeableconcept measure ON measure.id = detail.kvtemr_measure_id
     WHERE detail.kvtemr_goalid_id = ?
     ORDER BY ${formOfMeasureConceptSql('measure')} DESC, detail.kvt_sequence, detail.id LIMIT 1`,
    [targetId],
  );
  return measure?.id ?? null;
}
