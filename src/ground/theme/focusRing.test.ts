// @vitest-environment jsdom
import { beforeAll, expect, test, vi } from 'vitest';
import { keepFocusRingInSight } from './focusRing';

/**
 * The focus listener asks for its frame while focus() runs, so the callback asked for here comes
 * after it, and the ring is placed by the time this promise resolves.
 */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
const shownAt = vi.fn<(x: number, y: number) => Element | null>(() => null);
// One listener on the document serves both tests; replacing the body's content does not remove it.
// With null as the answer of elementFromPoint, no element counts as covered.
beforeAll(() => {
  document.elementFromPoint = shownAt;
  keepFocusRingInSight();
});

test('a row that fills a clipping card has its ring inside, a button with room around it and a text field have not', async () => {
  document.body.innerHTML =
    '<div style="overflow: hidden"><button type="button">row</button><button type="button">in it</button><textarea></textarea></div>';
  const place = (element: Element | null, left: number, width: number) => {
    if (element) element.getBoundingClientRect = () => new DOMRect(left, 20, width, 40);
  };
  const card = document.querySelector('div');
  // The card spans 0 to 300. The row starts at 0, so its ring would reach -3 and is clipped; the
  // button ends at 290, its ring at 293. The field has the row's box but is skipped as a text
  // field.
  if (card) card.getBoundingClientRect = () => new DOMRect(0, 0, 300, 200);
  const [row, button] = document.querySelectorAll('button');
  const field = document.querySelector('textarea');
  place(row ?? null, 0, 300);
  place(button ?? null, 250, 40);
  place(field, 0, 300);
  const ringsInside: boolean[] = [];
  for (const element of [row, button, field]) {
    element?.focus();
    await nextFrame();
    ringsInside.push(element?.hasAttribute('data-ring-inside') ?? false);
  }
  expect(ringsInside).toEqual([true, false, false]);
});

test('a control that the keyboard reaches under a bar is scrolled out from under it, another one stays', async () => {
  document.body.innerHTML =
    '<button type="button">row</button><button type="button">next</button><div>bar</div>';
  const [row, next] = document.querySelectorAll('button');
  const bar = document.querySelector('div');
  const scrolled: (string | null)[] = [];
  for (const [index, button] of [row, next].entries()) {
    if (!button) continue;
    button.getBoundingClientRect = () => new DOMRect(0, 100 * index, 300, 40);
    button.scrollIntoView = () => void scrolled.push(button.textContent);
  }
  // The points probed lie 1 inside each end: 1 and 39 for the row, 101 and 139 for the next
  // button. Only 139 hits the bar.
  shownAt.mockImplementation((_x, y) => (y > 120 ? bar : y > 100 ? (next ?? null) : (row ?? null)));
  for (const button of [row, next]) {
    button?.focus();
    await nextFrame();
  }
  expect(scrolled).toEqual(['next']);
});
