// Installs a downloaded update while nobody uses the machine: after its screen locked, and as it wakes with an install
// owed. It never interrupts work, saves first, and gives up as soon as the user is back.
import type { PowerEvent } from '../../../host/contract';

const FIRST_ATTEMPT_DELAY_MS = 15_000;
const RETRY_DELAY_MS = 60_000;
const MAX_RETRIES = 30;
const INSTALL_WATCHDOG_MS = 60_000;

export type InstallTrigger = 'lock-screen' | 'resume';

export type SkipReason =
  | 'work-in-progress'
  | 'check-failed'
  | 'restart-under-way'
  | 'user-returned'
  | 'went-to-sleep'
  | 'already-installing'
  | 'flush-failed'
  | 'install-failed'
  | 'install-did-not-quit';

/** What may have changed by the next minute. */
const WORTH_A_RETRY: ReadonlySet<SkipReason> = new Set([
  'work-in-progress',
  'check-failed',
  'restart-under-way',
]);

export interface InstallerCollaborators {
  isUpdateReady(): boolean;
  hasWorkInProgress(): Promise<boolean>;
  flush(): Promise<boolean>;
  isRestartUnderWay(): boolean;
  /** Resolves when the host took the install; the app then quits. */
  install(): Promise<void>;
  skip(trigger: InstallTrigger, reason: SkipReason, error?: unknown): void;
}

/** Where an attempt stood when it began. */
interface Attempt {
  readonly trigger: InstallTrigger;
  readonly returns: number;
  readonly lockGeneration: number;
}

export class UnattendedUpdateInstaller {
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  private retriesLeft = 0;
  private isOwedOnWake = false;
  private isInstalling = false;
  /** How often the user came back. */
  private returns = 0;
  private isAsleep = false;
  /** Makes the retries of an earlier lock void. */
  private lockGeneration = 0;
  private deferredRetryOf: number | null = null;

  constructor(private readonly app: InstallerCollaborators) {}

  onPowerEvent(event: PowerEvent): void {
    if (event === 'resume') {
      this.isAsleep = false;
      const isOwed = this.isOwedOnWake;
      this.isOwedOnWake = false;
      if (isOwed) this.start('resume');
      return;
    }
    this.lockGeneration += 1;
    clearTimeout(this.retryTimer);
    if (event === 'suspend') {
      this.isAsleep = true;
      this.isOwedOnWake = this.app.isUpdateReady();
    } else if (event === 'unlock-screen') {
      this.returns += 1;
      this.isAsleep = false;
      this.isOwedOnWake = false;
    } else if (!this.isAsleep && this.app.isUpdateReady()) {
      this.retriesLeft = MAX_RETRIES;
      this.startIn(FIRST_ATTEMPT_DELAY_MS);
    }
  }

  private startIn(delayMs: number): void {
    clearTimeout(this.retryTimer);
    this.retryTimer = setTimeout(() => this.start('lock-screen'), delayMs);
  }

  private start(trigger: InstallTrigger): void {
    const attempt = { trigger, returns: this.returns, lockGeneration: this.lockGeneration };
    // A collaborator that fails in an unforeseen way costs this attempt, not the app.
    this.run(attempt).catch(() => {});
  }

  private async run(attempt: Attempt): Promise<void> {
    if (await this.isHeldUpByWork(attempt)) return;
    if (this.isUserBackOrAsleep(attempt)) return;
    if (this.isInstalling) {
      this.app.skip(attempt.trigger, 'already-installing');
      if (this.isTimedAndCurrent(attempt)) this.deferredRetryOf = attempt.lockGeneration;
      return;
    }
    if (this.isHeldUpByRestart(attempt)) return;
    this.isInstalling = true;
    let isHandedOver = false;
    try {
      isHandedOver = await this.flushAndInstall(attempt);
    } finally {
      if (!isHandedOver) this.settle();
    }
  }

  /** True when the host has the install. */
  private async flushAndInstall(attempt: Attempt): Promise<boolean> {
    if (!(await this.app.flush().catch(() => false))) {
      this.app.skip(attempt.trigger, 'flush-failed');
      return false;
    }
    // Work may have begun, or the user come back, while the database was saved.
    if (await this.isHeldUpByWork(attempt)) return false;
    if (this.isHeldUpByRestart(attempt) || this.isUserBackOrAsleep(attempt)) return false;
    let install: Promise<void>;
    try {
      install = this.app.install();
    } catch (error) {
      this.app.skip(attempt.trigger, 'install-failed', error);
      return false;
    }
    this.watch(attempt, install);
    return true;
  }

  /** An install that succeeds ends the app; anything else ends the attempt once. */
  private watch({ trigger }: Attempt, install: Promise<void>): void {
    let isOver = false;
    const giveUp = (reason: SkipReason, error?: unknown) => {
      if (isOver) return;
      isOver = true;
      clearTimeout(watchdog);
      this.app.skip(trigger, reason, error);
      this.settle();
    };
    const watchdog = setTimeout(() => giveUp('install-did-not-quit'), INSTALL_WATCHDOG_MS);
    install.catch((error: unknown) => giveUp('install-failed', error));
  }

  private settle(): void {
    this.isInstalling = false;
    const isRetryDeferred = this.deferredRetryOf === this.lockGeneration;
    this.deferredRetryOf = null;
    if (isRetryDeferred) this.retry();
  }

  private async isHeldUpByWork(attempt: Attempt): Promise<boolean> {
    try {
      return (await this.app.hasWorkInProgress()) && this.holdUp(attempt, 'work-in-progress');
    } catch (error) {
      return this.holdUp(attempt, 'check-failed', error);
    }
  }

  private isHeldUpByRestart(attempt: Attempt): boolean {
    try {
      return this.app.isRestartUnderWay() && this.holdUp(attempt, 'restart-under-way');
    } catch (error) {
      return this.holdUp(attempt, 'check-failed', error);
    }
  }

  private isUserBackOrAsleep(attempt: Attempt): boolean {
    if (attempt.returns !== this.returns) return this.holdUp(attempt, 'user-returned');
    return this.isAsleep && this.holdUp(attempt, 'went-to-sleep');
  }

  private holdUp(attempt: Attempt, reason: SkipReason, error?: unknown): true {
    this.app.skip(attempt.trigger, reason, error);
    if (WORTH_A_RETRY.has(reason) && this.isTimedAndCurrent(attempt)) this.retry();
    return true;
  }

  private retry(): void {
    if (this.retriesLeft <= 0) return;
    this.retriesLeft -= 1;
    this.startIn(RETRY_DELAY_MS);
  }

  private isTimedAndCurrent({ trigger, lockGeneration }: Attempt): boolean {
    return trigger === 'lock-screen' && lockGeneration === this.lockGeneration;
  }
}
