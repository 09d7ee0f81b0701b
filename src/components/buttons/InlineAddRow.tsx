// The last row of a list, for adding an item by name: a trigger that becomes an input. Return and leaving the input
// both submit, and one entry is submitted once.
import { type Ref, useRef } from 'react';
import { type StyleProp, StyleSheet, Text, type TextStyle, View, type ViewStyle } from 'react-native';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { lightTheme, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { LocalFlagMarker } from '../display/LocalFlagMarker';
import { CaretTrackedTextInput } from '../fields/CaretTrackedTextInput';
import { CharacterCounter } from '../fields/CharacterCounter';
import { RING_ROOM } from '../fields/fieldRowStyles';
import { useAutoGrowTextArea } from '../hooks/useAutoGrowTextArea';
import { useBusyHold } from '../hooks/useBusyHold';
import { useFeatureFlagRevision } from '../hooks/useFeatureFlagRevision';
import { usePalette } from '../hooks/usePalette';
import { type FieldFocusEvent, useFocusHandoffCommit } from '../page/focusHandoff';
import { useFocusAfterwards } from '../page/useFocusAfterwards';
import { Touchable } from './Touchable';

/**
 * The caller owns both the open state and the text. The row reports what happens through the
 * callbacks and changes neither by itself.
 */
export interface InlineAddRowProps {
  readonly isActive: boolean;
  readonly text: string;
  readonly placeholder?: string;
  readonly label?: string;
  readonly onOpen: () => void;
  readonly onChangeText: (text: string) => void;
  /**
   * Gets no text, so the caller uses the value it holds. It can be called while the text is blank,
   * because neither Return nor the blur filters that out.
   */
  readonly onSubmit: () => void;
  readonly maxLength?: number;
  readonly hideLeadingIcon?: boolean;
  /** Shows the circle that submits, where the flag for it is on. */
  readonly offersCommitCircle?: boolean;
  readonly circleStyle?: StyleProp<ViewStyle>;
  readonly inputStyle?: StyleProp<TextStyle>;
  readonly onLightSurface?: boolean;
  readonly hideDivider?: boolean;
  /**
   * On by default. When false, leaving the input keeps typed text unsubmitted, but leaving it
   * blank still submits.
   */
  readonly commitOnBlur?: boolean;
}

/**
 * How long after an accepted submit a further one counts as its echo.
 */
const REPEATED_SUBMIT_MS = 400;

/**
 * Picks the trigger or the input by isActive. The hooks stand above the early return because React
 * needs them to run in the same order on every render.
 */
export function InlineAddRow(props: InlineAddRowProps) {
  const { isActive, text, hideLeadingIcon = false, offersCommitCircle = false } = props;
  useFeatureFlagRevision();
  // Holds only while there is something to lose: an open row with nothing but spaces in it doesn't
  // count as busy.
  useBusyHold(isActive && text.trim() !== '');
  const appPalette = usePalette();
  // On a surface that stays light, the app's dark palette would give text that is hard to read
  // there, so the light theme is used whatever the app's palette is.
  const palette = props.onLightSurface ? lightTheme : appPalette;
  // The ref goes to the trigger, which is mounted only while the row is closed.
  const trigger = useFocusAfterwards(isActive);
  if (!isActive) return <AddTrigger {...props} ref={trigger} palette={palette} />;
  // A row with its leading icon has the circle regardless of the flag. With the icon hidden, both
  // the caller's offer and the flag are needed.
  const showsCircle =
    !hideLeadingIcon || (offersCommitCircle && featureFlagService.isEnabled('enableAddRowCommitCircle'));
  return <AddInput {...props} palette={palette} showsCircle={showsCircle} />;
}

interface AddTriggerProps extends InlineAddRowProps {
  readonly palette: ThemePalette;
  readonly ref: Ref<View>;
}

/**
 * Despite the prop's name, hideLeadingIcon doesn't remove the plus here; it adds side padding to
 * the row.
 */
function AddTrigger(props: AddTriggerProps) {
  const { label = 'Other', onOpen, hideLeadingIcon, offersCommitCircle, palette, ref } = props;
  return (
    <View style={[styles.trigger, hideLeadingIcon && styles.sidePadding]}>
      <Touchable
        ref={ref}
        activeOpacity={0.7}
        accessibilityRole="button"
        accessibilityLabel={label}
        onPress={onOpen}
        style={styles.triggerButton}
      >
        <View style={styles.slot}>
          <View style={styles.plusCircle}>
            <svg aria-hidden width={12} height={12} viewBox="0 0 12 12" fill="#FFFFFF">
              <path d="M5.25 1h1.5v10h-1.5zM1 5.25h10v1.5H1z" />
            </svg>
          </View>
        </View>
        <Text style={[styles.triggerLabel, { color: palette.primaryTextStrong }]}>{label}</Text>
      </Touchable>
      {offersCommitCircle ? <LocalFlagMarker flag="enableAddRowCommitCircle" /> : null}
    </View>
  );
}

interface AddInputProps extends InlineAddRowProps {
  readonly palette: ThemePalette;
  readonly showsCircle: boolean;
}

/**
 * Mounted anew each time the row opens, so autoFocus takes effect again and the record of the last
 * submit starts empty. The circle, Return and the blur share one submit function, which is what
 * lets a repeat be recognised whichever of them comes first.
 */
function AddInput(props: AddInputProps) {
  const { text, label = 'Other', placeholder = 'Other', maxLength, palette, hideLeadingIcon } = props;
  const { submit, onBlur, allowSubmit } = useSingleSubmit(props);
  const inputStyle = [styles.input, { color: palette.textSecondary }, props.inputStyle];
  // The style is handed over here and not set on the input below. The props written after the
  // spread win over any of the same name in it.
  const growing = useAutoGrowTextArea({ value: text, style: inputStyle });
  return (
    <>
      <View style={[styles.inputRow, hideLeadingIcon ? styles.sidePadding : styles.endPadding]}>
        {props.showsCircle ? (
          <Touchable
            accessibilityRole="button"
            accessibilityLabel={`${label} done`}
            testID="inline-input-circle"
            onPress={submit}
            style={[styles.ring, props.circleStyle]}
          />
        ) : null}
        <CaretTrackedTextInput
          {...growing}
          dataSet={{ newName: 'true' }}
          autoFocus
          multiline
          value={text}
          onChangeText={(next) => {
            // Must come with each change, or a name typed and entered within 400 ms of the
            // previous one would be dropped as a repeat.
            allowSubmit();
            props.onChangeText(next);
          }}
          onFocus={allowSubmit}
          onBlur={(event) => onBlur(event as FieldFocusEvent)}
          // Return blurs the input, and the blur submits as well: counted once.
          submitBehavior="blurAndSubmit"
          blurOnSubmit
          onSubmitEditing={submit}
          placeholder={placeholder}
          placeholderTextColor={palette.textTertiaryStronger}
          returnKeyType="done"
          maxLength={maxLength}
          textAlignVertical="top"
          accessibilityLabel={`${label} input`}
        />
        {maxLength === undefined ? null : (
          <CharacterCounter length={text.length} maxLength={maxLength} style={styles.counter} />
        )}
      </View>
      {props.hideDivider ? null : (
        <View style={[styles.divider, { backgroundColor: palette.separatorLight }]} />
      )}
    </>
  );
}

/** Swallows a submit that follows another with neither typing nor focusing in between. */
function useSingleSubmit({ text, onSubmit, commitOnBlur = true }: AddInputProps) {
  // A ref, because the blur can follow Return before a new render and must already see the time
  // that Return stored. Zero stands for no earlier submit, since the current time is far more than
  // 400 ms past it.
  const lastSubmit = useRef(0);
  const allowSubmit = () => {
    lastSubmit.current = 0;
  };
  // Return at 1000 submits and stores 1000; a blur at 1010 is 10 ms later and is dropped, while
  // one at 1500 would submit again. A dropped call doesn't extend the window, as it stores
  // nothing.
  const submit = () => {
    const now = Date.now();
    if (now - lastSubmit.current < REPEATED_SUBMIT_MS) return;
    // Stored before the callback runs, so a blur that the callback itself causes is already
    // treated as a repeat.
    lastSubmit.current = now;
    onSubmit();
  };
  // Goes through the same guard as Return. With commitOnBlur off, "Milk" stays in the input on
  // blur, while "" or "  " is still reported to the caller.
  const onBlur = useFocusHandoffCommit(() => {
    if (commitOnBlur || text.trim() === '') submit();
  });
  return { submit, onBlur, allowSubmit };
}

/**
 * The input row aligns to the top so that the ring stays beside the first line as the text grows,
 * and the counter aligns itself to the bottom.
 */
const styles = StyleSheet.create({
  trigger: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, minHeight: 50 },
  triggerButton: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 50,
    flexShrink: 1,
  },
  triggerLabel: { ...typography.body, flexShrink: 1 },
  slot: { width: 24, alignItems: 'center' },
  plusCircle: {
    width: 20,
    height: 20,
    borderRadius: 10,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: lightTheme.statusInProgress,
  },
  inputRow: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: spacing.sm,
    paddingTop: 12,
    paddingBottom: 6,
  },
  sidePadding: { paddingHorizontal: 16 },
  endPadding: { paddingRight: 16 },
  ring: { width: 24, height: 24, borderRadius: 12, borderWidth: 2, borderColor: lightTheme.textQuaternary },
  // At the right the gap to the counter is room enough.
  input: { ...typography.subhead, ...RING_ROOM, marginRight: 0, flex: 1, minWidth: 0, minHeight: 24 },
  counter: { alignSelf: 'flex-end' },
  divider: { height: 1 },
});
