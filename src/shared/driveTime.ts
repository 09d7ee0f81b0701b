// The service that pays for the drive between learners, told by its procedure.
import { idsEqual } from './measures';

export const DRIVE_TIME_PROCEDURE_CODE_ID = 'a7fa2123-6c0c-4339-b1ac-50fddc68eace';

export function isDriveTimeProcedureCode(procedureCodeId: string | null | undefined): boolean {
  return idsEqual(procedureCodeId, DRIVE_TIME_PROCEDURE_CODE_ID);
}
