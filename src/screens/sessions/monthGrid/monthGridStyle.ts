// Sizes and colours that both layouts of the month grid share.
import { useFontScale } from '../../../components/page/layoutHooks';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { colors, desktopChrome, type ThemePalette } from '../../../ground/theme/themeTokens';
import { type ColorScheme, useAppColorScheme } from '../../../stores/useAppearanceStore';

export interface MonthGridTheme {
  readonly scheme: ColorScheme;
  readonly palette: ThemePalette;
  readonly accent: string;
}

/** Filled shapes and the text on them, in both schemes. */
export const FILL = colors.light.primaryFillStrong;
export const ON_FILL = colors.light.surface;
/** Sessions of days that belong to another month. */
export const OUTSIDE_OPACITY = 0.85;

const THEMES: Readonly<Record<ColorScheme, MonthGridTheme>> = {
  light: { scheme: 'light', palette: colors.light, accent: desktopChrome.accent },
  dark: { scheme: 'dark', palette: colors.dark, accent: colors.dark.primary },
};

export const useMonthGridTheme = (): MonthGridTheme => THEMES[useAppColorScheme()];

export const useCalendarFontScale = (): number => Math.min(useFontScale(), HEADER_MAX_FONT_SCALE);

// --- Wide cells -------------------------------------------------------------------------------------

export const CHIP_ROW_GAP = 4;
const CHIP_LINE = 16;
const NUMBER_SIZE = 24;
const CELL_PADDING = 10;
const MORE_GAP = 2;
const MAX_CHIPS = 3;

export const wideNumberSize = (fontScale: number): number => NUMBER_SIZE * fontScale;

/** Room for one session, or for how many there are: a low window scrolls. */
export const leastWeekHeight = (fontScale: number): number =>
  Math.floor(CELL_PADDING + wideNumberSize(fontScale) + CHIP_LINE * fontScale + CHIP_ROW_GAP) + 1;

/** How many of a day's sessions a cell names; the height is 0 until it is measured. */
export function chipsThatFit(sessionCount: number, cellHeight: number, fontScale: number): number {
  let chips = Math.min(sessionCount, MAX_CHIPS);
  if (cellHeight === 0) return chips;
  const room = (count: number) =>
    cellHeight -
    (CELL_PADDING + wideNumberSize(fontScale)) -
    (sessionCount > count ? CHIP_LINE * fontScale + MORE_GAP : 0);
  while (chips > 0 && chips * (CHIP_LINE * fontScale + CHIP_ROW_GAP) > room(chips)) chips -= 1;
  return chips;
}

// --- Phone cells ------------------------------------------------------------------------------------

export const phoneNumberSize = (fontScale: number): number => 32 * fontScale;
export const phoneRowHeight = (fontScale: number): number => 10 + 38 * fontScale;
