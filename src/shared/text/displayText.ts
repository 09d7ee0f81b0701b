// Small text operations of screens and printed reports.

/** White space as the session note counts it: U+0085 too, which JavaScript leaves out. */
const WHITE_SPACE = /[\s\u0085]/g;

/** For text and double-quoted attributes; the single quote stays. */
export function escapeHtml(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}

/** Length without white space, in UTF-16 code units. */
export function visibleCharCount(text: string | null | undefined): number {
  return (text ?? '').replace(WHITE_SPACE, '').length;
}

/** For names and descriptions shown on one line. */
export function collapseLineBreaks(text: string): string {
  return text.replace(/[\r\n]+/g, ' ');
}
