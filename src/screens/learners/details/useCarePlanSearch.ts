// The search of the care plan. In a wide window its field is always there, and typing searches; a narrow one opens and
// closes the field.
import { useMemo, useRef, useState } from 'react';
import type { TextInput } from 'react-native';
import type { CarePlanSearch } from '../../carePlan/tab/useCarePlanTab';

export interface CarePlanSearchControls extends CarePlanSearch {
  readonly type: (query: string) => void;
  readonly toggle: () => void;
}

const FOCUS_DELAY_MS = 100;

export function useCarePlanSearch(): CarePlanSearchControls {
  const [isOpen, setIsOpen] = useState(false);
  const [query, setQuery] = useState('');
  const inputRef = useRef<TextInput>(null);
  return useMemo(
    () => ({
      isOpen,
      query,
      setQuery,
      inputRef,
      type: (text) => {
        setQuery(text);
        setIsOpen(text.trim() !== '');
      },
      toggle: () => {
        setIsOpen(!isOpen);
        if (isOpen) setQuery('');
        else setTimeout(() => inputRef.current?.focus(), FOCUS_DELAY_MS);
      },
    }),
    [isOpen, query],
  );
}
