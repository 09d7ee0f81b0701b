// What the note tab asks about a session's note: which kind it is, how it is presented, and what the session achieved.

import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import type { StoredOption } from '../../../shared/text/optionLabels';
import { loadCategorizedInsights } from '../insights/loadCategorizedInsights';
import { getTemplateType, type NoteTemplateType } from './noteTemplateType';

/** "empty": no note can be shown or written yet. */
export type NoteViewMode = 'canceled' | 'empty' | 'readOnly' | 'narrativeView' | 'noteForm';

export interface NoteState {
  readonly hasNarrative: boolean;
  readonly hasData: boolean;
  /** The session is the user's own; so unless stated otherwise. */
  readonly isOwner?: boolean;
  readonly templateType?: NoteTemplateType | null;
  /** The session's day has come. */
  readonly isDayReached?: boolean;
}

export const SessionNoteTemplateService = {
  getTemplateType,

  /** A session with the plain assessment note of developmental programmes has no template. */
  getSessionTemplateType(
    encounterClass: string | null | undefined,
    serviceType: StoredOption,
    usesDirAssessmentNote: boolean,
  ): NoteTemplateType {
    const type = getTemplateType(encounterClass, serviceType);
    return type === 'assessment' && usesDirAssessmentNote ? 'noTemplate' : type;
  },

  /** For callers outside this program. */
  isDirectTreatmentTemplate: (type: NoteTemplateType | null | undefined): boolean =>
    type === 'directTreatment',

  getViewMode(status: SessionStatus, note: NoteState): NoteViewMode {
    if (status === 'canceled') return 'canceled';
    if (status === 'draft' || !isNoteOpen(status, note)) return 'empty';
    const { hasNarrative, hasData, isOwner = true, templateType } = note;
    const isDirectTreatment = templateType === 'directTreatment';
    if (status === 'submitted') return isDirectTreatment && !(hasNarrative && hasData) ? 'empty' : 'readOnly';
    if (isOwner) return hasNarrative ? 'narrativeView' : 'noteForm';
    if (hasNarrative) return 'readOnly';
    if (isDirectTreatment) return 'empty';
    return isTemplated(templateType) ? 'noteForm' : 'readOnly';
  },

  loadCategorizedInsights,
};

/** A note that is written without data from the session. */
const isTemplated = (type: NoteTemplateType | null | undefined): boolean =>
  Boolean(type) && type !== 'directTreatment' && type !== 'noTemplate';

function isNoteOpen(
  status: SessionStatus,
  { hasData, templateType, isDayReached = false }: NoteState,
): boolean {
  if (isTemplated(templateType)) return isDayReached;
  if (status === 'submitted') return true;
  if (status === 'in-progress') return false;
  const hasBegun = status !== 'scheduled' || isDayReached || hasData;
  return hasBegun && (templateType !== 'directTreatment' || hasData);
}
