// Texts from word processors and mails bring characters that show as boxes, or not at all: breaks within a paragraph, and
// marks without width, for which a search finds nobody. They go before they are stored. A name comes in one line.
import { collapseLineBreaks } from '../shared/text/displayText';

/** Its Return key ends the typing. Fields of one line the engine looks after. */
const NAME = 'textarea[enterkeyhint="done"]';
const LINE_BREAKS = /[\v\f\u2028\u2029]/g;
/** All but tabs, line breaks, and what joins the parts of an emoji. */
const UNSEEN = /(?![\t\r\n\u200c-\u200d\u{e0020}-\u{e007f}])[\p{Cc}\p{Cf}]/gu;

/** Called once as the interface starts. */
export function cleanPastedText(): void {
  document.addEventListener('paste', (event) => {
    const field = event.target;
    if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
    const pasted = event.clipboardData?.getData('text/plain') ?? '';
    const lines = pasted.replace(LINE_BREAKS, '\n').replace(UNSEEN, '');
    const text = field.matches(NAME) ? collapseLineBreaks(lines) : lines;
    if (text === pasted) return;
    event.preventDefault();
    // Otherwise Ctrl+Z takes back what was typed before it, too.
    if (field.selectionStart !== null) field.setSelectionRange(field.selectionStart, field.selectionEnd);
    document.execCommand('insertText', false, text);
  });
}
