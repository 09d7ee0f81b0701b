// Which kind of note a session needs, and how the note is presented to this user.
import { assignmentHas1OrMoreObservations } from '../../../queries/sessions/sessionDataState';
import type { NoteTemplateType } from '../../../services/notes/template/noteTemplateType';
import {
  type NoteViewMode,
  SessionNoteTemplateService,
} from '../../../services/notes/template/SessionNoteTemplateService';
import type { Session } from '../../../services/sessions/list/Session';
import { type DateText, localDayStartMs } from '../../../shared/time/dates';
import { sessionNoteLog as log } from './sessionNoteLog';

export const SUBMITTED_TEXT = 'Session notes cannot be completed on submitted sessions.';

/** What the session details screen says about the session. */
export interface NoteInputs {
  readonly session: Session;
  readonly hasCollectedObservations: boolean;
  readonly isOwner: boolean;
  /** The organisation's note templates are switched on. */
  readonly hasTemplates: boolean;
}

export function templateTypeOf(session: Session, isPlainDirAssessment: boolean): NoteTemplateType {
  const { class: encounterClass, serviceType } = session;
  try {
    return SessionNoteTemplateService.getSessionTemplateType(
      encounterClass,
      serviceType,
      isPlainDirAssessment,
    );
  } catch (error) {
    // The organisation's services may be newer than the application.
    log.note('the session has no known kind of note:', error);
    return 'noTemplate';
  }
}

export async function decideNoteView(
  sessionId: string,
  { session, hasCollectedObservations, isOwner }: NoteInputs,
  templateType: NoteTemplateType,
): Promise<NoteViewMode> {
  const hasData = hasCollectedObservations || (await hasOtherData(sessionId, templateType));
  return SessionNoteTemplateService.getViewMode(session.status, {
    hasNarrative: Boolean(session.narrativeText?.trim()),
    hasData,
    isOwner,
    templateType,
    isDayReached: isDayReached(session.startDate),
  });
}

/** Only a direct treatment needs data before its note can be written. */
async function hasOtherData(sessionId: string, templateType: NoteTemplateType): Promise<boolean> {
  if (templateType === 'noTemplate') return false;
  if (templateType !== 'directTreatment') return true;
  // A read that fails must not keep the note from being written.
  return (await assignmentHas1OrMoreObservations(sessionId)) !== false;
}

function isDayReached(startDate: DateText): boolean {
  return Boolean(startDate) && localDayStartMs(startDate) <= Date.now();
}
