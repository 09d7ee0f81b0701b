/*
 * Checks how a stored drive and the user's edit combine into the mileage line, the form's errors
 * and the input for a save. The helpers build a drive from one stored route and lay small changes
 * over the stored side or the edit side, so each case names only what differs. The table covers
 * line and saved miles together, because both must follow the same rule on when calculated miles
 * still hold. The last group looks at saves that end a drive, change its route or may not change
 * it at all.
 */
import { describe, expect, it } from 'vitest';
import type { StoredDriveTimeRoute } from '../../../../queries/sessions/driveTime';
import { driveTimeRouteFields, MILEAGE_SOURCE_CODES } from '../../../../shared/sessions/driveTime';
import {
  type Drive,
  type DriveEdit,
  driveErrors,
  driveForSave,
  driveMileageLine,
  editOfStored,
  NO_DRIVE_EDIT,
} from './driveEdit';

const { calculated, manual } = MILEAGE_SOURCE_CODES;
const stored: StoredDriveTimeRoute = {
  isDriveTime: true,
  startLocationId: 'clinic',
  lineStartLocationId: 'clinic',
  startLocationName: 'Clinic',
  endLocationId: 'home',
  endLocationName: null,
  mileage: 8,
  mileageSource: calculated,
  hasQueuedChange: false,
};
/**
 * The edit starts as the form would derive it from the stored route, so an empty second argument
 * means that the user touched nothing. The start is written in capitals while the stored one is
 * not: the calculated miles hold only because ids are compared without regard to case.
 */
const driveOf = (route: Partial<StoredDriveTimeRoute>, edit: Partial<DriveEdit> = {}): Drive => {
  const held = { ...stored, ...route };
  return {
    stored: held,
    edit: { ...editOfStored(held), ...edit },
    isDriveTime: true,
    isEditable: true,
    startLocationId: 'CLINIC',
  };
};
/**
 * Relies on the value coming before the note in the object; without a note the value stands alone.
 */
const lineOf = (drive: Drive) => Object.values(driveMileageLine(drive)).join(' · ');
const elsewhere = { endLocation: { id: 'school', name: 'School' } };
/**
 * Text and source change together, just as they do when the user types in the form.
 */
const typed = (mileageText: string) => ({ mileageText, mileageSource: manual });

it.each<[string, Drive, string, number | null]>([
  ['calculated', driveOf({}), '8.0 mi · Calculated from route', 8],
  ['calculated for another route', driveOf({}, elsewhere), 'Not calculated yet', null],
  ['on their way', driveOf({ mileage: null, hasQueuedChange: true }), 'Not calculated yet', null],
  ['not to be had', driveOf({ mileage: null }), "Couldn't be calculated", null],
  ['entered', driveOf({ mileage: 12.25, mileageSource: manual }), '12.3 mi · Entered', 12.25],
  ['of no source', driveOf({ mileageSource: null }), '8.0 mi · Entered', 8],
  ['typed', driveOf({}, typed(' .55 ')), '0.6 mi · Entered', 0.6],
])('miles that are %s', (_name, drive, line, saved) => {
  expect(lineOf(drive)).toBe(line);
  expect(driveForSave(drive)).toMatchObject({ mileage: saved, held: drive.stored });
});

it('needs an end, and miles that are a number', () => {
  const problems = (edit: Partial<DriveEdit>) => driveErrors(driveOf({}, edit)).length;
  // A trailing point is accepted, while a second point, a minus sign or an empty field each give
  // one error.
  expect(['1.2.3', '-4', '', '5.'].map((text) => problems(typed(text)))).toEqual([1, 1, 1, 0]);
  expect(problems({ endLocation: null, ...typed('x') })).toBe(2);
  // A drive that cannot be edited reports no errors even without an end, since the user could not
  // mend them.
  expect(driveErrors({ ...driveOf({}, { endLocation: null }), isEditable: false })).toEqual([]);
});

describe('a save', () => {
  // The edit is empty here because the form forgets the drive when the session stops being one.
  const asOtherSession = (route: Partial<StoredDriveTimeRoute>) =>
    driveForSave({ ...driveOf(route), edit: NO_DRIVE_EDIT, isDriveTime: false });

  it('ends the drive of a session that stops being one', () => {
    // A stored end or a mileage source is enough to ask for leaving; with neither there is nothing
    // to end, whatever the miles say.
    expect(asOtherSession({})).toBe('leave');
    expect(asOtherSession({ endLocationId: null, mileageSource: null })).toBeNull();
  });

  it('lets miles go that may have come for the old route since it was read', () => {
    const written = (drive: Drive) => Object.keys(driveTimeRouteFields('clinic', driveForSave(drive)));
    // The end moved and both mileages are null. The held miles are then passed as undefined, so
    // the null still counts as a change and gets written. With the route unchanged, below, no
    // field is written.
    expect(written(driveOf({ mileage: null }, elsewhere))).toEqual(['kvt_endlocation_id', 'kvt_mileage']);
    expect(written(driveOf({ mileage: null }))).toEqual([]);
  });

  it('passes a drive on as it is while the server takes no changes', () => {
    const drive = { ...driveOf({}, elsewhere), isEditable: false };
    // The edit to another place is ignored: the stored end and miles go through.
    expect(driveForSave(drive)).toMatchObject({ endLocationId: 'home', mileage: 8, held: stored });
    expect(driveForSave({ ...drive, stored: null })).toBeNull();
  });
});
