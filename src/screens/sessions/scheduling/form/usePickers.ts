// Which picker of the form is open. The form opens the next one itself, a moment after the choice that led to it.
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { ChoicePicker } from './formValues';

export interface Pickers {
  readonly openPicker: ChoicePicker | null;
  readonly show: (picker: ChoicePicker) => void;
  readonly showSoon: (picker: ChoicePicker, delayMs: number) => void;
  readonly hide: () => void;
}

export function usePickers(): Pickers {
  const [openPicker, setOpenPicker] = useState<ChoicePicker | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const show = useCallback((picker: ChoicePicker) => {
    clearTimeout(timer.current);
    setOpenPicker(picker);
  }, []);
  const showSoon = useCallback(
    (picker: ChoicePicker, delayMs: number) => {
      clearTimeout(timer.current);
      timer.current = setTimeout(() => show(picker), delayMs);
    },
    [show],
  );
  const hide = useCallback(() => setOpenPicker(null), []);
  useEffect(() => () => clearTimeout(timer.current), []);
  return useMemo(() => ({ openPicker, show, showSoon, hide }), [openPicker, show, showSoon, hide]);
}
