import type { DeviceJobResult } from './DeviceJob';

/** Ends a job with the result that it carries. */
export class JobStopped extends Error {
  override readonly name = 'JobStopped';

  constructor(readonly result: DeviceJobResult) {
    super(result.failureReason);
  }
}
