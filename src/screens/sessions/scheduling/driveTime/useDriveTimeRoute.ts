// The drive of the session in the form: where it ends, and its miles.
import { useEffect, useState } from 'react';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { logger } from '../../../../ground/logger/logger';
import {
  type DriveTimeLocation,
  fetchDriveTimeLocations,
  type StoredDriveTimeRoute,
} from '../../../../queries/sessions/driveTime';
import { assignmentsUseBrevanPush } from '../../../../services/sync/push/platform/brevanPushRoute';
import { type DriveTimeRouteInput, MILEAGE_SOURCE_CODES } from '../../../../shared/sessions/driveTime';
import { type FormList, useFormList } from '../form/useFormList';
import {
  type Drive,
  type DriveEdit,
  driveErrors,
  driveForSave,
  driveMileageLine,
  editOfStored,
  isStoredDrive,
  NO_DRIVE_EDIT,
} from './driveEdit';

export interface DriveTimeOptions {
  /** Undefined while the stored session decides. */
  readonly isDriveTime: boolean | undefined;
  /** Of the session that the form was filled from. Read anew only while the user has changed nothing. */
  readonly stored: StoredDriveTimeRoute | null;
  readonly startLocationId: string | undefined;
  readonly markDirty: () => void;
}

/**
 * The fields of the current edit are part of the form object itself, so the rows read them without
 * knowing whether they were stored or typed.
 */
export interface DriveTimeForm extends DriveEdit, Pick<Drive, 'isDriveTime' | 'isEditable'> {
  readonly locations: FormList<DriveTimeLocation>;
  readonly reloadLocations: () => void;
  readonly mileageLine: { readonly value: string; readonly note?: string };
  /** What keeps the form from being saved. */
  readonly errors: readonly string[];
  readonly setEndLocation: (location: DriveTimeLocation) => void;
  readonly setMileageText: (text: string) => void;
  readonly resetToCalculated: () => void;
  readonly forSave: () => DriveTimeRouteInput;
}

const log = logger.child('SessionSchedulingDriveTime');

export function useDriveTimeRoute(options: DriveTimeOptions): DriveTimeForm {
  const { stored, startLocationId = null, markDirty } = options;
  // A stored route that is no drive gives the empty edit, the same as a new session.
  const storedEdit = stored && isStoredDrive(stored) ? editOfStored(stored) : NO_DRIVE_EDIT;
  /** Holds for the stored drive over which it was made. */
  const [change, setChange] = useState<{ readonly over: typeof stored; readonly edit: DriveEdit } | null>(
    null,
  );
  // Compared by identity: when a newly read route replaces the stored one, a change made over the
  // old object stops counting, with no effect needed to clear it.
  const edit = change?.over === stored ? change.edit : storedEdit;
  const isDriveTime = options.isDriveTime ?? isStoredDrive(stored);
  const isEditable = assignmentsUseBrevanPush();
  const drive: Drive = { edit, stored, isDriveTime, isEditable, startLocationId };

  const forgetDrive = useEventCallback(() => setChange({ over: stored, edit: NO_DRIVE_EDIT }));
  // The function is returned as the cleanup, not called. It runs when a drive becomes another kind
  // of session, or on unmount, so a session turned back into a drive starts with an empty end and
  // calculated miles. forgetDrive must keep its identity, or the cleanup would run too early.
  useEffect(() => (isDriveTime ? forgetDrive : undefined), [isDriveTime, forgetDrive]);

  const [reloads, setReloads] = useState(0);
  // The counter is part of the question, so a reload turns "0" into "1" and the list is asked for
  // anew. Sessions that are no drive have a null question.
  const locations = useFormList({
    name: 'Drive Time locations',
    log,
    question: isDriveTime ? String(reloads) : null,
    load: () => fetchDriveTimeLocations(),
  });

  // Every entry by the user passes through here: it is laid over the current edit, tied to the
  // present stored route, and marks the form dirty.
  const enter = (fields: Partial<DriveEdit>) => {
    setChange({ over: stored, edit: { ...edit, ...fields } });
    markDirty();
  };
  return {
    ...edit,
    isDriveTime,
    isEditable,
    locations,
    reloadLocations: () => setReloads((count) => count + 1),
    mileageLine: driveMileageLine(drive),
    errors: driveErrors(drive),
    setEndLocation: (location) => {
      // Picking the same place again changes nothing and so leaves a clean form clean.
      if (location.id !== edit.endLocation?.id) enter({ endLocation: location });
    },
    // Even emptying the field makes the miles manual, which is an error until a number is typed or
    // the miles are reset.
    setMileageText: (mileageText) => enter({ mileageText, mileageSource: MILEAGE_SOURCE_CODES.manual }),
    // With 8 calculated miles stored and the route unchanged, typing 12 and resetting brings back
    // the 8. If the stored miles were manual, there is no calculated figure to return to, and a
    // save sends null.
    resetToCalculated: () => enter({ mileageText: '', mileageSource: MILEAGE_SOURCE_CODES.calculated }),
    forSave: () => driveForSave(drive),
  };
}
