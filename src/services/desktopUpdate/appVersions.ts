// Version numbers as the server writes them: one to four groups of digits, perhaps in quotes.

export interface Version {
  /** Without the blanks and quotes around it. */
  readonly text: string;
  readonly numbers: readonly [number, number, number, number];
}

const VERSION_PATTERN = /^\d+(?:\.\d+){0,3}$/;

/** Null for anything else, such as a version with a letter or a suffix. */
export function parseVersion(value: unknown): Version | null {
  if (typeof value !== 'string') return null;
  const text = value
    .trim()
    .replace(/^"+|"+$/g, '')
    .trim();
  if (!VERSION_PATTERN.test(text)) return null;
  const [major = 0, minor = 0, patch = 0, build = 0] = text.split('.').map(Number);
  return { text, numbers: [major, minor, patch, build] };
}

/** Below 0 when the first is the lower one; missing groups count as 0. */
export function compareVersions(first: Version, second: Version): number {
  for (const [index, number] of first.numbers.entries()) {
    const difference = number - (second.numbers[index] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}
