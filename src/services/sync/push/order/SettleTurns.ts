// Lets the rows of several requests be settled in one go: the queue's index takes almost the same time to write for two
// hundred rows as for eight hundred.

const ROWS_TOGETHER = 800;
/** Who doesn't join within this time after the last one settles with the next turn. */
const QUIET_MS = 25;

export class SettleTurns {
  private waiting: (() => void)[] = [];
  private rowCount = 0;
  private timer?: ReturnType<typeof setTimeout>;
  private hasEnded = false;

  /** Ends when it is time to settle these rows. */
  join(rowCount: number): Promise<void> {
    return new Promise((resolve) => {
      this.waiting.push(resolve);
      this.rowCount += rowCount;
      clearTimeout(this.timer);
      if (this.hasEnded || this.rowCount >= ROWS_TOGETHER) this.begin();
      else this.timer = setTimeout(() => this.begin(), QUIET_MS);
    });
  }

  /** Every request has its answer: nobody is left to wait for. */
  end(): void {
    this.hasEnded = true;
    clearTimeout(this.timer);
    this.begin();
  }

  private begin(): void {
    const waiting = this.waiting;
    this.waiting = [];
    this.rowCount = 0;
    for (const resolve of waiting) resolve();
  }
}
