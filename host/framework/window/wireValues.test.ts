/*
 * Sends values through encodeFrame and decodeFrame, one after the other, and expects the same
 * value back. The cases cover listed rows, marked values and byte blocks; the single tests after
 * them check what the frame itself holds.
 */
import { expect, test } from 'vitest';
import { decodeFrame, encodeFrame, packRows } from './wireValues';

/**
 * Nine rows, because lists shorter than eight are not turned into one list of names with bare
 * values.
 */
const rows = Array.from({ length: 9 }, (_, index) => ({ id: `${index}`, score: index / 2, note: null }));

test.each<[string, unknown]>([
  ['many rows of one answer', { id: 7, result: [{ rows, rowsAffected: 0 }, { rows: [] }], also: rows }],
  ['rows of different shape', { rows: [...rows, { id: 'x', note: null, score: 1 }, { id: 'y' }, ['z']] }],
  ['rows with bytes', rows.map((row) => ({ ...row, picture: new Uint8Array([1]) }))],
  ['rows', [['a', 1.5, null, true], [{ nested: ['ü'] }]]],
  ['bytes', { a: new Uint8Array([1, 2, 3]), b: [new Uint8Array(0)] }],
  ['what JSON has no form for', [undefined, Number.NaN, Number.POSITIVE_INFINITY, -0, { gone: undefined }]],
  ['a date', { at: new Date(5) }],
  ['many dates', Array.from({ length: 9 }, (_, day) => new Date(day))],
  ['many blocks', Array.from({ length: 9 }, (_, byte) => new Uint8Array([byte]))],
  ['a record that looks like a mark', { $wire: 'bytes', value: 0, b: new Uint8Array([7]) }],
  ['nothing', undefined],
])('%s arrive unchanged', (_name, value) => {
  // The strict comparison tells -0 from 0 and a member that is undefined from one that is absent.
  expect(decodeFrame(encodeFrame(value))).toStrictEqual(value);
});

test('a view sends only its own bytes', () => {
  // The view shares a buffer of four bytes, of which only 1 and 2 may arrive.
  const view = new Uint8Array([0, 1, 2, 3]).subarray(1, 3);
  expect(decodeFrame(encodeFrame([view]))).toEqual([new Uint8Array([1, 2])]);
});

test('a function is refused', () => {
  expect(() => encodeFrame({ run() {} })).toThrow(TypeError);
});

test('rows name their columns once', () => {
  const text = new TextDecoder().decode(encodeFrame({ rows }));
  // A name that occurs once splits the text into two pieces; repeated in all nine rows it would
  // give ten.
  expect(text.split('score')).toHaveLength(2);
});

test('rows that are JSON already arrive as records', () => {
  const json = new TextEncoder().encode('[["ü",null],[1.5,-0.0]]');
  expect(decodeFrame(encodeFrame({ id: 1, result: { rows: packRows(['a', 'b'], json) } }))).toStrictEqual({
    id: 1,
    result: {
      rows: [
        { a: 'ü', b: null },
        { a: 1.5, b: -0 },
      ],
    },
  });
});
