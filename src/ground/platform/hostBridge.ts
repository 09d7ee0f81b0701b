import type { HostBridges } from '../../../host/contract';

/** A bridge object that the host puts on the page; none in a plain browser. Read afresh at every call. */
export function hostBridge<Name extends keyof HostBridges>(name: Name): HostBridges[Name] | undefined {
  return (globalThis as Partial<HostBridges>)[name];
}
