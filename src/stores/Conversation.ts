// A conversation of the messaging preview: about one learner, in one of two channels.

/** The care team's own channel, or the one with the learner's guardian. */
export type MessageChannel = 'care' | 'family';

/** Typed, a progress snapshot, or an item shared from the learner's record. */
export type MessageKind = 'text' | 'snapshot' | 'system';

export interface ProgressSnapshot {
  readonly mastered: number;
  /** A percentage. */
  readonly requesting: number;
  readonly sessions: number;
}

export interface ConversationMessage {
  readonly id: string;
  readonly authorId: string;
  readonly authorName: string;
  readonly kind: MessageKind;
  readonly text?: string;
  readonly timestamp: string;
  /** Of the user's own messages: the other side has read it. */
  readonly read?: boolean;
  readonly snapshot?: ProgressSnapshot;
  readonly shareTitle?: string;
  readonly shareBody?: string;
}

export interface Conversation {
  readonly id: string;
  readonly learnerId: string;
  readonly learnerName: string;
  readonly channel: MessageChannel;
  /** The learner's guardian has proved who they are. */
  readonly verified: boolean;
  readonly unread: number;
  readonly lastActivity: string;
  /** Oldest first. */
  readonly messages: readonly ConversationMessage[];
}

export type Conversations = Readonly<Record<string, Conversation>>;

export function conversationId(learnerId: string, channel: MessageChannel): string {
  return `${learnerId}-${channel}`;
}
