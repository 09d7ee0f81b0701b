// Short texts that tell the user what the server did not accept. They wait here until a screen listens: a push may run
// before any is shown. Data views hear of a data point that went back to its server state.

import { logger } from '../../../ground/logger/logger';
import {
  alreadyCosignedMessage,
  alreadySignedMessage,
  type Cosigner,
} from '../../../shared/sessions/signatureNotices';

type NoticeListener = (text: string) => void;
type DataPointListener = (observationId: string) => void;

export type DataPointChangeKind = 'excluded' | 'restored';

export const CARE_PLAN_PERMISSION_NOTICE =
  'A care plan change, such as a target’s phase, wasn’t saved because you no longer have permission to make it. ' +
  'The target now shows what is saved on the server.';

const log = logger.child('Notices');
const noticeListeners = new Set<NoticeListener>();
const noticeObservers = new Set<NoticeListener>();
const dataPointListeners = new Set<DataPointListener>();
let queue: string[] = [];
/** Told since pushes were quiet the last time. */
const toldInBurst = new Set<string>();

// --- Notices ------------------------------------------------------------------------------------

/** The listener first gets what was posted while nobody listened. Gives the function that ends it. */
export function subscribeSyncNotices(listener: NoticeListener): () => void {
  noticeListeners.add(listener);
  const waiting = queue;
  queue = [];
  for (const text of waiting) tell([listener], text);
  return () => {
    noticeListeners.delete(listener);
  };
}

/** Hears of every notice from now on without taking it from those who show it. Gives the function that ends it. */
export function observeSyncNotices(observer: NoticeListener): () => void {
  noticeObservers.add(observer);
  return () => {
    noticeObservers.delete(observer);
  };
}

export function postSyncNotice(text: string): void {
  tell(noticeObservers, text);
  if (noticeListeners.size > 0) tell(noticeListeners, text);
  else queue.push(text);
}

export function notifyCosignatureDropped(cosigner?: Cosigner | null): void {
  postSyncNotice(alreadyCosignedMessage(cosigner));
}

export function notifyCaregiverSignatureDropped(): void {
  postSyncNotice(alreadySignedMessage());
}

/** At most once in each burst of pushes, however many changes are refused. */
export function postRefusalNoticeOnce(text: string): void {
  if (!toldInBurst.has(text) && !queue.includes(text)) postSyncNotice(text);
  toldInBurst.add(text);
}

export const noticeCarePlanPermissionOnce = (): void => postRefusalNoticeOnce(CARE_PLAN_PERMISSION_NOTICE);

/** A new burst begins. */
export const resetCarePlanPermissionNotice = (): void => toldInBurst.clear();

export function clearSyncNotices(): void {
  queue = [];
  toldInBurst.clear();
}

// --- Data points --------------------------------------------------------------------------------

export function notifyDataPointChangeRefused(observationId: string, kind: DataPointChangeKind): void {
  const change = kind === 'excluded' ? 'exclusion' : 'restore to analysis';
  postSyncNotice(
    `This change wasn’t saved: the server didn’t accept the ${change} of a data point. ` +
      'The data point is back to how it was.',
  );
  notifyDataPointReverted(observationId);
}

export function notifyDataPointReverted(observationId: string): void {
  tell(dataPointListeners, observationId);
}

export function subscribeDataPointReverts(listener: DataPointListener): () => void {
  dataPointListeners.add(listener);
  return () => {
    dataPointListeners.delete(listener);
  };
}

function tell(listeners: Iterable<(text: string) => void>, text: string): void {
  for (const listener of [...listeners]) {
    try {
      listener(text);
    } catch (error) {
      log.warn('a notice listener threw', error);
    }
  }
}
