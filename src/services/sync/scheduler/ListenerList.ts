// Listeners in the order in which they subscribed.

export class ListenerList<Args extends unknown[]> {
  private listeners: ((...args: Args) => void)[] = [];

  /** Gives the function that ends the subscription. */
  add(listener: (...args: Args) => void): () => void {
    const entry = (...args: Args) => listener(...args);
    this.listeners = [...this.listeners, entry];
    return () => {
      this.listeners = this.listeners.filter((other) => other !== entry);
    };
  }

  call(...args: Args): void {
    for (const listener of this.listeners) listener(...args);
  }

  clear(): void {
    this.listeners = [];
  }
}
