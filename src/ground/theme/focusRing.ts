// Keeps the keyboard's focus in sight: bars lie over the edges of scrolling pages. Its ring is drawn around an element; one
// that fills a clipping container, such as a row of a card, has no room for that and gets its ring inside (see page.css).
// Around a text field there is always room, also while its screen still slides in; a ring inside would run through the text.

/** How far the ring reaches beyond an element. */
const RING_REACH = 3;
const CLIPPING = /hidden|clip|auto|scroll/;
const INSIDE = 'data-ring-inside';
const TEXT_FIELD = 'input, textarea';

/** Called once as the interface starts. */
export function keepFocusRingInSight(): void {
  document.addEventListener('focusin', ({ target }) => {
    // In the next frame, once the page has scrolled to the element.
    if (target instanceof HTMLElement && !target.matches(TEXT_FIELD)) {
      requestAnimationFrame(() => placeRing(target));
    }
  });
}

function placeRing(element: HTMLElement): void {
  element.removeAttribute(INSIDE);
  if (!element.matches(':focus-visible')) return;
  if (isCovered(element)) element.scrollIntoView({ block: 'center' });
  if (isRingClipped(element)) element.setAttribute(INSIDE, '');
}

/** At its upper or lower end: the page has only scrolled it to the edge of the area in which it lies. */
function isCovered(element: HTMLElement): boolean {
  const { left, top, width, bottom } = element.getBoundingClientRect();
  return [top + 1, bottom - 1].some((y) => {
    const shown = document.elementFromPoint(left + width / 2, y);
    return shown !== null && !element.contains(shown) && !shown.contains(element);
  });
}

function isRingClipped(element: HTMLElement): boolean {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  for (let around = element.parentElement; around; around = around.parentElement) {
    if (!CLIPPING.test(getComputedStyle(around).overflow)) continue;
    const area = around.getBoundingClientRect();
    if (
      left - RING_REACH < area.left ||
      right + RING_REACH > area.right ||
      top - RING_REACH < area.top ||
      bottom + RING_REACH > area.bottom
    ) {
      return true;
    }
  }
  return false;
}
