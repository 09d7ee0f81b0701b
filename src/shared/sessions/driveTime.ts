// Drive time: sessions that record the drive between learners, with its two ends and its miles. Such a session is told
// by the procedure that pays for it.
import { idsEqual } from '../ids/idsEqual';

export const DRIVE_TIME_PROCEDURE_CODE_ID = 'a7fa2123-6c0c-4339-b1ac-50fddc68eace';

/** Over the session `ea` and its planned activity `cpa`. */
export const DRIVE_TIME_SERVICE_SQL = `EXISTS (SELECT 1 FROM kvtemr_authorizationservice aus_drive
  JOIN kvt_insuranceplanbenefit ipb_drive ON ipb_drive.id = aus_drive.kvt_servicecode_id
  WHERE aus_drive.id = COALESCE(ea.kvt_authorizationservice_id, cpa.kvt_authorizationservice_id)
    AND lower(ipb_drive.kvt_procedurecode_id) = '${DRIVE_TIME_PROCEDURE_CODE_ID}')`;

export const MILEAGE_SOURCE_CODES = { calculated: 862590000, manual: 862590001 } as const;

export type MileageSource = (typeof MILEAGE_SOURCE_CODES)[keyof typeof MILEAGE_SOURCE_CODES];

export interface DriveTimeRoute {
  readonly endLocationId: string | null;
  readonly mileage: number | null;
  readonly mileageSource: MileageSource | null;
  /** What the session holds now: only what differs is written. */
  readonly held?: {
    readonly lineStartLocationId: string | null;
    readonly endLocationId: string | null;
    /** Undefined when others may be there by now, and must go. */
    readonly mileage: number | null | undefined;
    readonly mileageSource: MileageSource | null;
  };
}

/** "leave" when the session stops being a drive. */
export type DriveTimeRouteInput = DriveTimeRoute | 'leave' | null | undefined;

export type MileageState =
  | { readonly kind: 'calculated'; readonly miles: number }
  | { readonly kind: 'manual'; readonly miles: number | null }
  | { readonly kind: 'notCalculatedYet' }
  | { readonly kind: 'couldNotCalculate' };

const TYPED_MILES = /^(\d+\.?\d*|\.\d+)$/;

export function isDriveTimeProcedureCode(procedureCodeId: string | null | undefined): boolean {
  return idsEqual(procedureCodeId, DRIVE_TIME_PROCEDURE_CODE_ID);
}

/** The columns of a session that a save adds for its route. */
export function driveTimeRouteFields(
  locationId: string | null,
  route: DriveTimeRouteInput,
): Record<string, string | number | null> {
  if (!route) return {};
  if (route === 'leave') return { kvt_endlocation_id: null, kvt_mileagesource: null };
  const { held } = route;
  const columns = [
    ['kvt_location_id', locationId, held?.lineStartLocationId],
    ['kvt_endlocation_id', route.endLocationId, held?.endLocationId],
    ['kvt_mileage', route.mileage, held?.mileage],
    ['kvt_mileagesource', route.mileageSource, held?.mileageSource],
  ] as const;
  return Object.fromEntries(
    columns
      .filter(([, value, heldValue]) => heldValue === undefined || !isSameValue(value, heldValue))
      .map(([column, value]) => [column, value]),
  );
}

export function parseMileageSource(value: unknown): MileageSource | null {
  const code = value === null || value === '' ? Number.NaN : Number(value);
  return Object.values(MILEAGE_SOURCE_CODES).find((known) => known === code) ?? null;
}

/** `notYet`: a change of the session is still on its way to the server, which calculates the route. */
export function mileageState(
  mileage: unknown,
  source: MileageSource | null | undefined,
  notYet: boolean,
): MileageState {
  const miles = typeof mileage === 'number' && Number.isFinite(mileage) ? mileage : null;
  if (source === MILEAGE_SOURCE_CODES.manual || (!source && miles !== null)) return { kind: 'manual', miles };
  if (miles !== null) return { kind: 'calculated', miles };
  return { kind: notYet ? 'notCalculatedYet' : 'couldNotCalculate' };
}

export function mileageDisplay(state: MileageState): { value: string; note?: string } {
  switch (state.kind) {
    case 'calculated':
      return { value: milesText(state.miles), note: 'Calculated from route' };
    case 'manual':
      return { value: state.miles === null ? '—' : milesText(state.miles), note: 'Entered' };
    case 'notCalculatedYet':
      return { value: 'Not calculated yet' };
    case 'couldNotCalculate':
      return { value: "Couldn't be calculated" };
  }
}

export function parseMilesInput(text: string): number | null {
  const typed = text.trim();
  const miles = TYPED_MILES.test(typed) ? Number(typed) : Number.NaN;
  return Number.isFinite(miles) ? roundToTenth(miles) : null;
}

const roundToTenth = (miles: number) => Math.round(miles * 10) / 10;
const milesText = (miles: number) => `${roundToTenth(miles).toFixed(1)} mi`;

function isSameValue(value: string | number | null, held: string | number | null): boolean {
  if (typeof value === 'string' && typeof held === 'string') return idsEqual(value, held);
  return value === held;
}
