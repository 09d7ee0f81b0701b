// Work that the server does a little later by itself. A reset cancels what is still to come.

export class DelayedWork {
  private readonly waiting = new Map<ReturnType<typeof setTimeout>, () => void>();

  after(delayMs: number, work: () => void): void {
    const timer = setTimeout(() => {
      this.waiting.delete(timer);
      work();
    }, delayMs);
    this.waiting.set(timer, work);
  }

  cancel(): void {
    for (const timer of this.waiting.keys()) clearTimeout(timer);
    this.waiting.clear();
  }

  /** Does at once what is still to come. */
  finish(): void {
    const works = [...this.waiting.values()];
    this.cancel();
    for (const work of works) work();
  }
}
