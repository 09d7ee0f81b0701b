// Calls between two script worlds of one page, at once and in both directions, over an element that only
// the two know. Values cross as copies; a function crosses as a function that calls the original, and
// the same function is always the same on the other side.

type Crossing =
  | { kind: 'value'; value: unknown }
  | { kind: 'function'; id: number }
  | { kind: 'promise'; id: number }
  | { kind: 'object'; members: [name: string, member: Crossing][] }
  | { kind: 'thrown'; message: string };

/**
 * A return needs no id, because calls are answered before they end and nest strictly. A settle
 * comes at any later time and names its promise.
 */
type Message =
  | { type: 'call'; id: number; args: Crossing[] }
  | { type: 'return'; result: Crossing }
  | { type: 'settle'; id: number; ok: boolean; result: Crossing };

type AnyFunction = (...args: unknown[]) => unknown;

const NOT_COPIED = 'The value cannot be copied to the other side';
/**
 * Never handed out by `idOf`, whose ids start at 1 or higher.
 */
const ROOT = 0;

export class WorldPeer {
  private readonly ids = new Map<AnyFunction, number>();
  /**
   * The reverse of `ids`, plus the root. Entries stay for the peer's lifetime, since the other
   * side may call a function at any time.
   */
  private readonly functions = new Map<number, AnyFunction>();
  private readonly remoteFunctions = new Map<number, AnyFunction>();
  /**
   * Promises received from the other side, under the ids that side gave them; `lastPromise` counts
   * the ones sent from here.
   */
  private readonly promises = new Map<
    number,
    { resolve(value: unknown): void; reject(error: Error): void }
  >();
  private lastPromise = 0;
  private returned: Crossing = { kind: 'value', value: undefined };

  constructor(
    private readonly shared: EventTarget,
    private readonly outgoing: string,
    incoming: string,
  ) {
    shared.addEventListener(incoming, (event) => this.receive((event as CustomEvent<Message | null>).detail));
  }

  /** What the other side gets from `callRoot`. */
  setRoot(root: () => object): void {
    // The root runs anew for every `callRoot`, so the other side gets what there is at that
    // moment.
    this.functions.set(ROOT, root);
  }

  callRoot(): unknown {
    return this.call(ROOT, []);
  }

  private call(id: number, args: unknown[]): unknown {
    // Assumes failure first. Events are dispatched synchronously, so a proper return replaces this
    // before `post` comes back; if the message or its answer arrives as null, `receive` ignores it
    // and the marker remains.
    this.returned = { kind: 'thrown', message: NOT_COPIED };
    this.post({ type: 'call', id, args: args.map((value) => this.pack(value)) });
    // Calls made by the other side in the meantime may have changed `returned` too, but the return
    // for this call is sent last.
    const result = this.returned;
    // Only calls that wait for the host take more than plain values.
    if (result.kind === 'thrown' && result.message === NOT_COPIED)
      return Promise.reject(new Error(NOT_COPIED));
    // An error from the other side is thrown here, in the caller's own stack.
    return this.unpack(result);
  }

  private post(message: Message): void {
    this.shared.dispatchEvent(new CustomEvent(this.outgoing, { detail: message }));
  }

  private receive(message: Message | null): void {
    if (message?.type === 'call') this.answer(message.id, message.args);
    else if (message?.type === 'return') this.returned = message.result;
    else if (message?.type === 'settle') {
      const promise = this.promises.get(message.id);
      // A promise settles once, so its entry can go; a settle for an unknown id has no effect.
      this.promises.delete(message.id);
      if (message.result.kind === 'thrown') promise?.reject(new Error(message.result.message));
      else promise?.resolve(this.unpack(message.result));
    }
  }

  private answer(id: number, args: Crossing[]): void {
    let result: Crossing;
    try {
      // The function is called without a `this`, so exposed methods must not depend on one. An
      // unknown id yields undefined. Errors in unpacking, in the function or in packing all become
      // a thrown result.
      result = this.pack(this.functions.get(id)?.(...args.map((value) => this.unpack(value))));
    } catch (error) {
      result = { kind: 'thrown', message: messageOf(error) };
    }
    this.post({ type: 'return', result });
  }

  private pack(value: unknown): Crossing {
    if (typeof value === 'function') return { kind: 'function', id: this.idOf(value as AnyFunction) };
    if (value instanceof Promise) {
      const id = ++this.lastPromise;
      // These callbacks run only after the current script has finished. By then the other side has
      // unpacked the promise and stored its resolvers, so the settle finds them.
      value.then(
        (result) => this.post({ type: 'settle', id, ok: true, result: this.pack(result) }),
        (error) =>
          this.post({ type: 'settle', id, ok: false, result: { kind: 'thrown', message: messageOf(error) } }),
      );
      return { kind: 'promise', id };
    }
    if (isFunctionRecord(value)) {
      return {
        kind: 'object',
        members: Object.entries(value).map(([name, member]) => [name, this.pack(member)]),
      };
    }
    return { kind: 'value', value };
  }

  private unpack(crossing: Crossing): unknown {
    switch (crossing.kind) {
      case 'value':
        return crossing.value;
      case 'thrown':
        throw new Error(crossing.message);
      case 'promise':
        return new Promise((resolve, reject) => this.promises.set(crossing.id, { resolve, reject }));
      case 'object':
        // Nested records are frozen as well, so the receiving side can't swap a member for
        // another.
        return Object.freeze(
          Object.fromEntries(crossing.members.map(([name, member]) => [name, this.unpack(member)])),
        );
      case 'function': {
        const { id } = crossing;
        // Looked up by id, so that a listener passed twice is the same function both times and can
        // be recognised for removal.
        let remote = this.remoteFunctions.get(id);
        if (!remote) {
          remote = (...args) => this.call(id, args);
          this.remoteFunctions.set(id, remote);
        }
        return remote;
      }
    }
  }

  private idOf(value: AnyFunction): number {
    let id = this.ids.get(value);
    if (id === undefined) {
      // The size serves as a counter only because nothing is ever deleted from `functions`. With
      // just the root in it, the next function gets 2.
      id = this.functions.size + 1;
      this.ids.set(value, id);
      this.functions.set(id, value);
    }
    return id;
  }
}

/** An object whose members are functions, or such objects again. */
function isFunctionRecord(value: unknown): value is Record<string, unknown> {
  // Arrays and class instances are turned away here and travel as plain values.
  if (typeof value !== 'object' || value === null || Object.getPrototypeOf(value) !== Object.prototype)
    return false;
  // { open: f, tabs: { close: g } } qualifies; a single member such as a number sends the whole
  // object the way of plain values.
  const members = Object.values(value);
  return (
    members.length > 0 && members.every((member) => typeof member === 'function' || isFunctionRecord(member))
  );
}

/**
 * Only the text crosses; the error's class and stack stay behind.
 */
function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
