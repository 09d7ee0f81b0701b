// Before a narrative is saved: has another device saved one that the clinician has not seen? Only they can tell which of
// the two counts.
import { getObservationDataForEncounters } from '../../../queries/sessions/sessionDataState';
import { collapseWhitespace } from '../../../shared/observations/observationNotes';
import type { SessionNoteModel } from './SessionNoteModel';

/** The stored narrative that saving this text would lose, or null. */
export async function findUnseenNarrative(note: SessionNoteModel, text: string): Promise<string | null> {
  const found = await getObservationDataForEncounters([note.sessionId], []);
  const stored = found.get(note.sessionId)?.narrativeText ?? '';
  // The server may keep white space in another form.
  const known = ['', note.state.seenNarrative, text].map(collapseWhitespace);
  return known.includes(collapseWhitespace(stored)) ? null : stored;
}
