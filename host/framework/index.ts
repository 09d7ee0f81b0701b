// The desktop framework: everything that host modules receive as collaborators.

export { app } from './app';
export { BrowserWindow } from './BrowserWindow';
export { session } from './desktop';
export { ipcMain } from './ipcMain';
export { engineSwitches } from './launchBrowser';
export { Menu } from './Menu';
export { MessageChannelMain } from './messagePorts';
export { net } from './net';
export { powerMonitor } from './powerMonitor';
export { safeStorage } from './safeStorage';
export { shell } from './shell';
export { systemPreferences } from './systemPreferences';
export { utilityProcess } from './utilityProcess';
