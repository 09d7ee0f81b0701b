/** Keeps an answer that comes late from taking the place of a newer one: of overlapping reads only the newest counts. */
export class ReadSequenceGuard {
  private lastNumber = 0;
  private lastClaimed = 0;

  /** For a read that begins. */
  next(): number {
    this.lastNumber += 1;
    return this.lastNumber;
  }

  /** Whether the answer to that read may still be used. */
  claim(number: number): boolean {
    if (number <= this.lastClaimed) return false;
    this.lastClaimed = number;
    return true;
  }

  /** Answers to everything asked so far are of no use any more. */
  invalidate(): void {
    this.claim(this.next());
  }
}
