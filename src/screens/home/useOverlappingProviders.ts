import { useEffect, useState } from 'react';
import type { Session } from '../../services/sessions/list/Session';
import { loadOverlappingProviders } from '../../stores/home/homeDashboardQuery';

export type ProvidersBySession = ReadonlyMap<string, readonly string[]>;

const NOBODY: ProvidersBySession = new Map();

/** Who else works with the learners of these sessions meanwhile. Looked up for each new list; callers memoise it. */
export function useOverlappingProviders(sessions: readonly Session[]): ProvidersBySession {
  const [answer, setAnswer] = useState({ sessions, providers: NOBODY });
  useEffect(() => {
    if (sessions.length === 0) return undefined;
    let isCurrent = true;
    void loadOverlappingProviders(sessions).then((providers) => {
      if (isCurrent) setAnswer({ sessions, providers });
    });
    return () => {
      isCurrent = false;
    };
  }, [sessions]);
  // While the next answer is on its way, the names of sessions that are still shown stay.
  return sessions.length > 0 ? answer.providers : NOBODY;
}
