// Which kind of note a session gets: told by its service type, or failing that by its encounter class.
import { SERVICE_TYPE_CODES } from '../../../config/optionSets';
import { DIRECT_TREATMENT_ENCOUNTER_CLASSES } from '../../../config/sessionCodes';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { optionLabel, type StoredOption } from '../../../shared/text/optionLabels';

/** "noTemplate" is a plain narrative. */
export type NoteTemplateType =
  'directTreatment' | 'supervision' | 'familyTraining' | 'assessment' | 'noTemplate';

/**
 * Keyed by the labels that optionLabel returns, which have to match letter by letter. Services
 * with a plain note are listed too, because a label without an entry makes getTemplateType throw.
 */
const TYPE_OF_SERVICE: Readonly<Record<string, NoteTemplateType>> = {
  DirectTreatment: 'directTreatment',
  DirectTreatmentbyBCBA: 'directTreatment',
  GroupBehaviorTreatment: 'directTreatment',
  GroupBehaviorTreatmentwithProtocolModification: 'directTreatment',
  DirectionofTechnician: 'supervision',
  AdaptiveBehaviorTreatmentwithProtocolModification: 'supervision',
  FamilyTraining: 'familyTraining',
  InitialAssessment: 'assessment',
  FollowupAssessment: 'assessment',
  Undefined: 'noTemplate',
  MultipleFamilyGroupTraining: 'noTemplate',
  FunctionalAnalysisofSevereMaladaptiveBehaviors: 'noTemplate',
  DirectTreamentofSevereMaladaptiveBehaviors: 'noTemplate',
  BehaviorIdentificationSupportingAssessment: 'noTemplate',
  NonBillable: 'noTemplate',
};

/**
 * Holds names as well as digits, since classes come in both forms. A class without an entry gets
 * "noTemplate" instead of an error.
 */
const TYPE_OF_CLASS: Readonly<Record<string, NoteTemplateType>> = {
  direct_treatment: 'directTreatment',
  '1': 'directTreatment',
  supervision: 'supervision',
  '2': 'supervision',
  family_training: 'familyTraining',
  familyTraining: 'familyTraining',
  '3': 'familyTraining',
  assessment: 'assessment',
  '4': 'assessment',
};

/** Throws for a service type that it doesn't know. */
export function getTemplateType(
  encounterClass: string | null | undefined,
  serviceType: StoredOption,
): NoteTemplateType {
  // The class counts only without a service type: class 'supervision' with service 862590002 gives
  // 'directTreatment'.
  const type = serviceType ? typeOfService(serviceType) : typeOfClass(encounterClass ?? '');
  // Checked after both routes have joined, so the flag governs assessments whichever way they were
  // found.
  const isSwitchedOff = type === 'assessment' && !featureFlagService.isEnabled('enableAssessmentSessionNote');
  return isSwitchedOff ? 'noTemplate' : type;
}

function typeOfService(serviceType: StoredOption): NoteTemplateType {
  // A value without a label becomes '', which is no key of the table and so ends in the error
  // below.
  const label = optionLabel(serviceType, SERVICE_TYPE_CODES) ?? '';
  // The own-key check keeps inherited names such as 'constructor' from passing as a service.
  const type = Object.hasOwn(TYPE_OF_SERVICE, label) ? TYPE_OF_SERVICE[label] : undefined;
  // Without a label the stored value itself is named, as in "Unhandled ProductServiceType: 5".
  if (!type) throw new Error(`Unhandled ProductServiceType: ${label || serviceType}`);
  return type;
}

function typeOfClass(encounterClass: string): NoteTemplateType {
  // Asked before the table: 'groupBehaviorTreatment' has no entry there and gets its treatment
  // note from this set.
  if (DIRECT_TREATMENT_ENCOUNTER_CLASSES.has(encounterClass)) return 'directTreatment';
  return (Object.hasOwn(TYPE_OF_CLASS, encounterClass) && TYPE_OF_CLASS[encounterClass]) || 'noTemplate';
}
