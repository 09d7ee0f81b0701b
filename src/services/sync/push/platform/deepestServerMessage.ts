// The server wraps what went wrong in general sentences: the innermost text that says something is the one to log.

import { errorMessage } from '../../../../ground/logger/errorMessage';
import { odataErrorOf } from '../../../http/requestErrors';

/**
 * Walks an OData error along two kinds of nesting, the `innererror` levels and the
 * `internalexception` chain inside each, and keeps the last usable text it meets. If no level
 * yields one, the message of the error itself serves instead.
 */
type Fields = Record<string, unknown>;

const MAX_DEPTH = 10;
const EMPTY_PHRASES: readonly string[] = [
  'an error has occurred.',
  'exception has been thrown by the target of an invocation.',
];

export function deepestServerMessage(error: unknown): string {
  let found: string | null = null;
  for (const level of chain(odataErrorOf(error), 'innererror')) {
    for (const exception of chain(level, 'internalexception')) found = messageOf(exception) ?? found;
  }
  return found ?? errorMessage(error, 'unknown');
}

/**
 * Starts with `start` itself and ends at the first value that is no object. The cap keeps a
 * reference that loops back from running for ever.
 */
function chain(start: unknown, next: string): Fields[] {
  const levels: Fields[] = [];
  for (let level = start; isFields(level) && levels.length < MAX_DEPTH; level = level[next])
    levels.push(level);
  return levels;
}

function messageOf({ message }: Fields): string | null {
  const text = isFields(message) ? message.value : message;
  if (typeof text !== 'string' || text.trim() === '') return null;
  return EMPTY_PHRASES.includes(text.trim().toLowerCase()) ? null : text;
}

const isFields = (value: unknown): value is Fields => typeof value === 'object' && value !== null;
