// Asks again for the caregivers' queue while the server can't tell it, for as long as a screen in front holds the retries.
const FIRST_DELAY_MS = 60_000;
const LONGEST_DELAY_MS = 300_000;
const MAX_ATTEMPTS = 3;

export class CaregiverRetryState {
  private holders = 0;
  private attempts = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly retry: () => void) {}

  hold(): () => void {
    this.holders += 1;
    let isHeld = true;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      this.holders -= 1;
      if (this.holders === 0) this.clear();
    };
  }

  /** `askedForMs`: how long the server asked to wait. */
  schedule(askedForMs: number): void {
    if (this.holders === 0 || this.timer !== undefined || this.attempts >= MAX_ATTEMPTS) return;
    const delay = Math.min(Math.max(FIRST_DELAY_MS * 2 ** this.attempts, askedForMs), LONGEST_DELAY_MS);
    this.attempts += 1;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.retry();
    }, delay);
  }

  clear(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.attempts = 0;
  }
}
