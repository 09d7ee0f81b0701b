// What every part of the note tab needs of the note that is shown.
import { createContext, useContext } from 'react';
import type { SessionDataSentences } from '../../../services/notes/narrative/sessionDataSentences';
import type { ConfiguredSection } from '../../../services/notes/template/configuredNoteTemplate';
import type { SessionInsights } from '../insights/SessionInsightsList';
import type { NoteState } from './NoteState';
import type { SessionNoteModel } from './SessionNoteModel';
import type { CollectedData } from './sessionDataItems';

export interface ShownNote {
  /** Names the tab among all that show the note. */
  readonly tabId: string;
  readonly note: SessionNoteModel;
  readonly state: NoteState;
  /** Of the configured template, as the form has them; none without one. */
  readonly sections: readonly ConfiguredSection[];
  readonly insights: SessionInsights;
  readonly collected: CollectedData;
  /** What the note can print of the session. */
  readonly items: SessionDataSentences;
}

export const NoteContext = createContext<ShownNote | null>(null);

export function useShownNote(): ShownNote {
  const shown = useContext(NoteContext);
  if (!shown) throw new Error('This part of a session note stands outside the note tab');
  return shown;
}
