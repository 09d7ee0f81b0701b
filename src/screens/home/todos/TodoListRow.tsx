// One to-do in the full list of its group, and the heading above those of one kind.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { ListChevron } from '../../../components/lists/ListChevron';
import { borderRadius, spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';
import type { HomeTodoRow } from './HomeTodoGroup';
import { formatIso, todoRowAccessibilityLabel } from './homeTodoRows';

/**
 * Draws the pieces of a group's full list: a heading with a count, and a row for a single to-do. A
 * row takes its texts ready made, leaves out the optional ones that are missing, and passes itself
 * back when pressed, so a list can use one handler for all its rows. The alert flag turns a
 * heading, or a row's action and date tile, to the error colour.
 */
export interface TodoSubgroupHeadingProps {
  readonly title: string;
  readonly count: number;
  readonly alert?: boolean;
}

export function TodoSubgroupHeading({ title, count, alert }: TodoSubgroupHeadingProps) {
  const palette = usePalette();
  return (
    <Text
      accessibilityRole="header"
      style={[styles.heading, { color: alert ? palette.errorTextStrong : palette.textSecondary }]}
    >
      {title.toUpperCase()}
      {'  '}
      <Text style={{ color: palette.textTertiaryStronger }}>{count}</Text>
    </Text>
  );
}

export interface TodoListRowProps {
  readonly row: HomeTodoRow;
  readonly onPress: (row: HomeTodoRow) => void;
}

/**
 * memo compares row and onPress by identity, so a row skips a render of its list only if it gets
 * the same row object and the same handler again. A handler made anew on each render would undo
 * this.
 */
export const TodoListRow = memo(function TodoListRow({ row, onPress }: TodoListRowProps) {
  const palette = usePalette();
  const { title, tag, subtitle, detail, action, alert, link } = row;
  // An alert wins over a link when a row has both; with neither, the action has the colour of
  // plain text.
  const actionColor = alert ? palette.errorTextStrong : link ? palette.primaryTextStrong : palette.text;
  const secondary = [typography.subhead, { color: palette.textSecondary }];
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={todoRowAccessibilityLabel(row)}
      onPress={() => onPress(row)}
      style={styles.row}
    >
      <TodoDateTile date={row.date} alert={alert} />
      <View style={styles.texts}>
        <View style={styles.titleLine}>
          <Text style={[typography.headline, styles.title, { color: palette.text }]}>{title}</Text>
          {tag ? <Tag text={tag} /> : null}
        </View>
        {subtitle ? (
          <Text numberOfLines={2} style={secondary}>
            {subtitle}
          </Text>
        ) : null}
        {detail ? <Text style={secondary}>{detail}</Text> : null}
      </View>
      <Text numberOfLines={1} style={[typography.callout, { color: actionColor }]}>
        {action}
      </Text>
      <ListChevron />
    </Touchable>
  );
});

/**
 * The tag keeps its warning colours whether or not the row has an alert, so the two marks stay
 * apart.
 */
function Tag({ text }: { readonly text: string }) {
  const palette = usePalette();
  return (
    <View style={[styles.tag, { backgroundColor: palette.warningBackgroundSoft }]}>
      <Text style={[styles.tagText, { color: palette.warningTextOnTint }]}>{text}</Text>
    </View>
  );
}

/**
 * The date may be absent. The tile is drawn all the same, at a fixed size, so the titles of rows
 * with and without a date line up.
 */
function TodoDateTile({ date, alert }: Pick<HomeTodoRow, 'date' | 'alert'>) {
  const palette = usePalette();
  const color = alert ? palette.errorTextStrong : palette.textSecondary;
  const backgroundColor = alert ? withAlpha(palette.error, 0.1) : palette.surfaceSecondary;
  // Both parts come from the same date, so the month alone decides below: if it is empty, the
  // calendar icon takes the place of month and day. For the fifth of March the tile reads MAR
  // above 5.
  const [month, day] = [formatIso(date, 'MMM'), formatIso(date, 'd')];
  return (
    <View style={[styles.dateTile, { backgroundColor }]}>
      {month ? (
        <>
          <Text style={[styles.month, { color }]}>{month.toUpperCase()}</Text>
          <Text style={[typography.headline, { color }]}>{day}</Text>
        </>
      ) : (
        <Icon name="calendar-outline" size={22} color={color} />
      )}
    </View>
  );
}

/**
 * The title may shrink but does not grow, so a tag stands right behind a short title and a long
 * title wraps instead of pushing the tag out of the row. The texts as a whole take the width that
 * the tile, the action and the chevron leave.
 */
const styles = StyleSheet.create({
  heading: {
    ...typography.caption1,
    fontWeight: '600',
    letterSpacing: 0.5,
    paddingTop: spacing.md,
    paddingHorizontal: spacing.md,
  },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 64,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  texts: { flex: 1, minWidth: 0 },
  titleLine: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  title: { flexShrink: 1, minWidth: 0 },
  tag: { paddingHorizontal: 6, paddingVertical: 1, borderRadius: 6 },
  tagText: { ...typography.caption2, fontWeight: '700' },
  dateTile: {
    width: 48,
    height: 48,
    borderRadius: borderRadius.smd,
    alignItems: 'center',
    justifyContent: 'center',
  },
  month: { ...typography.caption2, fontWeight: '700', letterSpacing: 0.5 },
});
