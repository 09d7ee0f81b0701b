// What the server did not keep of the clinician's work on the session: a change of its status or times, and signatures. And
// whether a part of its data may be missing here: a note written then would tell of less than was recorded.
import { useSyncExternalStore } from 'react';
import { useShownSync } from '../../../../components/hooks/useShownSync';
import { useAccessibilityAnnouncement } from '../../../../components/page/useAccessibilityAnnouncement';
import {
  dismissTimeEditNotice,
  hasTimeEditNotice,
  subscribeTimeEditOutcomes,
} from '../../../../services/sessions/editing/TimeEditOutcomes';
import { isRecordedDataInPart } from '../../../../services/sync/backfill/historyBounds';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { NoticeCard } from './NoticeCard';

export interface SessionNoticesProps {
  readonly sessionId: string;
  readonly isCanceled: boolean;
  readonly refusedSignatures: readonly string[];
  /** Another tab is about to be shown. */
  readonly isSilent: boolean;
}

const RESCHEDULE_TEXT =
  'Reschedule didn’t take effect — this session is still canceled. Tell your agency if it stays this way.';
const CANCEL_TEXT =
  'Cancellation didn’t take effect — this session is not canceled. Tell your agency if it stays this way.';
const TIME_EDIT_TEXT =
  'Your time change didn’t save on the server, so this session shows the time the server has. ' +
  'Tell your agency if it stays this way.';

const IN_PART_TEXT =
  'The last sync didn’t bring everything that was recorded, so data of this session may be missing here.';

export function SessionNotices(props: SessionNoticesProps) {
  const { sessionId, isCanceled, refusedSignatures, isSilent } = props;
  const requested = useSessionsStore((state) => state.rejectedStatusChanges[sessionId]);
  // The agency may have made the change since.
  const isMissing = requested !== undefined && isCanceled !== (requested === 'canceled');
  const hasTimeNotice = useSyncExternalStore(subscribeTimeEditOutcomes, () => hasTimeEditNotice(sessionId));
  const isInPart = useShownSync((sync) => !sync.syncInFlight && isRecordedDataInPart());
  useAccessibilityAnnouncement(hasTimeNotice && !isSilent ? TIME_EDIT_TEXT : null);
  return (
    <>
      {isMissing ? (
        <NoticeCard
          text={requested === 'scheduled' ? RESCHEDULE_TEXT : CANCEL_TEXT}
          dismissLabel="Dismiss status change warning"
          onDismiss={() => useSessionsStore.getState().clearRejectedStatusChange(sessionId)}
        />
      ) : null}
      {isInPart && !isCanceled ? <NoticeCard text={IN_PART_TEXT} /> : null}
      {hasTimeNotice ? (
        <NoticeCard
          text={TIME_EDIT_TEXT}
          flag="enableUnsavedTimeEditNotice"
          dismissLabel="Dismiss time change warning"
          onDismiss={() => void dismissTimeEditNotice(sessionId)}
        />
      ) : null}
      {refusedSignatures.map((text) => (
        <NoticeCard key={text} text={text} />
      ))}
    </>
  );
}
