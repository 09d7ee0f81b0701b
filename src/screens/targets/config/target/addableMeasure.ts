import type { TargetConfigurationForm } from '../../../../queries/targets/targetConfigurationForm';

/** The form of measure by which new data are taken: discrete trials with a prompting workflow are answered by prompt level. */
export const addableMeasure = ({ formOfMeasure, isPrompting }: TargetConfigurationForm): string | null =>
  formOfMeasure === 'DTT' && isPrompting ? 'Prompt' : formOfMeasure;
