// Menus as data. The engine's window brings the standard commands and their shortcuts itself, so
// nothing is to be done with an application menu; a popup menu is drawn by the page that was clicked.

import type { BrowserWindow, MenuConstructor, MenuItemOptions, Menu as MenuType } from '../types';
import type { PageContents } from './PageContents';

class DesktopMenu implements MenuType {
  constructor(private readonly items: MenuItemOptions[]) {}

  static buildFromTemplate(template: MenuItemOptions[]): MenuType {
    return new DesktopMenu(template);
  }

  static setApplicationMenu(): void {}

  popup({ window }: { window?: BrowserWindow } = {}): void {
    const contents = window?.webContents as PageContents | undefined;
    if (!contents) return;
    contents.onMenuItem = (index) => {
      const item = this.items[index];
      if (item?.enabled !== false) item?.click?.();
    };
    contents.showMenu(
      this.items.map(({ type = 'normal', label = '', enabled = true, accelerator = '' }) => ({
        type,
        label,
        enabled,
        accelerator,
      })),
    );
  }
}

export const Menu: MenuConstructor = DesktopMenu;
