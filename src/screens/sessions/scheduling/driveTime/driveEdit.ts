// What the form knows of a drive: the stored one, what the user changed, and what a save makes of both. Calculated miles
// belong to a route: they hold only while both of its ends are the stored ones.
import type { StoredDriveTimeRoute } from '../../../../queries/sessions/driveTime';
import {
  type DriveTimeRouteInput,
  MILEAGE_SOURCE_CODES,
  type MileageSource,
  mileageDisplay,
  mileageState,
  parseMilesInput,
} from '../../../../shared/sessions/driveTime';

export interface DriveEdit {
  readonly endLocation: { readonly id: string; readonly name: string | null } | null;
  readonly mileageSource: MileageSource;
  readonly mileageText: string;
}

export interface Drive {
  readonly edit: DriveEdit;
  /** Null for a new session, or while it is being read. */
  readonly stored: StoredDriveTimeRoute | null;
  readonly isDriveTime: boolean;
  /** The server takes changes of the drive. */
  readonly isEditable: boolean;
  readonly startLocationId: string | null;
}

const { calculated, manual } = MILEAGE_SOURCE_CODES;
const NAMELESS_LOCATION = 'Location not on this device';

export const NO_DRIVE_EDIT: DriveEdit = { endLocation: null, mileageSource: calculated, mileageText: '' };

export const isStoredDrive = (stored: StoredDriveTimeRoute | null): boolean =>
  Boolean(stored?.isDriveTime || stored?.endLocationId);

export function editOfStored(stored: StoredDriveTimeRoute): DriveEdit {
  const { endLocationId, endLocationName, mileage, mileageSource } = stored;
  const isManual = mileageSource === manual || (mileageSource === null && mileage !== null);
  return {
    endLocation: endLocationId ? { id: endLocationId, name: endLocationName ?? NAMELESS_LOCATION } : null,
    mileageSource: isManual ? manual : calculated,
    mileageText: isManual && mileage !== null ? String(mileage) : '',
  };
}

export function driveMileageLine(drive: Drive): { value: string; note?: string } {
  const { edit, stored } = drive;
  const holds = doesCalculationHold(drive);
  const calculatedMiles = holds ? (stored?.mileage ?? null) : null;
  const miles = edit.mileageSource === manual ? parseMilesInput(edit.mileageText) : calculatedMiles;
  const isPending = !holds || stored?.hasQueuedChange === true;
  return mileageDisplay(mileageState(miles, edit.mileageSource, isPending));
}

export function driveErrors({ edit, isDriveTime, isEditable }: Drive): string[] {
  if (!isDriveTime || !isEditable) return [];
  const errors: string[] = [];
  if (!edit.endLocation) errors.push('Ending location is required.');
  if (edit.mileageSource === manual && parseMilesInput(edit.mileageText) === null) {
    errors.push('Enter the mileage as a number of miles, or reset it to calculated.');
  }
  return errors;
}

export function driveForSave(drive: Drive): DriveTimeRouteInput {
  const { edit, stored, isDriveTime, isEditable } = drive;
  const held = stored ?? undefined;
  if (!isEditable) {
    if (!isDriveTime || !stored) return null;
    const { endLocationId, mileage, mileageSource } = stored;
    return { endLocationId, mileage, mileageSource, held };
  }
  if (!isDriveTime) return stored?.endLocationId || stored?.mileageSource ? 'leave' : null;
  const mileage = milesToSave(drive);
  // The miles of the old route may have come since it was read: without any the server works them out for the new one.
  const isOutdated = held?.mileage === null && mileage === null && !doesCalculationHold(drive);
  return {
    endLocationId: edit.endLocation?.id ?? null,
    mileage,
    mileageSource: edit.mileageSource,
    held: isOutdated ? { ...held, mileage: undefined } : held,
  };
}

/** Miles that nobody touched stay as exact as they are stored. */
function milesToSave(drive: Drive): number | null {
  const { edit, stored } = drive;
  const storedMiles = stored?.mileage ?? null;
  if (edit.mileageSource === calculated) return doesCalculationHold(drive) ? storedMiles : null;
  return edit.mileageText === String(storedMiles) ? storedMiles : parseMilesInput(edit.mileageText);
}

function doesCalculationHold({ edit, stored, isEditable, startLocationId }: Drive): boolean {
  if (!stored || stored.mileageSource === manual) return false;
  const isSamePlace = (first: string | null | undefined, second: string | null | undefined) =>
    (first ?? '').toLowerCase() === (second ?? '').toLowerCase();
  const isSameRoute =
    isSamePlace(stored.startLocationId, startLocationId) &&
    isSamePlace(stored.endLocationId, edit.endLocation?.id);
  return !isEditable || isSameRoute;
}
