// The MD5 digest (RFC 1321), which the browser's own cryptography leaves out. It names records by
// their value and protects nothing.

const SHIFTS = [7, 12, 17, 22, 5, 9, 14, 20, 4, 11, 16, 23, 6, 10, 15, 21] as const;
const SINES = Uint32Array.from({ length: 64 }, (_, step) => Math.abs(Math.sin(step + 1)) * 2 ** 32);
export const BLOCK_BYTES = 64;

export function md5(message: Uint8Array): Uint8Array {
  const blocks = digestBlocks(message, true);
  const digest = new Uint32Array([0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476]);
  for (let offset = 0; offset < blocks.byteLength; offset += BLOCK_BYTES) addBlock(digest, blocks, offset);

  const bytes = new DataView(new ArrayBuffer(16));
  digest.forEach((word, index) => {
    bytes.setUint32(index * 4, word, true);
  });
  return new Uint8Array(bytes.buffer);
}

/** The message in whole blocks, its length in bits behind it. */
export function digestBlocks(message: Uint8Array, littleEndian: boolean): DataView {
  const length = Math.ceil((message.length + 9) / BLOCK_BYTES) * BLOCK_BYTES;
  const bytes = new Uint8Array(length);
  bytes.set(message);
  bytes[message.length] = 0x80;
  const view = new DataView(bytes.buffer);
  view.setBigUint64(length - 8, BigInt(message.length) * 8n, littleEndian);
  return view;
}

function addBlock(digest: Uint32Array, blocks: DataView, offset: number): void {
  let [a, b, c, d] = digest as unknown as [number, number, number, number];
  for (let step = 0; step < 64; step += 1) {
    const round = step >> 4;
    const [mixed, word] = mix(round, step, b, c, d);
    const sum = (a + mixed + (SINES[step] ?? 0) + blocks.getUint32(offset + word * 4, true)) | 0;
    const shift = SHIFTS[round * 4 + (step % 4)] ?? 0;
    [a, d, c, b] = [d, c, b, (b + ((sum << shift) | (sum >>> (32 - shift)))) | 0];
  }
  [a, b, c, d].forEach((word, index) => {
    digest[index] = (digest[index] ?? 0) + word;
  });
}

/** The round's function of the three words, and the message word that the step takes. */
function mix(round: number, step: number, b: number, c: number, d: number): [mixed: number, word: number] {
  if (round === 0) return [(b & c) | (~b & d), step];
  if (round === 1) return [(b & d) | (c & ~d), (5 * step + 1) % 16];
  if (round === 2) return [b ^ c ^ d, (3 * step + 5) % 16];
  return [c ^ (b | ~d), (7 * step) % 16];
}
