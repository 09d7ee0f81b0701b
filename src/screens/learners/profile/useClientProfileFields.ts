import { useEffect, useState } from 'react';
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { logger } from '../../../ground/logger/logger';
import { loadClientProfileFields } from '../../../queries/learners/clientProfileFields';
import { groupProfileFields, type ServedProfileFields } from './servedProfile';

const log = logger.child('ClientProfileFields');

/** The fields that the agency configured; null without any, and while they aren't known. */
export function useClientProfileFields(patientId: string, enabled: boolean): ServedProfileFields | null {
  const [loaded, setLoaded] = useState<{ patientId: string; fields: ServedProfileFields | null } | null>(
    null,
  );
  const [syncs, setSyncs] = useState(0);
  useOnSyncLanded(() => setSyncs(syncs + 1), enabled);
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again after each sync
  useEffect(() => {
    if (!enabled) return undefined;
    let isCurrent = true;
    void readServedFields(patientId).then((fields) => {
      if (isCurrent) setLoaded({ patientId, fields });
    });
    return () => {
      isCurrent = false;
    };
  }, [patientId, enabled, syncs]);
  return enabled && loaded?.patientId === patientId ? loaded.fields : null;
}

async function readServedFields(patientId: string): Promise<ServedProfileFields | null> {
  try {
    const sections = await loadClientProfileFields(patientId);
    return sections && groupProfileFields(sections);
  } catch (error) {
    log.warn('Client profile fields query failed', error);
    return null;
  }
}
