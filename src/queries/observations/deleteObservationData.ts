import { deleteRow, deleteRowsOf, type QueuedWriter } from '../queuedWrites';

/** The entries of an observation with the answers to their steps. From the answers up: a queued delete still finds the session through its parents. */
export async function deleteObservationEntries(tx: QueuedWriter, observationId: string): Promise<void> {
  const entries = await tx.executeSql<{ id: string }>(
    'SELECT id FROM msemr_observationcomponent WHERE msemr_observation_id = ?',
    [observationId],
  );
  await deleteRowsOf(
    tx,
    'kvt_goaltargetobservation',
    'kvt_observationcomponent_id',
    entries.map(({ id }) => id),
  );
  for (const { id } of entries) await deleteRow(tx, 'msemr_observationcomponent', id);
}

export async function deleteObservationData(tx: QueuedWriter, observationId: string): Promise<void> {
  await deleteObservationEntries(tx, observationId);
  await deleteRow(tx, 'msemr_observation', observationId);
}
