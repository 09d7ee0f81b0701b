import { format } from 'date-fns';
import { expect, test } from 'vitest';
import { parseTypedTime } from './parseTypedTime';

test.each<[texts: string[], expected: string | null, start?: string]>([
  [['2:30 pm', '230pm', '2:30PM', '1430', '2:30 p.m.', '2:30p'], '14:30'],
  [['9.15am'], '09:15'],
  [['930'], '09:30'],
  [['1:45', '145'], '13:45'],
  [['6.15'], '18:15'],
  [['01:45', '0145', '1:45 am'], '01:45'],
  [['7:00'], '07:00'],
  [['12:30'], '12:30'],
  [['905pm'], '21:05'],
  [['12am', '12.00 am'], '00:00'],
  [['12pm'], '12:00'],
  [['0:30'], '00:30'],
  [['13'], '13:00'],
  [['3', '24', '7:60', '13pm', '0am', '12:5', '2 30', ''], null],
  [['7:30', '1930'], '19:30', '17:30'],
  [['07:30', '7:30 am'], '07:30', '17:30'],
  [['6:30'], '06:30', '06:00'],
  [['2:15'], '14:15', '09:00'],
  [['9:00'], '09:00', '09:00'],
  [['1:00'], '01:00', '22:00'],
  [['12:30'], '00:30', '19:30'],
])('%j means %j after %j', (texts, expected, start) => {
  const day = new Date(2026, 2, 3, 17, 45, 12);
  for (const text of texts) {
    const time = parseTypedTime(text, day, start ? new Date(`2026-03-03T${start}`) : null);
    expect(time && format(time, 'yyyy-MM-dd HH:mm:ss')).toBe(expected && `2026-03-03 ${expected}:00`);
  }
});
