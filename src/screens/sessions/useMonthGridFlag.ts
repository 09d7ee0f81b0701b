import { useEffect, useRef } from 'react';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';

/** Whether a month may be shown as a grid. As that changes, the month shown is loaded anew: a grid has more days. */
export function useMonthGridFlag(): boolean {
  const isOn = featureFlagService.isEnabled('enableSessionsMonthGrid');
  const lastLoaded = useRef(isOn);
  useEffect(() => {
    if (lastLoaded.current === isOn) return;
    lastLoaded.current = isOn;
    const { filters, monthBody, loadSessions } = useSessionsStore.getState();
    if (filters.viewMode === 'month' && monthBody === 'grid') void loadSessions();
  }, [isOn]);
  return isOn;
}
