// What the tabs say about the screens behind them: work to do, unread messages, trouble with the sync.
import { StyleSheet, View } from 'react-native';
import { colors, unreadCountFill } from '../../ground/theme/themeTokens';
import { useHomeTodoCount } from '../../screens/home/todos/useHomeTodoGroups';
import { useChromeScheme } from '../../stores/useAppearanceStore';
import { totalUnread, useMessagesStore } from '../../stores/useMessagesStore';
import { useSyncStore } from '../../stores/useSyncStore';
import { CountBadge } from './CountBadge';

/**
 * At zero there is no badge at all rather than a "0". The label carries the noun for screen
 * readers: 1 gives "1 item", 2 gives "2 items".
 */
export function HomeBadge() {
  const count = useHomeTodoCount();
  if (count === 0) return null;
  const label = `${count} ${count === 1 ? 'item' : 'items'} need attention`;
  return <CountBadge count={count} accessibilityLabel={label} />;
}

/**
 * Shared by the badge and the tab's accessibility label in MainTabs, so that both say the same.
 */
export function unreadLabel(count: number): string {
  return `${count} unread ${count === 1 ? 'message' : 'messages'}`;
}

/**
 * The selector gives a number, so a change in the conversations that leaves the total as it was
 * causes no new render.
 */
export function useUnreadCount(): number {
  return useMessagesStore((state) => totalUnread(state.conversations));
}

export function MessagesBadge() {
  const count = useUnreadCount();
  if (count === 0) return null;
  return (
    <CountBadge
      count={count}
      accessibilityLabel={unreadLabel(count)}
      style={{ backgroundColor: unreadCountFill }}
    />
  );
}

/**
 * One dot stands for both troubles; when both hold, the label names the stale data.
 */
export function SettingsBadge() {
  const isDataStale = useSyncStore((state) => state.isDataStale);
  const hasSyncError = useSyncStore((state) => state.hasSyncError);
  // Read before the early return, because hooks must run in the same order on each render.
  const palette = colors[useChromeScheme()];
  if (!isDataStale && !hasSyncError) return null;
  return (
    <View
      role="img"
      accessibilityLabel={isDataStale ? 'Sync data is stale' : 'Sync error'}
      style={[styles.dot, { backgroundColor: palette.warning }]}
    />
  );
}

/**
 * Placed against TabIcon's frame of 44 by 28: it spans 28 to 38 from the left, at the upper right
 * of the glyph.
 */
const styles = StyleSheet.create({
  dot: { position: 'absolute', top: 0, right: 6, width: 10, height: 10, borderRadius: 5 },
});
