// Paths of the private origin that belong to the framework, shared by its server and its page scripts.

/** Any host under "localhost" reaches the server; this one is the framework's own. */
export const HOST_ORIGIN = 'http://host.localhost';

/** Where a new window starts, followed by the window's id: at the page's own origin, or here when that isn't private. */
export const START_PATH = '/.host/start/';
export const START_ORIGIN = 'http://window.localhost';
const START_ADDRESS = /^http:\/\/[^/?#:]+\.localhost\/\.host\/start\/(.+)$/;

/** Id of the window that starts at this address of the engine; undefined for any other address. */
export function startingWindowId(engineUrl: string): string | undefined {
  return START_ADDRESS.exec(engineUrl)?.[1];
}

/** Everything below needs the secret as its next segment, which only the host's own scripts know. */
export const SECRET_PATH = '/.host/secret/';

/** Byte blocks of messages, followed by the block's id. */
export const BYTES = '/bytes/';
/** Questions that a page asks and waits for. */
export const ANSWER = '/answer';
/** Sockets to a worker process, followed by the port's id. */
export const PORT = '/port/';
