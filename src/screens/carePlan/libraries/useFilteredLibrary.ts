// The list of a library picker, with its search. A load that fails keeps the list.
import { useCallback, useMemo, useState } from 'react';
import { useDebouncedValue } from '../../../components/hooks/useDebouncedValue';
import { useReloadableQuery } from '../../../components/hooks/useReloadableQuery';

export interface FilteredLibraryOptions<Item> {
  /** A change loads again, as does one of `reloadKey`. */
  readonly load: () => Promise<readonly Item[]>;
  /** Gets the search text trimmed and in lower case. */
  readonly matchesFilter: (item: Item, text: string) => boolean;
  readonly reloadKey?: unknown;
  readonly onLoadError: (error: unknown) => void;
}

export function useFilteredLibrary<Item>(options: FilteredLibraryOptions<Item>) {
  const { load, matchesFilter, reloadKey, onLoadError } = options;
  const [items, setItems] = useState<readonly Item[]>([]);
  const [search, setSearch] = useState('');
  const [isSaving, setIsSaving] = useState(false);
  const debouncedSearch = useDebouncedValue(search);

  const loadItems = useCallback(() => load().then(setItems, onLoadError), [load, onLoadError]);
  const { isLoading } = useReloadableQuery(loadItems, { reloadKey });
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
    isSaving,
    setIsSaving,
  };
}
