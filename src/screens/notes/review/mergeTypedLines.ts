/**
 * What somebody typed over an older form of a text, in the text as it is now. Lines that were typed are never lost; those
 * that were taken out stay out.
 */
export function mergeTypedLines(older: string, typed: string, now: string): string {
  if (older === now) return typed;
  const [before, after] = [wordsByLine(older), wordsByLine(typed)];
  const merged = linesOf(now).filter((line) => after.has(wordsOf(line)) || !before.has(wordsOf(line)));
  let place = 0;
  for (const line of linesOf(typed)) {
    const known = merged.findIndex((other) => wordsOf(other) === wordsOf(line));
    if (known >= 0) place = known + 1;
    else if (!before.has(wordsOf(line))) merged.splice(place++, 0, line);
  }
  return merged
    .map((line, index) => (index > 0 && !line.startsWith('\n') ? `\n\n${line}` : line))
    .join('')
    .trim();
}

/** Each with the line breaks before it. */
const linesOf = (text: string): readonly string[] => text.match(/\n*[^\n]+/g) ?? [];

const wordsOf = (line: string): string => line.trim();

const wordsByLine = (text: string): ReadonlySet<string> => new Set(linesOf(text).map(wordsOf));
