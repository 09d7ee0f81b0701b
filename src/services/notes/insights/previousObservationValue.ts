// The value of one earlier observation, in the unit of its kind: a count, a percentage, seconds or a rate.
import { DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { FORMS, measureFormOfObservation } from '../../../shared/measures/MEASURES';
import type { EarlierComponent, EarlierObservation } from './earlierObservations';
import { percentHalfEven, roundHundredthsHalfEven } from './halfEvenRounding';

/** Null where there is nothing to compare with. */
export function previousObservationValue(observation: EarlierObservation): number | null {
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
      const isTotal = codeId === OBSERVATION_CODE_IDS.TotalDuration;
      if (components.length === 0) return isTotal && !numerator ? 0 : (quantity ?? 0);
      return isTotal ? recordedSeconds : Math.trunc(recordedSeconds / components.length);
    }
    case 'rate': {
      const rateOf = (count: number | null, seconds: number | null) =>
        previousRateValue(codeId, count, seconds);
      if (observation.isOverSession || components.length === 0) {
        return rateOf(components.length || denominator, numerator);
      }
      const rates = components
        .map(({ score, seconds }) => rateOf(whole(score), seconds))
        .filter((rate) => rate !== null);
      if (rates.length === 0) return null;
      return roundHundredthsHalfEven(rates.reduce((sum, rate) => sum + rate, 0) / rates.length);
    }
    case null:
      return null;
  }
}

const whole = (value: number | null): number | null => (value === null ? null : Math.trunc(value));

const percent = (part: number | null, total: number | null): number | null =>
  total !== null && total > 0 ? percentHalfEven(part ?? 0, total) : null;

function previousRateValue(codeId: string, count: number | null, seconds: number | null): number | null {
  if (!seconds || count === null) return null;
  const periodSeconds = codeId === OBSERVATION_CODE_IDS.RatePerHour ? 3600 : 60;
  return roundHundredthsHalfEven(count / (seconds / periodSeconds));
}
