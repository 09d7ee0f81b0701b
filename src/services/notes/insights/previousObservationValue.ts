// The value of one earlier observation, in the unit of its kind: a count, a percentage, seconds or a rate.
import { DTT_YES_ID } from '../../../config/clinicalIds';
import { FORMS, measureFormOfObservation } from '../../../shared/measures/MEASURES';
import { settingsOfObservation } from '../../../shared/measures/settingsOfObservation';
import type { OptionalRatePeriod } from '../../../shared/targets/rates';
import type { EarlierComponent, EarlierObservation } from './earlierObservations';
import { percentHalfEven, roundHundredthsHalfEven } from './halfEvenRounding';

/** Null where there is nothing to compare with. `ratePeriod` is the target's of today, which may have been another one then. */
export function previousObservationValue(
  observation: EarlierObservation,
  ratePeriod: OptionalRatePeriod = settingsOfObservation(observation.codeId).ratePeriod,
): number | null {
  const { codeId, components } = observation;
  const quantity = whole(observation.quantity);
  const numerator = whole(observation.numerator);
  const denominator = whole(observation.denominator);
  const recordedSeconds = components.reduce((sum, { score }) => sum + (whole(score) ?? 0), 0);
  const form = measureFormOfObservation(codeId);
  const isCorrect = ({ answerId, score }: EarlierComponent) =>
    answerId === DTT_YES_ID || (form === 'prompt' && whole(score) === 1);

  switch (form && FORMS[form].unit) {
    case 'count':
      return components.length || quantity;
    case 'percent':
      if (quantity !== null) return quantity;
      // Of a task analysis single steps are right or wrong, not whole entries.
      return form === 'taskAnalysis' || components.length === 0
        ? percent(numerator, denominator)
        : percent(components.filter(isCorrect).length, components.length);
    case 'duration': {
      const isTotal = settingsOfObservation(codeId).durationType === 'TotalDuration';
      if (components.length === 0) return isTotal && !numerator ? 0 : (quantity ?? 0);
      return isTotal ? recordedSeconds : Math.trunc(recordedSeconds / components.length);
    }
    case 'rate': {
      if (observation.isOverSession || components.length === 0) {
        return previousRateValue(components.length || denominator, numerator, ratePeriod);
      }
      // All periods together, as the session was scored: an average of their rates could lie above it.
      const timed = components.filter(({ score, seconds }) => score !== null && seconds);
      const sumOf = (value: (component: EarlierComponent) => number | null) =>
        timed.reduce((sum, component) => sum + (value(component) ?? 0), 0);
      return previousRateValue(
        sumOf(({ score }) => whole(score)),
        sumOf(({ seconds }) => seconds),
        ratePeriod,
      );
    }
    case null:
      return null;
  }
}

const whole = (value: number | null): number | null => (value === null ? null : Math.trunc(value));

const percent = (part: number | null, total: number | null): number | null =>
  total !== null && total > 0 ? percentHalfEven(part ?? 0, total) : null;

function previousRateValue(
  count: number | null,
  seconds: number | null,
  ratePeriod: OptionalRatePeriod,
): number | null {
  if (!seconds || count === null) return null;
  return roundHundredthsHalfEven(count / (seconds / (ratePeriod === 'perHour' ? 3600 : 60)));
}
