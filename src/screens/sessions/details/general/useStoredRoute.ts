import { useEffect, useRef, useState } from 'react';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { useFollowStoredData } from '../../../../components/hooks/useFollowStoredData';
import { fetchDriveTimeRoute, type StoredDriveTimeRoute } from '../../../../queries/sessions/driveTime';
import type { Session } from '../../../../services/sessions/list/Session';

/**
 * The drive that a session records; null for one that is no drive. Its miles and its end are no part of the listed session:
 * they change without it.
 */
export function useStoredRoute(session: Session): StoredDriveTimeRoute | null {
  const [route, setRoute] = useState<StoredDriveTimeRoute | null>(null);
  const latestRead = useRef(0);
  const read = useEventCallback(async () => {
    latestRead.current += 1;
    const current = latestRead.current;
    const stored = await fetchDriveTimeRoute(session.id);
    const isDrive = stored !== null && (stored.isDriveTime || stored.endLocationId !== null);
    if (current === latestRead.current) setRoute(isDrive ? stored : null);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: also with every change of the session
  useEffect(() => void read(), [session, read]);
  useFollowStoredData(() => void read());
  return route;
}
