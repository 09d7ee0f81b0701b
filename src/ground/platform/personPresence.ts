// Whether the signed-in person is at the window. A dialog of the system stands in front of the lock: what opens one by
// itself, such as a finished document, waits here until its person is back.
import { AppState } from 'react-native';

let isLocked = false;
let endedSessions = 0;
const waiting = new Set<() => void>();

export function notePresence(session: { readonly isLocked: boolean; readonly hasEnded: boolean }): void {
  isLocked = session.isLocked;
  if (session.hasEnded) endedSessions += 1;
  tellWaiting();
}

/** False when the session ends first: whoever comes then is somebody else. */
export async function untilPersonIsThere(): Promise<boolean> {
  const endedBefore = endedSessions;
  while (endedSessions === endedBefore && (isLocked || AppState.currentState === 'background')) {
    await nextChange();
  }
  return endedSessions === endedBefore;
}

/** Goes on only once all have heard of the change: a return to the window may lock it. */
async function nextChange(): Promise<void> {
  const returns = AppState.addEventListener('change', tellWaiting);
  await new Promise<void>((resolve) => waiting.add(resolve));
  returns.remove();
}

function tellWaiting(): void {
  for (const resolve of waiting) resolve();
  waiting.clear();
}
