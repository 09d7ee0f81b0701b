import type { Session } from '../../../src/services/sessions/list/Session';

/** A session as screens show it: Mia's, from 9 to 10 UTC, unless told otherwise. */
export const listedSession = (fields: Partial<Session> = {}): Session => ({
  id: 'session',
  startDate: '2026-03-11T09:00:00.000Z',
  endDate: '2026-03-11T10:00:00.000Z',
  status: 'scheduled',
  baseStatus: 'scheduled',
  class: 'directTreatment',
  patientId: 'mia',
  patientName: 'Mia Stone',
  patientFirstName: 'Mia',
  patientLastName: 'Stone',
  isTelecare: false,
  telehealthAllowed: false,
  startLatitude: null,
  ...fields,
});
