// The conversations of the messaging preview. On the desktop the chosen thread stands beside them.
import { useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useMemo, useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { Icon } from '../../../components/icons/Icon';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { MessagesParams } from '../../../routes/routes';
import { type Conversation, conversationId } from '../../../stores/Conversation';
import { type MessageTarget, useMessagesStore } from '../../../stores/useMessagesStore';
import { AVATAR_SIZE, ConversationRow } from './ConversationRow';
import { MessageFilterChips } from './MessageFilterChips';
import { MessagesPreviewBanner } from './MessagesPreviewBanner';
import { byLastActivity } from './messageTexts';
import { ThreadScreen } from './ThreadScreen';
import { useMessagesTheme } from './useMessagesTheme';

/**
 * Two layouts around one list. On a narrow window a press navigates to the Thread screen; on the
 * desktop it sets `selection`, which fills the right pane. The hooks all stand above the early
 * return, so that their order stays the same when the window is resized from one layout to the
 * other.
 */
export function InboxScreen() {
  const isDesktop = useIsDesktop();
  const navigation = useNavigation<StackNavigationProp<MessagesParams>>();
  const [selection, setSelection] = useState<MessageTarget | null>(null);
  const { palette } = useMessagesTheme();
  if (!isDesktop) {
    return (
      <View testID="messages-inbox-screen" style={styles.screen}>
        <ConversationList
          selectedId={null}
          onSelect={({ learnerId, learnerName, channel }) =>
            navigation.navigate('Thread', { learnerId, learnerName, channel })
          }
        />
      </View>
    );
  }
  // Worked out from learner and channel, not read from the selection. The list hands over a whole
  // conversation, and a change of channel copies it with only `channel` replaced, so an `id`
  // carried along would still name the old channel. Built this way, the highlight moves to the
  // learner's other row.
  const selectedId = selection && conversationId(selection.learnerId, selection.channel);
  // The thread's key is the learner alone. Switching channel keeps the same ThreadScreen mounted,
  // while choosing another learner mounts a fresh one without the local state of the last.
  return (
    <View testID="messages-inbox-screen" style={[styles.screen, styles.panes]}>
      <View style={[styles.listPane, { borderRightColor: palette.separator }]}>
        <ConversationList selectedId={selectedId} onSelect={setSelection} />
      </View>
      <View style={styles.screen}>
        {selection ? (
          <ThreadScreen
            key={selection.learnerId}
            {...selection}
            onChangeChannel={(channel) => setSelection({ ...selection, channel })}
          />
        ) : (
          <NothingSelected />
        )}
      </View>
    </View>
  );
}

interface ConversationListProps {
  /**
   * Null marks no row, as on narrow windows or before the first choice.
   */
  readonly selectedId: string | null;
  readonly onSelect: (conversation: Conversation) => void;
}

/**
 * The filter lives here, so it outlasts a change of the thread beside the list. It starts again at
 * "all" when the layout switches, because the list then sits at another place in the tree and is
 * mounted anew.
 */
function ConversationList({ selectedId, onSelect }: ConversationListProps) {
  const conversations = useMessagesStore((state) => state.conversations);
  const [filter, setFilter] = useState<'all' | 'unread'>('all');
  const { palette } = useMessagesTheme();
  // Object.values returns a new array, so sorting in place leaves the store's record alone. The
  // order is worked out again only when that record is replaced by a new one.
  const sorted = useMemo(() => Object.values(conversations).sort(byLastActivity), [conversations]);
  // Filtered from the sorted list, so the order holds. Under the unread filter a conversation
  // leaves the list as soon as its count falls to 0.
  const unread = sorted.filter((conversation) => conversation.unread > 0);
  // Counts messages, not conversations: two conversations with 2 and 3 unread give a chip count of
  // 5 above two rows.
  const unreadCount = unread.reduce((sum, conversation) => sum + conversation.unread, 0);
  return (
    <>
      <ScreenHeader
        title="Messages"
        largeTitle
        subtitle="Scoped to each learner's record"
        testID="messages-header"
      />
      <MessagesPreviewBanner />
      <MessageFilterChips
        chips={[
          { key: 'all', label: 'All' },
          { key: 'unread', label: 'Unread', count: unreadCount },
        ]}
        selected={filter}
        onChange={setFilter}
      />
      <FlatList
        data={filter === 'unread' ? unread : sorted}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <ConversationRow conversation={item} selected={item.id === selectedId} onPress={onSelect} />
        )}
        ItemSeparatorComponent={RowSeparator}
        ListEmptyComponent={
          <Text style={[styles.empty, { color: palette.textSecondary }]}>
            {filter === 'unread' ? 'No unread messages.' : 'No conversations yet.'}
          </Text>
        }
      />
    </>
  );
}

/**
 * Declared at module level so that FlatList gets the same component type on each render; one
 * defined inline would mount every separator again.
 */
function RowSeparator() {
  const { palette } = useMessagesTheme();
  return <View style={[styles.separator, { backgroundColor: palette.separator }]} />;
}

/**
 * Stands in the right pane until the first choice. Nothing in this screen sets the selection back
 * to null, so it doesn't return while the screen stays mounted.
 */
function NothingSelected() {
  const { palette } = useMessagesTheme();
  return (
    <View style={styles.nothing}>
      <Icon name="chatbubbles-outline" size={40} color={palette.textTertiaryStrong} />
      <Text style={[typography.body, { color: palette.textSecondary }]}>Select a conversation</Text>
    </View>
  );
}

/**
 * The separator's left margin adds up the row's padding, avatar and gap, so that the line begins
 * under the names. A change to those spacings in ConversationRow has to be made here too.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  panes: { flexDirection: 'row' },
  listPane: { width: 360, borderRightWidth: StyleSheet.hairlineWidth },
  separator: { height: StyleSheet.hairlineWidth, marginLeft: spacing.md + AVATAR_SIZE + spacing.smd },
  empty: { ...typography.body, textAlign: 'center', padding: spacing.lg },
  nothing: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.smd },
});
