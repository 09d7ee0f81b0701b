const LINE_END = /\r\n|\r|\n/;

/** The first line of a comment; an ellipsis says that there is more. */
export function idlePreview(draft: string): string {
  const [first = '', ...others] = draft.trimStart().split(LINE_END);
  return `${first.trimEnd()}${others.some((line) => line.trim() !== '') ? '…' : ''}`;
}
