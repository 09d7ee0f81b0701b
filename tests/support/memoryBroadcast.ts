// Broadcast channels within one process. Messages are copied and arrive later, as between windows.

export function createBroadcastChannelClass(): typeof BroadcastChannel {
  // Shared by the channels of one created class, so channels from two calls never hear each other.
  // A channel leaves only through `close`.
  const open = new Set<MemoryBroadcastChannel>();

  class MemoryBroadcastChannel extends EventTarget {
    onmessage: ((event: MessageEvent) => void) | null = null;
    onmessageerror: ((event: MessageEvent) => void) | null = null;

    constructor(readonly name: string) {
      super();
      open.add(this);
    }

    postMessage(message: unknown): void {
      if (!open.has(this)) throw new DOMException('The channel is closed.', 'InvalidStateError');
      // Copied before anything is queued: what the sender changes later stays unseen, and a value
      // that cannot be cloned throws here. The receivers share this one copy.
      const data = structuredClone(message);
      for (const other of open) {
        if (other !== this && other.name === this.name) queueMicrotask(() => other.receive(data));
      }
    }

    close(): void {
      open.delete(this);
    }

    private receive(data: unknown): void {
      // The channel may have been closed between the posting and this microtask.
      if (!open.has(this)) return;
      const event = new MessageEvent('message', { data });
      this.onmessage?.(event);
      this.dispatchEvent(event);
    }
  }

  return MemoryBroadcastChannel as unknown as typeof BroadcastChannel;
}
