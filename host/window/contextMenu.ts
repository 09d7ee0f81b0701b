// The menu of a right-click: edit commands for the page that was clicked, and corrections for a misspelled
// word. It never offers to add a word to the dictionary, because notes are full of learners' names.

import type {
  BrowserWindowConstructor,
  ContextMenuParams,
  MenuConstructor,
  MenuItemOptions,
  WebContents,
} from '../framework/types';

/**
 * The list is cut from its end: of seven suggestions the first five stay, in the order the engine
 * gave them.
 */
export const MAX_SUGGESTIONS = 5;
/**
 * The other shortcuts fit both platforms through CmdOrCtrl; redo differs in its letter too, so it
 * is chosen once, when the module loads.
 */
const REDO_ACCELERATOR = process.platform === 'darwin' ? 'Cmd+Shift+Z' : 'Ctrl+Y';

type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll';

/**
 * Built over EditCommand, as EDIT_ITEMS is: a command added to the union does not compile until it
 * has both an action and a menu entry.
 */
export type ContextMenuActions = Record<EditCommand, () => void> & { replaceMisspelling(word: string): void };

export type ClickedSpot = Partial<Omit<ContextMenuParams, 'x' | 'y'>>;

const EDIT_ITEMS: Record<EditCommand, { label: string; accelerator: string; flag: keyof EditFlags }> = {
  undo: { label: 'Undo', accelerator: 'CmdOrCtrl+Z', flag: 'canUndo' },
  redo: { label: 'Redo', accelerator: REDO_ACCELERATOR, flag: 'canRedo' },
  cut: { label: 'Cut', accelerator: 'CmdOrCtrl+X', flag: 'canCut' },
  copy: { label: 'Copy', accelerator: 'CmdOrCtrl+C', flag: 'canCopy' },
  paste: { label: 'Paste', accelerator: 'CmdOrCtrl+V', flag: 'canPaste' },
  selectAll: { label: 'Select All', accelerator: 'CmdOrCtrl+A', flag: 'canSelectAll' },
};
type EditFlags = ContextMenuParams['editFlags'];

const SEPARATOR: MenuItemOptions = { type: 'separator' };

/**
 * Works on plain data and touches no window. An editable spot gets the full menu, selected text
 * elsewhere gets Copy alone, and anything else gives an empty array, which installContextMenu
 * takes as "show no menu".
 */
export function contextMenuTemplate(params: ClickedSpot, actions: ContextMenuActions): MenuItemOptions[] {
  const { isEditable, misspelledWord, selectionText, editFlags = {} } = params;
  const editItem = (id: EditCommand): MenuItemOptions => {
    const { label, accelerator, flag } = EDIT_ITEMS[id];
    // The shortcut is a hint; it belongs to the Edit menu.
    const shortcut = { accelerator, registerAccelerator: false };
    // A missing flag counts as off: with no editFlags at all the entry still appears, but greyed
    // out.
    return { id, label, ...shortcut, enabled: editFlags[flag] === true, click: actions[id] };
  };

  if (isEditable) {
    return [
      ...(misspelledWord ? [...suggestionItems(params, actions), SEPARATOR] : []),
      editItem('undo'),
      editItem('redo'),
      SEPARATOR,
      editItem('cut'),
      editItem('copy'),
      editItem('paste'),
      SEPARATOR,
      editItem('selectAll'),
    ];
  }
  // A selection of blanks and line breaks trims to nothing and counts as none.
  const hasSelection = typeof selectionText === 'string' && selectionText.trim() !== '';
  return hasSelection ? [editItem('copy')] : [];
}

export function installContextMenu(
  contents: WebContents,
  { Menu, BrowserWindow }: { Menu: MenuConstructor; BrowserWindow: BrowserWindowConstructor },
): void {
  // The arrows keep contents as the receiver; a bare contents.undo would lose its this when the
  // menu calls it.
  const actions: ContextMenuActions = {
    undo: () => contents.undo(),
    redo: () => contents.redo(),
    cut: () => contents.cut(),
    copy: () => contents.copy(),
    paste: () => contents.paste(),
    selectAll: () => contents.selectAll(),
    replaceMisspelling: (word) => contents.replaceMisspelling(word),
  };
  contents.on('context-menu', (_event, params) => {
    const template = contextMenuTemplate(params, actions);
    if (template.length === 0) return;
    // The lookup may find no window; the menu then opens without a named owner.
    const window = BrowserWindow.fromWebContents(contents);
    Menu.buildFromTemplate(template).popup(window ? { window } : {});
  });
}

function suggestionItems(params: ClickedSpot, actions: ContextMenuActions): MenuItemOptions[] {
  const suggestions = (params.dictionarySuggestions ?? []).slice(0, MAX_SUGGESTIONS);
  // A misspelled word without corrections still gets a line, disabled and without a click, so the
  // separator below it never stands at the top.
  if (suggestions.length === 0) return [{ label: 'No spelling suggestions', enabled: false }];
  return suggestions.map((word) => ({ label: word, click: () => actions.replaceMisspelling(word) }));
}
