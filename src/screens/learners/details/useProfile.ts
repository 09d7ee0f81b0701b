// Everything that the profile tab shows. It stays with the learner's screen, so that guidance being written survives a look
// at another tab.
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import type { StudentRecord } from '../../../stores/useStudentsStore';
import { useGuidance } from '../guidance/useGuidance';
import type { ClientProfileTabProps } from '../profile/ClientProfileTab';
import type { ClientProfileFields } from '../profile/useClientProfileFields';
import { useProfileData } from '../profile/useProfileData';

/**
 * What the learner's screen hands over. The notes are missing here because the hook reads them
 * itself.
 */
export interface ProfileOptions {
  readonly patientId: string;
  /** Of this learner; null until it is read. */
  readonly patient: StudentRecord | null;
  readonly learnerName: string;
  readonly served: ClientProfileFields;
  readonly isEditor: boolean;
  readonly isShown: boolean;
  readonly hasPatientFailed: boolean;
  readonly reloadPatient: () => Promise<void>;
}

/**
 * The notes are split off from the profile data and reach the tab only through `guidance`; what is
 * left in `data` is passed on as it is.
 */
export function useProfile(options: ProfileOptions): ClientProfileTabProps {
  const { patientId, patient, learnerName, served, isEditor, isShown, reloadPatient } = options;
  const { notes, hasFailed, readAgain, ...data } = useProfileData(patientId, patient, isShown);
  useOnSyncLanded(() => void readAgain(), isShown, hasFailed);
  // `||` and not `??` picks the name, so an empty nickname is skipped too: nickname '' with first
  // name 'Sam' gives 'Sam'. Adding needs the flag, an editor and a record that has been read.
  const guidance = useGuidance({
    patientId,
    notes,
    knownAs: patient?.nickname || patient?.firstName || 'This learner',
    canAdd: featureFlagService.isEnabled('enableCareTeamNoteComposer') && isEditor && patient !== null,
    reload: readAgain,
  });
  return {
    ...data,
    patient,
    learnerName,
    servedFields: served.fields,
    hasFailed: hasFailed || served.areUnknown || options.hasPatientFailed,
    // The tab shows one failure for three sources, so a retry reads all three again, whichever of
    // them failed.
    onRetry: () => Promise.all([readAgain(), reloadPatient(), served.readAgain()]),
    guidance,
  };
}
