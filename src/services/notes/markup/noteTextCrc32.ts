// Seals a printed note text, so that a reader notices when the text was changed without its formatting.

const POLYNOMIAL = 0xedb88320;
const ALL_ONES = 0xffffffff;

const TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit += 1) value = value & 1 ? (value >>> 1) ^ POLYNOMIAL : value >>> 1;
  return value;
});

/** CRC-32 as in zlib, over the text's UTF-8 bytes: eight hexadecimal digits in lower case. */
export function noteTextCrc32(text: string): string {
  let crc = ALL_ONES;
  for (const byte of new TextEncoder().encode(text)) {
    crc = (TABLE[(crc ^ byte) & 0xff] ?? 0) ^ (crc >>> 8);
  }
  return ((crc ^ ALL_ONES) >>> 0).toString(16).padStart(8, '0');
}
