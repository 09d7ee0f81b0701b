// Address patterns of request hooks, such as 'https://*.example.com/*' or '<all_urls>'. The engine
// narrows down with its own, looser form of the same patterns; this test then decides.

const PATTERN = /^(\*|[a-z][a-z0-9+.-]*):\/\/([^/]*)(\/.*)$/i;

export function matchesPatterns(address: string, patterns: string[]): boolean {
  return patterns.some((pattern) => toRegExp(pattern).test(address));
}

/** The engine's form: never narrower than the pattern itself. */
export function toEnginePattern(pattern: string): string {
  const [, scheme, host] = PATTERN.exec(pattern) ?? [];
  if (!scheme || !host) return '*';
  return `${scheme}://${host.replace(/^\*\./, '*').replace(/:\*$/, '*')}*`;
}

const compiled = new Map<string, RegExp>();

function toRegExp(pattern: string): RegExp {
  const known = compiled.get(pattern);
  if (known) return known;
  const [, scheme, host, path] = PATTERN.exec(pattern) ?? [];
  const expression =
    scheme && host && path
      ? new RegExp(`^${schemeSource(scheme)}://${hostSource(host)}${globSource(path)}$`, 'i')
      : pattern === '<all_urls>'
        ? /^/
        : /^(?!)/;
  compiled.set(pattern, expression);
  return expression;
}

function schemeSource(scheme: string): string {
  return scheme === '*' ? 'https?' : escapeText(scheme);
}

/** '*.example.com' takes in the domain itself; ':*' any port, also none. */
function hostSource(pattern: string): string {
  const [, host = '', port] = /^(.*?)(:\*|:\d+)?$/.exec(pattern) ?? [];
  const name =
    host === '*'
      ? '[^/]+'
      : host.startsWith('*.')
        ? `([^/]+\\.)?${escapeText(host.slice(2))}`
        : escapeText(host);
  return name + (port === ':*' ? '(:\\d+)?' : escapeText(port ?? ''));
}

function globSource(path: string): string {
  return path.split('*').map(escapeText).join('.*');
}

function escapeText(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
}
