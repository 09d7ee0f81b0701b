// The drive of the session in the form: where it ends, and its miles.
import { useEffect, useRef, useState } from 'react';
import { useDatabaseReady } from '../../../../components/hooks/useDatabaseReady';
import { logger } from '../../../../ground/logger/logger';
import {
  type DriveTimeLocation,
  fetchDriveTimeLocations,
  fetchDriveTimeRoute,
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
  /** Absent for a new session. */
  readonly sessionId: string | undefined;
  readonly startLocationId: string | undefined;
  readonly markDirty: () => void;
}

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
  const { sessionId, startLocationId = null, markDirty } = options;
  const isReady = useDatabaseReady();
  const [stored, setStored] = useState<StoredDriveTimeRoute | null>(null);
  const [edit, setEdit] = useState(NO_DRIVE_EDIT);
  const isSeeded = useRef(false);
  const isDriveTime = options.isDriveTime ?? isStoredDrive(stored);
  const isEditable = assignmentsUseBrevanPush();
  const drive: Drive = { edit, stored, isDriveTime, isEditable, startLocationId };

  useEffect(() => {
    if (!sessionId || !isReady) return undefined;
    let isCurrent = true;
    void fetchDriveTimeRoute(sessionId).then((route) => {
      if (!route || !isCurrent) return;
      setStored(route);
      if (isSeeded.current || !isStoredDrive(route)) return;
      isSeeded.current = true;
      setEdit(editOfStored(route));
    });
    return () => {
      isCurrent = false;
    };
  }, [sessionId, isReady]);

  useEffect(() => {
    if (!isDriveTime) setEdit(NO_DRIVE_EDIT);
  }, [isDriveTime]);

  const [reloads, setReloads] = useState(0);
  const locations = useFormList({
    name: 'Drive Time locations',
    log,
    question: isDriveTime ? String(reloads) : null,
    load: fetchDriveTimeLocations,
  });

  const change = (fields: Partial<DriveEdit>) => {
    setEdit((current) => ({ ...current, ...fields }));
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
      if (location.id !== edit.endLocation?.id) change({ endLocation: location });
    },
    setMileageText: (mileageText) => change({ mileageText, mileageSource: MILEAGE_SOURCE_CODES.manual }),
    resetToCalculated: () => change({ mileageText: '', mileageSource: MILEAGE_SOURCE_CODES.calculated }),
    forSave: () => driveForSave(drive),
  };
}
