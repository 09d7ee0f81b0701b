// The office may move a session to a later day without knowing that it has begun, as on a device without a connection. Nobody
// but whoever holds it can tell, and what was recorded would be dated to a day that is still to come.
import { formatDate } from '../../../ground/dates/formatDates';
import { localDayStartMs } from '../../../shared/time/dates';
import { postRefusalNotice } from '../../sync/status/syncNotices';

const DAY = 'EEEE, MMM d';

/** What was told, as a sync brings the same row more than once. */
const toldMoves = new Set<string>();

export function tellOfMovedSession(id: string, begunAt: string, periodStart: string): void {
  const plannedDay = localDayStartMs(periodStart);
  const isMoved = localDayStartMs(begunAt) < plannedDay && plannedDay > Date.now();
  const move = `${id} ${periodStart}`;
  if (!isMoved || toldMoves.has(move)) return;
  toldMoves.add(move);
  postRefusalNotice(
    `Your session of ${formatDate(begunAt, DAY)} has been moved to ${formatDate(periodStart, DAY)}, although it had begun. ` +
      'What you recorded is kept. Please put its date right before it is submitted, or ask your agency to.',
  );
}
