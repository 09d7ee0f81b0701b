// The To Dos card: one row for each group that has something to do.
import { Fragment } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { useShownSync } from '../../../components/hooks/useShownSync';
import { Icon } from '../../../components/icons/Icon';
import { GroupedList } from '../../../components/lists/GroupedList';
import { ListChevron } from '../../../components/lists/ListChevron';
import {
  borderRadius,
  spacing,
  type ThemePalette,
  typography,
  withAlpha,
} from '../../../ground/theme/themeTokens';
import { readHistoryBounds } from '../../../services/sync/backfill/historyBounds';
import type { HomeTodoFact, HomeTodoGroup, HomeTodoGroupKey } from './HomeTodoGroup';

/**
 * Shows one row for each group with something to do, under a heading with the total. There are
 * three outcomes: the rows, a single line saying that all is done, or nothing at all while history
 * is still downloading and there is no row to show. Pressing a row hands the key of its group to
 * the caller, which decides what opens. Counts and texts come ready made in the props; here they
 * are filtered, joined and coloured.
 */
export interface HomeTodoListProps {
  readonly todos: readonly HomeTodoGroup[];
  readonly total: number;
  readonly caughtUp: boolean;
  readonly onOpen: (key: HomeTodoGroupKey) => void;
}

/**
 * The inset of the separators adds this width to the row's padding and gap, so the lines begin
 * where the texts do. A change to the row's spacing has to be made in the inset too.
 */
const TILE_SIZE = 48;
/**
 * A total of 99 is shown as it is, 100 and above as "99+", which keeps the chip small.
 */
const MAX_SHOWN = 99;
/**
 * The values are names of palette entries, not colours, so each row looks its colour up in the
 * palette of the current render. The Record type makes a new tone fail to compile until it has an
 * entry here.
 */
const TONE_COLORS: Readonly<Record<HomeTodoGroup['tone'], keyof ThemePalette>> = {
  blue: 'primary',
  green: 'success',
  red: 'error',
  orange: 'warningTextStrong',
};

export function HomeTodoList({ todos, total, caughtUp, onOpen }: HomeTodoListProps) {
  const palette = usePalette();
  const isHistoryComing = useShownSync(() => readHistoryBounds().downloading);
  // caughtUp outranks the groups: when it is set no row is shown, even for a group whose count is
  // above 0.
  const shown = caughtUp ? [] : todos.filter(({ count }) => count > 0);
  // Nobody can say yet whether earlier sessions have something to do.
  if (shown.length === 0 && isHistoryComing) return null;
  return (
    <View testID="home-todos">
      <View style={styles.heading}>
        <Text accessibilityRole="header" style={[typography.title3, { color: palette.text }]}>
          To Dos
        </Text>
        {total > 0 ? (
          <View style={[styles.chip, { backgroundColor: withAlpha(palette.primary, 0.12) }]}>
            <Text style={[typography.caption1, styles.strong, { color: palette.primaryTextStrong }]}>
              {total > MAX_SHOWN ? `${MAX_SHOWN}+` : total}
            </Text>
          </View>
        ) : null}
      </View>
      <GroupedList separatorInset={spacing.md + TILE_SIZE + spacing.smd}>
        {shown.length === 0 ? (
          <View testID="home-empty" style={styles.row}>
            <Icon name="checkmark-done" size={22} color={palette.success} />
            <Text style={[typography.body, styles.texts, { color: palette.text }]}>You're all caught up</Text>
          </View>
        ) : (
          shown.map((group) => (
            <TodoGroupRow key={group.key} group={group} onPress={() => onOpen(group.key)} />
          ))
        )}
      </GroupedList>
    </View>
  );
}

function TodoGroupRow({ group, onPress }: { readonly group: HomeTodoGroup; readonly onPress: () => void }) {
  const palette = usePalette();
  const tone = palette[TONE_COLORS[group.tone]];
  // A label on the button takes the place of the texts inside it for a screen reader, so the facts
  // have to be joined into it here as well as drawn by Summary.
  const facts = group.summary.map(({ text }) => text).join(' · ');
  return (
    <Touchable
      testID={`home-todo-${group.key}`}
      accessibilityRole="button"
      accessibilityLabel={`${group.title}, ${facts}, ${group.count}`}
      onPress={onPress}
      style={styles.row}
    >
      <View style={[styles.tile, { backgroundColor: withAlpha(tone, 0.12) }]}>
        <Icon name={group.icon} size={22} color={tone} />
      </View>
      <View style={styles.texts}>
        <Text numberOfLines={2} style={[typography.headline, { color: palette.text }]}>
          {group.title}
        </Text>
        <Summary facts={group.summary} />
      </View>
      <Text style={[typography.headline, { color: palette.primaryTextStrong }]}>{group.count}</Text>
      <ListChevron />
    </Touchable>
  );
}

function Summary({ facts }: { readonly facts: readonly HomeTodoFact[] }) {
  const palette = usePalette();
  // Nested texts flow as one line that is cut off at its end as a whole, while a fact with an
  // alert still gets its own weight and colour. The text of a fact is its key, so the facts of one
  // group must differ from each other.
  return (
    <Text numberOfLines={1} style={[typography.subhead, { color: palette.textSecondary }]}>
      {facts.map(({ text, alert }, index) => (
        <Fragment key={text}>
          {index > 0 ? ' · ' : ''}
          <Text style={alert && [styles.strong, { color: palette.errorTextStrong }]}>{text}</Text>
        </Fragment>
      ))}
    </Text>
  );
}

/**
 * The row style serves both the groups and the line for an empty list, so a change to its height
 * or padding shows in both.
 */
const styles = StyleSheet.create({
  heading: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingTop: spacing.md,
    paddingHorizontal: spacing.md,
  },
  chip: { minWidth: 24, alignItems: 'center', paddingHorizontal: 8, paddingVertical: 3, borderRadius: 12 },
  strong: { fontWeight: '600' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 64,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  tile: {
    width: TILE_SIZE,
    height: TILE_SIZE,
    borderRadius: borderRadius.smd,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1, minWidth: 0 },
});
