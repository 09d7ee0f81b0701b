// Learners in developmental programmes are assessed with a plain note, unless the organisation configured a template for
// the assessment.

import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import { isDirSession } from '../../../queries/learners/authorizations';
import type { StoredOption } from '../../../shared/text/optionLabels';
import type { SessionNoteDraft } from '../drafts/sessionNoteDrafts';
import { getTemplateType } from './noteTemplateType';
import { loadConfiguredNoteTemplate } from './sessionNoteSectionConfigService';
import { templateFromDraft } from './templateSnapshot';

export interface AssessedSession {
  readonly encounterAssignmentId: string;
  readonly encounterClass: string | null | undefined;
  readonly serviceType: StoredOption;
}

const log = logger.child('dirAssessmentNote');

/** False also when it can't be read. */
export function readIsDirClient(sessionId: string): Promise<boolean> {
  // A failed read only leads to a warning, and the false it gives makes usesDirAssessmentNote
  // choose against the plain note.
  return isDirSession(sessionId).catch((error) => {
    log.warn('DIR client read failed', error);
    return false;
  });
}

/**
 * The checks run from cheap to costly. The draft is passed as a function so that it is read only
 * for an assessment of such a client with the flag on.
 */
export async function usesDirAssessmentNote(
  session: AssessedSession,
  isDirClient: boolean,
  readDraft: () => Promise<SessionNoteDraft | null>,
): Promise<boolean> {
  if (!isDirClient || !isAssessment(session)) return false;
  // With the flag off no configured template can count, so the plain note is used without reading
  // the draft or the configuration.
  if (!featureFlagService.isEnabled('enableBrevanNoteTemplates')) return true;
  // A draft that can't be read counts as no draft, and the configured template decides. A draft
  // that already carries an assessment template settles the matter before that.
  const draft = await readDraft().catch(() => null);
  if (templateFromDraft(draft, 'assessment')) return false;
  const { encounterAssignmentId, serviceType } = session;
  const context = { encounterAssignmentId, templateType: 'assessment' } as const;
  // A failure to load the template is not caught here and reaches the caller.
  return (await loadConfiguredNoteTemplate(serviceType, context)) === null;
}

function isAssessment({ encounterClass, serviceType }: AssessedSession): boolean {
  try {
    return getTemplateType(encounterClass, serviceType) === 'assessment';
  } catch {
    // A session whose template type can't be determined is treated as no assessment.
    return false;
  }
}
