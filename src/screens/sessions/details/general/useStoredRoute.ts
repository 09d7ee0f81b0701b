import { useEffect, useState } from 'react';
import { fetchDriveTimeRoute, type StoredDriveTimeRoute } from '../../../../queries/sessions/driveTime';
import type { Session } from '../../../../services/sessions/list/Session';

/** The drive that a session records, read anew with every change of the session; null for one that is no drive. */
export function useStoredRoute(session: Session): StoredDriveTimeRoute | null {
  const [route, setRoute] = useState<StoredDriveTimeRoute | null>(null);
  useEffect(() => {
    let isCurrent = true;
    void fetchDriveTimeRoute(session.id).then((stored) => {
      const isDrive = stored !== null && (stored.isDriveTime || stored.endLocationId !== null);
      if (isCurrent) setRoute(isDrive ? stored : null);
    });
    return () => {
      isCurrent = false;
    };
  }, [session]);
  return route;
}
