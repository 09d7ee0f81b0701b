// How the page's world gets the element that the two worlds talk over: it asks once, before any script
// of the page runs, and the isolated world answers only that first time.

const ASK = 'host-bridge-ask';
const GIVE = 'host-bridge-give';

export const TO_ISOLATED = 'to-isolated';
export const TO_PAGE = 'to-page';

/** What the isolated world offers to the page's. */
export interface IsolatedRoot {
  exposed: Record<string, object>;
  guard: { mayOpen(url: string): boolean };
}

/** What the page's world offers to the isolated one. */
export interface PageRoot {
  /** Raises a window message with a port to a worker process. */
  deliverPort(message: unknown, socketUrl: string): void;
  /** Lets a page that shows know that it was out of sight, and is back; a hidden one hears that it is hidden. */
  reportAbsence(): void;
}

/** Isolated world: gives the element to whoever asks first. */
export function offerSharedElement(element: Element): void {
  const give = () => document.dispatchEvent(new MouseEvent(GIVE, { relatedTarget: element }));
  document.addEventListener(ASK, give, { once: true });
}

/** The page's world. */
export function takeSharedElement(): EventTarget | null {
  let element: EventTarget | null = null;
  const take = (event: Event) => {
    element = (event as MouseEvent).relatedTarget;
  };
  document.addEventListener(GIVE, take, { once: true });
  document.dispatchEvent(new Event(ASK));
  return element;
}
