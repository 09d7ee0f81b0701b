// Turns structured values into text and byte blocks, and back, for every way between page, host and
// worker. JSON carries nearly everything; what JSON would lose (bytes, undefined, numbers without a
// JSON form, dates) travels as a marked object, so that both ends see the same value. Rows of one answer name their columns
// once: most of what the database sends would otherwise be names.

export interface WireValue {
  text: string;
  blocks: Uint8Array[];
}

/** Gives the bytes that a value keeps, when the block lies within a message. */
type KeepBlock = (block: Uint8Array) => Uint8Array;

type EncodeText = (text: string) => Uint8Array<ArrayBuffer>;

const MARK = '$wire';
const PLAIN = '=';
const MARKED = '#';
const LISTED = '~';
/** Fewer rows gain nothing. */
const LISTED_ROWS = 8;
/** An answer, its result, a list of results, one of them: below these no rows are looked for. */
const LISTED_DEPTH = 5;

export function packValue(value: unknown): WireValue {
  const listed = listRows(value, LISTED_DEPTH);
  if (!needsMarks(listed))
    return { text: (listed === value ? PLAIN : LISTED) + JSON.stringify(listed), blocks: [] };
  const blocks: Uint8Array[] = [];
  return { text: MARKED + JSON.stringify(mark(value, blocks)), blocks };
}

export function unpackValue({ text, blocks }: WireValue, keep: KeepBlock = (block) => block): unknown {
  const value: unknown = JSON.parse(text.slice(1));
  if (text.startsWith(LISTED)) return unlistRows(value, LISTED_DEPTH);
  return text.startsWith(MARKED) ? unmark(value, blocks, keep) : value;
}

/**
 * One message for a socket. Text alone travels as it is; with blocks, the number of parts and their lengths
 * come first, and their first byte is one that no text begins with.
 */
export function encodeFrame(value: unknown, encodeText?: EncodeText): Uint8Array<ArrayBuffer> {
  const [first, ...others] = encodeParts(value, encodeText);
  if (others.length === 0) return first;
  const parts = [first, ...others];
  const frame = new Uint8Array(parts.reduce((sum, part) => sum + part.byteLength, 0));
  let offset = 0;
  for (const part of parts) {
    frame.set(part, offset);
    offset += part.byteLength;
  }
  return frame;
}

/** The same message in the pieces that are there already: who can send them one by one need not copy the blocks. */
export function encodeParts(
  value: unknown,
  encodeText: EncodeText = (text) => new TextEncoder().encode(text),
): [Uint8Array<ArrayBuffer>, ...Uint8Array[]] {
  const { text, blocks } = packValue(value);
  const encodedText = encodeText(text);
  if (blocks.length === 0) return [encodedText];
  const lengths = [encodedText, ...blocks].map((part) => part.byteLength);
  const header = new DataView(new ArrayBuffer(4 * (lengths.length + 1)));
  for (const [index, value] of [lengths.length, ...lengths].entries()) header.setUint32(4 * index, value);
  return [new Uint8Array(header.buffer), encodedText, ...blocks];
}

export function decodeFrame(frame: Uint8Array): unknown {
  const decoder = new TextDecoder();
  if (frame[0] !== 0) return unpackValue({ text: decoder.decode(frame), blocks: [] });
  const header = new DataView(frame.buffer, frame.byteOffset, frame.byteLength);
  const count = header.getUint32(0);
  let offset = 4 * (count + 1);
  const parts = Array.from({ length: count }, (_, index) => {
    const start = offset;
    offset += header.getUint32(4 * (index + 1));
    return frame.subarray(start, offset);
  });
  const [text, ...blocks] = parts;
  return unpackValue({ text: decoder.decode(text), blocks }, (block) => new Uint8Array(block));
}

type Fields = Record<string, unknown>;

/** Records whose values are JSON already, as a database writes it. */
class JsonRows {
  constructor(
    readonly names: string[],
    readonly json: Uint8Array,
  ) {}
}

/** For a message that is packed next; nothing else can read them. */
export const packRows = (names: string[], json: Uint8Array) =>
  new JsonRows(names, json) as unknown as never[];

class ListedRows {
  readonly [MARK] = 'rows';
  constructor(
    readonly names: string[],
    readonly rows: unknown[][],
  ) {}
}

/** The same value where it holds no rows. */
function listRows(value: unknown, depth: number): unknown {
  if (typeof value !== 'object' || value === null || depth === 0 || !isPlain(value)) return value;
  if (Array.isArray(value)) {
    const names = sharedNames(value);
    if (names) return new ListedRows(names, value.map(Object.values));
    if (typeof value[0] !== 'object') return value;
  }
  return changeMembers(value, (member) => listRows(member, depth - 1));
}

function unlistRows(value: unknown, depth: number): unknown {
  if (typeof value !== 'object' || value === null || depth === 0) return value;
  if ((value as Fields)[MARK] !== 'rows')
    return changeMembers(value, (member) => unlistRows(member, depth - 1));
  const { names, rows } = value as { names: string[]; rows: unknown[][] };
  return toRecords(names, rows);
}

function toRecords(names: string[], rows: unknown[][]): Fields[] {
  return rows.map((values) => {
    const row: Fields = {};
    for (let index = 0; index < names.length; index++) row[names[index] as string] = values[index];
    return row;
  });
}

/** What all records of the list are called by, in one order; null for any other list. */
function sharedNames(rows: readonly unknown[]): string[] | null {
  if (rows.length < LISTED_ROWS) return null;
  let names: string[] | null = null;
  for (const row of rows) {
    if (typeof row !== 'object' || row === null || Array.isArray(row) || !isPlain(row)) return null;
    const own = Object.keys(row);
    if (!names) {
      if (own.includes('__proto__')) return null;
      names = own;
    }
    if (own.length !== names.length) return null;
    for (let index = 0; index < own.length; index++) if (own[index] !== names[index]) return null;
  }
  return names;
}

function changeMembers(value: object, change: (member: unknown) => unknown): unknown {
  if (Array.isArray(value)) {
    const changed = value.map(change);
    return changed.some((member, index) => member !== value[index]) ? changed : value;
  }
  let copy: Fields | null = null;
  for (const [name, member] of Object.entries(value)) {
    const changed = change(member);
    if (changed !== member) {
      copy ??= { ...value };
      copy[name] = changed;
    }
  }
  return copy ?? value;
}

/** Asked of every single value that is sent, hence without detours for the usual kinds. */
function needsMarks(value: unknown): boolean {
  switch (typeof value) {
    case 'string':
    case 'boolean':
      return false;
    case 'number':
      return !Number.isFinite(value) || (value === 0 && 1 / value < 0);
    case 'object':
      if (value === null) return false;
      return Array.isArray(value) ? arrayNeedsMarks(value) : objectNeedsMarks(value);
    case 'undefined':
      return true;
    default:
      throw new TypeError(`A ${typeof value} cannot be copied between processes`);
  }
}

function arrayNeedsMarks(values: unknown[]): boolean {
  for (let index = 0; index < values.length; index++) {
    const value = values[index];
    if (typeof value !== 'string' && value !== null && needsMarks(value)) return true;
  }
  return false;
}

function objectNeedsMarks(value: object): boolean {
  if (value instanceof ListedRows) return value.rows.some(arrayNeedsMarks);
  if (!isPlain(value)) return true;
  const record = value as Record<string, unknown>;
  for (const key of Object.keys(record)) {
    const member = record[key];
    if (key === MARK || (typeof member !== 'string' && member !== null && needsMarks(member))) return true;
  }
  return false;
}

/** JSON has a form for it, unless for one of its members. */
const isPlain = (value: object): boolean =>
  !isBytes(value) && !(value instanceof Date) && !(value instanceof JsonRows);

const isBytes = (value: unknown): value is ArrayBufferView | ArrayBuffer =>
  ArrayBuffer.isView(value) || value instanceof ArrayBuffer;

function mark(value: unknown, blocks: Uint8Array[]): unknown {
  if (!needsMarks(value)) return value;
  if (value === undefined) return { [MARK]: 'undefined' };
  if (typeof value === 'number')
    return { [MARK]: 'number', value: Object.is(value, -0) ? '-0' : String(value) };
  if (value instanceof Date) return { [MARK]: 'date', value: value.getTime() };
  if (value instanceof JsonRows) {
    blocks.push(value.json);
    return { [MARK]: 'json', names: value.names, value: blocks.length - 1 };
  }
  if (isBytes(value)) {
    blocks.push(
      value instanceof ArrayBuffer
        ? new Uint8Array(value)
        : new Uint8Array(value.buffer, value.byteOffset, value.byteLength),
    );
    return { [MARK]: 'bytes', value: blocks.length - 1 };
  }
  if (Array.isArray(value)) return value.map((entry) => mark(entry, blocks));
  const entries = Object.entries(value as object).map(([key, entry]) => [key, mark(entry, blocks)]);
  const copy = Object.fromEntries(entries);
  return MARK in copy ? { [MARK]: 'record', value: entries } : copy;
}

function unmark(value: unknown, blocks: Uint8Array[], keep: KeepBlock): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((entry) => unmark(entry, blocks, keep));
  const record = value as Record<string, unknown>;
  switch (record[MARK]) {
    case undefined:
      return Object.fromEntries(
        Object.entries(record).map(([key, entry]) => [key, unmark(entry, blocks, keep)]),
      );
    case 'undefined':
      return undefined;
    case 'number':
      return Number(record.value);
    case 'date':
      return new Date(record.value as number);
    case 'bytes':
      return keep(blocks[record.value as number] as Uint8Array);
    case 'json': {
      const json = new TextDecoder().decode(blocks[record.value as number]);
      return toRecords(record.names as string[], JSON.parse(json));
    }
    case 'record':
      return Object.fromEntries(
        (record.value as [string, unknown][]).map(([key, entry]) => [key, unmark(entry, blocks, keep)]),
      );
    default:
      throw new TypeError('Unknown mark in a value from another process');
  }
}
