// Makes the session that screens show from a row of the session list, and tells which sessions no list shows.
import { UNKNOWN_PATIENT_NAME } from '../../../config/constants';
import { SESSION_STATUS_OPTIONS, VALIDATION_STATUS_CODES } from '../../../config/optionSets';
import type { SessionListRow } from '../../../queries/sessions/sessionListSql';
import { isTrueLike } from '../../../shared/text/lenientBoolean';
import { optionLabel, type StoredOption } from '../../../shared/text/optionLabels';
import { toIsoUtc } from '../../../shared/time/dates';
import { deriveSessionStatus, presentReadyToSubmitStatus } from '../status/deriveSessionStatus';
import { toServiceKind } from '../status/toServiceKind';
import type { ListedSession } from './Session';

/**
 * Empty texts and nulls become undefined through `||`. The student filter relies on this: it falls
 * back to the learner's name with `??`, which an empty `patientId` would block.
 */
export function toSession(row: SessionListRow): ListedSession {
  const { cancellationReason, submittedOn } = row;
  // Derived from the stored values, not from the labels made below. The result is kept as
  // `baseStatus` next to the status that is shown.
  const baseStatus = deriveSessionStatus(
    row.assignmentStatus,
    row.validationStatus,
    cancellationReason,
    submittedOn,
  );
  // Worked out before the object because it is used twice: it decides the shown status and is a
  // field itself, which `isListableSession` compares with a label.
  const validationStatus = labelOrStored(row.validationStatus, VALIDATION_STATUS_CODES);
  // Missing parts are dropped before joining, so a city and a postal code without a state give
  // "Springfield, 12345" with no stray comma. With no part at all the joined text is empty and the
  // field becomes undefined.
  const cityStateZip = [row.locationCity, row.locationState, row.locationPostalCode].filter(Boolean);
  return {
    id: row.id,
    startDate: toIsoUtc(row.startDate) ?? new Date().toISOString(),
    endDate: toIsoUtc(row.endDate),
    status: presentReadyToSubmitStatus(baseStatus, validationStatus),
    baseStatus,
    class: toServiceKind(row.serviceType),
    ...learnerNames(row),
    locationName: row.locationName || undefined,
    locationUnavailable: row.locationUnavailable === 1 || undefined,
    locationStreet: row.locationStreet || undefined,
    locationCityStateZip: cityStateZip.join(', ') || undefined,
    serviceName: row.serviceName || undefined,
    serviceType: row.serviceType ?? undefined,
    serviceChainGap: row.serviceChainGap ?? undefined,
    assignmentStatus: labelOrStored(row.assignmentStatus, SESSION_STATUS_OPTIONS),
    validationStatus,
    isTelecare: isTrueLike(row.isTelecare),
    cancellationReason: cancellationReason || undefined,
    declinedReason: row.declinedReason || undefined,
    submittedOn: toIsoUtc(submittedOn),
    providerName: row.providerName || undefined,
    providerFirstName: row.providerFirstName || undefined,
    practitionerId: row.practitionerId || undefined,
    patientId: row.patientId || undefined,
    episodeOfCareId: row.episodeOfCareId || undefined,
    telehealthAllowed: isTrueLike(row.telehealthAllowed),
    startLatitude: row.startLatitude ?? null,
    actualStartTime: toIsoUtc(row.actualStartTime),
    actualEndTime: toIsoUtc(row.actualEndTime),
    draftHasLocalData: row.draftHasLocalData === 1 || undefined,
  };
}

/** A draft that nobody has worked on. */
export const isHiddenDraftSession = ({
  assignmentStatus,
  draftHasLocalData,
}: Pick<ListedSession, 'assignmentStatus' | 'draftHasLocalData'>): boolean =>
  assignmentStatus === 'Draft' && draftHasLocalData !== true;

/**
 * Compares labels, so it needs a session from `toSession`, not a raw row. A code without a label
 * is kept as its own text, matches none of these names and leaves the session listed.
 */
export const isListableSession = (session: ListedSession): boolean =>
  session.validationStatus !== 'Generating' &&
  session.assignmentStatus !== 'PendingDelete' &&
  !isHiddenDraftSession(session);

/**
 * Prefers the label. A code that has none stays visible as text, so 7 becomes "7" and 0 becomes
 * "0", while null, undefined and an empty text give undefined.
 */
export function labelOrStored(value: StoredOption, codes: Parameters<typeof optionLabel>[1]) {
  return optionLabel(value, codes) || (value == null || value === '' ? undefined : String(value));
}

type LearnerNames = Pick<ListedSession, 'patientName' | 'patientFirstName' | 'patientLastName'>;

/**
 * Gives a full name in every case, and first and last names from the row or, failing that, from
 * splitting the full name.
 */
function learnerNames(row: SessionListRow): LearnerNames {
  const patientName = row.patientName || UNKNOWN_PATIENT_NAME;
  // The placeholder for an unknown learner must not be split, or its words would pass for a first
  // and a last name.
  if (row.patientFirstName || patientName === UNKNOWN_PATIENT_NAME) {
    return {
      patientName,
      patientFirstName: row.patientFirstName || undefined,
      patientLastName: row.patientLastName || undefined,
    };
  }
  // The last word is taken as the last name: "Ana Maria Lopez" gives "Ana Maria" and "Lopez". A
  // single word is a first name only. In this branch the row's own last name is not used.
  const words = patientName.split(' ');
  // `pop` also removes the word from `words`, so it has to run before the rest is joined into the
  // first name.
  const lastName = words.length > 1 ? words.pop() : undefined;
  return { patientName, patientFirstName: words.join(' '), patientLastName: lastName || undefined };
}
