/*
 * Maps the theme's colours to the parts of the side rail, one full palette for each colour scheme.
 * The rail's components take a palette as a prop and read no theme colours themselves, so a colour
 * is changed here for all of them.
 */
import { colors, withAlpha } from '../../ground/theme/themeTokens';
import type { ColorScheme } from '../../stores/useAppearanceStore';

export interface SideRailPalette {
  readonly background: string;
  readonly separator: string;
  readonly title: string;
  readonly icon: string;
  readonly selected: string;
  readonly unselected: string;
  /**
   * Lies behind the selected tab and behind the user's initials, both of which are drawn in the
   * selected colour, so the two must stay readable together.
   */
  readonly accent: string;
  readonly userName: string;
  readonly userEmail: string;
  readonly shortcut: string;
  readonly itemHover: string;
  readonly buttonHover: string;
}

const { light, dark } = colors;

/**
 * The Record type makes a scheme without a palette, or a palette without one of its colours, a
 * type error. Accent and hover colours are translucent and let the rail's background show through.
 */
export const SIDE_RAIL_PALETTES: Readonly<Record<ColorScheme, SideRailPalette>> = {
  light: {
    background: light.surfaceSecondary,
    separator: light.separator,
    title: light.text,
    icon: light.textTertiaryStronger,
    selected: light.primaryTextStrong,
    unselected: light.textTertiaryStronger,
    accent: withAlpha(light.primary, 0.12),
    userName: light.text,
    userEmail: light.textTertiaryStronger,
    shortcut: light.textTertiaryStronger,
    itemHover: withAlpha(light.text, 0.06),
    buttonHover: withAlpha(light.text, 0.08),
  },
  dark: {
    background: dark.surface,
    separator: dark.separator,
    title: dark.text,
    icon: dark.textSecondary,
    selected: dark.primaryLight,
    unselected: dark.textSecondary,
    accent: withAlpha(dark.primary, 0.2),
    userName: dark.text,
    userEmail: withAlpha(dark.textSecondary, 0.7),
    shortcut: withAlpha(dark.textSecondary, 0.7),
    itemHover: withAlpha(dark.text, 0.08),
    buttonHover: withAlpha(dark.text, 0.12),
  },
};
