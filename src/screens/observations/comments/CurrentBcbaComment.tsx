/*
 * Shows the first of the current BCBA comments as a card, together with the count of them all and
 * a way to open the whole list. When the card reports that it was displayed, the unseen comments
 * of the list are acknowledged, not just the one on the card.
 */
import { formatDate } from '../../../ground/dates/formatDates';
import { BcbaCommentCard } from './BcbaCommentCard';
import type { BcbaComments } from './useBcbaComments';

/** The newest of the session's BCBA comments. */
export function CurrentBcbaComment({ comments }: { readonly comments: BcbaComments }) {
  const { current, openAll, acknowledgeCurrent } = comments;
  const [newest] = current;
  // An empty list leaves `newest` undefined, and then no card is drawn.
  if (!newest) return null;
  const { observationId, noteText, date, performerName } = newest;
  return (
    <BcbaCommentCard
      key={observationId}
      testID="target-bcba-note-instructions"
      note={{
        noteText,
        date: date ? formatDate(date) : '',
        performerName: performerName ? `${performerName} (BCBA)` : 'BCBA comment',
      }}
      totalCount={current.length}
      onOpenAll={openAll}
      onDisplayed={acknowledgeCurrent}
    />
  );
}
