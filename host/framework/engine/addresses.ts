// The engine loads no address of a scheme that it does not know. So a private scheme lives behind plain
// http on a host name under "localhost", which the engine treats as a secure origin and resolves to this
// process alone. Host modules only ever see the private address; the engine only ever sees the other.

/** Port 80 of every such host is mapped to this process when the engine starts. */
const LOCAL_SUFFIX = '.localhost';

/** Privileged schemes own the host name itself; every other scheme adds its name to it. */
const privilegedSchemes = new Set<string>();
const otherSchemes = new Set<string>();

export function registerScheme(scheme: string, { privileged }: { privileged: boolean }): void {
  if (privileged) privilegedSchemes.add(scheme);
  else if (!privilegedSchemes.has(scheme)) otherSchemes.add(scheme);
}

const PRIVATE_ADDRESS = /^([a-z][a-z0-9+.-]*):\/\/([^/?#]+)(.*)$/is;
const ENGINE_ADDRESS = /^http:\/\/([^/?#:]+)\.localhost(?=[/?#]|$)(.*)$/is;

/** 'app://bundle/index.html' → 'http://bundle.localhost/index.html'. */
export function toEngineAddress(address: string): string {
  const [, scheme, host, rest] = PRIVATE_ADDRESS.exec(address) ?? [];
  if (!scheme) return address;
  const name = scheme.toLowerCase();
  if (privilegedSchemes.has(name)) return `http://${host}${LOCAL_SUFFIX}${rest}`;
  if (otherSchemes.has(name)) return `http://${host}.${name}${LOCAL_SUFFIX}${rest}`;
  return address;
}

/** The reverse; an address that belongs to no private scheme comes back unchanged. */
export function fromEngineAddress(address: string): string {
  const [, name, rest] = ENGINE_ADDRESS.exec(address) ?? [];
  if (!name) return address;
  const dot = name.lastIndexOf('.');
  const scheme = name.slice(dot + 1);
  if (dot > 0 && otherSchemes.has(scheme)) return `${scheme}://${name.slice(0, dot)}${rest}`;
  const [privileged] = privilegedSchemes;
  return privileged ? `${privileged}://${name}${rest}` : address;
}
