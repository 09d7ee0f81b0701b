/** An entry of a library picker. One that is already taken is selected and not enabled, and stays so. */
export interface LibraryItem {
  readonly id: string;
  readonly name: string;
  readonly isSelected: boolean;
  readonly isEnabled: boolean;
}

export const isNewlySelected = ({ isSelected, isEnabled }: LibraryItem): boolean => isSelected && isEnabled;

export const takenState = (isTaken: boolean) => ({ isSelected: isTaken, isEnabled: !isTaken });

export function toggleItem<Item extends LibraryItem>(items: readonly Item[], id: string): readonly Item[] {
  return items.map((item) =>
    item.id === id && item.isEnabled ? { ...item, isSelected: !item.isSelected } : item,
  );
}

/** Once an entry was written it counts as taken: a second attempt after a failure doesn't add it again. */
export function markTaken<Item extends LibraryItem>(items: readonly Item[], id: string): readonly Item[] {
  return items.map((item) => (item.id === id ? { ...item, ...takenState(true) } : item));
}

/** Whether nothing is left to select. */
export const areAllSelected = (items: readonly LibraryItem[]): boolean =>
  items.every(({ isSelected, isEnabled }) => isSelected || !isEnabled);

export function selectAll<Item extends LibraryItem>(items: readonly Item[]): readonly Item[] {
  const isSelected = !areAllSelected(items);
  return items.map((item) => (item.isEnabled ? { ...item, isSelected } : item));
}
