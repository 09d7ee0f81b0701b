// What is copied from a screen comes without its colours: in the dark appearance they are light, and on the white paper
// of a letter nobody could read it.

/** Called once as the interface starts. */
export function copyWordsAlone(): void {
  document.addEventListener('copy', (event) => {
    const selection = getSelection();
    // What stands in fields only the engine copies. Within one, the page's own selection is empty.
    if (!event.clipboardData || !selection || selection.isCollapsed || holdsField(selection)) return;
    event.preventDefault();
    // The engine itself would copy such spaces as ordinary ones.
    event.clipboardData.setData('text/plain', selection.toString().replaceAll('\u00a0', ' '));
  });
}

function holdsField(selection: Selection): boolean {
  return [...document.querySelectorAll('input, textarea')].some((field) =>
    selection.containsNode(field, true),
  );
}
