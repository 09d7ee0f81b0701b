// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { Text } from 'react-native';
import { afterEach, expect, test } from 'vitest';
import { ReorderableList } from './ReorderableList';

afterEach(cleanup);

function Steps() {
  const [steps, setSteps] = useState(['A', 'B', 'C']);
  const move = (from: number, to: number) => {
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

test('the focus stays with the row that is moved, also where it can go no further', () => {
  render(<Steps />);
  const press = (label: string, row: number) => {
    const button = screen.getAllByRole('button', { name: label })[row];
    button?.focus();
    if (button) fireEvent.click(button);
    const order = screen.getAllByTestId('step').map((step) => step.textContent);
    const focused = document.activeElement;
    return [order.join(''), focused?.ariaLabel, focused?.parentElement?.textContent?.[0]];
  };
  expect(press('Move down', 0)).toEqual(['BAC', 'Move down', 'A']);
  expect(press('Move down', 1)).toEqual(['BCA', 'Move up', 'A']);
  expect(press('Move up', 1)).toEqual(['CBA', 'Move down', 'C']);
});
