// Bounded text forms of values and of server answers, for logs.

import { looksLikeHtml } from '../../shared/calls/gatewayError';
import { logger } from './logger';

const MAX_LOG_TEXT = 500;

const log = logger.child('utils');

export function safeStringify(value: unknown, max = MAX_LOG_TEXT): string {
  if (typeof value === 'string') return value.slice(0, max);
  try {
    return (JSON.stringify(value) ?? plainText(value)).slice(0, max);
  } catch (error) {
    log.warn('safeStringify', error);
    return plainText(value).slice(0, max);
  }
}

/** A gateway's page is told by its title: the rest of it is markup. */
export function describeResponseBody(body: unknown, max = MAX_LOG_TEXT): string {
  if (!body) return 'N/A';
  if (typeof body !== 'string' || !looksLikeHtml(body)) return safeStringify(body, max);
  const title = /<title[^>]*>([\s\S]*?)<\/title>/i.exec(body)?.[1]?.replace(/\s+/g, ' ').trim();
  return title ? `HTML page "${title.slice(0, max)}"` : 'HTML page with no title';
}

function plainText(value: unknown): string {
  try {
    return String(value);
  } catch {
    // An object without a prototype has no text form of its own.
    return Object.prototype.toString.call(value);
  }
}
