/** The edits, by id, of the items that are still there: one deleted on another device would hold back the edits after it. */
export function editsOfPresent<Edit>(
  edits: ReadonlyMap<string, Edit>,
  presentIds: readonly string[],
): Map<string, Edit> {
  return new Map([...edits].filter(([id]) => presentIds.includes(id)));
}
