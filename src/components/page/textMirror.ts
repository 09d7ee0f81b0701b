// A hidden text area that lays out a text exactly as an input does, to measure what the input cannot tell.

const COPIED_PROPERTIES = [
  'min-height',
  'font-family',
  'font-size',
  'font-style',
  'font-weight',
  'letter-spacing',
  'line-height',
  'text-transform',
  'word-spacing',
  'text-indent',
  'white-space',
  'word-break',
  'overflow-wrap',
  'tab-size',
  'padding-top',
  'padding-right',
  'padding-bottom',
  'padding-left',
  'border-top-width',
  'border-right-width',
  'border-bottom-width',
  'border-left-width',
  'border-top-style',
  'border-right-style',
  'border-bottom-style',
  'border-left-style',
] as const;

/** Height the input would need for `text`, its own least height included unless another is given; 0 without a page. */
export function mirroredTextHeight(input: HTMLElement, text: string, minHeight?: string): number {
  const computed = document.body && getComputedStyle(input);
  if (!computed) return 0;
  const mirror = document.createElement('textarea');
  mirror.setAttribute('aria-hidden', 'true');
  mirror.tabIndex = -1;
  // Fixed, or it would make the page longer: the window then gets a scrollbar for a moment, and every screen redraws.
  mirror.style.cssText =
    'position:fixed;top:0;left:0;visibility:hidden;pointer-events:none;box-sizing:border-box;height:0;overflow:hidden';
  mirror.style.width = `${input.offsetWidth}px`;
  for (const property of COPIED_PROPERTIES) {
    mirror.style.setProperty(property, computed.getPropertyValue(property));
  }
  if (minHeight !== undefined) mirror.style.minHeight = minHeight;
  mirror.value = text;
  document.body.append(mirror);
  const height = fullHeight(mirror);
  mirror.remove();
  return height;
}

/** Height of the whole content with its borders. */
export function fullHeight(element: HTMLElement): number {
  return element.scrollHeight + element.offsetHeight - element.clientHeight;
}
