// Work that the server does a little later by itself. A reset cancels what is still to come.

export class DelayedWork {
  private readonly timers = new Set<ReturnType<typeof setTimeout>>();

  after(delayMs: number, work: () => void): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      work();
    }, delayMs);
    this.timers.add(timer);
  }

  cancel(): void {
    for (const timer of this.timers) clearTimeout(timer);
    this.timers.clear();
  }
}
