// The application menu of installed builds: the platform's standard items, no developer tools, no links.

import type { MenuConstructor, MenuItemOptions } from '../framework/types';

/**
 * The application menu has to come first, because macOS puts the first menu under the
 * application's name. View is spelled out item by item: the ready-made viewMenu role would bring
 * the developer tools with it.
 */
function productionMenuTemplate(platform: string): MenuItemOptions[] {
  const separator: MenuItemOptions = { type: 'separator' };
  return [
    ...(platform === 'darwin' ? [{ role: 'appMenu' } as const] : []),
    { role: 'fileMenu' },
    { role: 'editMenu' },
    {
      label: 'View',
      submenu: [
        { role: 'reload' },
        separator,
        { role: 'resetZoom' },
        { role: 'zoomIn' },
        { role: 'zoomOut' },
        separator,
        { role: 'togglefullscreen' },
      ],
    },
    { role: 'windowMenu' },
  ];
}

/**
 * Replaces the menu of the whole application, not of one window.
 */
export function installProductionMenu(Menu: MenuConstructor, platform: string): void {
  Menu.setApplicationMenu(Menu.buildFromTemplate(productionMenuTemplate(platform)));
}
