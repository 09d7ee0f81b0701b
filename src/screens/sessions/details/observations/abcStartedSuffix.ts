import { formatTime } from '../../../../ground/dates/formatDates';
import type { AbcSessionObservation } from '../../../../services/behaviors/abcObservations';

/** Empty when the start isn't known. */
export const abcStartedSuffix = ({ startedAtIso }: Pick<AbcSessionObservation, 'startedAtIso'>): string =>
  startedAtIso ? ` · started ${formatTime(startedAtIso)}` : '';
