// Blob storage: drawings of signatures and copies of databases, sent whole or block by block.

interface Blob {
  contentType: string;
  content: Buffer;
}

export class Blobs {
  readonly stored = new Map<string, Blob>();
  private readonly blocks = new Map<string, Map<string, Buffer>>();

  clear(): void {
    this.stored.clear();
    this.blocks.clear();
  }

  putBlock(name: string, blockId: string, content: Buffer): void {
    const blocks = this.blocks.get(name) ?? new Map<string, Buffer>();
    blocks.set(blockId, content);
    this.blocks.set(name, blocks);
  }

  /** Joins blocks that were sent before; false when one of them is unknown. */
  joinBlocks(name: string, blockIds: string[], contentType: string): boolean {
    const parts = blockIds.map((id) => this.blocks.get(name)?.get(id));
    if (!parts.every((part) => part !== undefined)) return false;
    this.stored.set(name, { contentType, content: Buffer.concat(parts) });
    this.blocks.delete(name);
    return true;
  }
}
