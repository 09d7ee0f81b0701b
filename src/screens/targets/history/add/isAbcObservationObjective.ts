import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { measureFormOfCode } from '../../../../shared/measures/MEASURES';

/** The objective's data are antecedents and consequences, and the user works with those. */
export function isAbcObservationObjective(formOfMeasure: string | null | undefined): boolean {
  return measureFormOfCode(formOfMeasure) === 'abc' && featureFlagService.isEnabled('enableAbcObservation');
}
