// Before a narrative is saved: has another device saved one that the clinician has not seen? Only they can tell which of
// the two counts.
import { databaseService } from '../../../database/databaseService';
import { ask } from '../../../services/accounts/signIn/ask';
import { collapseWhitespace } from '../../../shared/observations/observationNotes';
import type { SessionNoteModel } from './SessionNoteModel';

const SHOWN_LENGTH = 120;

/** The stored narrative that saving this text would lose, or null. */
export async function findUnseenNarrative(note: SessionNoteModel, text: string): Promise<string | null> {
  const found = await databaseService.getObservationDataForEncounters([note.sessionId], []);
  const stored = found.get(note.sessionId)?.narrativeText ?? '';
  // The server may keep white space in another form.
  const known = ['', note.state.seenNarrative, text].map(collapseWhitespace);
  return known.includes(collapseWhitespace(stored)) ? null : stored;
}

export function askToReplace(narrative: string): Promise<boolean> {
  const text = collapseWhitespace(narrative);
  const start = text.length > SHOWN_LENGTH ? `${text.slice(0, SHOWN_LENGTH).trimEnd()}…` : text;
  return ask(
    'Replace Session Note?',
    `The note of this session was changed on another device in the meantime. It begins with “${start}”\n\n` +
      'If you replace it, that text will be lost.',
    [
      { text: 'Keep Editing', answer: false, style: 'cancel' },
      { text: 'Replace', answer: true, style: 'destructive' },
    ],
  );
}
