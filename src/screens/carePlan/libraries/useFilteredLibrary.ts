// The list of a library picker, with its search. A load that fails keeps the list.
import { useCallback, useMemo, useState } from 'react';
import { useDebouncedValue } from '../../../components/hooks/useDebouncedValue';
import { type FailureLine, useReloadableQuery } from '../../../components/hooks/useReloadableQuery';

export interface FilteredLibraryOptions<Item> {
  readonly failure: string | FailureLine;
  /** A change loads again, as does one of `reloadKey`. */
  readonly load: () => Promise<readonly Item[]>;
  /** Gets the search text trimmed and in lower case. */
  readonly matchesFilter: (item: Item, text: string) => boolean;
  readonly reloadKey?: unknown;
}

/** Tells a library that was never read from an empty one. */
const NOT_READ: readonly never[] = [];

export function useFilteredLibrary<Item>(options: FilteredLibraryOptions<Item>) {
  const { failure, load, matchesFilter, reloadKey } = options;
  const [items, setItems] = useState<readonly Item[]>(NOT_READ);
  const [search, setSearch] = useState('');
  const [isSaving, setIsSaving] = useState(false);
  const debouncedSearch = useDebouncedValue(search);

  const loadItems = useCallback(() => load().then(setItems), [load]);
  const { isLoading, hasFailed, readAgain } = useReloadableQuery(loadItems, { failure, reloadKey });
  const filteredItems = useMemo(() => {
    const text = debouncedSearch.trim().toLowerCase();
    return text ? items.filter((item) => matchesFilter(item, text)) : items;
  }, [items, debouncedSearch, matchesFilter]);
  return {
    items,
    setItems,
    search,
    setSearch,
    debouncedSearch,
    filteredItems,
    isLoading,
    /** Nobody knows what the library holds. */
    isUnknown: hasFailed && items === NOT_READ,
    readAgain,
    isSaving,
    setIsSaving,
  };
}
