// @vitest-environment jsdom
import { render, waitFor } from '@testing-library/react';
import { createRef } from 'react';
import { View } from 'react-native';
import { expect, test } from 'vitest';
import { measureQuickly } from './measureQuickly';

/** The page of the tests has no layout of its own. */
function place(element: Element | null | undefined, layout: Record<string, unknown>): void {
  // Own properties hide the getters of jsdom's prototypes, which would give 0 here.
  for (const [name, value] of Object.entries(layout)) Object.defineProperty(element, name, { value });
}

test('an element is measured without a look at what is around its parent', async () => {
  measureQuickly();
  const view = createRef<View>();
  const page = render(
    <View testID="page">
      <View testID="list">
        <View ref={view} testID="row" />
      </View>
    </View>,
  );
  const [list, row] = [page.getByTestId('list'), page.getByTestId('row')];
  // A walk up past the list would read this and fail the test.
  Object.defineProperty(page.getByTestId('page'), 'offsetTop', {
    get: () => expect.fail('measured the whole page'),
  });
  place(list, { offsetParent: page.getByTestId('page'), clientTop: 1, clientLeft: 1, scrollTop: 100 });
  place(row, { offsetParent: list, offsetLeft: 8, offsetTop: 260, offsetWidth: 300, offsetHeight: 66 });

  const measured: number[][] = [];
  view.current?.measure((...layout) => measured.push(layout));
  // x is 8 + 1 − 0 = 9 and y is 260 + 1 − 100 = 161: offset plus border minus scroll. The last two
  // are the zeros of jsdom's `getBoundingClientRect`. The answer comes from a timeout, hence the
  // wait.
  await waitFor(() => expect(measured).toEqual([[9, 161, 300, 66, 0, 0]]));
});
