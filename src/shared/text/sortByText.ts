// The order in which people look for a name: capitals, accents and blanks before it don't count, which they do to the
// database.

type TextOf<Row> = (row: Row) => string | null | undefined;

export const compareTexts = new Intl.Collator(undefined, { sensitivity: 'base' }).compare;

/** By the first text, then by the next; rows with the same ones keep their order. */
export function sortByText<Row>(rows: readonly Row[], ...texts: readonly TextOf<Row>[]): Row[] {
  return rows.toSorted((first, second) => {
    for (const textOf of texts) {
      const order = compareTexts(textOf(first)?.trim() ?? '', textOf(second)?.trim() ?? '');
      if (order !== 0) return order;
    }
    return 0;
  });
}
