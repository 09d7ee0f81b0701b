// Speaks a message to screen readers. The page has no announcement call of its own, so there the text goes into a
// hidden live region.
import { AccessibilityInfo, Platform } from 'react-native';

const REGION_ID = 'kq-announcements';
/** Long enough to be spoken; afterwards nobody finds the words in the page, whoever sits there by then. */
const SPOKEN_AFTER_MS = 10_000;

export function announceForAccessibility(message: string): void {
  if (!message) return;
  if (Platform.OS !== 'web') {
    AccessibilityInfo.announceForAccessibility(message);
    return;
  }
  if (typeof document === 'undefined' || !document.body) return;
  // A new element each time: the same words said twice must be spoken twice.
  const line = document.createElement('div');
  line.textContent = message;
  liveRegion().replaceChildren(line);
  setTimeout(() => line.remove(), SPOKEN_AFTER_MS);
}

function liveRegion(): HTMLElement {
  const existing = document.getElementById(REGION_ID);
  if (existing) return existing;
  const region = document.createElement('div');
  region.id = REGION_ID;
  region.setAttribute('role', 'status');
  region.setAttribute('aria-live', 'polite');
  region.style.cssText =
    'position:absolute;width:1px;height:1px;margin:-1px;overflow:hidden;clip-path:inset(50%)';
  document.body.append(region);
  return region;
}
