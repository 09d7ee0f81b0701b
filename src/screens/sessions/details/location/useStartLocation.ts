// The place where a verified visit starts: shows it for confirmation while the session starts, and afterwards lets the
// clinician look at it or capture what is missing. Nothing of this ever holds a start up.
import { useRef, useState } from 'react';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { useOnForeground } from '../../../../components/hooks/useOnForeground';
import { showLocationErrorAlert } from '../../../../components/page/showLocationErrorAlert';
import { useToast } from '../../../../components/toasts/toastContext';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { logger } from '../../../../ground/logger/logger';
import { presentTime } from '../../../../ground/platform/serverClock';
import { isEvvSession } from '../../../../queries/sessions/evvSessions';
import { getAssignmentById } from '../../../../queries/sessions/sessions';
import type { Session } from '../../../../services/sessions/list/Session';
import type { DevicePosition } from '../../../../services/sessions/location/deviceLocationService';
import { recaptureStartPlace } from '../../../../services/sessions/location/recapturePlaces';
import type { StartLocationCallbacks } from '../../../../services/sessions/start/captureStartLocation';
import { hasSessionStarted } from '../../../../services/sessions/status/sessionStatusRules';
import { parseDateMs } from '../../../../shared/time/dates';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { useReadValue } from '../useReadValue';
import type { EvvLocationIndicatorProps } from './EvvLocationIndicator';
import type { LocationValidationModalProps, VisitLocation } from './LocationValidationModal';
import { StartCaptureMeasurement } from './StartCaptureMeasurement';

export interface StartLocation {
  /** Null until it is known whether the visit is verified. */
  readonly isEvv: boolean | null;
  /** Null while there is nothing to confirm. */
  readonly dialog: LocationValidationModalProps | null;
  /** Null for a session whose place isn't asked for. */
  readonly indicator: EvvLocationIndicatorProps | null;
  /** For a new start of the session: what its capture calls. */
  beginStart(): StartLocationCallbacks;
  /** The session has started, its place is being looked for. */
  showWaiting(): void;
}

interface ShownLocation {
  readonly location: VisitLocation | null;
  readonly isProvisional: boolean;
}

const CAPTURE_FAILED_TOAST_MS = 6_000;

const log = logger.child('SessionDetailsScreen');

export function useStartLocation(session: Session | null, sessionId: string): StartLocation {
  const { showToast } = useToast();
  const isGeoLocationOn = featureFlagService.isEnabled('enableGeoLocation');
  const isInProgress = session?.status === 'in-progress';
  const isStarted = session !== null && hasSessionStarted(session.status, session.actualStartTime);
  const [shown, setShown] = useState<ShownLocation | null>(null);
  const [isRetrying, setIsRetrying] = useState(false);
  /** The clinician has answered, or there is no place to show: later positions don't open the dialog again. */
  const isHandled = useRef(false);
  const isConfirmed = useRef(false);
  const measurement = useRef(new StartCaptureMeasurement());

  const [isNotEvv, setIsNotEvv] = useState(false);
  const lastEvvAnswer = useRef<boolean | null>(null);
  const evvAnswer = useReadValue<boolean | null>(
    session?.status ?? '',
    async () => {
      lastEvvAnswer.current = (await isEvvSession(sessionId)) ?? lastEvvAnswer.current ?? false;
      return lastEvvAnswer.current;
    },
    null,
  );
  const isEvv = isNotEvv ? false : evvAnswer;

  const [capturedLatitude, setCapturedLatitude] = useState<number | null>(null);
  const wantsLatitude = isEvv === true && isGeoLocationOn && isStarted;
  const storedLatitude = useReadValue<number | null | undefined>(
    wantsLatitude ? [session.status, session.actualStartTime, session.startLatitude].join('|') : null,
    () => readStartLatitude(sessionId),
    undefined,
  );
  const startLatitude = capturedLatitude ?? storedLatitude;

  /** Reads the present position and stores it as that of the start. */
  const capture = async (): Promise<DevicePosition> => {
    const position = await recaptureStartPlace(sessionId);
    void useSessionsStore.getState().showStoredTimes(sessionId);
    setCapturedLatitude(position.latitude || null);
    return position;
  };

  const retry = useEventCallback(async () => {
    if (isRetrying) return;
    setIsRetrying(true);
    try {
      if ((await isEvvSession(sessionId)) === false) setIsNotEvv(true);
      else await capture();
    } catch (error) {
      showLocationErrorAlert(error);
    } finally {
      setIsRetrying(false);
    }
  });
  useOnForeground(() => {
    if (isInProgress && wantsLatitude && startLatitude === null && isWithinPlan(session)) void retry();
  });

  const beginStart = (): StartLocationCallbacks => {
    isHandled.current = false;
    isConfirmed.current = false;
    const timing = new StartCaptureMeasurement();
    measurement.current = timing;
    return {
      onStartLocationCaptured(position, { provisional }) {
        timing.begin();
        if (provisional) timing.noteFirstFix();
        else timing.complete('acquired', position);
        if (!isHandled.current) setShown({ location: position, isProvisional: provisional });
      },
      onStartGpsCaptureFailed() {
        isHandled.current = true;
        setShown(null);
        timing.complete('failed');
        showToast({
          message: 'Location was not captured for this EVV session',
          variant: 'warning',
          duration: CAPTURE_FAILED_TOAST_MS,
          action: { label: 'Retry', onPress: () => void retry() },
        });
      },
      isStartLocationConfirmed: () => isConfirmed.current,
    };
  };

  const view = async () => {
    try {
      const stored = await getAssignmentById(sessionId);
      const { startLatitude: latitude, startLongitude: longitude } = stored ?? {};
      if (latitude && longitude) setShown({ location: { latitude, longitude }, isProvisional: false });
    } catch (error) {
      log.warn('Failed to load captured EVV location', error);
    }
  };

  return {
    isEvv,
    beginStart,
    showWaiting() {
      if (isHandled.current) return;
      measurement.current.begin();
      setShown((current) => current ?? { location: null, isProvisional: false });
    },
    dialog: shown && {
      ...shown,
      onConfirm(location) {
        isHandled.current = true;
        isConfirmed.current = true;
        setShown(null);
        measurement.current.complete('acquired', location);
      },
      onClose(location) {
        if (location) isHandled.current = true;
        setShown(null);
      },
      // Where the clinician is after the session says nothing of where it started.
      ...(isInProgress && {
        async onRetry() {
          const location = await capture();
          // Closed meanwhile, it stays closed.
          setShown((current) => current && { location, isProvisional: false });
        },
      }),
    },
    indicator:
      wantsLatitude && startLatitude !== undefined
        ? {
            gpsLatitude: startLatitude,
            isRetrying,
            isInProgress,
            onRetry: () => void retry(),
            onView: () => void view(),
          }
        : null,
  };
}

/** Later on, a session that nobody has ended may be open at the clinician's home. One that starts late may end as late. */
function isWithinPlan({ startDate, endDate, actualStartTime }: Session): boolean {
  if (!endDate) return true;
  const lateMs = Math.max(0, parseDateMs(actualStartTime) - parseDateMs(startDate));
  return presentTime().getTime() < parseDateMs(endDate) + lateMs;
}

/** Null when none was recorded; undefined when that can't be read: then nothing may take the place of what is stored. */
async function readStartLatitude(sessionId: string): Promise<number | null | undefined> {
  try {
    return (await getAssignmentById(sessionId))?.startLatitude || null;
  } catch (error) {
    log.warn('Failed to load captured EVV location', error);
    return undefined;
  }
}
