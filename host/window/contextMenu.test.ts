/*
 * Builds menu templates from descriptions of the clicked spot and compares their labels, then
 * clicks items to see which action they call. No real menu or page is needed, since the template
 * is plain data with click functions.
 */
import { expect, test, vi } from 'vitest';
import { type ClickedSpot, type ContextMenuActions, contextMenuTemplate } from './contextMenu';

const EDIT_MENU = ['Undo', 'Redo', '-', 'Cut', 'Copy', 'Paste', '-', 'Select All'];
const MISSPELLED = { isEditable: true, misspelledWord: 'recieve' };

/**
 * The empty actions object is enough for the label tests, which never click an item.
 */
function menuOf(spot: ClickedSpot, actions = {} as ContextMenuActions) {
  return contextMenuTemplate(spot, actions);
}
const labels = (spot: ClickedSpot) =>
  menuOf(spot).map(({ type, label }) => (type === 'separator' ? '-' : label));

// Of eight suggestions only the first five are offered. Selected text gives a copy item only if it
// is more than blanks, and spelling entries need an editable spot.
test.each<[string, ClickedSpot, string[]]>([
  [
    'a misspelled word with eight suggestions',
    { ...MISSPELLED, dictionarySuggestions: [...'abcdefgh'] },
    [...'abcde', '-', ...EDIT_MENU],
  ],
  ['a misspelled word without any', MISSPELLED, ['No spelling suggestions', '-', ...EDIT_MENU]],
  ['a text field', { isEditable: true }, EDIT_MENU],
  ['selected text', { selectionText: 'some' }, ['Copy']],
  ['selected blanks', { selectionText: ' \n' }, []],
  ['a misspelled word that is not editable', { misspelledWord: 'recieve' }, []],
  ['a button', {}, []],
])('%s', (_name, spot, expected) => {
  expect(labels(spot)).toEqual(expected);
});

test('an item is enabled only by what the engine reports, and acts on the clicked page', () => {
  const actions = { paste: vi.fn(), replaceMisspelling: vi.fn() } as unknown as ContextMenuActions;
  const spot = { ...MISSPELLED, dictionarySuggestions: ['receive'], editFlags: { canPaste: true } };
  const menu = menuOf(spot, actions);
  // Only pasting is flagged as possible, so no other item with an id may be enabled.
  expect(menu.filter(({ id, enabled }) => id && enabled).map(({ id }) => id)).toEqual(['paste']);
  menu.find(({ id }) => id === 'paste')?.click?.();
  // Suggestions stand at the top, so the first item is the one that puts in the corrected word.
  menu[0]?.click?.();
  expect(actions.paste).toHaveBeenCalledTimes(1);
  expect(actions.replaceMisspelling).toHaveBeenCalledExactlyOnceWith('receive');
});
