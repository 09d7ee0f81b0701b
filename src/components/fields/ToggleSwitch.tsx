// The on/off switch of settings rows, in the brand colour.
import { Platform, Switch } from 'react-native';
import { usePalette } from '../hooks/usePalette';

export interface ToggleSwitchProps {
  readonly value: boolean;
  readonly onValueChange: (value: boolean) => void;
  readonly accessibilityLabel: string;
  readonly disabled?: boolean;
  readonly testID?: string;
}

/** The page's switch takes the colours of its "on" state under names of its own. */
const PAGE_COLORS = Platform.OS === 'web' ? { activeThumbColor: '#FFFFFF' } : {};

export function ToggleSwitch({ value, disabled = false, ...props }: ToggleSwitchProps) {
  const palette = usePalette();
  return (
    <Switch
      {...props}
      {...PAGE_COLORS}
      value={value}
      disabled={disabled}
      trackColor={{ true: palette.primary, false: palette.textTertiary }}
      thumbColor="#FFFFFF"
    />
  );
}
