/*
 * Checks which route columns a save writes, how typed miles are read and with what words a mileage
 * is shown. The tests are independent of each other; the last one chains mileageState into
 * mileageDisplay, which makes the text from that state and not from the raw values.
 */
import { expect, test } from 'vitest';
import {
  driveTimeRouteFields,
  MILEAGE_SOURCE_CODES,
  mileageDisplay,
  mileageState,
  parseMilesInput,
} from './driveTime';

const { calculated, manual } = MILEAGE_SOURCE_CODES;

test('a save writes only what changed of the route', () => {
  const route = { endLocationId: 'END', mileage: 5, mileageSource: manual };
  expect(driveTimeRouteFields('start', route)).toEqual({
    kvt_location_id: 'start',
    kvt_endlocation_id: 'END',
    kvt_mileage: 5,
    kvt_mileagesource: manual,
  });
  const held = { lineStartLocationId: 'start', endLocationId: 'end', mileage: 4, mileageSource: manual };
  // `END` against the held `end` counts as the same place, so only the miles, 5 against 4, are
  // written.
  expect(driveTimeRouteFields('start', { ...route, held })).toEqual({ kvt_mileage: 5 });
  expect(driveTimeRouteFields('start', 'leave')).toEqual({
    kvt_endlocation_id: null,
    kvt_mileagesource: null,
  });
  expect(driveTimeRouteFields('start', undefined)).toEqual({});
});

// Miles round to a tenth with halves going up, so 5.25 becomes 5.3. An exponent or a sign is
// refused.
test.each([
  ['12.', 12],
  ['.05', 0.1],
  [' 5.25 ', 5.3],
  ['1e3', null],
  ['-1', null],
  ['', null],
  ['.', null],
])('"%s" typed as miles reads %s', (text, miles) => {
  expect(parseMilesInput(text)).toBe(miles);
});

test.each([
  [12.34, calculated, false, '12.3 mi', 'Calculated from route'],
  [12.34, null, false, '12.3 mi', 'Entered'],
  [null, manual, false, '—', 'Entered'],
  [null, calculated, true, 'Not calculated yet', undefined],
  [null, null, false, "Couldn't be calculated", undefined],
])('a mileage of %s from source %s (waiting: %s) reads "%s"', (mileage, source, notYet, value, note) => {
  const shown = mileageDisplay(mileageState(mileage, source, notYet));
  expect([shown.value, shown.note]).toEqual([value, note]);
});
