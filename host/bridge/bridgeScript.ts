// The one script of the window that runs before the page, apart from it: places the objects through
// which the page reaches the host. It loads nothing, and its last step can never fail it.

import { CALLS, EVENTS, MESSAGES } from '../channels';
import type {
  DbPortMessage,
  DesktopUpdateEvent,
  HostBridges,
  ProcessGoneRecord,
  SystemRefusalMessage,
} from '../contract';
import type { ContextBridge, IpcRenderer } from '../framework/types';
import { copyLogLevel } from './copyLogLevel';
import { createAppLifecycle } from './createAppLifecycle';
import { createDesktopUpdateBridge } from './createDesktopUpdateBridge';
import { createDeviceLock } from './createDeviceLock';

/** The framework's page-side facilities. */
declare const desktopFramework: {
  contextBridge: ContextBridge;
  ipcRenderer: IpcRenderer;
  process: { argv: string[]; env: Record<string, string | undefined> };
};

const { contextBridge, ipcRenderer, process } = desktopFramework;

/** One call to the host with the method's arguments unchanged; the host side checks them. */
function call<Method extends (...args: never[]) => Promise<unknown>>(channel: string): Method {
  return ((...args: unknown[]) => ipcRenderer.invoke(channel, ...args)) as unknown as Method;
}

function place<Name extends keyof HostBridges>(name: Name, api: HostBridges[Name]): void {
  contextBridge.exposeInMainWorld(name, api);
}

place('__electronSecure', {
  isAvailable: call(CALLS.secureIsAvailable),
  encrypt: call(CALLS.secureEncrypt),
  decrypt: call(CALLS.secureDecrypt),
});
place('__brevanApiChoice', { get: call(CALLS.apiChoiceGet), set: call(CALLS.apiChoiceSet) });
place('__electronTouchID', {
  isAvailable: call(CALLS.touchIdIsAvailable),
  prompt: call(CALLS.touchIdPrompt),
});
place('__tlsProbe', { probe: call(CALLS.tlsProbe) });
place('__reportPdf', { fromHtml: call(CALLS.reportPdfFromHtml) });
place('__apiHosts', { allow: call(CALLS.apiHostsAllow) });

const deviceLock = createDeviceLock();
ipcRenderer.on(EVENTS.machineLocked, (_event, name) => deviceLock.onMachineLocked(name));
ipcRenderer.on(EVENTS.machineAwake, (_event, name) => deviceLock.onMachineAwake(name));
place('__deviceLock', deviceLock.bridge);

const updates = createDesktopUpdateBridge<DesktopUpdateEvent>();
ipcRenderer.on(EVENTS.update, (_event, update) => updates.emit(update));
place('__desktopUpdate', { subscribe: updates.subscribe, install: call(CALLS.updateInstall) });

const deaths = createDesktopUpdateBridge<ProcessGoneRecord>();
ipcRenderer.on(EVENTS.processGone, (_event, record) => deaths.emit(record));
place('__desktopProcessGone', { subscribe: deaths.subscribe });

const DB_PORT_MESSAGE: DbPortMessage = { type: 'brevan-db-port' };
ipcRenderer.on(EVENTS.dbPort, ({ ports }) => window.postMessage(DB_PORT_MESSAGE, '*', ports));
place('__desktopDb', { requestPort: () => ipcRenderer.send(MESSAGES.requestDbPort) });

place('__supportDbUpload', {
  upload: call(CALLS.uploadFile),
  uploadBytes: call(CALLS.uploadBytes),
  uploadContent: call(CALLS.uploadContent),
});

const lifecycle = createAppLifecycle(() => ipcRenderer.send(MESSAGES.flushDone));
ipcRenderer.on(EVENTS.flushRequest, () => lifecycle.onFlushRequest());
place('__appLifecycle', lifecycle.bridge);

place('__screenCapture', { capture: call(CALLS.screenCapture) });

ipcRenderer.on(EVENTS.systemRefusal, (_event, url) => {
  const message: SystemRefusalMessage = { type: 'brevan-system-refusal', url };
  window.postMessage(message, '*');
});

try {
  copyLogLevel(process, localStorage);
} catch {
  // The logger then keeps its own level; every bridge above stays in place.
}
