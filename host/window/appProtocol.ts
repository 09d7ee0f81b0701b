// Serves the built interface under the application's own scheme, and nothing outside its directory.

import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Net, Protocol } from '../framework/types';

export function installAppProtocol(options: {
  protocol: Pick<Protocol, 'handle'>;
  net: Pick<Net, 'fetch'>;
  scheme: string;
  distDir: string;
}): void {
  const { protocol, net, scheme, distDir } = options;
  protocol.handle(scheme, (request) => {
    const file = resolveInterfaceFile(request.url, distDir);
    return file ? net.fetch(pathToFileURL(file).href) : new Response('Forbidden', { status: 403 });
  });
}

/** Only the path of the address counts; null for one that leads out of the directory. */
export function resolveInterfaceFile(url: string, distDir: string): string | null {
  const pathname = decodeURIComponent(new URL(url).pathname);
  const wanted = pathname === '' || pathname === '/' ? '/index.html' : pathname;
  const file = path.join(distDir, path.normalize(wanted).replace(/^[/\\]+/, ''));
  return file === distDir || file.startsWith(distDir + path.sep) ? file : null;
}
