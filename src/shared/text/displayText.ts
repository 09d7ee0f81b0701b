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

/** Whether a search finds the text: case doesn't count, nor do accents, apostrophes and the kind of a blank. */
export const containsText = (text: string | null | undefined, wanted: string): boolean =>
  withoutApostrophes(text ?? '').includes(withoutApostrophes(wanted));

const withoutApostrophes = (text: string): string => searchForm(text).replaceAll("'", '');

/** The same for texts that differ in nothing but case, accents and the kind of an apostrophe or a blank. */
export const searchForm = (text: string): string =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(ACCENTS, '')
    .replace(APOSTROPHES, "'")
    .replace(/\s+/g, ' ')
    .replace(STROKED, (letter) => 'dlo'['đłø'.indexOf(letter)] ?? '');

const ACCENTS = /[\u0300-\u036f]/g;
const APOSTROPHES = /[\u2018\u2019\u02bc`\u00b4]/g;
const STROKED = /[đłø]/g;

/** For names and descriptions shown on one line. */
export function collapseLineBreaks(text: string): string {
  return text.replace(/[\r\n]+/g, ' ');
}
