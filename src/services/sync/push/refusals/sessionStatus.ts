import { columnCoercersOf } from '../../../../database/tables/columnCoercers';

const toLabel = columnCoercersOf('kvt_encounterassignment')('statuscode');

/** The label of a session's status, whether it is given as label or code; null for none. */
export function sessionStatusLabel(status: unknown): string | null {
  const label = toLabel(status);
  return typeof label === 'string' && label !== '' ? label : null;
}
