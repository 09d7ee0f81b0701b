// The desktop framework: everything that host modules receive as collaborators.

export { app } from './app';
export { session } from './desktop';
export { engineSwitches } from './engine/launchBrowser';
export { net } from './engine/net';
export { ipcMain } from './ipcMain';
export { powerMonitor } from './machine/powerMonitor';
export { safeStorage } from './machine/safeStorage';
export { shell } from './machine/shell';
export { systemPreferences } from './machine/systemPreferences';
export { utilityProcess } from './machine/utilityProcess';
export { BrowserWindow } from './window/BrowserWindow';
export { Menu } from './window/Menu';
export { MessageChannelMain } from './window/messagePorts';
