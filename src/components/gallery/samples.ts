// Made-up content for the samples of the gallery.
import type { ActionMenuAction } from '../buttons/ActionMenu';

export const nothing = () => {};

export const MENU_ACTIONS: readonly ActionMenuAction[] = [
  { id: 'edit', title: 'Edit' },
  { id: 'move', title: 'Move', disabled: true },
  { id: 'delete', title: 'Delete', destructive: true },
];
