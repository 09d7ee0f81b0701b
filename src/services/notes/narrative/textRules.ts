// The rules by which the narrative joins and closes its sentences.

export const withFinalPeriod = (text: string): string => (!text || text.endsWith('.') ? text : `${text}.`);

/** "a", "a and b", "a, b and c"; with the serial comma "a, b, and c". */
export function joinWithAnd(items: readonly string[], hasSerialComma = false): string {
  if (items.length < 3) return items.join(' and ');
  return `${items.slice(0, -1).join(', ')}${hasSerialComma ? ',' : ''} and ${items.at(-1)}`;
}
