/**
 * Returns a new list with one item moved; `to` counts after removal.
 */
export function withMovedItem<Item>(items: readonly Item[], from: number, to: number): Item[] {
  const others = items.filter((_item, index) => index !== from);
  // An index without an item, or a slot holding undefined, gives an unchanged copy. Moving 0 to 2
  // in [a, b, c] leaves [b, c], then inserts at 2: [b, c, a].
  return items[from] === undefined ? [...items] : others.toSpliced(to, 0, items[from]);
}
