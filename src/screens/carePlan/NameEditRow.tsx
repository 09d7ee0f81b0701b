// A name in the edit mode of a list: it can be changed in place, and its Delete action shows after a swipe or a press on
// the red minus. What happens to the change is up to the list.
import { type ReactNode, useRef } from 'react';
import { type LayoutChangeEvent, StyleSheet, Text, TextInput, View } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { RING_ROOM } from '../../components/fields/fieldRowStyles';
import { SwipeableRow, type SwipeableRowHandle } from '../../components/lists/SwipeableRow';
import { spacing, type ThemePalette, typography, zeplinColors } from '../../ground/theme/themeTokens';
import { RemoveCircleButton } from '../observations/RemoveCircleButton';

export interface NameEditRowProps {
  /**
   * Shown as the name and also built into the label of the minus button, so "Waves" is announced
   * there as "Delete Waves".
   */
  readonly label: string;
  readonly onDelete: () => void;
  /** At the end of the row. */
  readonly trailing?: ReactNode;
  /**
   * Serves as both the visible text and the accessibility label of the swipe action. It doesn't
   * change the label of the minus button.
   */
  readonly deleteLabel?: string;
  readonly theme: ThemePalette;
  readonly labelColor?: string;
  /** Makes the name editable. */
  readonly onLabelChange?: (label: string) => void;
  /** What is named, for prompts: "Goal". */
  readonly entityLabel?: string;
  readonly maxLength?: number;
  readonly showSeparator?: boolean;
  readonly onLabelFocus?: () => void;
  readonly onLabelBlur?: () => void;
  readonly onLayout?: (event: LayoutChangeEvent) => void;
}

/**
 * The swipe and the minus button both only uncover the Delete action; `onDelete` is called by
 * pressing that action and by nothing else here.
 */
export function NameEditRow(props: NameEditRowProps) {
  const { label, onDelete, deleteLabel = 'Delete', theme, showSeparator = false } = props;
  // The handle through which the minus button opens the row and the Delete action closes it.
  const row = useRef<SwipeableRowHandle>(null);
  const renderDelete = () => (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={deleteLabel}
      onPress={() => {
        // Closed before the list is told, so the row doesn't stay open if the list keeps the item,
        // for example while it asks for confirmation.
        row.current?.close();
        onDelete();
      }}
      style={styles.delete}
    >
      <Text style={[styles.deleteText, { color: theme.surface }]}>{deleteLabel}</Text>
    </Touchable>
  );
  // `onLayout` sits on the outermost view, so the reported height includes the separator when
  // there is one.
  return (
    <View onLayout={props.onLayout}>
      <SwipeableRow
        ref={row}
        renderRightActions={renderDelete}
        friction={2}
        rightThreshold={40}
        overshootRight={false}
      >
        <View style={[styles.row, { backgroundColor: theme.surface }]}>
          <RemoveCircleButton
            accessibilityLabel={`Delete ${label}`}
            onPress={() => row.current?.openRight()}
          />
          <Name {...props} />
          {props.trailing}
        </View>
      </SwipeableRow>
      {showSeparator ? <View style={[styles.separator, { backgroundColor: theme.separator }]} /> : null}
    </View>
  );
}

/**
 * Without `onLabelChange` the name is plain text of at most two lines; with it, an input. The
 * input is controlled: it shows `label`, so the list must pass the typed text back through that
 * prop or the typing is lost.
 */
function Name(props: NameEditRowProps) {
  // The entity only feeds the prompts of the input: "Goal" gives the placeholder "Goal name" and
  // the label "Edit goal name".
  const { label, theme, labelColor = theme.textSecondary, onLabelChange, entityLabel = 'Goal' } = props;
  const style = [styles.name, { color: labelColor }];
  if (!onLabelChange) {
    return (
      <Text numberOfLines={2} style={style}>
        {label}
      </Text>
    );
  }
  return (
    <TextInput
      value={label}
      onChangeText={onLabelChange}
      placeholder={`${entityLabel} name`}
      placeholderTextColor={theme.textTertiaryStronger}
      returnKeyType="done"
      maxLength={props.maxLength}
      accessibilityLabel={`Edit ${entityLabel.toLowerCase()} name`}
      onFocus={props.onLabelFocus}
      onBlur={props.onLabelBlur}
      style={[style, styles.input]}
    />
  );
}

/**
 * In the row, `flex: 1` with `minWidth: 0` lets a long name shrink, which leaves the minus button
 * and the trailing content their room.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 44,
    paddingHorizontal: spacing.md,
  },
  name: { ...typography.body, flex: 1, minWidth: 0 },
  input: { ...RING_ROOM, minHeight: 44 },
  delete: { width: 80, alignItems: 'center', justifyContent: 'center', backgroundColor: zeplinColors.RED },
  deleteText: { ...typography.callout },
  separator: { height: StyleSheet.hairlineWidth, marginLeft: spacing.md },
});
