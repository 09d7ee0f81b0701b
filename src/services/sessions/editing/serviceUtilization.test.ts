/*
 * Runs the utilization card's builders on fixed numbers and compares the finished texts. Each row
 * goes through both steps: the card is built first, then its seconds are turned into the spoken
 * sentence.
 */
import { expect, it } from 'vitest';
import {
  buildServiceUtilization,
  formatNamedCalendarDay,
  keepDurationUnitsTogether,
  serviceUtilizationText,
} from './serviceUtilization';

// 150 minutes are 9,000 of 36,000 seconds, so 25%. 5 minutes of 1,000 hours come to about 0.008%,
// which must not be read out as 0%.
it.each([
  [10, 'HoursPerWeek', 150, '2h 30m / 10h per week', '7h 30m left', '25% used'],
  [2, 'HoursPerDay', 120, '2h per day', 'completed', '100% used'],
  [
    1000,
    'HoursPerAssignmentPeriod',
    5,
    '5m / 1000h per assignment period',
    '999h 55m left',
    'less than 1% used',
  ],
  [4, 'HoursPerMonth', 0, '0h / 4h per month', '4h left', '0% used'],
])('%i hours, %s, with %i minutes used', (hours, frequency, minutes, top, right, spoken) => {
  // 02:00 UTC is still March 2nd in American time zones, yet the title must say March 3rd.
  const card = buildServiceUtilization(hours, frequency, '2025-03-03T02:00:00Z', '2025-11-22', minutes);
  expect(card).toMatchObject({
    leftTopTitle: top,
    rightTitle: right,
    leftBottomTitle: 'March 3rd, 2025 - November 22nd, 2025',
  });
  expect(serviceUtilizationText(card.current, card.maximum)).toBe(`Service utilization: ${spoken}`);
});

it('copes with what is not known', () => {
  expect(buildServiceUtilization(null, 'HoursPerDay', '2025-03-03', '2025-03-04', 5).rightTitle).toBe(
    '0h left',
  );
  expect(serviceUtilizationText(5, 0)).toBe('Service utilization: no hours assigned');
  expect(formatNamedCalendarDay('soon', 'MMM d')).toBe('soon');
  expect(keepDurationUnitsTogether('1h 30m / 10h per week')).toBe('1h\u00a030m / 10h per week');
});
