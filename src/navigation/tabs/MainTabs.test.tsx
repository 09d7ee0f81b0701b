// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { NavigationContainer } from '@react-navigation/native';
import { waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { connectStores } from '../../../tests/support/connectStores';
import { createPlainStack } from '../../../tests/support/screens/plainStack';
import { renderScreen } from '../../../tests/support/screens/renderScreen';
import { setWindowWidth, stubResizeObserver } from '../../../tests/support/window/pageLayout';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { useHomeDashboardStore } from '../../stores/home/useHomeDashboardStore';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';
import { MainTabs } from './MainTabs';

// MainTabs calls this hook on each render; with a no-op in its place the test covers the tabs
// themselves, without the work that runs beside them.
vi.mock('./useMainTabsWork', () => ({ useMainTabsWork: () => undefined }));
// On mount, preloadWhenIdle hands its callback to this stub, which never runs it, so no screens
// are preloaded while the test looks at what was opened.
vi.stubGlobal('requestIdleCallback', () => 0);
vi.stubGlobal('cancelIdleCallback', () => undefined);

it('keeps the number on the Home tab true also where another tab was opened first', async () => {
  connectStores();
  setWindowWidth(1280);
  stubResizeObserver();
  // With this one flag on, useShownTabs keeps HomeTab and drops MessagesTab, which leaves four of
  // the five tabs.
  vi.spyOn(featureFlagService, 'isEnabled').mockImplementation((flag) => flag === 'enableHomeDashboard');
  const [load, followSessions] = [vi.fn(async () => undefined), vi.fn(async () => undefined)];
  useHomeDashboardStore.setState({ load, followSessions });
  const Stack = createPlainStack();
  // The nested screen name opens Settings first, so Home is mounted here just because its tab is
  // not lazy.
  await renderScreen(
    <NavigationContainer initialState={{ routes: [{ name: 'Main', params: { screen: 'SettingsTab' } }] }}>
      <Stack.Navigator>
        <Stack.Screen name="Main" component={MainTabs} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
  await waitFor(() => expect(load).toHaveBeenCalledOnce());
  // A new array is a new reference, so the store reports a change even if the list was empty
  // before. The next line doesn't wait: the call must have happened by the time setState returns.
  useSessionsStore.setState({ sessions: [] });
  expect(followSessions).toHaveBeenCalledOnce();
});
