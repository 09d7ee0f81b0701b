// Turns a value that a client sent into the form that the server stores: codes for option sets,
// real booleans and numbers, ids in lower case. Dates stay as they were sent, but always say that they are in UTC.

import type { Column } from './tables';

export type Value = string | number | boolean | null;

export class InvalidValueError extends Error {
  override name = 'InvalidValueError';
}

const TRUE_TEXTS = new Set(['1', 'true', 'yes']);
const FALSE_TEXTS = new Set(['0', 'false', 'no']);
/** A submit through the record service sends times in this form. */
const TIME_WITHOUT_ZONE = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d:\d\d(?:\.\d+)?)$/;

export function storedValue({ name, type, options, lookup }: Column, value: unknown): Value {
  if (value === null || value === undefined || value === '') return null;
  if (options) {
    const code = options.codeOf(value);
    if (code === undefined) throw new InvalidValueError(`${name} has no option "${value}"`);
    return code;
  }
  const refuse = () => new InvalidValueError(`${name} takes no "${value}"`);
  if (type === 'boolean') {
    const text = String(value).toLowerCase();
    if (TRUE_TEXTS.has(text)) return true;
    if (FALSE_TEXTS.has(text)) return false;
    throw refuse();
  }
  if (type === 'integer' || type === 'number') {
    const number = Number(value);
    if (!Number.isFinite(number)) throw refuse();
    return number;
  }
  if (type === 'date') {
    if (typeof value !== 'string' || Number.isNaN(Date.parse(value))) throw refuse();
    return value.replace(TIME_WITHOUT_ZONE, '$1T$2Z');
  }
  if (typeof value === 'object') throw refuse();
  // The number on an insurance card ends in "id", too.
  const isId = lookup !== null || /(?:^|_)id$/.test(name);
  if (typeof value === 'string' && isId) return value.toLowerCase();
  return value as Value;
}

/** True when two stored values mean the same, whatever spelling a date has. */
export function sameValue({ type }: Column, one: Value | undefined, other: Value | undefined): boolean {
  const left = one ?? null;
  const right = other ?? null;
  if (left === right) return true;
  if (left === null || right === null) return false;
  if (type === 'date') return Date.parse(String(left)) === Date.parse(String(right));
  return String(left) === String(right);
}
