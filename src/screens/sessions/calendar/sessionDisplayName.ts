/*
 * Picks the name a session is shown with, the patient's unless the provider's is asked for.
 */
import type { Session } from '../../../services/sessions/list/Session';

/** Whose name a session is shown with. */
export type NameMode = 'patient' | 'provider';

const NO_PROVIDER = '—';

export function sessionDisplayName(session: Session, nameMode: NameMode = 'patient'): string {
  if (nameMode === 'provider') return session.providerName ?? NO_PROVIDER;
  const { patientFirstName, patientName, patientLastName } = session;
  // patientName steps in for an empty first name too; with no names the result is empty.
  return [patientFirstName || patientName, patientLastName].filter(Boolean).join(' ').trim();
}
