/*
 * Shows one radio row for each appearance option, or nothing at all where dark mode is not
 * enabled. The section keeps no state of its own: the current choice comes from a hook, and a
 * press hands the new value to `setAppearance`. The checkmark and the state told to screen readers
 * rest on the same comparison, so they agree.
 */
import { Text } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { isDarkModeEnabled } from '../../../ground/flags/combinedFlags';
import { typography } from '../../../ground/theme/themeTokens';
import { setAppearance } from '../../../stores/AppearanceSync';
import { APPEARANCE_OPTIONS, useAppearanceChoice } from '../../../stores/useAppearanceStore';
import { CardRow } from '../CardRow';
import { SettingsCard } from '../SettingsCard';

/**
 * Looked up by option value, so an option added to `APPEARANCE_OPTIONS` needs an icon here too.
 */
const ICONS = { light: 'sunny-outline', dark: 'moon-outline', system: 'phone-portrait-outline' } as const;

/** Light, dark, or as the device has it. */
export function AppearanceSection() {
  const choice = useAppearanceChoice();
  const palette = usePalette();
  // Must come after the hooks, which have to run on every render even when nothing is shown.
  if (!isDarkModeEnabled()) return null;
  return (
    <SettingsCard title="APPEARANCE" role="radiogroup">
      {APPEARANCE_OPTIONS.map(({ value, label }) => (
        <CardRow
          key={value}
          testID={`settings-appearance-${value}`}
          icon={ICONS[value]}
          accessibilityRole="radio"
          accessibilityLabel={label}
          accessibilityState={{ checked: value === choice }}
          trailing={value === choice ? <Icon name="checkmark" size={20} color={palette.primary} /> : null}
          onPress={() => setAppearance(value)}
        >
          <Text style={[typography.body, { color: palette.text }]}>{label}</Text>
        </CardRow>
      ))}
    </SettingsCard>
  );
}
