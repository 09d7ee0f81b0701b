/*
 * Checks two cases where the view or kind of a note rests on incomplete knowledge: an observation
 * read that answers neither true nor false, and a service type without a known kind of note.
 */
import { expect, it, vi } from 'vitest';
import * as sessionDataState from '../../../queries/sessions/sessionDataState';
import type { Session } from '../../../services/sessions/list/Session';
import { decideNoteView, templateTypeOf } from './decideNoteView';

it.each([
  [true, 'noteForm'],
  [false, 'empty'],
  [null, 'noteForm'],
])('the note of a treatment whose data answer %s shows as %s', async (hasData, view) => {
  vi.spyOn(sessionDataState, 'assignmentHas1OrMoreObservations').mockResolvedValue(hasData);
  const session = { status: 'incomplete', startDate: '2030-01-01' } as Session;
  // With collected observations set to true, the mocked read would never be asked.
  const inputs = { session, hasCollectedObservations: false, isOwner: true, hasTemplates: false };
  expect(await decideNoteView('session', inputs, 'directTreatment')).toBe(view);
});

it('the note of a service that is newer than the application is one text', () => {
  expect(templateTypeOf({ serviceType: 862590099 } as Session, false)).toBe('noTemplate');
});
