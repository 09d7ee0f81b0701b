// What one recorded item of a target is called.
import type { TargetListItem } from '../../../services/dataCollection/TargetListItem';
import type { MeasureDetail } from '../../../shared/scores';

/**
 * Measures without an entry are counted in trials.
 */
const NOUNS: Partial<Record<MeasureDetail, readonly [ofSkill: string, ofBehavior: string]>> = {
  count: ['Count', 'Occurrence'],
  rate_session_duration: ['Count', 'Occurrence'],
  duration_total: ['Occurrence', 'Occurrence'],
  duration_average: ['Occurrence', 'Occurrence'],
  rate_observation_period: ['Occurrence', 'Occurrence'],
};

export function itemNoun({
  type,
  formOfMeasureDetail,
}: Pick<TargetListItem, 'type' | 'formOfMeasureDetail'>) {
  // Any type other than 'behavior' takes the skill's word: under count, a behavior has an
  // "Occurrence" and a skill a "Count", while duration_total gives "Occurrence" for both.
  const [ofSkill, ofBehavior] = NOUNS[formOfMeasureDetail] ?? ['Trial', 'Trial'];
  return type === 'behavior' ? ofBehavior : ofSkill;
}
