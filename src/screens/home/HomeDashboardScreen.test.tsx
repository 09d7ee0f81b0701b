// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { NavigationContainer } from '@react-navigation/native';
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { setWindowWidth, stubResizeObserver } from '../../../tests/support/pageLayout';
import { createPlainStack } from '../../../tests/support/plainStack';
import { renderScreen } from '../../../tests/support/renderScreen';
import { useHomeDashboardStore } from '../../stores/home/useHomeDashboardStore';
import { HomeDashboardScreen } from './HomeDashboardScreen';

it('reads the lists anew at the press of a button, where nobody can pull them down', async () => {
  setWindowWidth(1280);
  stubResizeObserver();
  const load = vi.fn(async () => undefined);
  useHomeDashboardStore.setState({ load, sessions: [] });
  const Stack = createPlainStack();
  await renderScreen(
    <NavigationContainer>
      <Stack.Navigator>
        <Stack.Screen name="HomeDashboard" component={HomeDashboardScreen} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
  load.mockClear();
  fireEvent.click(screen.getByRole('button', { name: 'Refresh' }));
  await waitFor(() => expect(load).toHaveBeenCalledOnce());
});
