// Other programs may store only the sum of what they recorded for a target in a session. Before the first entry joins such
// a sum it becomes entries itself: the summary is scored anew from its entries, and the sum would be lost. Should the sum
// have entries after all, which come later, they take the places of these (`replaceSplitEntries`).

import { nameBasedGuid } from '../../../ground/ids/nameBasedGuid';
import { type QueuedWriter, updateFields } from '../../../queries/queuedWrites';
import { idsEqual } from '../../../shared/ids/idsEqual';
import type { StoredSum } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';
import type { MeasuredTarget } from '../TargetListItem';
import { insertEntry, NO_VALUES } from './summaryObservation';

interface Sum extends StoredSum {
  readonly recordedAt: string | null;
}

/** Two devices that split the same sum make the same entries. */
export const splitEntryId = (summaryId: string, sequence: number): string =>
  nameBasedGuid(String(sequence), summaryId);

/** How many entries it made, which are numbered from 1; 0 when there was no sum. */
export async function splitSum(tx: QueuedWriter, summaryId: string, target: MeasuredTarget): Promise<number> {
  const measure = measureOf(target);
  const [sum] = await tx.executeSql<Sum>(
    `SELECT msemr_valuerationumeratorvalue AS numerator, msemr_valueratiodenominatorvalue AS denominator,
       msemr_valuetypequantityvalue AS quantity, msemr_effectivetypedatetime AS recordedAt
     FROM msemr_observation o WHERE id = ? AND COALESCE(msemr_valuetypequantityvalue, 1) <> 0
       AND lower(msemr_code_id) = ? AND NOT EXISTS (
         SELECT 1 FROM msemr_observationcomponent c WHERE c.msemr_observation_id = o.id)`,
    [summaryId, measure.summaryCode(target)],
  );
  const entries = sum ? measure.entriesOfSum(sum) : [];
  for (const [index, values] of entries.entries()) {
    const sequence = index + 1;
    await insertEntry(tx, 'msemr_observationcomponent', splitEntryId(summaryId, sequence), {
      msemr_observation_id: summaryId,
      kvt_sequence: sequence,
      msemr_valuedatetime: sum?.recordedAt,
      ...measure.entryValues(values),
      statuscode: 'Completed',
    });
  }
  // Until the end of the session the time of a sum would pass for that of all entries, however many there are by then.
  if (entries.length > 0 && measure.entry === 'episode') {
    await updateFields(tx, 'msemr_observation', summaryId, NO_VALUES);
  }
  return entries.length;
}

/** Null for what is no sum that was split. */
export async function lastSplitEntryId(tx: QueuedWriter, summaryId: string): Promise<string | null> {
  const entries = await tx.executeSql<{ id: string; sequence: number }>(
    `SELECT id, kvt_sequence AS sequence FROM msemr_observationcomponent
     WHERE msemr_observation_id = ? ORDER BY kvt_sequence DESC`,
    [summaryId],
  );
  return entries.find(({ id, sequence }) => idsEqual(id, splitEntryId(summaryId, sequence)))?.id ?? null;
}
