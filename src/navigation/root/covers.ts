// Covers lie over everything in the window, open dialogs included, and take all of it out of reach: no focus, no clicks,
// no reading by assistive technology. Alerts and what is only spoken stay above them.
import { closePopupMenu } from '../../components/modals/webMenu';
import { keepFocus } from '../../components/page/lostFocus';

/** Dialogs stand at 9999, alerts at 99999. */
const COVER_LEVELS = { dataGate: 90_000, lock: 95_000 } as const;
export type CoverName = keyof typeof COVER_LEVELS;

const covers = new Set<HTMLElement>();
let observer: MutationObserver | undefined;

/** Puts the element over the page; returns its removal. */
export function coverPage(cover: HTMLElement, name: CoverName): () => void {
  Object.assign(cover.style, { position: 'fixed', inset: '0', zIndex: String(COVER_LEVELS[name]) });
  // No shortcut of the page under it hears what is typed here.
  cover.addEventListener('keydown', (event) => event.stopPropagation());
  closePopupMenu();
  const giveBackFocus = keepFocus();
  document.body.append(cover);
  covers.add(cover);
  settle();
  return () => {
    covers.delete(cover);
    cover.remove();
    settle();
    giveBackFocus();
  };
}

export function isPageCovered(): boolean {
  return covers.size > 0;
}

function settle(): void {
  if (covers.size > 0 && !observer) {
    // A dialog may open under a cover, by a timer or an answer that arrives.
    observer = new MutationObserver(reachWhatIsOnTop);
    observer.observe(document.body, { childList: true });
    window.addEventListener('keyup', keepDialogsOpen, true);
    window.addEventListener('keydown', dropStrayKeys, true);
  } else if (covers.size === 0) {
    observer?.disconnect();
    observer = undefined;
    window.removeEventListener('keyup', keepDialogsOpen, true);
    window.removeEventListener('keydown', dropStrayKeys, true);
  }
  reachWhatIsOnTop();
}

function reachWhatIsOnTop(): void {
  const top = Math.max(0, ...[...covers].map(levelOf));
  for (const element of document.body.children) {
    if (!(element instanceof HTMLElement) || element.hasAttribute('aria-live')) continue;
    const isInert = levelOf(element) < top;
    if (element.inert !== isInert) element.inert = isInert;
  }
}

const levelOf = (element: HTMLElement) => Number(element.style.zIndex) || 0;

/** With nothing in focus a key goes to the page as a whole, and so to the shortcuts of what is covered. */
function dropStrayKeys(event: KeyboardEvent): void {
  if (event.target === document.body) event.stopPropagation();
}

/** The platform's dialogs close on this key wherever the focus is. */
function keepDialogsOpen(event: KeyboardEvent): void {
  if (event.key === 'Escape') event.stopPropagation();
}
