// Who wrote a comment, and when.
import { formatDate } from '../../../ground/dates/formatDates';

export interface AuthoredComment {
  readonly performerName?: string | null;
  readonly authorIsBcba?: boolean;
  readonly date?: string | null;
}

export function commentMetaLine({ performerName, authorIsBcba, date }: AuthoredComment): string {
  // A null or empty name stays falsy here and is filtered out below, so the BCBA mark never stands
  // without a name.
  const author = performerName && `${performerName}${authorIsBcba ? ' (BCBA)' : ''}`;
  return [author, date && formatDate(date)].filter(Boolean).join(' · ');
}
