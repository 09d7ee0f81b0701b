// The page header of the desktop layout: breadcrumb, back button, title with subtitle and chip, a centre slot,
// actions, and a row of tabs. Everything inside it is drawn in the toolbar's own colour scheme.
import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors, desktopChrome, lightTheme, tapTarget } from '../../ground/theme/themeTokens';
import { type ColorScheme, useChromeScheme } from '../../stores/useAppearanceStore';
import { Touchable } from '../buttons/Touchable';
import { LinearGradient } from '../display/LinearGradient';
import { Icon } from '../icons/Icon';
import { useTitleFocus } from '../page/useTitleFocus';
import { useTopInset } from '../page/windowControlsInset';
import { ToolbarSchemeContext, TwoRowToolbarContext } from './toolbarContext';

export interface DesktopPageToolbarProps {
  readonly title: string;
  readonly subtitle?: string;
  /**
   * The link shows the parent's label; the toolbar adds its own title after it.
   */
  readonly breadcrumb?: { readonly parentLabel: string; readonly onParentPress: () => void };
  readonly onBack?: () => void;
  /**
   * Its place depends on the variant: after the title block in bar, beside the title in
   * pageHeader, below the subtitle in twoRow.
   */
  readonly chip?: ReactNode;
  /**
   * Stands between title and actions, except in twoRow, where it joins the actions at the right.
   */
  readonly center?: ReactNode;
  /** A function is told whether the title row is too narrow for the full set of controls. */
  readonly actions?: ReactNode | ((collapsed: boolean) => ReactNode);
  readonly tabs?: ReactNode;
  /**
   * Heeded by the bar variant only; the other two are light whatever is passed.
   */
  readonly scheme?: ColorScheme;
  /**
   * Limits the title and the subtitle; the breadcrumb does not receive it.
   */
  readonly maxFontSizeMultiplier?: number;
  readonly variant?: 'bar' | 'pageHeader' | 'twoRow';
}

/** The parts of the toolbar, ready to be laid out by a variant. */
interface ToolbarParts extends DesktopPageToolbarProps {
  /**
   * The scheme after the variant's rule has been applied, so the parts never look at the scheme
   * prop.
   */
  readonly dark: boolean;
  /**
   * The result of actions, already called if it was a function.
   */
  readonly actionControls: ReactNode;
  /**
   * Reports the measured width of the title row back to DesktopPageToolbar, which decides from it
   * whether the actions collapse.
   */
  readonly onRowWidth: (width: number) => void;
}

/**
 * Compared with the title row, not the window, and strictly: 900 still gets the full set, 899 the
 * collapsed one. With 20 of padding on each side, a toolbar 940 wide has a row of 900.
 */
const COLLAPSE_BELOW_WIDTH = 900;
/**
 * Used for the button and for the indent of the tabs in twoRow, so that the two move together.
 */
const BACK_BUTTON_SIZE = 28;
const TWO_ROW_BACK_GAP = 6;

/**
 * Settles the scheme and the actions once, then hands everything on as parts to the layout of the
 * variant. The title row measures itself and calls onRowWidth, which renders the toolbar again
 * with the matching set of actions. The row takes its width from the toolbar and not from its
 * content, so collapsing does not change the measurement and cannot set off a loop.
 */
export function DesktopPageToolbar(props: DesktopPageToolbarProps) {
  const { variant = 'bar', actions } = props;
  const chromeScheme = useChromeScheme();
  // Only the bar can be dark: an explicit scheme wins, then the chrome scheme applies. The hook is
  // called for all variants, as hooks may not be conditional.
  const scheme = variant === 'bar' ? (props.scheme ?? chromeScheme) : 'light';
  // Infinity is not below 900, so the full set is drawn until the first layout has been measured.
  // A narrow row collapses right after that.
  const [rowWidth, setRowWidth] = useState(Number.POSITIVE_INFINITY);
  const paddingTop = useTopInset();
  const parts: ToolbarParts = {
    ...props,
    dark: scheme === 'dark',
    actionControls: typeof actions === 'function' ? actions(rowWidth < COLLAPSE_BELOW_WIDTH) : actions,
    onRowWidth: setRowWidth,
  };
  // Carries the settled scheme to the elements that callers pass in, such as buttons and tabs,
  // which get no scheme prop from here. The actions function itself runs above this provider; only
  // the elements it returns are inside.
  return (
    <ToolbarSchemeContext.Provider value={scheme}>
      {variant === 'twoRow' ? (
        <TwoRowToolbar {...parts} paddingTop={paddingTop} />
      ) : (
        <View
          testID="desktop-page-toolbar"
          style={[
            styles.inset,
            { paddingTop },
            variant === 'bar' && (parts.dark ? styles.darkBar : styles.bar),
          ]}
        >
          <Breadcrumb {...parts} />
          <TitleRow {...parts} />
          {props.tabs ? (
            <View role="tablist" style={styles.tabs}>
              {props.tabs}
            </View>
          ) : null}
        </View>
      )}
    </ToolbarSchemeContext.Provider>
  );
}

/**
 * Lays out the row for bar and pageHeader. With a subtitle the row may grow beyond 54, without one
 * it is exactly 54 high. If a centre is given, the title block stops shrinking and the centre
 * yields the space instead. With a breadcrumb the row itself lets presses through to what lies
 * beneath, while its children still receive theirs.
 */
function TitleRow(parts: ToolbarParts) {
  // The parts hold the variant as the caller gave it, possibly undefined, so the default is needed
  // again. Without it, a toolbar with no variant would lose its chip, which is drawn only for
  // 'bar' or 'pageHeader'.
  const { variant = 'bar', chip, center, actionControls, subtitle, breadcrumb, onRowWidth } = parts;
  return (
    <View
      testID="page-toolbar-top-row"
      onLayout={(event) => onRowWidth(event.nativeEvent.layout.width)}
      style={[
        styles.titleRow,
        subtitle ? styles.titleRowWithSubtitle : styles.plainTitleRow,
        breadcrumb && styles.seeThrough,
      ]}
    >
      <BackButton {...parts} />
      <View style={[styles.titleBlock, center ? styles.wholeTitle : null]}>
        {variant === 'pageHeader' ? (
          <View testID="page-toolbar-title-row" style={styles.pageHeaderTitle}>
            <Title {...parts} style={styles.pageTitle} />
            {chip ? <View>{chip}</View> : null}
          </View>
        ) : (
          <Title {...parts} style={styles.barTitle} />
        )}
        <Subtitle {...parts} />
      </View>
      {variant === 'bar' && chip ? <View>{chip}</View> : null}
      {center ? <View style={styles.center}>{center}</View> : null}
      <View style={styles.actions}>{actionControls}</View>
    </View>
  );
}

/**
 * The top inset is padding inside the gradient, so the colour reaches up to the edge while the
 * content starts below it. Only the tabs are wrapped in TwoRowToolbarContext, which tells them
 * that they stand in this variant.
 */
function TwoRowToolbar({ paddingTop, ...parts }: ToolbarParts & { readonly paddingTop: number }) {
  const { onBack, chip, center, tabs, onRowWidth } = parts;
  // The tab row is indented to follow the title: with a back button by 28 + 6 - 2 = 32, without
  // one by -2. The 6 is also the gap of the title row, so both have to come from the same
  // constant.
  return (
    <View testID="desktop-page-toolbar">
      <LinearGradient
        testID="page-toolbar-gradient"
        colors={[lightTheme.gradientStart, lightTheme.gradientEnd]}
        start={{ x: 0, y: 0.5 }}
        end={{ x: 1, y: 0.5 }}
        style={[styles.inset, { paddingTop }]}
      >
        <Breadcrumb {...parts} />
        <View
          testID="page-toolbar-top-row"
          onLayout={(event) => onRowWidth(event.nativeEvent.layout.width)}
          style={[styles.titleRow, styles.twoRowTitleRow, parts.breadcrumb && styles.seeThrough]}
        >
          <BackButton {...parts} />
          <View testID="page-toolbar-two-row-title" style={styles.twoRowTitleBlock}>
            <Title {...parts} style={styles.twoRowTitle} />
            <Subtitle {...parts} />
            {chip}
          </View>
          <View testID="page-toolbar-actions" style={styles.actions}>
            {center}
            {parts.actionControls}
          </View>
        </View>
        {tabs ? (
          <TwoRowToolbarContext.Provider value={true}>
            <View
              role="tablist"
              testID="page-toolbar-tab-row"
              style={[styles.tabs, { marginLeft: (onBack ? BACK_BUTTON_SIZE + TWO_ROW_BACK_GAP : 0) - 2 }]}
            >
              {tabs}
            </View>
          </TwoRowToolbarContext.Provider>
        ) : null}
      </LinearGradient>
    </View>
  );
}

/**
 * The title after the arrow is hidden from assistive technology, since the heading below already
 * announces it. Only the parent's label can be pressed.
 */
function Breadcrumb({ breadcrumb, title, dark }: ToolbarParts) {
  if (!breadcrumb) return null;
  const linkColor = dark ? colors.dark.primaryLight : lightTheme.primaryTextStrong;
  const color = dark ? colors.dark.textSecondary : lightTheme.textSecondary;
  return (
    <View testID="page-toolbar-breadcrumb" style={styles.breadcrumb}>
      <Touchable
        accessibilityRole="link"
        accessibilityLabel={breadcrumb.parentLabel}
        onPress={breadcrumb.onParentPress}
        style={tapTarget}
      >
        <Text numberOfLines={1} style={[styles.small, { color: linkColor }]}>
          {breadcrumb.parentLabel}
        </Text>
      </Touchable>
      <Text aria-hidden numberOfLines={1} style={[styles.small, styles.breadcrumbTitle, { color }]}>
        {`› ${title}`}
      </Text>
    </View>
  );
}

/**
 * Takes no space without onBack, so the title moves to the left edge. The 28 square asks for 8
 * more on each side as hit area, which makes 44.
 */
function BackButton({ onBack }: ToolbarParts) {
  if (!onBack) return null;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel="Go back"
      dataSet={{ goesBack: 'true' }}
      hitSlop={8}
      onPress={onBack}
      style={styles.back}
    >
      <Icon name="chevron-back" size={20} color={lightTheme.primary} />
    </Touchable>
  );
}

/**
 * The style is set apart from the other parts because each variant has its own type size. The
 * hook's props are spread first, so the role, the line limit and the style given after them win if
 * both set one.
 */
function Title({ title, dark, maxFontSizeMultiplier, style }: ToolbarParts & { readonly style: object }) {
  return (
    <Text
      {...useTitleFocus()}
      accessibilityRole="header"
      numberOfLines={1}
      maxFontSizeMultiplier={maxFontSizeMultiplier}
      style={[style, { color: dark ? colors.dark.text : desktopChrome.text }]}
    >
      {title}
    </Text>
  );
}

/**
 * An empty string counts as no subtitle. TitleRow tests the same way, so its height rule and this
 * text agree.
 */
function Subtitle({ subtitle, dark, maxFontSizeMultiplier }: ToolbarParts) {
  if (!subtitle) return null;
  return (
    <Text
      numberOfLines={1}
      maxFontSizeMultiplier={maxFontSizeMultiplier}
      style={[styles.small, { color: colors[dark ? 'dark' : 'light'].textSecondary }]}
    >
      {subtitle}
    </Text>
  );
}

/**
 * Space in a title row is shared by these rules: the title blocks shrink, with minWidth 0 so that
 * a long title is cut to one line instead of pushing the rest out. The actions do not shrink, and
 * their automatic left margin holds them at the right end even when no centre is given.
 */
const styles = StyleSheet.create({
  inset: { paddingHorizontal: 20 },
  bar: {
    backgroundColor: lightTheme.surface,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: lightTheme.separator,
  },
  darkBar: {
    backgroundColor: colors.dark.surface,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.dark.separator,
  },
  breadcrumb: { flexDirection: 'row', alignItems: 'center', gap: 4, paddingTop: 8 },
  breadcrumbTitle: { flexShrink: 1 },
  small: { fontSize: 12, lineHeight: 16 },
  titleRow: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  plainTitleRow: { height: 54 },
  titleRowWithSubtitle: { minHeight: 54, paddingVertical: 4 },
  twoRowTitleRow: { gap: TWO_ROW_BACK_GAP, minHeight: 54, paddingTop: 6, paddingBottom: 10 },
  // The widened hit area of the breadcrumb link above reaches into this row.
  seeThrough: { pointerEvents: 'box-none' },
  titleBlock: { flexShrink: 1, minWidth: 0 },
  // What stands in the centre gives way instead.
  wholeTitle: { flexShrink: 0 },
  twoRowTitleBlock: { flexShrink: 1, minWidth: 0, alignItems: 'flex-start', gap: 2 },
  pageHeaderTitle: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  barTitle: { fontSize: 18, lineHeight: 24, fontWeight: '600', letterSpacing: -0.18 },
  pageTitle: { fontSize: 26, lineHeight: 32, fontWeight: '700', letterSpacing: -0.4, flexShrink: 1 },
  twoRowTitle: { fontSize: 20, lineHeight: 26, fontWeight: '700', letterSpacing: -0.3 },
  center: { flexShrink: 1, minWidth: 0, marginLeft: -4 },
  actions: { flexDirection: 'row', alignItems: 'center', gap: 8, marginLeft: 'auto', flexShrink: 0 },
  back: { width: BACK_BUTTON_SIZE, height: BACK_BUTTON_SIZE, alignItems: 'center', justifyContent: 'center' },
  tabs: { flexDirection: 'row', gap: 26 },
});
