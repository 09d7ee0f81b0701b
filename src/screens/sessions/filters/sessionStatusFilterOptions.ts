/*
 * Pairs the statuses of a fixed list with their labels once, when the module loads, so that the
 * rows and the search work on the same text.
 */
import { getSessionStatusLabel } from '../../../components/icons/sessionStatusDisplay';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';

/**
 * A status left out here gets no row and is not part of "Select all".
 */
const OFFERED: readonly SessionStatus[] = [
  'scheduled',
  'in-progress',
  'incomplete',
  'ready-to-submit',
  'submitted',
  'pending-validation',
  'validating',
  'declined',
  'canceled',
  'inactive',
  'error',
];

/** The statuses that the filters offer, in their order. */
export const SESSION_STATUS_FILTER_OPTIONS: readonly {
  readonly value: SessionStatus;
  readonly label: string;
}[] = OFFERED.map((value) => ({ value, label: getSessionStatusLabel(value) }));
