// The kind of a session's service, which decides the data that the session needs.
import { SERVICE_TYPE_CODES } from '../../../config/optionSets';
import type { ServiceKind } from '../../../shared/sessions/sessionStatusTypes';
import { optionLabel, type StoredOption } from '../../../shared/text/optionLabels';

/** By the server's names of the service types, spelling included. */
const SERVICE_KIND_BY_TYPE: Readonly<Record<string, ServiceKind>> = {
  DirectTreatment: 'directTreatment',
  DirectTreatmentbyBCBA: 'directTreatmentByBCBA',
  GroupBehaviorTreatment: 'groupBehaviorTreatment',
  GroupBehaviorTreatmentwithProtocolModification: 'groupBehaviorTreatmentWithProtocolModification',
  FamilyTraining: 'familyTraining',
  DirectionofTechnician: 'supervision',
  AdaptiveBehaviorTreatmentwithProtocolModification: 'supervision',
  InitialAssessment: 'assessment',
  FollowupAssessment: 'assessment',
  MultipleFamilyGroupTraining: 'nonDirectTreatment',
  FunctionalAnalysisofSevereMaladaptiveBehaviors: 'nonDirectTreatment',
  DirectTreamentofSevereMaladaptiveBehaviors: 'nonDirectTreatment',
  BehaviorIdentificationSupportingAssessment: 'nonDirectTreatment',
  NonBillable: 'nonBillable',
};

/** Only sessions of these kinds need recorded data to be complete. */
export const DIRECT_TREATMENT_KINDS: readonly string[] = ['directTreatment', 'directTreatmentByBCBA'];

/** A service type without a kind is given back as it is. */
export function toServiceKind(serviceType: StoredOption): ServiceKind | (string & {}) {
  if (serviceType == null || serviceType === '') return 'nonDirectTreatment';
  const label = optionLabel(serviceType, SERVICE_TYPE_CODES) ?? String(serviceType);
  return Object.hasOwn(SERVICE_KIND_BY_TYPE, label) ? (SERVICE_KIND_BY_TYPE[label] ?? label) : label;
}
