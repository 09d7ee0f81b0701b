// How the messaging preview words conversations and their times. A time that can't be read is left out.
import { format, isToday, isYesterday } from 'date-fns';
import { TIME_FORMAT } from '../../../config/constants';
import type { Conversation, MessageChannel } from '../../../stores/Conversation';
import { OWN_AUTHOR_ID } from '../../../stores/useMessagesStore';

const DAY_FORMAT = 'MMM d';

export const CHANNEL_LABELS: Readonly<Record<MessageChannel, string>> = {
  care: 'Care team',
  family: 'Family',
};

/**
 * Takes the end of the array as the latest message, so messages must be in order of time. Kinds
 * are checked before the author, so a snapshot of one's own gets no "You: " in front.
 */
export function conversationPreviewText({ messages }: Conversation): string {
  const last = messages.at(-1);
  if (!last) return 'No messages yet';
  if (last.kind === 'snapshot') return 'Progress snapshot shared';
  if (last.kind === 'system') return last.shareTitle ?? 'Shared from record';
  const text = last.text ?? '';
  return last.authorId === OWN_AUTHOR_ID ? `You: ${text}` : text;
}

/**
 * The nearer the day, the finer the label: a clock time for today, the word Yesterday, or month
 * and day for other days.
 */
export function conversationTimeLabel({ lastActivity }: Conversation): string {
  return formatTime(lastActivity, (time) => {
    if (isToday(time)) return TIME_FORMAT;
    // The inner single quotes make date-fns print the word as it stands instead of reading its
    // letters as pattern tokens.
    return isYesterday(time) ? "'Yesterday'" : DAY_FORMAT;
  });
}

export const messageTime = (timestamp: string): string => formatTime(timestamp, () => TIME_FORMAT);
export const cardTime = (timestamp: string): string =>
  formatTime(timestamp, () => `${DAY_FORMAT} · ${TIME_FORMAT}`);

export function channelBannerText(channel: MessageChannel, isVerified: boolean): string {
  if (channel === 'care') return 'Internal · not shared with family.';
  return isVerified
    ? 'Secure family channel · guardian verified.'
    : 'Family channel · guardian not yet verified.';
}

/** Newest first; equal times keep their order. */
export function byLastActivity(first: Conversation, second: Conversation): number {
  // A later second gives a positive number, which makes sort put it before first.
  return Date.parse(second.lastActivity) - Date.parse(first.lastActivity);
}

/**
 * patternFor gets the parsed time, so a pattern can depend on the day. The validity check has to
 * come first, because date-fns throws on an invalid date; an empty timestamp or one such as "soon"
 * gives an empty text.
 */
function formatTime(timestamp: string, patternFor: (time: Date) => string): string {
  const time = new Date(timestamp);
  return Number.isNaN(time.getTime()) ? '' : format(time, patternFor(time));
}
