// The endpoints of blob storage. They answer the desktop host, which sends no credentials and needs no
// cross-origin headers.

import type { Blobs } from '../store/Blobs';
import { type PracticeApp, Refusal } from './PracticeApi';

/**
 * Takes an upload either whole in one request or as blocks that a later block list joins. Blocks,
 * lists and whole contents share the key "container/name", so they must name the same blob to meet
 * in the store.
 */
export function addBlobRoutes(app: PracticeApp, blobs: Blobs): void {
  app.put('/blob/:container/:name', async (c) => {
    if (!c.req.query('sig')) throw new Refusal(403, '', { 'x-ms-error-code': 'AuthenticationFailed' });
    const name = `${c.req.param('container')}/${c.req.param('name')}`;
    const content = Buffer.from(await c.req.arrayBuffer());
    const operation = c.req.query('comp');
    if (operation === 'block') {
      blobs.putBlock(name, c.req.query('blockid') ?? '', content);
    } else if (operation === 'blocklist') {
      // Collects the ids of the Latest elements only, in document order, since that order is
      // handed on to the join.
      const blockIds = [...content.toString().matchAll(/<Latest>([^<]*)<\/Latest>/g)].map(
        (match) => match[1] ?? '',
      );
      const contentType = c.req.header('x-ms-blob-content-type') ?? '';
      // A falsy result from the join becomes a 400 instead of the 201.
      if (!blobs.joinBlocks(name, blockIds, contentType)) {
        throw new Refusal(400, '', { 'x-ms-error-code': 'InvalidBlockList' });
      }
    } else {
      // Only a whole upload must name its blob type; both block operations have branched off
      // before this check.
      if (c.req.header('x-ms-blob-type') !== 'BlockBlob') {
        c.get('report')('header', 'x-ms-blob-type is missing');
        throw new Refusal(400, '', { 'x-ms-error-code': 'MissingRequiredHeader' });
      }
      blobs.stored.set(name, { contentType: c.req.header('content-type') ?? '', content });
    }
    return c.body(null, 201);
  });
}
