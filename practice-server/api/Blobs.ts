// Blob storage: drawings of signatures and copies of databases, sent whole or block by block. It
// answers the desktop host, which sends no credentials and needs no cross-origin headers.

import type { PracticeApp } from './PracticeApi';
import { Refusal } from './PracticeApi';

interface Blob {
  contentType: string;
  content: Buffer;
}

/**
 * A blob sent in blocks is not in stored until joinBlocks succeeds; until then its blocks wait
 * under the blob's name.
 */
export class Blobs {
  readonly stored = new Map<string, Blob>();
  private readonly blocks = new Map<string, Map<string, Buffer>>();

  clear(): void {
    this.stored.clear();
    this.blocks.clear();
  }

  /**
   * A block sent again under the same id replaces the earlier one, so a repeated upload does no
   * harm.
   */
  putBlock(name: string, blockId: string, content: Buffer): void {
    const blocks = this.blocks.get(name) ?? new Map<string, Buffer>();
    blocks.set(blockId, content);
    this.blocks.set(name, blocks);
  }

  /** Joins blocks that were sent before; false when one of them is unknown. */
  joinBlocks(name: string, blockIds: string[], contentType: string): boolean {
    // The list decides the order, not the arrival: blocks sent as A, B and listed as B, A are
    // joined as BA.
    const parts = blockIds.map((id) => this.blocks.get(name)?.get(id));
    // Nothing is stored or dropped here, so the sender can add the lacking block and send the list
    // again.
    if (!parts.every((part) => part !== undefined)) return false;
    this.stored.set(name, { contentType, content: Buffer.concat(parts) });
    // Blocks that the list left out go too.
    this.blocks.delete(name);
    return true;
  }
}

export function addBlobRoutes(app: PracticeApp, blobs: Blobs): void {
  app.put('/blob/:container/:name', async (c) => {
    if (!c.req.query('sig')) throw new Refusal(403, '', { 'x-ms-error-code': 'AuthenticationFailed' });
    const name = `${c.req.param('container')}/${c.req.param('name')}`;
    const content = Buffer.from(await c.req.arrayBuffer());
    const operation = c.req.query('comp');
    if (operation === 'block') {
      blobs.putBlock(name, c.req.query('blockid') ?? '', content);
    } else if (operation === 'blocklist') {
      // The body is an XML list. Latest elements with QQ== and Qg== give these two ids, in that
      // order.
      const blockIds = [...content.toString().matchAll(/<Latest>([^<]*)<\/Latest>/g)].map(
        (match) => match[1] ?? '',
      );
      // The request's own content type describes the list, so that of the finished blob comes in a
      // header of its own.
      const contentType = c.req.header('x-ms-blob-content-type') ?? '';
      if (!blobs.joinBlocks(name, blockIds, contentType)) {
        throw new Refusal(400, '', { 'x-ms-error-code': 'InvalidBlockList' });
      }
    } else {
      if (c.req.header('x-ms-blob-type') !== 'BlockBlob') {
        c.get('report')('header', 'x-ms-blob-type is missing');
        throw new Refusal(400, '', { 'x-ms-error-code': 'MissingRequiredHeader' });
      }
      blobs.stored.set(name, { contentType: c.req.header('content-type') ?? '', content });
    }
    return c.body(null, 201);
  });
}
