// Ids of synthetic rows. They come from names, so that they are the same after every start.

import { createHash } from 'node:crypto';

const NAMESPACE = Buffer.from('8f1d3c0a5b7e4e2f9a6c1d2e3f405162', 'hex');

const toGuid = (hex: string) =>
  `${hex.slice(0, 8)}-${hex.slice(8, 12)}-${hex.slice(12, 16)}-${hex.slice(16, 20)}-${hex.slice(20, 32)}`;

/** A UUID of version 5. */
export function guidFromName(name: string): string {
  const hash = createHash('sha1').update(NAMESPACE).update(name).digest();
  hash.writeUInt8((hash.readUInt8(6) & 0x0f) | 0x50, 6);
  hash.writeUInt8((hash.readUInt8(8) & 0x3f) | 0x80, 8);
  return toGuid(hash.toString('hex', 0, 16));
}

/** The id of a target's observation in a session, which every device works out in the same way. */
export function combineGuids(one: string, other: string): string {
  const bytes = (guid: string) => Buffer.from(guid.replaceAll('-', ''), 'hex');
  const left = bytes(one);
  const right = bytes(other);
  return toGuid(Buffer.from(left.map((byte, index) => byte ^ right.readUInt8(index))).toString('hex'));
}
