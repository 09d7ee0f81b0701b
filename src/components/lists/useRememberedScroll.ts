// Keeps the place of a side pane's list while the screens beside it change: each of them draws the pane anew.
import { useRef } from 'react';

interface ScrollingList {
  getScrollableNode(): unknown;
}

const SCROLL_EVENT_MS = 16;

/** Opens where the list was, by `key`, unless that leaves the chosen row out of sight. */
export function useRememberedScroll<List extends ScrollingList>(offsets: Map<string, number>, key: string) {
  const list = useRef<List>(null);
  const isRestored = useRef(false);
  return {
    ref: list,
    scrollEventThrottle: SCROLL_EVENT_MS,
    onScroll: ({ nativeEvent }: { nativeEvent: { contentOffset: { y: number } } }) => {
      offsets.set(key, nativeEvent.contentOffset.y);
    },
    onContentSizeChange: () => {
      const area = list.current?.getScrollableNode();
      if (isRestored.current || !(area instanceof HTMLElement)) return;
      isRestored.current = true;
      area.scrollTop = offsets.get(key) ?? 0;
      revealChosenRow(area);
    },
  };
}

function revealChosenRow(area: HTMLElement): void {
  const row = area.querySelector('[aria-pressed="true"]');
  if (!row) return;
  const [shown, { top, bottom }] = [area.getBoundingClientRect(), row.getBoundingClientRect()];
  if (top >= shown.top && bottom <= shown.bottom) return;
  area.scrollTop += (top + bottom - shown.top - shown.bottom) / 2;
}
