// Measures a start of the app, and ends the loading screen after a few seconds even when the start isn't over.
import { logger } from '../../../ground/logger/logger';
import { beginLongOperation } from '../../../ground/logger/longOperations';
import {
  endSpanCapped,
  runChildSpan,
  setCurrentTransaction,
  startTransaction,
} from '../../../ground/reporting/tracing';
import { measureSecureStorageUsage } from '../../../ground/storage/secureStorageUsage';

const SAFETY_TIMEOUT_MS = 5_000;
const STATUS_ERROR = 2;

const log = logger.child('AuthStore');

export class StartupTrace {
  private readonly startMs = Date.now();
  private readonly span = startTransaction('app.startup.initialize', 'app.start.init', 'critical');
  private readonly usage = measureSecureStorageUsage();
  private readonly endLongOperation = beginLongOperation('app_startup');
  private readonly safetyTimer: ReturnType<typeof setTimeout>;
  private hasEnded = false;

  constructor(stopLoading: () => void) {
    setCurrentTransaction(this.span);
    this.safetyTimer = setTimeout(() => {
      this.span.setAttribute('startup.safety_timeout_fired', true);
      this.fail('deadline_exceeded');
      this.endTransaction();
      log.warn('initialize safety timeout fired after 5s — forcing isLoading: false');
      stopLoading();
    }, SAFETY_TIMEOUT_MS);
  }

  phase<T>(name: string, work: () => Promise<T>): Promise<T> {
    return runChildSpan(this.span, name, 'app.start.phase', work);
  }

  /** The start has come to a decision, or waits for the server: the loading state is its own matter from here on. */
  clearSafetyTimer(): void {
    clearTimeout(this.safetyTimer);
  }

  fail(message: 'deadline_exceeded' | 'internal_error'): void {
    if (!this.hasEnded) this.span.setStatus({ code: STATUS_ERROR, message });
  }

  end(): void {
    this.clearSafetyTimer();
    this.usage.stop();
    this.endTransaction();
    this.endLongOperation();
  }

  private endTransaction(): void {
    if (this.hasEnded) return;
    this.hasEnded = true;
    setCurrentTransaction(null);
    this.span.setAttributes({ ...this.usage.usage() });
    endSpanCapped(this.span, this.startMs);
  }
}
