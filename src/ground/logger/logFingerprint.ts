// Groups like warnings into one issue: texts that differ only in a name, an id, a time or a count count as the same.

const MAX_LENGTH = 200;

/** Applied in this order, each to every match. */
const REPLACEMENTS: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [/"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'/gs, '<str>'],
  [/RequestId: \S+/g, 'RequestId: <id>'],
  [/\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(?::\d{2}(?:\.\d+)?)?(?:Z|[+-]\d{2}:?\d{2})?/g, '<time>'],
  [/\b[0-9a-f]{8}-(?:[0-9a-f]{4}-){3}[0-9a-f]{12}\b/gi, '<id>'],
  [/\b[0-9a-f]{8,}\b/gi, '<id>'],
  [/\b(?:msemr_|kvtemr_|kvt_)[a-z]+\b/g, '<table>'],
  [/([A-Za-z_][A-Za-z0-9_.]*)=[^\s\]}),;]+/g, '$1=<v>'],
  [/\b\d+\/\d+\b/g, '<n>/<n>'],
  [/#\d+/g, '#<n>'],
  [/\b\d+(?:\.\d+)?(?=[A-Za-z])/g, '<n>'],
  // HTTP statuses group apart.
  [/\b(?![1-5]\d{2}\b(?!\.\d))\d+(?:\.\d+)?\b/g, '<n>'],
];

export function normalizeMessageForGrouping(message: string): string {
  let normalized = message;
  for (const [pattern, replacement] of REPLACEMENTS) normalized = normalized.replace(pattern, replacement);
  return normalized.slice(0, MAX_LENGTH);
}

export function logFingerprint(
  category: string,
  message: string,
  error?: unknown,
  errorClass?: string,
): string[] {
  const group = errorClass ?? errorGroup(error);
  return ['log', category, normalizeMessageForGrouping(message), ...(group ? [group] : [])];
}

/** The name of an error that is a code word, such as "DB_WORKER_READONLY", and not a class. */
export function errorCodeName(error: unknown): string | undefined {
  return error instanceof Error && error.name && !isClassLike(error.name) ? error.name : undefined;
}

function errorGroup(error: unknown): string | undefined {
  if (!(error instanceof Error) || !error.name) return undefined;
  return isClassLike(error.name) ? error.name : '<code>';
}

function isClassLike(name: string): boolean {
  return /^[A-Z][A-Za-z0-9]*$/.test(name) && name !== name.toUpperCase();
}
