/*
 * Listens for a key on the whole window while enabled and focused, and takes the listener away
 * otherwise.
 */
import { useIsFocused } from '@react-navigation/native';
import { useEffect } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';

/** The key "n" adds a session while the screen is in front, with no dialog over it, and nobody types. */
export function useAddSessionShortcut(isEnabled: boolean, onAdd: () => void): void {
  const isFocused = useIsFocused();
  // Keeps one identity while calling the latest onAdd, so a new callback doesn't register the
  // listener again.
  const add = useEventCallback(onAdd);
  const isListening = isEnabled && isFocused && typeof window !== 'undefined';
  useEffect(() => {
    if (!isListening) return undefined;
    const listen = (event: KeyboardEvent) => {
      const isModified = event.metaKey || event.ctrlKey || event.altKey || event.shiftKey;
      // Ignoring repeats means a held key adds once.
      if (event.key !== 'n' || isModified || event.repeat || keepsKeys(event.target)) return;
      // Keeps the "n" from being typed into a field that add may focus.
      event.preventDefault();
      add();
    };
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, [isListening, add]);
}

const keepsKeys = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement &&
  (target.isContentEditable ||
    ['INPUT', 'TEXTAREA', 'SELECT'].includes(target.tagName) ||
    target.closest('[aria-modal="true"]') !== null);
