/*
 * Holds the card's open state in memory and in the preferences: it starts closed, takes over the
 * stored value once that is read, and writes each toggle back.
 */
import { useEffect, useRef, useState } from 'react';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';

const log = logger.child('SessionsListScreen');

/** Whether the card shows its parts, as the user left it. */
export function useBillableCardExpanded(enabled: boolean): readonly [boolean, () => void] {
  const [expanded, setExpanded] = useState(false);
  // A ref, since the read may end after a toggle, and its callback would see only the state of its
  // own render.
  const hasToggled = useRef(false);
  useEffect(() => {
    if (!enabled) return;
    preferencesStorage.earlyGetString(STORAGE_KEYS.SESSIONS_BILLABLE_CARD_EXPANDED).then(
      (stored) => {
        // A late answer must not undo the user's click. With nothing stored the card stays closed.
        if (!hasToggled.current) setExpanded(stored === 'true');
      },
      (error: unknown) => log.debug('the state of the billable hours card could not be read', error),
    );
  }, [enabled]);
  const toggle = () => {
    hasToggled.current = true;
    setExpanded(!expanded);
    preferencesStorage.setString(STORAGE_KEYS.SESSIONS_BILLABLE_CARD_EXPANDED, String(!expanded));
  };
  return [expanded, toggle];
}
