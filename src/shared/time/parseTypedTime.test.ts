/*
 * Runs each typed text through `parseTypedTime` for one fixed day and compares the full date and
 * time, so a wrong day fails as well as a wrong hour.
 */
import { format } from 'date-fns';
import { expect, test } from 'vitest';
import { parseTypedTime } from './parseTypedTime';

test.each<[texts: string[], expected: string | null]>([
  [['2:30 pm', '230pm', '2:30PM', '1430'], '14:30'],
  [['9.15am'], '09:15'],
  [['930'], '09:30'],
  [['2:30', '02:30', '2:30 am'], '02:30'],
  [['7:30'], '07:30'],
  [['905pm'], '21:05'],
  [['12am', '12.00 am', '0:00'], '00:00'],
  [['12pm', '12:00'], '12:00'],
  [['0:30'], '00:30'],
  [['13'], '13:00'],
  [['3', '24', '7:60', '13pm', '0am', '12:5', '2 30', ''], null],
])('%j means %j', (texts, expected) => {
  for (const text of texts) {
    // Month 2 is March; the odd 17:45:12 shows that minutes, seconds and all are replaced.
    const time = parseTypedTime(text, new Date(2026, 2, 3, 17, 45, 12));
    expect(time && format(time, 'yyyy-MM-dd HH:mm:ss')).toBe(expected && `2026-03-03 ${expected}:00`);
  }
});
