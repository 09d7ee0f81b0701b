// A labelled time of day. On the desktop it is typed into the row or chosen through the clock button; on narrower
// windows the whole row opens the picker.
import { format } from 'date-fns';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { TIME_FORMAT } from '../../config/constants';
import { borderRadius, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { parseTypedTime } from '../../shared/time/parseTypedTime';
import { Touchable } from '../buttons/Touchable';
import { usePalette } from '../hooks/usePalette';
import { useTypedDraft } from '../hooks/useTypedDraft';
import { Icon } from '../icons/Icon';
import { useFocusHandoffCommit } from '../page/focusHandoff';
import { useIsDesktop, useIsLargeFontScale } from '../page/layoutHooks';
import { setAriaDescription } from '../page/setAriaDescription';
import { selectTextOnFocus } from './selectTextOnFocus';

export interface TimeFieldRowProps {
  readonly label: string;
  readonly time: Date | null;
  /** The day on which a typed time lies; today without one. */
  readonly dayOf?: Date | null;
  /**
   * When false, neither typing nor the picker is available, and a missing time shows as a dash
   * instead of a prompt.
   */
  readonly enabled: boolean;
  readonly invalid?: boolean;
  /**
   * Called with a typed time only if the text could be read as one.
   */
  readonly onChange: (time: Date) => void;
  readonly onOpenPicker: () => void;
}

const NO_TIME = '—';
const TYPING_HINT = 'Type a time, for example 2:30 PM';

/**
 * Picks the row for the window and the label colour for both. An invalid field keeps its warning
 * colour even while it is disabled.
 */
export function TimeFieldRow(props: TimeFieldRowProps) {
  const isDesktop = useIsDesktop();
  const palette = usePalette();
  const labelColor = props.invalid
    ? palette.statusIncomplete
    : props.enabled
      ? palette.textSecondary
      : palette.textTertiaryStronger;
  // Two components rather than one with branches, because they call different hooks, and the hooks
  // of a component must not change between renders. When the window crosses the desktop width,
  // React unmounts one row and mounts the other.
  const Row = isDesktop ? TypedTimeRow : TapTimeRow;
  return <Row {...props} isDesktop={isDesktop} palette={palette} labelColor={labelColor} />;
}

interface TimeRowProps extends TimeFieldRowProps {
  readonly isDesktop: boolean;
  readonly palette: ThemePalette;
  readonly labelColor: string;
}

/**
 * Shows the draft while there is one and the committed time otherwise. Enter and leaving the field
 * both end in `commit`, while the clock button leads to the picker.
 */
function TypedTimeRow(props: TimeRowProps) {
  const { label, time, dayOf, enabled, onChange, onOpenPicker, isDesktop, palette } = props;
  const committedText = time ? format(time, TIME_FORMAT) : '';
  const { draft, type, clear } = useTypedDraft({
    over: time?.getTime(),
    committedText,
    isWide: isDesktop,
    enabled,
  });
  // Without a draft there is nothing to commit, so merely passing through the field does not
  // report the time again.
  const commit = () => {
    if (draft === null) return;
    // The day comes from `dayOf`, not from `time`: if a time on another day is retyped without
    // `dayOf`, it is read against today.
    const typed = parseTypedTime(draft, dayOf ?? new Date());
    // Cleared whether or not the text could be read. Unreadable text such as "abc" thus gives way
    // to the committed time, and the parent hears nothing.
    clear();
    if (typed) onChange(typed);
  };
  // Goes through the hook rather than straight to `commit`, because a blur caused by a lock must
  // leave the draft in place.
  const onBlur = useFocusHandoffCommit(commit);
  return (
    <View style={styles.row}>
      <Text style={[styles.label, { color: props.labelColor }]}>{label}</Text>
      <View style={[styles.field, { borderColor: palette.separator }]}>
        <TextInput
          ref={describeInput}
          value={draft ?? committedText}
          onChangeText={type}
          onSubmitEditing={commit}
          onBlur={onBlur}
          // What is typed replaces the time; one that was half typed before a lock goes on.
          onFocus={draft === null ? selectTextOnFocus : undefined}
          editable={enabled}
          placeholder={enabled ? 'h:mm AM' : NO_TIME}
          placeholderTextColor={palette.textTertiaryStronger}
          accessibilityLabel={`${label} input`}
          accessibilityHint={TYPING_HINT}
          style={[styles.input, { color: enabled ? palette.text : palette.textTertiary }]}
        />
      </View>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={`Select ${label.toLowerCase()}`}
        accessibilityState={{ disabled: !enabled }}
        disabled={!enabled}
        onPress={onOpenPicker}
        style={styles.clock}
      >
        <Icon name="time-outline" size={20} color={enabled ? palette.primary : palette.textTertiary} />
      </Touchable>
    </View>
  );
}

/**
 * Defined outside the component so that the ref stays the same function; a new one on each render
 * would make React detach and reattach it every time.
 */
function describeInput(node: TextInput | null): void {
  setAriaDescription(node, TYPING_HINT);
}

/**
 * The entire row is one button, so its label has to carry both the name and the value, for example
 * "Start time, 1:15 PM". The text and icon inside take their colours from `enabled`.
 */
function TapTimeRow({ label, time, enabled, onOpenPicker, palette, labelColor }: TimeRowProps) {
  // With a large font the value moves below the label, as the two may not fit side by side.
  const stacked = useIsLargeFontScale();
  // A time is shown even when the row is disabled. Without one, an enabled row reads "Select start
  // time" and a disabled one shows the dash.
  const shown = time ? format(time, TIME_FORMAT) : enabled ? `Select ${label.toLowerCase()}` : NO_TIME;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={`${label}, ${shown}`}
      accessibilityState={{ disabled: !enabled }}
      disabled={!enabled}
      onPress={onOpenPicker}
      style={[styles.row, stacked && styles.stackedRow]}
    >
      <Text style={[styles.label, { color: labelColor }]}>{label}</Text>
      <View style={styles.value}>
        <Text
          style={[typography.body, { color: enabled ? palette.primaryTextStrong : palette.textTertiary }]}
        >
          {shown}
        </Text>
        <Icon name="time-outline" size={20} color={enabled ? palette.primary : palette.textTertiary} />
      </View>
    </Touchable>
  );
}

/**
 * The row has a minimum height rather than a fixed one, so larger text can stretch it. In a row
 * the label takes the free space and pushes the value to the right edge.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 44,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  stackedRow: { flexDirection: 'column', alignItems: 'flex-start' },
  label: { ...typography.body, flex: 1 },
  field: { borderWidth: 1, borderRadius: borderRadius.sm },
  input: {
    ...typography.body,
    width: 104,
    minWidth: 96,
    height: 32,
    paddingHorizontal: 8,
    borderRadius: borderRadius.sm,
    textAlign: 'right',
  },
  clock: { width: 32, height: 32, alignItems: 'center', justifyContent: 'center' },
  value: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
});
