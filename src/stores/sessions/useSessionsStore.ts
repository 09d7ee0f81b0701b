// The sessions store: the practitioner's sessions of the period that the calendar shows, and the session that runs on this
// device. The actions come with the files beside this one; so far only the fields are there.
import { create } from 'zustand';
import { initialSessionsFields, type SessionsState } from './SessionsState';

export const useSessionsStore = create<SessionsState>()(
  () => ({ ...initialSessionsFields(), isLoading: true }) as SessionsState,
);
