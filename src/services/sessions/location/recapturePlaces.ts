// Looks once more for the place where a verified visit started or ended, when it could not be found at that time. A session
// that was canceled or submitted meanwhile stays as it is.
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { inTransaction } from '../../../queries/queuedWrites';
import { getAssignmentById, rewriteSession } from '../../../queries/sessions/sessions';
import { isSameRun, readDate } from '../editing/sessionPeriod';
import { storeStartPlace } from '../start/storeStartPlace';
import { pushEndedSessionQueue } from '../submit/pushSessionQueue';
import { type DevicePosition, deviceLocationService } from './deviceLocationService';
import { runLocationCapture } from './locationCaptures';

interface Found {
  readonly position: DevicePosition;
  readonly startedAt: Date | null;
  readonly beforeWrite: () => void;
}

/** Rejects when no place is found, as `recaptureEndPlace`. */
export function recaptureStartPlace(sessionId: string): Promise<DevicePosition> {
  return locate(sessionId, (found) => storeStartPlace({ sessionId, ...found }));
}

export function recaptureEndPlace(sessionId: string): Promise<DevicePosition> {
  return locate(sessionId, async ({ position, startedAt, beforeWrite }) => {
    const fields = {
      kvt_endlatitude: position.latitude || null,
      kvt_endlongitude: position.longitude || null,
    };
    const written = await rewriteSession(
      sessionId,
      (session) => {
        beforeWrite();
        return session && isSameRun(session, startedAt) ? { fields } : null;
      },
      inTransaction,
    );
    if (written) void pushEndedSessionQueue(sessionId);
  });
}

function locate(sessionId: string, store: (found: Found) => Promise<unknown>): Promise<DevicePosition> {
  return runLocationCapture(sessionId, async () => {
    // The account may be left while the position is looked for.
    const beforeWrite = guardCurrentConnectionGeneration();
    const session = await getAssignmentById(sessionId);
    const position = await deviceLocationService.getCurrentPosition({});
    await store({ position, startedAt: readDate(session?.actualPeriodStart), beforeWrite });
    return position;
  });
}
