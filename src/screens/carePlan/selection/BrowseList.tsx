/*
 * Draws one level of the libraries as headed sections of rows and keeps no state of its own. A
 * press hands the whole item to the caller, who decides what is shown next, while a long press
 * offers the item's name for copying at the point of the touch. A level without sections gives a
 * notice instead of a list.
 */
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList, ThemedListRow } from '../../../components/lists/GroupedList';
import { ListNotice } from '../../../components/lists/ListNotice';
import { useCopyMenu } from '../../../components/toasts/CopyMenuProvider';
import { commonStyles, spacing } from '../../../ground/theme/themeTokens';
import type { BrowseItem, BrowseLevel } from './useBrowseLevels';

interface BrowseListProps {
  /**
   * Section labels serve as keys and so must differ within a level; the items of a section are
   * told apart by `id`.
   */
  readonly level: BrowseLevel;
  readonly onOpen: (item: BrowseItem) => void;
}

/** One level of the care plan libraries. */
export function BrowseList({ level, onOpen }: BrowseListProps) {
  const palette = usePalette();
  const showCopyMenu = useCopyMenu();
  // Has to stay below the hooks, which React needs to run in the same order on each render. It
  // counts sections, not items: a section without items still shows its heading.
  if (level.sections.length === 0) return <ListNotice icon="folder-open-outline" text="No items available" />;
  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
      {level.sections.map(({ label, items }) => (
        <View key={label}>
          <Text
            accessibilityRole="header"
            aria-level={2}
            style={[commonStyles.listSectionTitle, { color: palette.text }]}
          >
            {label}
          </Text>
          <GroupedList separatorInset={spacing.md}>
            {items.map((item) => (
              <ThemedListRow
                key={item.id}
                label={item.name}
                accessibilityLabel={`Select: ${item.name}`}
                accessibilityHint="Long press to copy"
                onPress={() => onOpen(item)}
                onLongPress={(event) =>
                  showCopyMenu(item.name, event?.nativeEvent.pageX, event?.nativeEvent.pageY)
                }
              />
            ))}
          </GroupedList>
        </View>
      ))}
    </ScrollView>
  );
}

/**
 * Leaves room below the last group, so that it doesn't end right at the edge when scrolled down.
 */
const styles = StyleSheet.create({
  content: { paddingBottom: spacing.lg },
});
