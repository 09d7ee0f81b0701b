import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon } from '../../components/icons/Icon';
import { lightTheme, spacing, type ThemePalette } from '../../ground/theme/themeTokens';

export interface CheckCircleProps {
  readonly checked: boolean;
  /** Grey instead of blue: the choice is made and stays. */
  readonly disabled?: boolean;
  readonly size?: number;
  readonly theme?: ThemePalette;
  readonly style?: StyleProp<ViewStyle>;
}

const GLYPH_SHARE = 0.83;

/** The round check mark of lists in which several rows can be chosen. The row tells its state to assistive technology. */
export function CheckCircle(props: CheckCircleProps) {
  const { checked, disabled = false, size = 24, theme = lightTheme, style } = props;
  const fill = disabled ? theme.textQuaternary : theme.statusInProgress;
  return (
    <View
      style={[
        styles.circle,
        { width: size, height: size, borderRadius: size / 2, borderColor: theme.textTertiary },
        checked && { borderColor: fill, backgroundColor: fill },
        style,
      ]}
    >
      {checked ? (
        <Icon name="checkmark-sharp" size={Math.round(GLYPH_SHARE * size)} color={theme.surface} />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  circle: { alignItems: 'center', justifyContent: 'center', borderWidth: 1, marginRight: spacing.sm },
});
