import { colors, type ThemePalette } from '../../ground/theme/themeTokens';
import { useAppColorScheme } from '../../stores/useAppearanceStore';

/** The palette of the app's current colour scheme. */
export function usePalette(): ThemePalette {
  return colors[useAppColorScheme()];
}
