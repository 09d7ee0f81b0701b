// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { Pressable, Text, View } from 'react-native';
import { expect, test, vi } from 'vitest';
import { followKeyboardUse } from '../../components/page/lostFocus';
import { useTitleFocus } from '../../components/page/useTitleFocus';
import { useSceneFocus } from './useSceneFocus';

// jsdom has no ResizeObserver, and useSceneFocus creates one for every focused scene it knows.
vi.stubGlobal(
  'ResizeObserver',
  class {
    constructor(private readonly report: (sizes: readonly object[]) => void) {}
    observe() {
      // Reports at once with a width other than 0, so the hook moves the focus within its effect
      // and the test needn't wait.
      this.report([{ contentRect: { width: 800 } }]);
    }
    unobserve() {}
    disconnect() {}
  },
);

/**
 * The hook learns of its view only through onFocus, so a scene that never had the focus is left
 * alone.
 */
function Scene({ isFocused, items }: { readonly isFocused: boolean; readonly items: readonly string[] }) {
  return (
    <View {...useSceneFocus(isFocused)} inert={!isFocused}>
      <Text {...useTitleFocus()} accessibilityRole="header">
        To sign
      </Text>
      {items.map((item) => (
        <Pressable key={item} role="button">
          <Text>{item}</Text>
        </Pressable>
      ))}
    </View>
  );
}

// Each case gives the rows left on return and the text that should then have the focus. With Zoe
// gone, the remembered element is no longer in the scene and the title takes over.
test.each([
  ['the row that was pressed', ['Mia', 'Zoe'], 'Zoe'],
  ['its title once that row is done', ['Mia'], 'To sign'],
])('a screen that comes back by keyboard has the focus on %s', (_where, left, focused) => {
  followKeyboardUse();
  fireEvent.keyDown(document.body, { key: 'Enter' });
  const { rerender, unmount } = render(<Scene isFocused items={['Mia', 'Zoe']} />);
  expect(document.activeElement?.textContent).toBe('To sign');
  screen.getByRole('button', { name: 'Zoe' }).focus();
  rerender(<Scene isFocused={false} items={left} />);
  // Stands in for a browser, which takes the focus from an inert view.
  (document.activeElement as HTMLElement).blur();
  rerender(<Scene isFocused items={left} />);
  expect(document.activeElement?.textContent).toBe(focused);
  unmount();
});

// The key comes after a pointer press and is a digit, so it must not count as working by keyboard.
test('a screen that opens after a typed PIN shows no focus to people who work by mouse', () => {
  followKeyboardUse();
  fireEvent.pointerDown(document.body);
  fireEvent.keyDown(document.body, { key: '4' });
  const { unmount } = render(<Scene isFocused items={[]} />);
  expect(document.activeElement).toBe(document.body);
  unmount();
});
