// The presence of the host's database bridge on the page: the signal that this is the desktop window.
// Imports nothing but types, so that configuration code may ask.
import type { DesktopDbBridge } from '../../../host/contract';

export function desktopDbBridge(): DesktopDbBridge | undefined {
  if (typeof window === 'undefined') return undefined;
  return (window as { __desktopDb?: DesktopDbBridge }).__desktopDb;
}

export function isDesktopDbAvailable(): boolean {
  return Boolean(desktopDbBridge());
}
