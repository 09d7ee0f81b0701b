// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { Text } from 'react-native';
import { afterEach, expect, test } from 'vitest';
import { colors } from '../../ground/theme/themeTokens';
import { useAppearanceStore } from '../../stores/useAppearanceStore';
import { ReorderableList } from './ReorderableList';

afterEach(cleanup);

/**
 * Owns the order, as callers of the list must: a move shows only because `setSteps` hands the list
 * new data.
 */
function Steps() {
  const [steps, setSteps] = useState(['A', 'B', 'C']);
  const move = (from: number, to: number) => {
    // Takes the row out before putting it in, so `to` is its index in the finished list: A from 0
    // to 1 leaves B, C and gives B, A, C.
    const others = steps.filter((_, index) => index !== from);
    setSteps([...others.slice(0, to), steps[from] ?? '', ...others.slice(to)]);
  };
  return (
    <ReorderableList
      data={steps}
      keyExtractor={(step) => step}
      renderItem={({ item }) => <Text testID="step">{item}</Text>}
      onReordered={move}
    />
  );
}

const order = () => screen.getAllByTestId('step').map((step) => step.textContent);
/**
 * Each row has one button of either name, so the nth match belongs to the nth row.
 */
const button = (label: string, row: number) =>
  screen.getAllByRole('button', { name: label })[row] ?? document.body;

test('the focus stays with the row that is moved, and moves it no further than to the end', () => {
  render(<Steps />);
  button('Move down', 0).focus();
  // Clicks whatever has the focus, with `detail` 0 as from the keyboard. The last entry is the
  // text of the row that holds the focus afterwards.
  const pressKey = () => {
    fireEvent.click(document.activeElement ?? document.body);
    return [...order(), document.activeElement?.closest('[tabindex="-1"]')?.textContent];
  };
  expect(pressKey()).toEqual(['B', 'A', 'C', 'A']);
  expect(pressKey()).toEqual(['B', 'C', 'A', 'A']);
  // A reached the end with the second press, which put the focus on the row itself; another press
  // changes nothing.
  expect(pressKey()).toEqual(['B', 'C', 'A', 'A']);
});

test('who presses on at one place moves the same row on', () => {
  render(<Steps />);
  // A `detail` of 1 marks a pointer press, whose place counts.
  const pressLast = (clientY: number) => {
    fireEvent.click(button('Move up', 2), { detail: 1, clientY });
    return order().join('');
  };
  // All three presses hit the third row's button. The first moves C up; the second finds B there
  // but still moves C; the third leaves C at the top.
  expect([300, 302, 299].map(pressLast)).toEqual(['ACB', 'CAB', 'CAB']);
  // Far enough away to count as a new press, so the row under the pointer, B, moves.
  expect(pressLast(340)).toBe('CBA');
});

test.each(['light', 'dark'] as const)(
  'arrows that move a row stand out in %s, the others do not',
  (scheme) => {
    useAppearanceStore.setState({ chosen: scheme, darkModeEnabled: true });
    render(<Steps />);
    // Reads the first two hex digits as 0 to 255: `#ff0000` gives 255.
    const lightness = (color: string) => Number.parseInt(color.slice(1, 3), 16);
    const contrast = (label: string, row: number) => {
      const color = button(label, row).querySelector('svg')?.getAttribute('stroke') ?? '';
      return Math.abs(lightness(color) - lightness(colors[scheme].surface));
    };
    expect(contrast('Move up', 1)).toBeGreaterThan(150);
    // The first row can't go up, so its arrow is the disabled one.
    expect(contrast('Move up', 0)).toBeLessThan(75);
  },
);
