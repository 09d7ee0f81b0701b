// The records of the device-jobs protocol, as they travel.

export interface DeviceJob {
  jobId: string;
  /** "upload-db" or "wipe-profile-data"; any other kind is answered as unsupported. */
  kind: string;
  /** The account that the job is about. */
  accountKey?: string;
  /** A JSON text; its fields depend on the kind. */
  payloadJson?: string;
  status?: string;
}

export interface DeviceJobResult {
  succeeded: boolean;
  failureReason?: string;
  /** False: the server must not deliver the job again. */
  retryable?: boolean;
  /** The job could not run yet and should come again later. */
  deferred?: boolean;
  /** JSON text: what an upload stored. */
  resultJson?: string;
  accountKey?: string;
}

export const SUCCEEDED: DeviceJobResult = { succeeded: true };

export function failed(failureReason: string, { retryable }: { retryable: boolean }): DeviceJobResult {
  return { succeeded: false, failureReason, retryable };
}

export const deferred = (failureReason: string): DeviceJobResult => ({
  succeeded: false,
  deferred: true,
  failureReason,
});

/** It deletes the account's data whatever becomes of them. */
export const isForcedWipe = (job: DeviceJob): boolean =>
  job.kind === 'wipe-profile-data' && parseJobPayload(job)?.force === true;

/** Undefined when the payload is not JSON; a job without one gives an empty object. */
export function parseJobPayload(job: DeviceJob): Record<string, unknown> | undefined {
  if (job.payloadJson === undefined || job.payloadJson === null) return {};
  try {
    return (JSON.parse(job.payloadJson) as Record<string, unknown> | null) ?? {};
  } catch {
    return undefined;
  }
}
