// One session as the interface shows it: a practitioner's part in an encounter. Made from a row by `toSession`; the status
// pipeline settles its status afterwards.
import type { ServiceChainGap } from '../../../queries/sessions/serviceChainGapSql';
import type { ServiceKind, SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import type { StoredOption } from '../../../shared/text/optionLabels';
import type { IncompleteReason } from '../status/noteCompleteness';

/** What the stored row alone says. Times are ISO texts in UTC. */
export interface ListedSession {
  /** Of the assignment. */
  id: string;
  startDate: string;
  endDate?: string;
  status: SessionStatus;
  /** The status that the row alone gives. */
  baseStatus: SessionStatus;
  /** A service type without a kind stands here as it is stored. */
  class: ServiceKind | (string & {});
  patientName: string;
  patientFirstName?: string;
  patientLastName?: string;
  locationName?: string;
  /** The session names a place that this device doesn't have. */
  locationUnavailable?: true;
  locationStreet?: string;
  locationCityStateZip?: string;
  serviceName?: string;
  serviceType?: StoredOption;
  /** The missing link to the service: then neither the kind nor the required data are known. */
  serviceChainGap?: ServiceChainGap;
  /** The server's word. */
  assignmentStatus?: string;
  /** The server's word. */
  validationStatus?: string;
  isTelecare: boolean;
  cancellationReason?: string;
  declinedReason?: string;
  submittedOn?: string;
  providerName?: string;
  providerFirstName?: string;
  practitionerId?: string;
  patientId?: string;
  episodeOfCareId?: string;
  telehealthAllowed: boolean;
  startLatitude: number | null;
  actualStartTime?: string;
  actualEndTime?: string;
  draftHasLocalData?: true;
}

export interface Session extends ListedSession {
  incompleteReason?: IncompleteReason;
  narrativeText?: string;
  narrativeJson?: string;
  /** Absent until the session has started, and while visits aren't verified by location. */
  isEvvSession?: boolean;
  startLongitude?: number | null;
}
