// The server's clock. Tests move it together with the clock of the application, so that rows are
// stamped with the time that the device sees.

const DAY_MS = 86_400_000;

export class PracticeClock {
  stampOffsetMs = 0;
  todayOffsetDays = 0;

  now(): number {
    return Date.now() + this.stampOffsetMs;
  }

  iso(): string {
    return new Date(this.now()).toISOString();
  }

  /**
   * A moment of the synthetic data: `time` is local, `day` counts from today. Today is the machine's
   * day until it is moved itself, whatever happens to the stamps.
   */
  at(day: number, time = '00:00'): Date {
    const [hours = 0, minutes = 0] = time.split(':').map(Number);
    const date = new Date();
    date.setHours(hours, minutes, 0, 0);
    date.setDate(date.getDate() + this.todayOffsetDays + day);
    return date;
  }

  monthsAgo(months: number): number {
    return this.now() - months * 30.5 * DAY_MS;
  }

  reset(): void {
    this.stampOffsetMs = 0;
    this.todayOffsetDays = 0;
  }
}
