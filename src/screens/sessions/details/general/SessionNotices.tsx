// What the server did not keep of the clinician's work on the session: a change of its status or times, and signatures.
import { useSyncExternalStore } from 'react';
import { useAccessibilityAnnouncement } from '../../../../components/page/useAccessibilityAnnouncement';
import {
  dismissTimeEditNotice,
  hasTimeEditNotice,
  subscribeTimeEditOutcomes,
} from '../../../../services/sessions/editing/TimeEditOutcomes';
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

export function SessionNotices(props: SessionNoticesProps) {
  const { sessionId, isCanceled, refusedSignatures, isSilent } = props;
  // Selects this session's entry alone, so a rejected change to another session causes no redraw
  // here. The notice is due while the session still contradicts the request: for a requested
  // 'canceled' it shows as long as isCanceled is false and goes once it is true, and for
  // 'scheduled' the other way round.
  const requested = useSessionsStore((state) => state.rejectedStatusChanges[sessionId]);
  // The agency may have made the change since.
  const isMissing = requested !== undefined && isCanceled !== (requested === 'canceled');
  // The outcomes live outside of React state, hence the subscription. The snapshot function reads
  // the current sessionId, so a change of session needs no new subscription.
  const hasTimeNotice = useSyncExternalStore(subscribeTimeEditOutcomes, () => hasTimeEditNotice(sessionId));
  // While isSilent is set the hook gets null in place of the text, though the card below is still
  // drawn.
  useAccessibilityAnnouncement(hasTimeNotice && !isSilent ? TIME_EDIT_TEXT : null);
  // The status notice is dismissed through the store and the time notice through its service,
  // matching where each one comes from. Refused signatures have no dismiss handler, so they stay
  // until the caller drops them from the list; their text is the key and has to be unique.
  return (
    <>
      {isMissing ? (
        <NoticeCard
          text={requested === 'scheduled' ? RESCHEDULE_TEXT : CANCEL_TEXT}
          dismissLabel="Dismiss status change warning"
          onDismiss={() => useSessionsStore.getState().clearRejectedStatusChange(sessionId)}
        />
      ) : null}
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
