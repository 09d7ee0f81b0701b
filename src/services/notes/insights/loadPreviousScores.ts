// The score that each skill target had when it was last worked on, for the insights to compare with.

import { logger } from '../../../ground/logger/logger';
import { addsUp, FORMS, measureFormOfObservation } from '../../../shared/measures/MEASURES';
import { isTotalDurationType } from '../../../shared/time/durations';
import { type EarlierObservation, loadEarlierObservations } from './earlierObservations';
import type { InsightTarget } from './InsightTarget';
import { previousObservationValue } from './previousObservationValue';

const log = logger.child('SessionNoteTemplateService');

/** By target. One that was never worked on has none. */
export async function loadPreviousScores(
  learnerId: string,
  sessionStart: string,
  targets: readonly InsightTarget[],
): Promise<Map<string, number>> {
  const scores = new Map<string, number>();
  try {
    const targetIds = targets.map(({ id }) => id);
    const earlier = await loadEarlierObservations(learnerId, sessionStart, targetIds);
    for (const target of targets) {
      const observations = earlier.get(target.id);
      if (!observations) continue;
      const values: number[] = [];
      const sessions = new Set<string>();
      for (const observation of withTrialsTogether(observations)) {
        if (!isComparable(observation, target)) continue;
        const value = previousObservationValue(observation, target.ratePeriod);
        if (value === null) continue;
        values.push(value);
        sessions.add(observation.sessionKey);
      }
      const sum = values.reduce((total, value) => total + value, 0);
      // What was recorded in one session adds up, but the day may have had several.
      const parts = isSummedUp(target) ? sessions.size : values.length;
      scores.set(target.id, sum / Math.max(parts, 1));
    }
  } catch (error) {
    log.warn('Failed to load previous scores:', error);
  }
  return scores;
}

/** A target that was measured in another unit then says nothing of how it goes now: ten counts are no 10%. */
function isComparable({ codeId }: EarlierObservation, { formOfMeasure }: InsightTarget): boolean {
  const form = measureFormOfObservation(codeId);
  return form !== null && FORMS[form].unit === FORMS[formOfMeasure].unit;
}

/** Older devices kept an observation for each trial: only all of them are a score. */
function withTrialsTogether(observations: readonly EarlierObservation[]): readonly EarlierObservation[] {
  const trials = observations.filter(
    ({ components, quantity, denominator }) =>
      components.length === 0 && quantity === null && denominator === 1,
  );
  const [first] = trials;
  if (!first) return observations;
  const numerator = trials.reduce((correct, trial) => correct + (trial.numerator ?? 0), 0);
  const others = observations.filter((observation) => !trials.includes(observation));
  return [...others, { ...first, numerator, denominator: trials.length }];
}

const isSummedUp = ({ formOfMeasure, formOfMeasureDetail }: InsightTarget): boolean =>
  addsUp(FORMS[formOfMeasure].unit, isTotalDurationType(formOfMeasureDetail));
