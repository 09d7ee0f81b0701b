import { useAppColorScheme } from '../../stores/useAppearanceStore';
import { colors, type ThemePalette } from '../theme/themeTokens';

/** The palette of the app's current colour scheme. */
export function usePalette(): ThemePalette {
  return colors[useAppColorScheme()];
}
