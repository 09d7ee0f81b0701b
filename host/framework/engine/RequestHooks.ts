// What the host has set for the requests of one session: one listener for each kind of event, and the
// address patterns that the engine has to hold requests for.

import type { WebRequest, WebRequestFilter } from '../types';
import { matchesPatterns, toEnginePattern } from './urlPatterns';

type HookName = keyof WebRequest;
type HookListener<Name extends HookName> = NonNullable<Parameters<WebRequest[Name]>[1]>;

export class RequestHooks implements WebRequest {
  private readonly hooks = new Map<HookName, { urls: string[]; listener: unknown }>();
  private readonly changeListeners = new Set<() => void>();

  onBeforeRequest: WebRequest['onBeforeRequest'] = (filter, listener) =>
    this.set('onBeforeRequest', filter, listener);
  onBeforeSendHeaders: WebRequest['onBeforeSendHeaders'] = (filter, listener) =>
    this.set('onBeforeSendHeaders', filter, listener);
  onHeadersReceived: WebRequest['onHeadersReceived'] = (filter, listener) =>
    this.set('onHeadersReceived', filter, listener);
  onCompleted: WebRequest['onCompleted'] = (filter, listener) => this.set('onCompleted', filter, listener);
  onErrorOccurred: WebRequest['onErrorOccurred'] = (filter, listener) =>
    this.set('onErrorOccurred', filter, listener);

  /** The listener of the hook when its filter takes the address in. */
  find<Name extends HookName>(name: Name, url: string): HookListener<Name> | undefined {
    const hook = this.hooks.get(name);
    return hook && matchesPatterns(url, hook.urls) ? (hook.listener as HookListener<Name>) : undefined;
  }

  isObserved(): boolean {
    return this.hooks.has('onCompleted') || this.hooks.has('onErrorOccurred');
  }

  /** What the engine has to hold for the hooks that can change a request. */
  enginePatterns(): string[] {
    const changing: HookName[] = ['onBeforeRequest', 'onBeforeSendHeaders', 'onHeadersReceived'];
    return [...new Set(changing.flatMap((name) => this.hooks.get(name)?.urls ?? []).map(toEnginePattern))];
  }

  /** Gives a function that stops the listening. */
  onChange(listener: () => void): () => void {
    this.changeListeners.add(listener);
    return () => this.changeListeners.delete(listener);
  }

  private set(name: HookName, filter: WebRequestFilter, listener: unknown): void {
    if (listener) this.hooks.set(name, { urls: filter.urls, listener });
    else this.hooks.delete(name);
    for (const listener of this.changeListeners) listener();
  }
}
