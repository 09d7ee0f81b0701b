// The SHA-256 digest (FIPS 180-4) without waiting: the browser's own only answers later, and marks of accounts are
// read while a write is being admitted.

const BLOCK_BYTES = 64;
/**
 * The helpers below are function declarations, so they can be called here already; as const arrows
 * they would fail at load.
 */
const PRIMES = firstPrimes(64);
const ROUND_CONSTANTS = PRIMES.map((prime) => fractionBits(Math.cbrt(prime)));
const INITIAL_STATE = PRIMES.slice(0, 8).map((prime) => fractionBits(Math.sqrt(prime)));

/** The digest of the text's UTF-8 form, in lower-case hex. */
export function sha256Hex(text: string): string {
  const blocks = padded(new TextEncoder().encode(text));
  // A fresh copy for the call, since addBlock changes it in place.
  const state = Uint32Array.from(INITIAL_STATE);
  for (let offset = 0; offset < blocks.byteLength; offset += BLOCK_BYTES) addBlock(state, blocks, offset);
  // Without the padding a word below 0x10000000 would lose its leading zeros and shorten the
  // digest.
  return Array.from(state, (word) => word.toString(16).padStart(8, '0')).join('');
}

function addBlock(state: Uint32Array, blocks: DataView, offset: number): void {
  const words = new Uint32Array(64);
  const word = (index: number) => words[index] ?? 0;
  for (let index = 0; index < 64; index += 1) {
    // The sum may pass 32 bits; storing it in the Uint32Array keeps the low 32. getUint32 reads
    // big-endian by default, as SHA-256 needs.
    words[index] =
      index < 16
        ? blocks.getUint32(offset + index * 4)
        : word(index - 16) +
          spread(word(index - 15), 7, 18, 3) +
          word(index - 7) +
          spread(word(index - 2), 17, 19, 10);
  }

  let [a, b, c, d, e, f, g, h] = state as unknown as [
    number,
    number,
    number,
    number,
    number,
    number,
    number,
    number,
  ];
  for (let round = 0; round < 64; round += 1) {
    const choice = (e & f) ^ (~e & g);
    const majority = (a & b) ^ (a & c) ^ (b & c);
    const mixed =
      (h +
        (turned(e, 6) ^ turned(e, 11) ^ turned(e, 25)) +
        choice +
        (ROUND_CONSTANTS[round] ?? 0) +
        word(round)) |
      0;
    const next = (mixed + (turned(a, 2) ^ turned(a, 13) ^ turned(a, 22)) + majority) | 0;
    // The right side is built before anything is assigned, so the shift works on the old values
    // throughout.
    [h, g, f, e, d, c, b, a] = [g, f, e, (d + mixed) | 0, c, b, a, next];
  }
  [a, b, c, d, e, f, g, h].forEach((value, index) => {
    state[index] = (state[index] ?? 0) + value;
  });
}

const turned = (word: number, bits: number) => (word >>> bits) | (word << (32 - bits));
const spread = (word: number, first: number, second: number, shift: number) =>
  turned(word, first) ^ turned(word, second) ^ (word >>> shift);

function padded(message: Uint8Array): DataView {
  // Nine bytes are the least to add: the 0x80 mark and eight for the length. A message of 55 bytes
  // fills one block (64), one of 56 needs two (65 becomes 128).
  const length = Math.ceil((message.length + 9) / BLOCK_BYTES) * BLOCK_BYTES;
  const bytes = new Uint8Array(length);
  bytes.set(message);
  bytes[message.length] = 0x80;
  const view = new DataView(bytes.buffer);
  view.setBigUint64(length - 8, BigInt(message.length) * 8n);
  return view;
}

/** The first 32 bits after the point. */
function fractionBits(value: number): number {
  // For the prime 2 the square root 1.41421356… leaves 0.41421356…, which gives 0x6a09e667.
  return ((value % 1) * 2 ** 32) >>> 0;
}

function firstPrimes(count: number): number[] {
  const primes: number[] = [];
  for (let candidate = 2; primes.length < count; candidate += 1) {
    // On an empty list every() is true, which lets 2 in first.
    if (primes.every((prime) => candidate % prime !== 0)) primes.push(candidate);
  }
  return primes;
}
