// One learner's thread in one of its two channels. Opening it reads it.
import { useEffect, useRef } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { KeyboardAvoidingContainer } from '../../../components/fields/KeyboardAvoidingContainer';
import { SegmentedControl } from '../../../components/fields/SegmentedControl';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { Icon } from '../../../components/icons/Icon';
import { useToast } from '../../../components/toasts/toastContext';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import {
  type Conversation,
  type ConversationMessage,
  conversationId,
  type MessageChannel,
} from '../../../stores/Conversation';
import { type MessageTarget, OWN_AUTHOR_ID, useMessagesStore } from '../../../stores/useMessagesStore';
import { ChannelBanner } from './ChannelBanner';
import { GuardianNotVerified } from './GuardianNotVerified';
import { MessageBubble } from './MessageBubble';
import { MessageComposer } from './MessageComposer';
import { MessagesPreviewBanner } from './MessagesPreviewBanner';
import { CHANNEL_LABELS, cardTime } from './messageTexts';
import { ShareCard } from './ShareCard';
import { SnapshotCard } from './SnapshotCard';
import { useMessagesTheme } from './useMessagesTheme';

export interface ThreadScreenProps extends MessageTarget {
  /**
   * The screen keeps no channel of its own, so the owner has to pass the chosen one back in as
   * channel, or the switch stays where it was.
   */
  readonly onChangeChannel: (channel: MessageChannel) => void;
  readonly onBack?: () => void;
}

/**
 * The keys are the channel values themselves, so a chosen segment goes to onChangeChannel without
 * any mapping.
 */
const CHANNEL_SEGMENTS = [
  { key: 'care', label: CHANNEL_LABELS.care, accessibilityLabel: 'Care team channel' },
  { key: 'family', label: CHANNEL_LABELS.family, accessibilityLabel: 'Family channel' },
] as const;

/**
 * Works out the conversation's id from learner and channel, reads that conversation from the store
 * and passes it down. The store may hold none for the id; it then counts as having nothing unread
 * and no verified guardian, so the care channel shows an empty list and the family channel shows
 * GuardianNotVerified.
 */
export function ThreadScreen(props: ThreadScreenProps) {
  const { learnerId, learnerName, channel, onChangeChannel } = props;
  const id = conversationId(learnerId, channel);
  // Selecting this one entry means that a store change which leaves its reference alone doesn't
  // render the screen again.
  const conversation = useMessagesStore((state) => state.conversations[id]);
  const { isDark } = useMessagesTheme();
  useReading(id, conversation?.unread ?? 0);
  const isVerified = conversation?.verified ?? false;
  // The key remounts Messages when the learner or the channel changes, so the scroll position and
  // any state below it start afresh for each conversation. An unverified family channel gets
  // neither list nor composer, which leaves no way to write in it from here.
  return (
    <KeyboardAvoidingContainer testID="messages-thread-view" style={styles.screen}>
      <ThreadHeader {...props} isVerified={isVerified} />
      <SegmentedControl
        accessibilityRole="tab"
        dark={isDark}
        segments={CHANNEL_SEGMENTS}
        value={channel}
        onChange={onChangeChannel}
      />
      <ChannelBanner channel={channel} verified={isVerified} />
      <MessagesPreviewBanner />
      {channel === 'family' && !isVerified ? (
        <GuardianNotVerified learnerName={learnerName} />
      ) : (
        <Messages key={id} {...props} id={id} conversation={conversation} />
      )}
    </KeyboardAvoidingContainer>
  );
}

/** A message that arrives while the thread is open is read at once. */
function useReading(id: string, unread: number): void {
  // unread is a dependency, so a rise from 0 to 1 in an open thread runs the effect again. Once
  // the count is back at 0, the check ends the cycle.
  useEffect(() => {
    if (unread > 0) useMessagesStore.getState().markRead(id);
  }, [id, unread]);
}

/**
 * The family channel is titled by learner and channel, with the guardian's state below; the care
 * channel is titled by its label, with the learner's name below. The shield needs both the family
 * channel and a verified guardian.
 */
function ThreadHeader({
  learnerName,
  channel,
  onBack,
  isVerified,
}: ThreadScreenProps & { readonly isVerified: boolean }) {
  const { channelColor } = useMessagesTheme();
  const isFamily = channel === 'family';
  const { label } = channelColor('family');
  return (
    <ScreenHeader
      titleLeft
      testID="messages-thread-header"
      title={isFamily ? `${learnerName} · Family` : CHANNEL_LABELS.care}
      subtitle={
        isFamily ? (isVerified ? 'Guardian channel' : 'Guardian not verified') : `${learnerName} · internal`
      }
      onBack={onBack}
    >
      {isFamily && isVerified ? (
        <View style={styles.verified}>
          <Icon name="shield-checkmark" size={14} color={label} />
          <Text style={[typography.caption1, { color: label }]}>Verified guardian</Text>
        </View>
      ) : null}
    </ScreenHeader>
  );
}

interface MessagesProps extends MessageTarget {
  readonly id: string;
  /**
   * Undefined while the store has no entry for the id; the list then gets an empty array and shows
   * its opening text.
   */
  readonly conversation: Conversation | undefined;
}

/**
 * Shows the list with the composer below it. Typed texts and shared samples both go through send,
 * so they get the same author fields and the same scroll to the end.
 */
function Messages({ id, learnerId, learnerName, channel, conversation }: MessagesProps) {
  const list = useRef<FlatList<ConversationMessage>>(null);
  const { palette } = useMessagesTheme();
  const { showToast } = useToast();
  // The defaults mark the message as the user's own and unread. message is spread last, so its
  // fields win over them. The type demands only kind; neither caller here supplies an id or a
  // timestamp.
  const send = (message: Pick<ConversationMessage, 'kind'> & Partial<ConversationMessage>) => {
    const own = { authorId: OWN_AUTHOR_ID, authorName: 'You', read: false };
    useMessagesStore.getState().sendMessage({ learnerId, learnerName, channel }, { ...own, ...message });
    // The scroll waits a frame to give the list time to take in the new message. The optional call
    // covers a list that is gone by then.
    requestAnimationFrame(() => list.current?.scrollToEnd({ animated: true }));
  };
  // Adds a fixed sample chosen by channel: figures for the family, a record item for the care
  // team. The toast tells the user that it is one.
  const share = () => {
    send(channel === 'family' ? SAMPLE_SNAPSHOT : SAMPLE_SHARE);
    const what = channel === 'family' ? 'snapshot' : 'share';
    showToast({ message: `Sample ${what} added — preview only, nothing was sent`, variant: 'warning' });
  };
  // Scrolling on each change of content size opens the thread at its newest message and keeps it
  // at the end while rows are still being measured. The label is put in lower case to fit
  // mid-sentence, as in "Start of the secure care team conversation."
  return (
    <>
      <FlatList
        ref={list}
        style={styles.screen}
        contentContainerStyle={styles.messages}
        data={conversation?.messages ?? []}
        keyExtractor={(message) => message.id}
        renderItem={({ item }) => <Message message={item} channel={channel} />}
        onContentSizeChange={() => list.current?.scrollToEnd({ animated: false })}
        ListEmptyComponent={
          <Text style={[styles.empty, { color: palette.textSecondary }]}>
            {`Start of the secure ${CHANNEL_LABELS[channel].toLowerCase()} conversation.`}
          </Text>
        }
      />
      <MessageComposer
        conversationId={id}
        channel={channel}
        onSend={(text) => send({ kind: 'text', text })}
        onShare={share}
      />
    </>
  );
}

/**
 * as const keeps kind the literal 'snapshot'; widened to string, it would no longer fit the
 * parameter of send.
 */
const SAMPLE_SNAPSHOT = {
  kind: 'snapshot',
  text: 'Progress snapshot',
  snapshot: { mastered: 3, requesting: 88, sessions: 5 },
} as const;

/**
 * The kind 'system' is what makes Message draw this as a ShareCard.
 */
const SAMPLE_SHARE = {
  kind: 'system',
  shareTitle: 'Shared from record',
  shareBody: 'Care plan summary (sample)',
} as const;

interface MessageProps {
  readonly message: ConversationMessage;
  readonly channel: MessageChannel;
}

/**
 * Chooses the look by kind. Cards get a time with its day, and whatever isn't a card becomes a
 * bubble.
 */
function Message({ message, channel }: MessageProps) {
  const { kind, snapshot, shareTitle, shareBody, timestamp, authorId } = message;
  if (kind === 'system') {
    return (
      <ShareCard title={shareTitle ?? 'Shared from record'} body={shareBody} timeText={cardTime(timestamp)} />
    );
  }
  // A snapshot message without figures has nothing to put on the card, so it falls through to a
  // bubble.
  if (kind === 'snapshot' && snapshot) {
    return <SnapshotCard snapshot={snapshot} timeText={cardTime(timestamp)} />;
  }
  // The sender is named only in the care channel, and there only on messages by others.
  return (
    <MessageBubble
      message={message}
      channel={channel}
      showSender={channel === 'care' && authorId !== OWN_AUTHOR_ID}
    />
  );
}

/**
 * flexGrow with flex-end sets a short thread at the bottom, next to the composer, while a long one
 * still scrolls.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  verified: { flexDirection: 'row', alignItems: 'center', gap: 4, paddingBottom: 4 },
  messages: { flexGrow: 1, justifyContent: 'flex-end', gap: spacing.smd, padding: spacing.md },
  empty: { ...typography.subhead, textAlign: 'center', padding: spacing.lg },
});
