// Messages between this process and the isolated script of one page. What is sent while the page loads
// waits for its script; what was meant for a page that has since been left is dropped with it.

import { ignoreGonePage, type PageSession } from '../engine/BrowserEngine';
import type { OriginServer } from '../engine/OriginServer';
import type { ProtocolObject } from '../engine/ProtocolConnection';
import {
  type HostMessage,
  PAGE_WORLD,
  type PackedValue,
  type PageMessage,
  RECEIVE_FUNCTION,
} from './pageMessages';
import { packValue, unpackValue } from './wireValues';

export class PageChannel {
  private contextId: string | null = null;
  private contextNumber = 0;
  private waiting: HostMessage[] = [];

  constructor(
    private readonly page: PageSession,
    private readonly originServer: OriginServer,
    private readonly onMessage: (message: PageMessage) => void,
  ) {}

  /** Settles once the page has dealt with the message, or was not there to take it. */
  async post(message: HostMessage): Promise<void> {
    if (!this.contextId) {
      this.waiting.push(message);
      return;
    }
    const expression = `${RECEIVE_FUNCTION}(${JSON.stringify(JSON.stringify(message))})`;
    await this.page
      .send('Runtime.evaluate', { expression, uniqueContextId: this.contextId })
      .catch(ignoreGonePage);
  }

  /**
   * Answers a call of the document that shows now. The next document numbers its calls from the start
   * again, so an answer that comes too late would reach the wrong one.
   */
  answerTo(id: number): (ok: boolean, value: unknown) => void {
    const { contextId } = this;
    return (ok, value) => {
      if (contextId === this.contextId) void this.post({ type: 'answer', id, ok, ...this.pack(value) });
    };
  }

  pack(value: unknown): PackedValue {
    const { text, blocks } = packValue(value);
    return { value: text, blocks: blocks.map((block) => this.originServer.offerBlock(block)) };
  }

  unpack({ value, blocks }: PackedValue): unknown {
    return unpackValue({ text: value, blocks: blocks.map((id) => this.originServer.takeBlock(id)) });
  }

  onEvent(method: string, params: ProtocolObject): void {
    if (method === 'Runtime.bindingCalled') {
      // Frames inside the page have such a world too, but no say.
      if (params.executionContextId === this.contextNumber) this.onMessage(JSON.parse(params.payload));
    } else if (method === 'Runtime.executionContextCreated') this.onContext(params.context);
    else if (method === 'Runtime.executionContextsCleared') this.leaveDocument();
  }

  /** The page's process has died: what was on its way is lost. */
  reset(): void {
    this.leaveDocument();
    this.waiting = [];
  }

  private leaveDocument(): void {
    this.contextId = null;
    this.contextNumber = 0;
  }

  private onContext(context: ProtocolObject): void {
    if (context.name !== PAGE_WORLD || context.auxData.frameId !== this.page.targetId) return;
    this.contextId = context.uniqueId;
    this.contextNumber = context.id;
    const waiting = this.waiting;
    this.waiting = [];
    for (const message of waiting) void this.post(message);
  }
}
