// A target in the pane beside the data entry: its phase, its comments and what was collected for it.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { useHover } from '../../../components/hooks/useHover';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { objectiveName } from '../../../services/observations/targetRules';
import { TargetCommentIndicator } from '../../notes/targetHelp/TargetCommentIndicator';
import type { TargetCommentState } from '../../notes/targetHelp/targetCommentIndicatorState';
import { targetStatusAccentColor } from '../../sessions/details/targetRow/targetStatusAccentColor';

export interface PaneTargetRowProps {
  readonly target: TargetListItem;
  /** What was collected, in short. */
  readonly value: string | null;
  /**
   * 'comment' is left out of the type because it travels in hasComment. A row can so show a note
   * under the name and the comment mark beside it at the same time.
   */
  readonly note: Exclude<TargetCommentState, 'comment'> | null;
  readonly hasComment: boolean;
  readonly isSelected: boolean;
  readonly isDisabled: boolean;
  /**
   * Not called for the row that is already selected.
   */
  readonly onSelect: (targetId: string) => void;
}

/**
 * memo compares the props one by one by identity, so a row is skipped only while target and
 * onSelect stay the same objects. Handlers and styles may be made inside, as they don't count for
 * that comparison.
 */
export const PaneTargetRow = memo(function PaneTargetRow(props: PaneTargetRowProps) {
  const { target, value, note, hasComment, isSelected, isDisabled } = props;
  const palette = usePalette();
  const { isHovered, hoverProps } = useHover();
  // When this is empty, the second line is left out and the accessibility hint falls back to the
  // value alone, or to no hint if there is no value either.
  const objective = objectiveName(target);
  const accent = targetStatusAccentColor(target.status, target.achievementStatusId, palette);
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={spokenLabel(props)}
      accessibilityHint={[objective, value].filter(Boolean).join(', ') || undefined}
      accessibilityState={{ selected: isSelected, disabled: isDisabled }}
      disabled={isDisabled}
      onPress={() => {
        // The selected row still takes the press but does nothing with it, so the open target
        // isn't chosen a second time. It isn't disabled for this, which would also be announced.
        if (!isSelected) props.onSelect(target.id);
      }}
      {...hoverProps}
      style={[
        styles.row,
        isSelected && { backgroundColor: palette.surfaceHighlight },
        isHovered && !isSelected && !isDisabled && { backgroundColor: palette.controlFill },
      ]}
    >
      <View style={[styles.bar, { backgroundColor: accent }]} />
      <View style={styles.texts}>
        <Text style={[styles.name, { color: palette.text }, isSelected && styles.selected]}>
          {target.name}
        </Text>
        {objective ? (
          <Text numberOfLines={1} style={[typography.caption2, { color: palette.textSecondary }]}>
            {objective}
          </Text>
        ) : null}
        {note ? (
          <TargetCommentIndicator
            state={note}
            targetName={target.name}
            testID={`pane-target-note-${target.id}`}
          />
        ) : null}
      </View>
      {hasComment ? (
        <TargetCommentIndicator
          state="comment"
          targetName={target.name}
          testID={`pane-target-comment-${target.id}`}
        />
      ) : null}
      <Value text={value} hasData={hasData(target)} />
    </Touchable>
  );
});

/**
 * The text wins over the checkmark. With a null or empty text, the checkmark stands for data that
 * has no short form, and a target without data shows nothing.
 */
function Value({ text, hasData }: { readonly text: string | null; readonly hasData: boolean }) {
  const palette = usePalette();
  if (text) {
    return (
      <Text numberOfLines={1} style={[styles.value, { color: palette.textSecondary }]}>
        {text}
      </Text>
    );
  }
  return hasData ? <Icon name="checkmark" size={16} color={palette.statusSubmitted} /> : null;
}

/**
 * A confirmed zero counts as collected even without observations. The strict comparison turns a
 * missing flag into false, so the result is a real boolean.
 */
const hasData = ({ hasObservations, confirmedZero }: TargetListItem): boolean =>
  hasObservations || confirmedZero === true;

/**
 * Parts that don't apply are false and fall out in the filter. A target named Talks with an unread
 * note and data reads "Open Talks, unread comment from your BCBA, data collected".
 */
function spokenLabel({ target, note, hasComment }: PaneTargetRowProps): string {
  return [
    `Open ${target.name}`,
    note === 'bcbaNoteUnread' && 'unread comment from your BCBA',
    note === 'bcbaNoteOwn' && 'your BCBA comment',
    hasComment && 'has comments',
    hasData(target) && 'data collected',
  ]
    .filter(Boolean)
    .join(', ');
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 40,
    paddingVertical: 6,
    paddingRight: spacing.sm,
  },
  bar: { alignSelf: 'stretch', width: 3, borderRadius: 2 },
  texts: { flex: 1, gap: 2 },
  name: typography.footnote,
  selected: { fontWeight: '700' },
  value: { ...typography.caption1, flexShrink: 0 },
});
