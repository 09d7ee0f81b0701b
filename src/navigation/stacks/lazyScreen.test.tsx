// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { Suspense } from 'react';
import { Text } from 'react-native';
import { afterEach, expect, test } from 'vitest';
import { lazyScreen, preloadScreens } from './lazyScreen';

/**
 * Synchronous by itself, so any gap the test sees comes from the loading around it.
 */
const Inbox = () => <Text>No messages</Text>;

afterEach(cleanup);

// The first opening suspends even though the loader resolves at once. LoadedScreen picks its
// component on mount, so only a fresh mount after preloading can draw without waiting.
test('a screen that was fetched before is there at once', async () => {
  const Screen = lazyScreen(async () => ({ Inbox }), 'Inbox');
  const open = () =>
    render(
      <Suspense fallback="gap">
        <Screen />
      </Suspense>,
    );
  open();
  expect(screen.queryByText('No messages')).toBeNull();
  cleanup();
  await preloadScreens([Screen]);
  open();
  expect(screen.queryByText('No messages')).not.toBeNull();
});
