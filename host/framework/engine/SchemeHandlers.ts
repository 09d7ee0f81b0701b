// The private schemes of one session, each with the handler that answers its requests.

import type { PrivilegedScheme, Protocol } from '../types';
import { registerScheme } from './addresses';

export class SchemeHandlers implements Protocol {
  private readonly handlers = new Map<string, (request: Request) => Response | Promise<Response>>();

  registerSchemesAsPrivileged(schemes: PrivilegedScheme[]): void {
    // The privilege outlasts handle(): registerScheme() skips an unprivileged registration of a
    // name that is privileged already.
    for (const { scheme } of schemes) registerScheme(scheme, { privileged: true });
  }

  handle(scheme: string, handler: (request: Request) => Response | Promise<Response>): void {
    registerScheme(scheme, { privileged: false });
    this.handlers.set(scheme, handler);
  }

  handles(url: string): boolean {
    return this.handlers.has(schemeOf(url));
  }

  async serve(request: Request): Promise<Response> {
    const handler = this.handlers.get(schemeOf(request.url));
    // Without a handler the answer is an empty 404 and no exception.
    return handler ? handler(request) : new Response(null, { status: 404 });
  }
}

export function schemeOf(url: string): string {
  return url.slice(0, url.indexOf(':')).toLowerCase();
}
