// Colours, scales and shared style blocks of the whole interface. Plain constants: which palette a screen
// draws with is decided at render time by `useAppColorScheme`; both palettes answer the same keys.
import { StyleSheet, type TextStyle, type ViewStyle } from 'react-native';

/**
 * Some values stand here twice, and each must be changed by itself: COLOR_01 repeats PURPLE,
 * COLOR_11 repeats ORANGE, and COLOR_02_20 and COLOR_02_50 spell out the channels of BLUE, 0, 152
 * and 220.
 */
export const zeplinColors = {
  BLUE: '#0098DC',
  PURPLE: '#67369A',
  PURPLE_LIGHT: '#F2F3F8',
  RED: '#ED5564',
  GREEN: '#03AA8C',
  ORANGE: '#FF9A02',
  DARK_GRAY: '#505050',
  LIGHT_GRAY: '#D8D8D8',
  PALE_GREY: '#F8F9FB',
  WINDOWS_BLUE: '#3466BA',
  COLOR_01: '#67369A',
  COLOR_02_20: 'rgba(0, 152, 220, 0.2)',
  COLOR_02_50: 'rgba(0, 152, 220, 0.5)',
  COLOR_03: '#939393',
  COLOR_04: '#C4C4C4',
  COLOR_07: '#FFFFFF',
  COLOR_07_50: 'rgba(255, 255, 255, 0.5)',
  COLOR_08_20: 'rgba(237, 85, 100, 0.2)',
  COLOR_11: '#FF9A02',
  COLOR_12: '#EEEEEE',
} as const;

/**
 * Both palettes draw on these names, so a new value reaches light and dark together. Entries
 * written as a literal, such as listChevron, do not follow.
 */
const { BLUE, PURPLE, PURPLE_LIGHT, RED, GREEN, ORANGE, DARK_GRAY, COLOR_03, COLOR_04 } = zeplinColors;

/**
 * The keys of this object define the palette type, so a colour is added here first. The casts
 * widen the literal types that the constants above carry, so that every entry is a plain string.
 */
const light = {
  primary: BLUE as string,
  primaryTextStrong: '#006D9E',
  primaryDark: '#0062CC',
  primaryLight: '#3395FF',
  primaryFillStrong: '#007EB6',
  accent: '#6C5FD9',
  secondary: '#5856D6',
  brandGradientStart: BLUE as string,
  brandGradientEnd: PURPLE as string,
  listChevron: '#0098DC',

  success: '#34C759',
  successTextOnTint: '#207936',
  warning: '#FF9500',
  warningBackgroundSoft: '#FFF8E1',
  warningBorderSoft: '#FFD54F',
  warningTextStrong: '#F57F17',
  warningTextOnTint: '#9A5A00',
  error: RED as string,
  errorTextStrong: '#B7424D',
  errorTextOnTint: '#B1404B',

  stagingBanner: '#FFC24B',
  onStagingBanner: '#3D2B00',

  statusScheduled: PURPLE as string,
  statusInProgress: BLUE as string,
  statusIncomplete: ORANGE as string,
  statusReadyToSubmit: GREEN as string,
  statusSubmitted: GREEN as string,
  statusPendingValidation: PURPLE as string,
  statusValidating: BLUE as string,
  statusDeclined: RED as string,
  statusCanceled: COLOR_03 as string,

  text: DARK_GRAY as string,
  textSecondary: '#3C3C43',
  textTertiary: COLOR_03 as string,
  textTertiaryStrong: '#727272',
  textTertiaryStronger: '#666666',
  textQuaternary: COLOR_04 as string,

  background: PURPLE_LIGHT as string,
  surface: '#FFFFFF',
  surfaceSecondary: '#F9F9FB',
  surfaceHighlight: '#F0F4FF',
  surfaceOverlay: 'rgba(255,255,255,0.5)',
  card: '#FFFFFF',
  notificationBackground: '#F8F9FB',
  border: COLOR_04 as string,
  separator: 'rgba(60,60,67,0.18)',
  separatorLight: 'rgba(60,60,67,0.08)',
  tabBarBackground: 'rgba(249,249,251,0.94)',
  modalOverlay: 'rgba(0,0,0,0.3)',
  controlFill: 'rgba(118,118,128,0.12)',
  gradientStart: '#F6F4FB',
  gradientEnd: '#EEF2FA',
  headerTintStart: '#F6F4FB',
  headerTintEnd: '#FFFFFF',

  infoTint: '#F2FAFE',
  infoTintBorder: '#D6EEF9',
  infoTintText: '#06425F',
  infoTintTextSecondary: '#2A6A88',

  accentBackgroundSoft: '#F2EDFA',
  accentTextStrong: '#65419B',

  abcAntecedentFill: '#4D2986',
  abcAntecedentText: '#4D2986',
  abcConsequenceFill: '#4091DB',
  abcConsequenceText: '#3471AF',

  taConditionPillText: '#8A5300',
  taNewestStep: '#0A97D9',
  taStep1: '#2F80ED',
  taStep2: '#EB5757',
  taStep3: '#1F8A4C',
  taStep4: '#C2671B',
  taStep5: '#9B51E0',
  taStep6: '#00A3A3',
  taStep7: '#D4447C',
  taStep8: '#8D6E63',
  taStep9: '#5C6BC0',
  taStep10: '#5E8F2E',

  chartLabel: PURPLE as string,
  chartOverlayPill: 'rgba(255,255,255,0.88)',
  chartOverlayDivider: 'rgba(60,60,67,0.25)',
};

/**
 * Taken from the light palette's keys: the dark one does not compile while it lacks one of them or
 * has one more.
 */
export type ThemePalette = Readonly<Record<keyof typeof light, string>>;
export type ThemeColorKey = keyof ThemePalette;

/**
 * Entries that refer to a shared constant or to the light palette change along with it; the
 * literals that equal their light counterparts, such as the taStep colours, have to be kept equal
 * by hand.
 */
const dark: ThemePalette = {
  primary: BLUE,
  // Readable on tinted fills too.
  primaryTextStrong: '#3A9FFF',
  primaryDark: '#0062CC',
  primaryLight: '#3A9FFF',
  // White text stands on it.
  primaryFillStrong: light.primaryFillStrong,
  accent: '#8B7FE9',
  secondary: '#5E5CE6',
  brandGradientStart: BLUE,
  brandGradientEnd: PURPLE,
  listChevron: '#0098DC',

  success: '#30D158',
  successTextOnTint: '#30D158',
  warning: ORANGE,
  warningBackgroundSoft: '#3A2E14',
  warningBorderSoft: '#7A5C1F',
  warningTextStrong: '#FFD54F',
  warningTextOnTint: ORANGE,
  error: RED,
  errorTextStrong: RED,
  errorTextOnTint: RED,

  stagingBanner: '#FFC24B',
  onStagingBanner: '#3D2B00',

  statusScheduled: PURPLE,
  statusInProgress: BLUE,
  statusIncomplete: ORANGE,
  statusReadyToSubmit: GREEN,
  statusSubmitted: GREEN,
  statusPendingValidation: PURPLE,
  statusValidating: BLUE,
  statusDeclined: RED,
  statusCanceled: COLOR_03,

  text: '#FFFFFF',
  textSecondary: '#EBEBF5',
  textTertiary: '#8E8E93',
  textTertiaryStrong: '#8E8E93',
  textTertiaryStronger: '#8E8E93',
  textQuaternary: '#38383A',

  background: '#000000',
  surface: '#1C1C1E',
  surfaceSecondary: '#2C2C2E',
  surfaceHighlight: '#2A3040',
  surfaceOverlay: 'rgba(0,0,0,0.5)',
  card: '#1C1C1E',
  notificationBackground: '#1C1C1E',
  border: '#38383A',
  separator: 'rgba(84,84,88,0.65)',
  separatorLight: 'rgba(84,84,88,0.3)',
  tabBarBackground: 'rgba(28,28,30,0.94)',
  modalOverlay: 'rgba(0,0,0,0.4)',
  controlFill: 'rgba(118,118,128,0.24)',
  gradientStart: '#1C1C1E',
  gradientEnd: '#000000',
  headerTintStart: '#1C1C1E',
  headerTintEnd: '#000000',

  infoTint: '#0E2F40',
  infoTintBorder: '#1B4A61',
  infoTintText: '#E3F5FD',
  infoTintTextSecondary: '#B5DDF0',

  accentBackgroundSoft: '#2E2A45',
  accentTextStrong: '#C7BAF5',

  abcAntecedentFill: '#8B7FE9',
  abcAntecedentText: '#C7BAF5',
  abcConsequenceFill: '#3A9FFF',
  abcConsequenceText: '#3A9FFF',

  taConditionPillText: '#FFD54F',
  taNewestStep: '#0A97D9',
  taStep1: '#2F80ED',
  taStep2: '#EB5757',
  taStep3: '#1F8A4C',
  taStep4: '#C2671B',
  taStep5: '#9B51E0',
  taStep6: '#00A3A3',
  taStep7: '#D4447C',
  taStep8: '#8D6E63',
  taStep9: '#5C6BC0',
  taStep10: '#5E8F2E',

  chartLabel: '#C7BAF5',
  chartOverlayPill: 'rgba(44,44,46,0.88)',
  chartOverlayDivider: 'rgba(84,84,88,0.65)',
};

/**
 * The annotation gives both sides one type, so code that picks a side at render time can read any
 * key from the result.
 */
export const colors: { readonly light: ThemePalette; readonly dark: ThemePalette } = { light, dark };
/**
 * The same object as the light palette, not a copy. Whatever is built from it as this module
 * loads, such as the shared styles below, keeps light colours in the dark scheme too.
 */
export const lightTheme: ThemePalette = colors.light;

export const spacing = {
  xs: 4,
  sm: 8,
  smd: 12,
  md: 16,
  lg: 24,
  xl: 32,
  xxl: 40,
  xxxl: 48,
  xxxxl: 56,
} as const;

/**
 * The names match those of the spacing scale but not all the values do: sm is 10 here and 8 there,
 * xxl 48 and 40. The 999 of round is more than a usual control can hold, and the radius is reduced
 * to fit: a wide pill 40 high gets ends of radius 20.
 */
export const borderRadius = { xs: 4, sm: 10, smd: 12, md: 16, lg: 24, xl: 32, xxl: 48, round: 999 } as const;

/**
 * A scale with names of its own: small is 16 here, which is md in the spacing scale.
 */
export const padding = { xSmall: 8, small: 16, medium: 24, large: 32 } as const;

/** For callers outside this program. */
export const semanticSpacing = {
  betweenText: 8,
  textToComponent: 16,
  componentDefault: 16,
  contentToButton: 24,
  betweenSections: 32,
  betweenOptions: 0,
  screenMobile: 24,
  betweenCards: 12,
  betweenChips: 8,
} as const;

type FontWeight = '400' | '500' | '600' | '700';

/**
 * The undefined family leaves the choice to the platform. The key is still present, so spreading
 * one of these styles after a fontFamily in the same object resets that family; a family of one's
 * own has to come after the spread.
 */
function textStyle(fontSize: number, lineHeight: number, fontWeight: FontWeight, letterSpacing: number) {
  return { fontFamily: undefined, fontSize, lineHeight, fontWeight, letterSpacing };
}

/**
 * The arguments are size, line height, weight and letter spacing. Styles may differ in the last
 * two alone: callout and subhead are both 14 on 22, with weights 600 and 400.
 */
export const typography = {
  heroTitle: textStyle(34, 41, '700', 0.37),
  largeTitle: textStyle(30, 34, '600', -0.75),
  title1: textStyle(28, 32, '600', -0.39),
  title2: textStyle(22, 28, '600', -0.33),
  title3: textStyle(18, 24, '600', -0.18),
  headline: textStyle(16, 24, '600', 0.08),
  body: textStyle(16, 24, '400', -0.08),
  callout: textStyle(14, 22, '600', 0.18),
  subhead: textStyle(14, 22, '400', 0.14),
  footnote: textStyle(14, 20, '500', 0.21),
  caption1: textStyle(12, 16, '400', 0),
  caption2: textStyle(11, 14, '400', 0.07),
} as const;

export const healthColors = {
  red: '#FF2D55',
  orange: '#FF9500',
  yellow: '#FFCC00',
  green: '#34C759',
  teal: '#30B0C7',
  blue: '#007AFF',
  indigo: '#5E5CE6',
  purple: '#AF52DE',
  pink: '#FF375F',
  gray: '#8E8E93',
} as const;

export const desktopChrome = {
  accent: '#0079B0',
  destructive: '#C93B4C',
  text: '#2E2E33',
  cardBorder: 'rgba(60,60,67,0.12)',
  controlDisabled: '#C7C7CC',
} as const;

/**
 * The fills are the same in both schemes; only the labels get lighter on dark. In the light scheme
 * a label equals its fill, so the two are changed together there.
 */
export const channelColors = {
  light: { care: { fill: '#005F8C', label: '#005F8C' }, family: { fill: '#00664F', label: '#00664F' } },
  dark: { care: { fill: '#005F8C', label: '#64B5F6' }, family: { fill: '#00664F', label: '#5FD4B8' } },
} as const;

/**
 * Fixed to the light text colour, #505050, in both schemes. The dark palette's text is white and
 * would not do as a ground for white digits.
 */
export const unreadCountFill = lightTheme.text;

/** Over a ground that is too light for white text. */
export const whiteTextShade = 'linear-gradient(rgba(0, 0, 0, 0.2), rgba(0, 0, 0, 0.2))';

/**
 * Platforms that ignore the shadow properties, such as Android for the offset and radius, use
 * elevation instead. The card in the common styles has its own shadow, black with radius 3, and
 * does not follow this one.
 */
export const cardShadow: ViewStyle = {
  shadowColor: lightTheme.text,
  shadowOffset: { width: 0, height: 1 },
  shadowOpacity: 0.04,
  shadowRadius: 2,
  elevation: 1,
};

/** Grows the pressable area of a small control by 8 on every side without moving it or its neighbours. */
export const tapTarget: ViewStyle = { padding: 8, margin: -8 };

/**
 * With a headline text, 24 high, the padding makes a button 24 + 2 * 14 = 52 high, so the minimum
 * of 48 counts only for lower content. The secondary button adds a border of 1 on each side and
 * comes to 54.
 */
const buttonBlock: ViewStyle = {
  borderRadius: borderRadius.md,
  paddingVertical: 14,
  alignItems: 'center',
  justifyContent: 'center',
  minHeight: 48,
};
const buttonTextBlock: TextStyle = { ...typography.headline, color: '#FFFFFF' };

/**
 * Built once, as the module loads, from the constants above, which therefore have to stand before
 * it. Its colours are those of the light palette; a screen that follows the dark scheme has to lay
 * its own over them. Where a text style is spread, the keys after it win: fieldHeader takes size
 * and line height from footnote but replaces its weight 500 with 600 and its letter spacing 0.21
 * with 0.5. The inset separator starts at 16 + 28 = 44.
 */
export const commonStyles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: lightTheme.background },
  card: {
    backgroundColor: lightTheme.surface,
    borderRadius: 18,
    padding: spacing.md,
    marginHorizontal: spacing.md,
    marginVertical: spacing.xs,
    shadowColor: '#000000',
    shadowOffset: { width: 0, height: 1 },
    shadowOpacity: 0.04,
    shadowRadius: 3,
    elevation: 1,
  },
  row: { flexDirection: 'row', alignItems: 'center' },
  separator: { height: StyleSheet.hairlineWidth, backgroundColor: lightTheme.separator },
  commentTextArea: { minHeight: 140, maxHeight: 260 },
  sectionTitle: {
    fontSize: 22,
    lineHeight: 28,
    fontWeight: '700',
    letterSpacing: 0.35,
    color: lightTheme.text,
  },
  sectionHeader: {
    ...typography.footnote,
    color: lightTheme.textSecondary,
    textTransform: 'uppercase',
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  fieldHeader: { ...typography.footnote, fontWeight: '600', textTransform: 'uppercase', letterSpacing: 0.5 },
  cardSectionHeader: {
    ...typography.caption1,
    textTransform: 'uppercase',
    letterSpacing: 0.5,
    marginBottom: spacing.xs,
    paddingHorizontal: spacing.md,
  },
  listSectionTitle: {
    ...typography.body,
    fontWeight: '700',
    paddingHorizontal: spacing.md,
    paddingTop: spacing.lg,
    paddingBottom: spacing.sm,
  },
  showAllLink: { ...typography.body, color: lightTheme.primary, fontWeight: '400' },
  insetGroupedSection: {
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    borderRadius: 14,
    backgroundColor: lightTheme.surface,
    overflow: 'hidden',
  },
  insetGroupedRow: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    minHeight: 44,
    backgroundColor: lightTheme.surface,
  },
  insetGroupedSeparator: {
    height: StyleSheet.hairlineWidth,
    backgroundColor: lightTheme.separator,
    marginLeft: spacing.md + 28,
  },
  heroBand: { backgroundColor: lightTheme.gradientStart },
  input: {
    backgroundColor: lightTheme.surface,
    borderRadius: borderRadius.sm,
    padding: spacing.md,
    fontSize: typography.body.fontSize,
    borderWidth: 1,
    borderColor: lightTheme.separatorLight,
  },
  button: { ...buttonBlock, backgroundColor: lightTheme.primary },
  buttonText: buttonTextBlock,
  secondaryButton: {
    ...buttonBlock,
    backgroundColor: 'transparent',
    borderWidth: 1,
    borderColor: lightTheme.border,
  },
  secondaryButtonText: { ...buttonTextBlock, color: lightTheme.text },
  destructiveButton: { ...buttonBlock, backgroundColor: lightTheme.error },
});

/** The colour with the given opacity; colours that are neither #rgb, #rrggbb, rgb() nor rgba() come back unchanged. */
export function withAlpha(color: string, alpha: number): string {
  // Clamped to the range from 0 to 1: an alpha of 2 gives 1, and -1 gives 0.
  const opacity = Math.min(1, Math.max(0, alpha));
  if (color.startsWith('#')) {
    const digits = color.slice(1);
    // The short form doubles each digit, so abc becomes aabbcc and then 170, 187, 204.
    const full = digits.length === 3 ? digits.replace(/./g, (digit) => digit + digit) : digits;
    // Forms with an alpha of their own, of four or eight digits, end here and keep that alpha.
    if (full.length !== 6) return color;
    const channels = [0, 2, 4].map((start) => Number.parseInt(full.slice(start, start + 2), 16));
    return `rgba(${channels.join(', ')}, ${opacity})`;
  }
  const inner = /^rgba?\((.*)\)$/.exec(color)?.[1];
  // A fourth part, the old alpha, is dropped: the new opacity replaces it and is not multiplied
  // with it. So rgba(60,60,67,0.18) with 0.5 becomes rgba(60, 60, 67, 0.5).
  const channels = inner
    ?.split(',')
    .slice(0, 3)
    .map((part) => part.trim());
  // A named colour has no match and thus no channels, and a form without commas yields one part
  // instead of three; both come back as they were.
  return channels?.length === 3 ? `rgba(${channels.join(', ')}, ${opacity})` : color;
}
