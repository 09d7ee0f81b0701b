// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { Text } from 'react-native';
import { expect, test, vi } from 'vitest';
import { MenuView } from './webMenu';

test('the key that has opened a menu chooses nothing while it is still held', () => {
  const onPressAction = vi.fn();
  render(
    <MenuView actions={[{ id: 'delete', title: 'Delete' }]} onPressAction={onPressAction}>
      <Text>More</Text>
    </MenuView>,
  );
  // As the page reports a press by keyboard.
  fireEvent.click(screen.getByText('More'), { detail: 0 });
  const item = screen.getByRole('menuitem', { name: 'Delete' });
  expect(document.activeElement).toBe(item);
  // fireEvent returns false once a listener has called preventDefault. The repeated Enter is thus
  // cancelled before a browser would turn it into a click on the item, while a fresh Enter is left
  // to the page and may choose.
  const isLeftToPage = (repeat: boolean) => fireEvent.keyDown(item, { key: 'Enter', repeat });
  expect([isLeftToPage(true), isLeftToPage(false)]).toEqual([false, true]);
});
