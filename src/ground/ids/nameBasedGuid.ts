// The GUID that always belongs to a name in a namespace (RFC 4122, version 5). Devices and server find the row of one
// event by deriving its id again. Built on SHA-1, which the browser only offers to code that can wait.
import { BLOCK_BYTES, digestBlocks } from './md5';

export function nameBasedGuid(name: string, namespace: string): string {
  const namespaceBytes = namespace.replaceAll('-', '').match(/../g) ?? [];
  const hash = sha1(
    Uint8Array.from([
      ...namespaceBytes.map((pair) => Number.parseInt(pair, 16)),
      ...new TextEncoder().encode(name),
    ]),
  );
  const bytes = hash.slice(0, 16);
  bytes[6] = ((bytes[6] ?? 0) & 0x0f) | 0x50;
  bytes[8] = ((bytes[8] ?? 0) & 0x3f) | 0x80;
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');
}

function sha1(message: Uint8Array): Uint8Array {
  const blocks = digestBlocks(message, false);
  const digest = new Int32Array([0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476, 0xc3d2e1f0]);
  for (let offset = 0; offset < blocks.byteLength; offset += BLOCK_BYTES) addBlock(digest, blocks, offset);
  const bytes = new DataView(new ArrayBuffer(20));
  digest.forEach((word, index) => {
    bytes.setInt32(index * 4, word);
  });
  return new Uint8Array(bytes.buffer);
}

function addBlock(digest: Int32Array, blocks: DataView, offset: number): void {
  const words = new Int32Array(80);
  const wordAt = (index: number) => words[index] ?? 0;
  for (let step = 0; step < 80; step += 1) {
    words[step] =
      step < 16
        ? blocks.getInt32(offset + step * 4)
        : rotated(wordAt(step - 3) ^ wordAt(step - 8) ^ wordAt(step - 14) ^ wordAt(step - 16), 1);
  }
  let [a, b, c, d, e] = digest as unknown as [number, number, number, number, number];
  for (let step = 0; step < 80; step += 1) {
    const next = (rotated(a, 5) + mix(Math.floor(step / 20), b, c, d) + e + wordAt(step)) | 0;
    [a, b, c, d, e] = [next, a, rotated(b, 30), c, d];
  }
  [a, b, c, d, e].forEach((word, index) => {
    digest[index] = (digest[index] ?? 0) + word;
  });
}

/** The round's function of the three words, and its constant. */
function mix(round: number, b: number, c: number, d: number): number {
  if (round === 0) return ((b & c) | (~b & d)) + 0x5a827999;
  if (round === 1) return (b ^ c ^ d) + 0x6ed9eba1;
  if (round === 2) return ((b & c) | (b & d) | (c & d)) + 0x8f1bbcdc;
  return (b ^ c ^ d) + 0xca62c1d6;
}

const rotated = (word: number, by: number): number => (word << by) | (word >>> (32 - by));
