import { ABC_OBSERVATION_FOM_CODE } from '../../../../config/codeSystems';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { baseFormOfMeasure } from '../../../../shared/targets/measures';

/** The objective's data are antecedents and consequences, and the user works with those. */
export function isAbcObservationObjective(formOfMeasure: string | null | undefined): boolean {
  return (
    baseFormOfMeasure(formOfMeasure ?? '').toLowerCase() === ABC_OBSERVATION_FOM_CODE.toLowerCase() &&
    featureFlagService.isEnabled('enableAbcObservation')
  );
}
