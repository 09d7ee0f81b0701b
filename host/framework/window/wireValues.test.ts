import { expect, test } from 'vitest';
import { decodeFrame, encodeFrame } from './wireValues';

test.each<[string, unknown]>([
  ['rows', [['a', 1.5, null, true], [{ nested: ['ü'] }]]],
  ['bytes', { a: new Uint8Array([1, 2, 3]), b: [new Uint8Array(0)] }],
  ['what JSON has no form for', [undefined, Number.NaN, Number.POSITIVE_INFINITY, -0, { gone: undefined }]],
  ['a date', { at: new Date(5) }],
  ['a record that looks like a mark', { $wire: 'bytes', value: 0, b: new Uint8Array([7]) }],
  ['nothing', undefined],
])('%s arrive unchanged', (_name, value) => {
  expect(decodeFrame(encodeFrame(value))).toStrictEqual(value);
});

test('a view sends only its own bytes', () => {
  const view = new Uint8Array([0, 1, 2, 3]).subarray(1, 3);
  expect(decodeFrame(encodeFrame([view]))).toEqual([new Uint8Array([1, 2])]);
});

test('a function is refused', () => {
  expect(() => encodeFrame({ run() {} })).toThrow(TypeError);
});
