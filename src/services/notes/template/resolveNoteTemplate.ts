// Chooses the organisation's note template for a session: the one assigned to its payer and procedure, or the one of its
// kind of service.

import { featureFlagService } from '../../../ground/flags/featureFlagService';
import {
  type ConfiguredTemplateRow,
  loadAssignedTemplate,
  loadConfiguredTemplate,
} from '../../../queries/notes/noteTemplates';
import { type StoredOption, serviceTypeCode } from '../../../shared/text/optionLabels';
import type { NoteTemplateType } from './noteTemplateType';

export interface NoteTemplateContext {
  readonly encounterAssignmentId: string;
  readonly templateType: NoteTemplateType;
}

/** `kvt_templatetype` of the kinds that an organisation can configure. */
export const TEMPLATE_TYPE_CODES: Readonly<Partial<Record<NoteTemplateType, number>>> = {
  directTreatment: 862590000,
  supervision: 862590001,
  familyTraining: 862590002,
  assessment: 862590003,
};

export const isConfigurableTemplateType = (type: NoteTemplateType): boolean => type in TEMPLATE_TYPE_CODES;

export async function resolveNoteTemplate(
  serviceType: StoredOption,
  { encounterAssignmentId, templateType }: NoteTemplateContext,
): Promise<ConfiguredTemplateRow | null> {
  const typeCode = TEMPLATE_TYPE_CODES[templateType];
  if (typeCode === undefined) return null;
  if (featureFlagService.isEnabled('enableTemplateAssignmentByPayerCode')) {
    const byService = featureFlagService.isEnabled('enableTemplateAssignmentByService');
    return loadAssignedTemplate(encounterAssignmentId, typeCode, byService);
  }
  const serviceCode = serviceTypeCode(serviceType);
  return serviceCode === null ? null : loadConfiguredTemplate(serviceCode);
}
