// Names the endpoint of a failed request for error reports, without anything that could tell whom it was about.

const MAX_LENGTH = 180;
const ORIGIN = /^[a-z][a-z0-9+.-]*:\/\/[^/]*/i;
const GUID = /\b[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\b/gi;
const NUMBER = /\b\d+\b/g;

export function routeTag(address: string | undefined): string {
  if (!address) return '(unknown)';
  const path = address.replace(ORIGIN, '').replace(/[?#].*$/s, '');
  const tag = path
    .replace(GUID, ':id')
    .replace(NUMBER, ':id')
    .split('/')
    .map((segment) => (/[@%]/.test(segment) ? ':id' : segment))
    .join('/');
  return tag.length > MAX_LENGTH ? shorten(tag) : tag || '/';
}

function shorten(tag: string): string {
  const start = tag.slice(0, MAX_LENGTH);
  const lastSlash = start.lastIndexOf('/');
  return `${lastSlash > 0 ? start.slice(0, lastSlash) : start}/...`;
}
