// Gives jsdom the geometry that long lists ask for: everything stands in one column. Call it before the first render.
import { vi } from 'vitest';

export interface ColumnLayout {
  /** Of elements that match a selector; others are as high as what they hold. */
  readonly heights: Readonly<Record<string, number>>;
  readonly width: number;
}

export function installColumnLayout({ heights, width }: ColumnLayout): void {
  const heightOf = (element: Element): number => {
    const selector = Object.keys(heights).find((candidate) => element.matches(candidate));
    if (selector) return heights[selector] ?? 0;
    const styled = Number.parseFloat((element as HTMLElement).style.height);
    return Number.isNaN(styled) ? totalHeight([...element.children]) : styled;
  };
  const totalHeight = (elements: readonly Element[]) =>
    elements.reduce((sum, element) => sum + heightOf(element), 0);
  const define = (name: string, get: (this: HTMLElement) => unknown) =>
    Object.defineProperty(HTMLElement.prototype, name, { configurable: true, get });

  define('offsetWidth', () => width);
  define('offsetHeight', function () {
    return heightOf(this);
  });
  define('scrollHeight', function () {
    return totalHeight([...this.children]);
  });
  define('offsetParent', function () {
    return this.parentElement;
  });
  define('offsetTop', function () {
    const siblings = [...(this.parentElement?.children ?? [])];
    return totalHeight(siblings.slice(0, siblings.indexOf(this)));
  });
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(private readonly report: (entries: { target: Element }[]) => void) {}
      observe = (target: Element) => queueMicrotask(() => this.report([{ target }]));
      unobserve = () => {};
      disconnect = () => {};
    },
  );
}
