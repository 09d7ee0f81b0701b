// What is copied from a screen comes without its colours: in the dark appearance they are light, and on the white paper
// of a letter nobody could read it.

/** Stands beside its words, so the engine gives it a line of its own. */
const LIST_MARKER = /^(•|\d+\.)\n/gm;
/** What lies under another screen is no part of the copy. */
const SEEN_FIELD = ':is(input, textarea, select):not([inert] *)';

/** Called once as the interface starts. */
export function copyWordsAlone(): void {
  document.addEventListener('copy', (event) => {
    const selection = getSelection();
    // What stands in fields only the engine copies. Within one, the page's own selection is empty.
    if (!event.clipboardData || !selection || selection.isCollapsed || holdsField(selection)) return;
    event.preventDefault();
    // The engine itself would copy such spaces as ordinary ones.
    const words = selection.toString().replaceAll('\u00a0', ' ');
    event.clipboardData.setData('text/plain', words.replace(LIST_MARKER, '$1 '));
  });
}

function holdsField(selection: Selection): boolean {
  return [...document.querySelectorAll(SEEN_FIELD)].some((field) => selection.containsNode(field, true));
}
