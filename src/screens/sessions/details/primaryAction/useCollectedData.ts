/*
 * Joins two sources into one yes or no: the targets listed on the screen and, for a treatment
 * only, the observations in storage.
 */
import { assignmentHas1OrMoreObservations } from '../../../../queries/sessions/sessionDataState';
import type { SessionTargetList } from '../observations/sessionTargetList';
import { useReadValue } from '../useReadValue';
import type { SessionFacts } from '../useSessionFacts';

/** Whether anything was really recorded in the session: the statement that nothing happened doesn't count. */
export function useCollectedData(
  { session, isTreatment }: SessionFacts,
  { targets }: SessionTargetList,
): boolean {
  const { id, class: encounterClass, status } = session;
  const hasStoredData = useReadValue(
    isTreatment ? [id, encounterClass, status].join('|') : null,
    async () => (await assignmentHas1OrMoreObservations(id)) === true,
    false,
  );
  // A confirmed zero is passed over, but another target with observations still makes this true.
  const isListed = targets.some(({ hasObservations, confirmedZero }) => hasObservations && !confirmedZero);
  return isListed || (isTreatment && hasStoredData);
}
