// The selection of a row of filter chips. It never holds an option that is gone; a single option needs no chips.
import { useCallback, useEffect, useState } from 'react';

export interface MultiSelectChips<Option> {
  readonly selected: ReadonlySet<Option>;
  readonly toggle: (option: Option) => void;
  readonly clear: () => void;
  readonly showChips: boolean;
}

const MIN_OPTIONS = 2;

export function useMultiSelectChips<Option>(options: readonly Option[]): MultiSelectChips<Option> {
  const [stored, setStored] = useState<ReadonlySet<Option>>(new Set());
  const showChips = options.length >= MIN_OPTIONS;
  const selected = pruneSelection(stored, showChips ? options : []);
  useEffect(() => {
    if (selected !== stored) setStored(selected);
  }, [selected, stored]);

  const toggle = useCallback((option: Option) => {
    setStored((current) => {
      const next = new Set(current);
      if (!next.delete(option)) next.add(option);
      return next;
    });
  }, []);
  const clear = useCallback(() => setStored((current) => (current.size === 0 ? current : new Set())), []);
  return { selected, toggle, clear, showChips };
}

/** The same set when everything in it is still there. */
function pruneSelection<Option>(
  selection: ReadonlySet<Option>,
  options: readonly Option[],
): ReadonlySet<Option> {
  const kept = [...selection].filter((option) => options.includes(option));
  return kept.length === selection.size ? selection : new Set(kept);
}
