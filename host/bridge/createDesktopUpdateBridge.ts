// A hub for events that the host may send before the page listens: the first subscriber gets what was
// missed, every later one the last "downloaded" event, since a downloaded update stays ready.

const MAX_EARLY_EVENTS = 50;
const LASTING_EVENT = 'downloaded';

export interface EventHub<Event> {
  emit(event: Event): void;
  /** Gives a function that unsubscribes. */
  subscribe(listener: (event: Event) => void): () => void;
}

export function createDesktopUpdateBridge<Event extends object>(): EventHub<Event> {
  const subscribers = new Set<(event: Event) => void>();
  let earlyEvents: Event[] = [];
  let hadSubscriber = false;
  let lastDownloaded: Event | null = null;

  return {
    emit(event) {
      if ('name' in event && event.name === LASTING_EVENT) lastDownloaded = event;
      if (subscribers.size > 0) for (const subscriber of [...subscribers]) subscriber(event);
      else if (!hadSubscriber && earlyEvents.length < MAX_EARLY_EVENTS) earlyEvents.push(event);
    },
    subscribe(listener) {
      const isFirst = !hadSubscriber;
      subscribers.add(listener);
      hadSubscriber = true;
      if (isFirst) {
        const missed = earlyEvents;
        earlyEvents = [];
        for (const event of missed) listener(event);
      } else if (lastDownloaded) listener(lastDownloaded);
      return () => subscribers.delete(listener);
    },
  };
}
