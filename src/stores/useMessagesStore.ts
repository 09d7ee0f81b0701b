// The conversations of the messaging preview: samples, and what is typed beside them. Everything lives in memory alone;
// nothing is sent or kept.
import { create } from 'zustand';
import { registerStoreReset } from '../ground/platform/StoreResetRegistry';
import { registerWorkCheck } from '../services/desktopUpdate/workChecks';
import {
  type Conversation,
  type ConversationMessage,
  type Conversations,
  conversationId,
  type MessageChannel,
} from './Conversation';
import { SAMPLE_CONVERSATIONS } from './sampleConversations';

/** Author id of the user of this app. */
export const OWN_AUTHOR_ID = 'me';

/**
 * The name counts only when the first message creates the conversation; later sends find it by
 * learner and channel.
 */
export interface MessageTarget {
  readonly learnerId: string;
  readonly learnerName: string;
  readonly channel: MessageChannel;
}

export interface MessagesState {
  readonly conversations: Conversations;
  /** Unsent text by conversation; an absent one is empty. */
  readonly drafts: Readonly<Record<string, string>>;
  setDraft(id: string, text: string): void;
  sendMessage(target: MessageTarget, message: Omit<ConversationMessage, 'id' | 'timestamp'>): void;
  markRead(id: string): void;
  reset(): void;
}

/** Never starts over, so that ids stay unique for the whole run. */
let sentMessages = 0;

export const useMessagesStore = create<MessagesState>((set) => ({
  conversations: SAMPLE_CONVERSATIONS,
  drafts: {},

  // Blanks are kept as typed; only an empty text removes the entry.
  setDraft: (id, text) =>
    set((state) => {
      // Handing back the same state object keeps zustand from notifying subscribers. With no draft
      // for 'a', setting '' compares '' with '' and ends here.
      if (text === (state.drafts[id] ?? '')) return state;
      const { [id]: _previous, ...others } = state.drafts;
      return { drafts: text === '' ? others : { ...others, [id]: text } };
    }),

  // Creates the conversation on its first message. The draft is left alone, so emptying it takes a
  // separate setDraft call.
  sendMessage: (target, message) =>
    set(({ conversations }) => {
      const id = conversationId(target.learnerId, target.channel);
      const now = new Date().toISOString();
      const conversation = conversations[id] ?? newConversation(id, target);
      sentMessages += 1;
      const sent = { ...message, id: `${id}-${sentMessages}`, timestamp: now };
      // With two unread, a message of the user's gives 0 and one of somebody else gives 3.
      const changed = {
        ...conversation,
        messages: [...conversation.messages, sent],
        lastActivity: now,
        unread: message.authorId === OWN_AUTHOR_ID ? 0 : conversation.unread + 1,
      };
      return { conversations: { ...conversations, [id]: changed } };
    }),

  markRead: (id) =>
    set((state) => {
      const conversation = state.conversations[id];
      // Covers an unknown id as well as a conversation with nothing unread.
      if (!conversation?.unread) return state;
      return { conversations: { ...state.conversations, [id]: { ...conversation, unread: 0 } } };
    }),

  // The set merges, so the actions survive; the counter behind the ids goes on.
  reset: () => set({ conversations: SAMPLE_CONVERSATIONS, drafts: {} }),
}));

export function totalUnread(conversations: Conversations): number {
  return Object.values(conversations).reduce((sum, { unread }) => sum + unread, 0);
}

/**
 * The empty time never reaches the store: sendMessage puts the time of the first message over it
 * in the same update.
 */
function newConversation(id: string, { learnerId, learnerName, channel }: MessageTarget): Conversation {
  return { id, learnerId, learnerName, channel, verified: false, unread: 0, lastActivity: '', messages: [] };
}

registerStoreReset('messagesStore', () => useMessagesStore.getState().reset());
// A draft of blanks alone is stored but does not count as unfinished work.
registerWorkCheck('messageDraft', () =>
  Object.values(useMessagesStore.getState().drafts).some((draft) => draft.trim() !== ''),
);
