// Which tab of the details screen shows. Whoever opens the screen may name one; a running treatment session otherwise opens
// where its data are collected.
import { useFocusEffect, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useEffect, useRef, useState } from 'react';
import type { SessionDetailsParams } from '../../../routes/routes';
import type { Session } from '../../../services/sessions/list/Session';
import { isDirectTreatmentClass } from '../../../services/sessions/status/sessionStatusRules';
import type { SessionNavigation, SessionRoute } from './lifecycle/FlowScreen';

/**
 * Keeps the chosen tab in state and derives from it the tab that shows. Besides showTab, two
 * sources feed the choice: the route's initialTab, which is cleared once handled, and the session,
 * which is consulted after it has loaded. The isOpen ref carries between the two effects whether
 * the session may still choose, without causing a render.
 */
export type SessionDetailsTab = NonNullable<SessionDetailsParams['initialTab']>;

export interface TabEntry {
  readonly key: SessionDetailsTab;
  readonly label: string;
}

export const SESSION_DETAILS_TABS: readonly TabEntry[] = [
  { key: 'general', label: 'GENERAL' },
  { key: 'observations', label: 'OBSERVATIONS' },
  { key: 'session-note', label: 'SESSION NOTE' },
];

export interface SessionTabs {
  readonly tabs: readonly TabEntry[];
  readonly activeTab: SessionDetailsTab;
  readonly showTab: (tab: SessionDetailsTab) => void;
}

export function useSessionTabs(session: Session | null): SessionTabs {
  const navigation = useNavigation<SessionNavigation>();
  const { initialTab } = useRoute<SessionRoute>().params;
  const [chosenTab, showTab] = useState<SessionDetailsTab>(initialTab ?? 'general');
  /** The session itself may still choose the tab. */
  const isOpen = useRef(initialTab === undefined);
  const isFirstFocus = useRef(true);

  // On the first focus useState has already taken initialTab, so it is only cleared. If it stayed
  // set, a later focus would count as a return and apply it again.
  useFocusEffect(
    useCallback(() => {
      const isReturn = !isFirstFocus.current;
      isFirstFocus.current = false;
      if (!initialTab) return;
      if (isReturn) {
        showTab(initialTab);
        isOpen.current = true;
      }
      navigation.setParams({ initialTab: undefined });
    }, [initialTab, navigation]),
  );

  const isTreatment = isDirectTreatmentClass(session?.class);
  const isLoaded = session !== null;
  const isRunningTreatment = isTreatment && session?.status === 'in-progress';
  useEffect(() => {
    if (!isLoaded || initialTab || !isOpen.current) return;
    // Spent even when no tab is switched, so a later change to in-progress doesn't by itself move
    // the user.
    isOpen.current = false;
    if (isRunningTreatment) showTab('observations');
  }, [isLoaded, initialTab, isRunningTreatment]);

  const tabs = isTreatment ? SESSION_DETAILS_TABS : WITHOUT_OBSERVATIONS;
  // A chosen tab that isn't offered shows as 'general', but chosenTab keeps it and it shows again
  // once the list has it.
  const activeTab = tabs.some(({ key }) => key === chosenTab) ? chosenTab : 'general';
  return { tabs, activeTab, showTab };
}

const WITHOUT_OBSERVATIONS = SESSION_DETAILS_TABS.filter(({ key }) => key !== 'observations');
