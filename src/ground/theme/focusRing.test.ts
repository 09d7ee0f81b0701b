// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { keepFocusRingInSight } from './focusRing';

test('a row that fills a clipping card has its ring inside, a button with room around it and a text field have not', async () => {
  document.body.innerHTML =
    '<div style="overflow: hidden"><button type="button">row</button><button type="button">in it</button><textarea></textarea></div>';
  const place = (element: Element | null, left: number, width: number) => {
    if (element) element.getBoundingClientRect = () => new DOMRect(left, 20, width, 40);
  };
  const card = document.querySelector('div');
  if (card) card.getBoundingClientRect = () => new DOMRect(0, 0, 300, 200);
  const [row, button] = document.querySelectorAll('button');
  const field = document.querySelector('textarea');
  place(row ?? null, 0, 300);
  place(button ?? null, 250, 40);
  place(field, 0, 300);
  keepFocusRingInSight();
  const ringsInside: boolean[] = [];
  for (const element of [row, button, field]) {
    element?.focus();
    await new Promise((resolve) => requestAnimationFrame(resolve));
    ringsInside.push(element?.hasAttribute('data-ring-inside') ?? false);
  }
  expect(ringsInside).toEqual([true, false, false]);
});
