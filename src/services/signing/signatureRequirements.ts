// Which signatures a session's note asks for, and which of them must be there before the submit. The organisation sets
// them with the note's template; where that can't be read, the built-in ones apply.

import { featureFlagService } from '../../ground/flags/featureFlagService';
import { logger } from '../../ground/logger/logger';
import { loadConfiguredSections, loadTemplateSignatureRequirements } from '../../queries/notes/noteTemplates';
import type { StoredOption } from '../../shared/text/optionLabels';
import { sessionNotePersister } from '../notes/drafts/SessionNotePersister';
import { getTemplateType } from '../notes/template/noteTemplateType';
import { isConfigurableTemplateType, resolveNoteTemplate } from '../notes/template/resolveNoteTemplate';

const SIGNATURE_TYPES = ['service_provider_live', 'supervising_bcba', 'caregiver'] as const;

export interface SignatureRequirement {
  readonly type: (typeof SIGNATURE_TYPES)[number];
  readonly blocksSubmit: boolean;
}

export interface SignedSession {
  readonly encounterAssignmentId: string;
  readonly serviceType: StoredOption;
  readonly encounterClass: string | null | undefined;
}

export const DEFAULT_SIGNATURE_REQUIREMENTS: readonly SignatureRequirement[] = [
  { type: 'service_provider_live', blocksSubmit: true },
  { type: 'supervising_bcba', blocksSubmit: false },
  { type: 'caregiver', blocksSubmit: false },
];

const log = logger.child('signatureRequirements');

/** Never rejects. */
export async function resolveSignatureRequirements(
  session: SignedSession,
): Promise<readonly SignatureRequirement[]> {
  try {
    const templateId = await findTemplateId(session);
    const text = templateId && (await loadTemplateSignatureRequirements(templateId));
    return (text && parseSignatureRequirements(text)) || DEFAULT_SIGNATURE_REQUIREMENTS;
  } catch (error) {
    log.warn('could not read the signature requirements — the built-in signatures apply', error);
    return DEFAULT_SIGNATURE_REQUIREMENTS;
  }
}

/** The note's own template: the one that its draft was begun with, as long as that is of the session's kind. */
async function findTemplateId(session: SignedSession): Promise<string | null> {
  if (!featureFlagService.isEnabled('enableBrevanNoteTemplates')) return null;
  const { encounterAssignmentId, serviceType, encounterClass } = session;
  const templateType = getTemplateType(encounterClass, serviceType);
  if (!isConfigurableTemplateType(templateType)) return null;
  const draft = await sessionNotePersister.restoreDraft(encounterAssignmentId);
  if (draft?.templateId && draft.templateType === templateType) return draft.templateId;
  const template = await resolveNoteTemplate(serviceType, { encounterAssignmentId, templateType });
  const hasSections = template !== null && (await loadConfiguredSections(template.id)).length > 0;
  return hasSections ? template.id : null;
}

/** Null for a list that can't be right. An empty list asks for no signature. */
export function parseSignatureRequirements(text: string): SignatureRequirement[] | null {
  const stored: unknown = JSON.parse(text);
  if (!Array.isArray(stored)) return null;
  const requirements: SignatureRequirement[] = [];
  for (const entry of stored) {
    const { type, blocksSubmit } = Object(entry);
    if (typeof type !== 'string' || typeof blocksSubmit !== 'boolean') return null;
    const known = SIGNATURE_TYPES.find((candidate) => candidate === type);
    if (!known) continue;
    const isRepeated = requirements.some((requirement) => requirement.type === known);
    // A supervisor signs after the submit.
    if (isRepeated || (known === 'supervising_bcba' && blocksSubmit)) return null;
    requirements.push({ type: known, blocksSubmit });
  }
  return stored.length > 0 && requirements.length === 0 ? null : requirements;
}
