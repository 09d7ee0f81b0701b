import { useCallback } from 'react';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { useReadAgain } from '../../../components/hooks/useReadAgain';
import { loadClientProfileFields } from '../../../queries/learners/clientProfileFields';
import { groupProfileFields, type ServedProfileFields } from './servedProfile';

const FAILURE = {
  name: 'ClientProfileFields',
  message: 'Client profile fields query failed',
  level: 'warn',
} as const;

export interface ClientProfileFields {
  /** Null without any, and while they aren't known. */
  readonly fields: ServedProfileFields | null;
  /** They could not be read, allergies among them: nobody may believe that there are none. */
  readonly areUnknown: boolean;
  readonly readAgain: () => Promise<void>;
}

/** The fields that the agency configured. */
export function useClientProfileFields(patientId: string, enabled: boolean): ClientProfileFields {
  const load = useCallback(async () => {
    const sections = await loadClientProfileFields(patientId);
    return { fields: sections && groupProfileFields(sections) };
  }, [patientId]);
  const { value, hasFailed, readAgain } = useLoaded(FAILURE, load, enabled);
  useOnSyncLanded(() => void readAgain(), enabled, hasFailed);
  useReadAgain(enabled && hasFailed, readAgain);
  const fields = (enabled && value?.fields) || null;
  return { fields, areUnknown: enabled && hasFailed && value === null, readAgain };
}
