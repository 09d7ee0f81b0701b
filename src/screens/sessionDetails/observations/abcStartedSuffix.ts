import type { AbcSessionObservation } from '../../../services/dataCollection/abc/abcObservations';
import { formatTime } from '../../../shared/formatDates';

/** Empty when the start isn't known. */
export const abcStartedSuffix = ({ startedAtIso }: Pick<AbcSessionObservation, 'startedAtIso'>): string =>
  startedAtIso ? ` · started ${formatTime(startedAtIso)}` : '';
