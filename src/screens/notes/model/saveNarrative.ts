// Saves the narrative of a session, and with its first narrative makes the session ready to submit; a declined one is
// handed in again with each. Nothing is written for an account that is no longer the one in whose window the note was opened.
import { Alert } from 'react-native';
import { getAccountKey } from '../../../ground/environment/environments';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { ask } from '../../../ground/platform/ask';
import {
  saveOtherIndividualsPresentObservation,
  saveSessionNarrativeObservation,
} from '../../../queries/notes/sessionNotes';
import { getAssignmentIdById, getAssignmentStatusForEncounter } from '../../../queries/sessions/sessions';
import { isAccountRemoved, wipedSince } from '../../../services/accounts/records/accountMarks';
import type { NoteResponses } from '../../../services/notes/fields/noteResponses';
import { runSessionWrite } from '../../../services/sessions/runSessionWrite';
import {
  isClosedAssignment,
  isSessionOpen,
  resolveDisplayStatus,
} from '../../../services/sessions/status/sessionStatusRules';
import { collapseWhitespace } from '../../../shared/observations/observationNotes';
import { toAssignmentStatusName } from '../../../shared/text/optionLabels';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { SUBMITTED_TEXT } from './decideNoteView';
import { otherIndividualsPresent } from './otherIndividuals';
import { findUnseenNarrative } from './replacedNarrative';
import type { SessionNoteModel } from './SessionNoteModel';
import { sessionNoteLog as log } from './sessionNoteLog';

export interface SavedNarrative {
  readonly text: string;
  /** Of what came from configured sections. */
  readonly outline: string | null;
  /** Given when the sections were answered in the sheet. */
  readonly responses?: NoteResponses;
  /** The form lists who was present. */
  readonly hasParticipants: boolean;
}

/** Why nothing was written: the session is submitted, or the clinician has to be asked about the stored narrative first. */
type Obstacle = 'submitted' | { readonly unseen: string };

const SLOW_COMMAND_MS = 10_000;
const SHOWN_LENGTH = 120;

/** False when nothing was saved; the user knows why then, unless the account is gone. */
export async function saveNarrative(note: SessionNoteModel, narrative: SavedNarrative): Promise<boolean> {
  const { sessionId } = note;
  if (!isAccountOpen(note)) {
    log.warn("handleNarrativeSaved: the note's account changed or was removed; not committing it");
    return false;
  }
  let obstacle: Obstacle | null;
  try {
    if (!(await getAssignmentIdById(sessionId))) {
      throw new Error('Encounter assignment not found locally — cannot save session narrative');
    }
    obstacle = await runInTurn(() => writeNarrative(note, narrative));
  } catch (error) {
    log.warn('saveSessionNarrativeObservation failed', error);
    Alert.alert(
      'Save Failed',
      'The session note could not be saved to the local database. Please try saving again before submitting.',
      [{ text: 'OK' }],
    );
    return false;
  }
  if (obstacle === 'submitted') {
    Alert.alert('Save Failed', SUBMITTED_TEXT, [{ text: 'OK' }]);
    return false;
  }
  if (obstacle) {
    if (!(await askToReplace(obstacle.unseen, narrative.text))) return false;
    note.show({ seenNarrative: obstacle.unseen });
    // Much may have happened before the answer.
    return saveNarrative(note, narrative);
  }
  const { setSessionNarrative } = useSessionsStore.getState();
  setSessionNarrative(sessionId, narrative.text, narrative.outline ?? undefined);
  const isEdit = note.state.mode === 'narrativeView';
  log.note(isEdit ? 'edit: saved' : 'review: saved');
  const { text: narrativeText, responses } = narrative;
  await note.acceptSaved({ narrativeText, ...(responses && { responses }) });
  return true;
}

function isAccountOpen({ drafts }: SessionNoteModel): boolean {
  const { accountKey, askedAt } = drafts.owner;
  return getAccountKey() === accountKey && !wipedSince(accountKey, askedAt) && !isAccountRemoved(accountKey);
}

function askToReplace(stored: string, text: string): Promise<boolean> {
  return ask(
    'Replace Session Note?',
    `The session note was changed in the meantime. It says “${quoteDifference(stored, text)}”\n\n` +
      'If you replace it, that text will be lost.',
    [
      { text: 'Keep Editing', answer: false, style: 'cancel' },
      { text: 'Replace', answer: true, style: 'destructive' },
    ],
  );
}

/** All notes of one form begin alike: what is stored is quoted from the first word on that the new text has otherwise. */
function quoteDifference(stored: string, text: string): string {
  const words = collapseWhitespace(stored).split(' ');
  const newWords = collapseWhitespace(text).split(' ');
  const first = Math.max(
    words.findIndex((word, index) => word !== newWords[index]),
    0,
  );
  const rest = words.slice(first).join(' ');
  const quote = rest.length > SHOWN_LENGTH ? `${rest.slice(0, SHOWN_LENGTH).trimEnd()}…` : rest;
  return first > 0 ? `…${quote}` : quote;
}

async function runInTurn<T>(write: () => Promise<T>): Promise<T> {
  const slow = setTimeout(() => {
    const context = { waitedMs: SLOW_COMMAND_MS };
    log.warn('session note save still waiting for the encounter command queue', context);
  }, SLOW_COMMAND_MS);
  try {
    return await runSessionWrite(() => {
      clearTimeout(slow);
      return write();
    });
  } finally {
    clearTimeout(slow);
  }
}

async function writeNarrative(note: SessionNoteModel, narrative: SavedNarrative): Promise<Obstacle | null> {
  const { sessionId, session } = note;
  // The account may have changed while other commands ran.
  if (!isAccountOpen(note)) throw new Error("The note's account is no longer open; it was not saved.");
  // The session shown here may not tell yet that another device, or the command before this one, has closed it.
  const stored = await getAssignmentStatusForEncounter(sessionId);
  const isOpen = isSessionOpen(resolveDisplayStatus(session)) && !isClosedAssignment(stored?.statuscode);
  const { userId } = useAuthStore.getState();
  const obstacles: Obstacle[] = [];
  const isFirst = await saveSessionNarrativeObservation(
    sessionId,
    narrative.text,
    session.startDate,
    userId,
    narrative.outline,
    async () => {
      obstacles.push(...(await findObstacles(note, narrative.text)));
      return obstacles.length === 0;
    },
  );
  if (obstacles[0]) return obstacles[0];
  const { markReadyToSubmit, handInAgain } = useSessionsStore.getState();
  const handIn = isFirst ? markReadyToSubmit : handInAgain;
  if (isOpen) handIn(sessionId);
  if (note.state.mode === 'noteForm' && narrative.hasParticipants) await writeOtherIndividuals(note, userId);
  return null;
}

async function findObstacles(note: SessionNoteModel, text: string): Promise<Obstacle[]> {
  const stored = await getAssignmentStatusForEncounter(note.sessionId);
  if (toAssignmentStatusName(stored?.statuscode) === 'Submitted') return ['submitted'];
  const unseen = await findUnseenNarrative(note, text);
  return unseen === null ? [] : [{ unseen }];
}

async function writeOtherIndividuals(
  { sessionId, session, state }: SessionNoteModel,
  userId: string | null,
): Promise<void> {
  if (!featureFlagService.isEnabled('enableOtherIndividualsPresentRecord')) return;
  const names = otherIndividualsPresent(state.participants, state.templateType, session);
  try {
    await saveOtherIndividualsPresentObservation(sessionId, names, session.startDate, userId);
  } catch (error) {
    log.warn('saveOtherIndividualsPresentObservation failed', error);
  }
}
