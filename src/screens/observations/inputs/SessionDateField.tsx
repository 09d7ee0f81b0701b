// The "Date of session" row of entries that are made for a past session. Its owner shows the date picker.
import { format } from 'date-fns';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { CalendarIcon } from '../../../components/icons/CalendarIcon';
import { useFontScale, useIsDesktop } from '../../../components/page/layoutHooks';
import { DATE_FORMAT, LONG_DATE_FORMAT } from '../../../config/constants';
import { spacing, type ThemePalette, typography } from '../../../ground/theme/themeTokens';
import { DateTextInput } from './DateTextInput';

export interface SessionDateFieldProps {
  /**
   * Falls back to "Date of session". The names for screen readers are built from it too.
   */
  readonly label?: string;
  readonly date: Date;
  /** Opens the date picker. */
  readonly onPress: () => void;
  /** Lets the date be typed on the desktop. */
  readonly onChange?: (date: Date) => void;
  /**
   * Read by the typed field alone, where it also gives a date without a year its year. It does not
   * limit the picker that onPress opens.
   */
  readonly maximumDate?: Date;
  readonly theme: ThemePalette;
  readonly boldValue?: boolean;
  readonly style?: StyleProp<ViewStyle>;
}

const LABEL = 'Date of session';
/**
 * The largest font scale at which the typed field still shows the long date.
 */
const DEFAULT_FONT_SCALE = 1.04;

/**
 * Typing needs both a desktop layout and an onChange. A desktop without onChange gets the button
 * with the long date, and a narrow layout gets the button with the short one, even if onChange is
 * given.
 */
export function SessionDateField(props: SessionDateFieldProps) {
  const isDesktop = useIsDesktop();
  // Taken out of the props so that the check below narrows it to a function, which TypedField
  // requires.
  const { onChange } = props;
  return isDesktop && onChange ? (
    <TypedField {...props} onChange={onChange} />
  ) : (
    <ButtonField {...props} pattern={isDesktop ? LONG_DATE_FORMAT : DATE_FORMAT} />
  );
}

/**
 * Offers two ways to the same date: typed text goes to onChange, the calendar button calls
 * onPress.
 */
function TypedField(props: SessionDateFieldProps & Required<Pick<SessionDateFieldProps, 'onChange'>>) {
  const { label = LABEL, date, theme, maximumDate, onChange, onPress } = props;
  // Pattern and width hang together: the long date comes with a minimum width of 280, while at a
  // scale of, say, 1.2 the short date makes do with the input's own 116.
  const isLong = useFontScale() <= DEFAULT_FONT_SCALE;
  const pattern = isLong ? LONG_DATE_FORMAT : DATE_FORMAT;
  return (
    <View style={[styles.row, props.style]}>
      <Text style={[styles.label, { color: theme.text }]}>{label}</Text>
      <DateTextInput
        value={date}
        display={(shown) => format(shown, pattern)}
        maximumDate={maximumDate}
        onChange={onChange}
        accessibilityLabel={`${label} input`}
        style={[valueStyle(props), isLong && styles.longInput]}
      />
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={pickerLabel(label)}
        hitSlop={spacing.sm}
        onPress={onPress}
      >
        <CalendarIcon />
      </Touchable>
    </View>
  );
}

/**
 * The whole row is one button, unlike the typed field, where just the icon can be pressed.
 */
function ButtonField(props: SessionDateFieldProps & { readonly pattern: string }) {
  const { label = LABEL } = props;
  // Shown and also given as the hint, since the button's own label replaces its contents for
  // screen readers and the date would go unread.
  const value = format(props.date, props.pattern);
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={pickerLabel(label)}
      accessibilityHint={value}
      onPress={props.onPress}
      style={[styles.row, props.style]}
    >
      <Text style={[styles.label, { color: props.theme.text }]}>{label}</Text>
      <Text numberOfLines={1} style={[typography.body, valueStyle(props)]}>
        {value}
      </Text>
      <CalendarIcon />
    </Touchable>
  );
}

/**
 * "Date of session" becomes "Select date of session". The typed input is named "Date of session
 * input", which keeps the two controls apart.
 */
const pickerLabel = (label: string): string => `Select ${label.toLowerCase()}`;

/**
 * Has to come after the basic text styles in a style list, as its colour and weight override
 * theirs. The `as const` keeps the weights literal, because fontWeight doesn't take just any
 * string.
 */
const valueStyle = ({ theme, boldValue = false }: SessionDateFieldProps) => ({
  color: theme.primaryTextStrong,
  fontWeight: boldValue ? ('600' as const) : ('400' as const),
});

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, minHeight: 44 },
  label: { ...typography.body, flex: 1 },
  longInput: { minWidth: 280 },
});
