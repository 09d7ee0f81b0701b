// The header of the compact layout and of modal pages: back button or leading action, title, trailing actions, and
// what a screen puts below them.
import { type ReactNode, useState } from 'react';
import {
  type LayoutChangeEvent,
  StatusBar,
  type StyleProp,
  StyleSheet,
  Text,
  View,
  type ViewStyle,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { EDGE_TO_EDGE } from '../../ground/theme/edgeToEdge';
import { colors, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { useAppColorScheme } from '../../stores/useAppearanceStore';
import { Touchable } from '../buttons/Touchable';
import { Icon } from '../icons/Icon';
import { useTitleFocus } from '../page/useTitleFocus';
import { useWindowControlsInset } from '../page/windowControlsInset';
import { type HeaderAction, HeaderActionButton } from './HeaderActionButton';

/**
 * `title` is drawn once, either in the row or, with `largeTitle`, below it, and `testID` goes to
 * whichever of the two is drawn.
 */
export interface ScreenHeaderProps {
  readonly title?: string;
  readonly largeTitle?: boolean;
  /**
   * Wins over `leadingAction`: when both are set, only the back button is drawn.
   */
  readonly onBack?: () => void;
  readonly backLabel?: string;
  readonly leadingAction?: HeaderAction;
  readonly trailingActions?: readonly HeaderAction[];
  readonly flat?: boolean;
  readonly wrapperStyle?: StyleProp<ViewStyle>;
  readonly style?: StyleProp<ViewStyle>;
  readonly children?: ReactNode;
  /**
   * Halves the space above and below the content from 8 to 4.
   */
  readonly compact?: boolean;
  readonly titleLeft?: boolean;
  readonly subtitle?: string;
  /**
   * On unless it is set to false; a caller that has already kept clear of the safe area turns it
   * off.
   */
  readonly applyTopInset?: boolean;
  readonly testID?: string;
  readonly maxFontSizeMultiplier?: number;
}

/**
 * Used in three places that must agree: the smallest width of both sides, the width assumed before
 * the first layout, and the indent of a subtitle under a left title.
 */
const MIN_SIDE_WIDTH = 60;

/**
 * Stacks the row, the large title, the subtitle and the children. All props are handed on to
 * `HeaderRow`, which leaves out the title when `largeTitle` is set; a change to that condition has
 * to be made in both places, or the title shows twice or not at all.
 */
export function ScreenHeader(props: ScreenHeaderProps) {
  const { title, largeTitle = false, flat = false, subtitle, maxFontSizeMultiplier, testID } = props;
  const scheme = useAppColorScheme();
  const palette = colors[scheme];
  const gap = props.compact ? 4 : 8;
  const paddingTop = useSpaceAbove(gap, props.applyTopInset ?? true);
  // `wrapperStyle` comes after this on the outer view and can replace the colour, while `style`
  // comes after the padding on the inner view and can replace that.
  const background = { backgroundColor: flat ? palette.surface : palette.background };
  return (
    <View dataSet={EDGE_TO_EDGE} style={[background, props.wrapperStyle]}>
      <StatusBar
        barStyle={scheme === 'dark' ? 'light-content' : 'dark-content'}
        backgroundColor="transparent"
        translucent
      />
      <View style={[styles.container, { paddingTop, paddingBottom: gap }, props.style]}>
        <HeaderRow {...props} palette={palette} />
        {largeTitle && title ? (
          <Text
            testID={testID}
            accessibilityRole="header"
            numberOfLines={1}
            maxFontSizeMultiplier={maxFontSizeMultiplier}
            style={[styles.largeTitle, { color: palette.text }]}
          >
            {title}
          </Text>
        ) : null}
        {subtitle ? (
          <Text
            numberOfLines={1}
            maxFontSizeMultiplier={maxFontSizeMultiplier}
            style={[
              styles.subtitle,
              (largeTitle || props.titleLeft) && styles.leftSubtitle,
              props.titleLeft && (props.onBack || props.leadingAction) && styles.indentedSubtitle,
              { color: palette.textSecondary },
            ]}
          >
            {subtitle}
          </Text>
        ) : null}
        {props.children}
      </View>
    </View>
  );
}

/**
 * With the inset, the larger of the two distances is enough: a top inset of 47 with a gap of 8 and
 * no window controls gives 55, and no inset with controls of 28 gives max(8, 28) = 28. Without the
 * inset the gap is added to the controls' space, so the same controls give 8 + 28 = 36.
 */
function useSpaceAbove(gap: number, applyTopInset: boolean): number {
  const { top } = useSafeAreaInsets();
  const controlsInset = useWindowControlsInset();
  return applyTopInset ? Math.max(top + gap, controlsInset) : gap + controlsInset;
}

interface HeaderRowProps extends ScreenHeaderProps {
  readonly palette: ThemePalette;
}

/**
 * Centres the title in the whole row, not just between its neighbours. Both sides are measured,
 * and a spacer next to the narrower one makes up the difference: with 60 at the left and 100 at
 * the right, the left spacer is 40 and the right one 0, so the title has 100 on either side.
 */
function HeaderRow(props: HeaderRowProps) {
  const {
    title,
    titleLeft = false,
    onBack,
    leadingAction,
    trailingActions,
    maxFontSizeMultiplier,
    palette,
  } = props;
  // Starting both at the minimum makes the spacers 0 until `onLayout` reports real widths, so a
  // header whose sides stay at the minimum does not shift after its first layout.
  const [leftWidth, setLeftWidth] = useState(MIN_SIDE_WIDTH);
  const [rightWidth, setRightWidth] = useState(MIN_SIDE_WIDTH);
  const widest = Math.max(leftWidth, rightWidth);
  // A centred title needs the left side even when it is empty, as a counterweight to the trailing
  // one. A left title drops an empty left side and both spacers, and so starts at the edge of the
  // row.
  const centred = !titleLeft;
  // With a large title the row has none, and an empty flexible view takes its place to keep the
  // trailing actions at the right.
  const rowTitle = props.largeTitle ? undefined : title;
  const titleFocus = useTitleFocus();
  return (
    <View style={styles.row}>
      {onBack || leadingAction || centred ? (
        <View style={styles.side} onLayout={reportWidth(setLeftWidth)}>
          {onBack ? (
            <BackButton {...props} onBack={onBack} />
          ) : leadingAction ? (
            <HeaderActionButton
              action={leadingAction}
              isLeading
              maxFontSizeMultiplier={maxFontSizeMultiplier}
            />
          ) : null}
        </View>
      ) : null}
      {centred ? <View style={[styles.spacer, { width: widest - leftWidth }]} /> : null}
      {rowTitle ? (
        <Text
          {...titleFocus}
          testID={props.testID}
          accessibilityRole="header"
          numberOfLines={1}
          maxFontSizeMultiplier={maxFontSizeMultiplier}
          style={[centred ? styles.centredTitle : styles.leftTitle, { color: palette.text }]}
        >
          {rowTitle}
        </Text>
      ) : (
        <View style={styles.emptyTitle} />
      )}
      {centred ? <View style={[styles.spacer, { width: widest - rightWidth }]} /> : null}
      <View style={[styles.side, styles.trailing]} onLayout={reportWidth(setRightWidth)}>
        {trailingActions?.map((action, index) => (
          <HeaderActionButton
            key={action.testID ?? action.label ?? action.text ?? index}
            action={action}
            maxFontSizeMultiplier={maxFontSizeMultiplier}
          />
        ))}
      </View>
    </View>
  );
}

/**
 * `backLabel` is both drawn and spoken; without it only the chevron shows and "Back" is spoken.
 * `HeaderRow` passes `onBack` again after spreading its props because it has checked there that it
 * is set.
 */
function BackButton({ onBack, backLabel, maxFontSizeMultiplier, palette }: HeaderRowProps) {
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={backLabel ?? 'Back'}
      dataSet={{ goesBack: 'true' }}
      hitSlop={8}
      onPress={onBack}
      style={styles.back}
    >
      <Icon name="chevron-back" size={24} color={palette.primaryTextStrong} />
      {backLabel ? (
        <Text
          numberOfLines={1}
          maxFontSizeMultiplier={maxFontSizeMultiplier}
          style={[styles.backLabel, { color: palette.primaryTextStrong }]}
        >
          {backLabel}
        </Text>
      ) : null}
    </Touchable>
  );
}

/**
 * Makes the layout handler for one side. The sides neither grow nor shrink, so the spacers that
 * follow from a reported width do not change that width again, and the measuring settles.
 */
function reportWidth(setWidth: (width: number) => void) {
  return (event: LayoutChangeEvent) => setWidth(event.nativeEvent.layout.width);
}

/**
 * `side` must not shrink, since the centring relies on its measured width. `centredTitle` starts
 * from a basis of 0 and grows into what sides and spacers leave, so a long title is cut to one
 * line instead of pushing the actions out.
 */
const styles = StyleSheet.create({
  container: { paddingHorizontal: spacing.md },
  row: { flexDirection: 'row', alignItems: 'center', minHeight: 44 },
  side: { minWidth: MIN_SIDE_WIDTH, flexDirection: 'row', alignItems: 'center', flexShrink: 0 },
  trailing: { justifyContent: 'flex-end' },
  // Gives way long before the title has to.
  spacer: { flexShrink: 1000 },
  centredTitle: { ...typography.headline, flexGrow: 1, flexShrink: 1, flexBasis: 0, textAlign: 'center' },
  leftTitle: { ...typography.title1, flex: 1 },
  emptyTitle: { flex: 1 },
  largeTitle: { ...typography.heroTitle, marginTop: 8 },
  subtitle: { ...typography.footnote, textAlign: 'center', marginTop: -8, marginBottom: 4 },
  // Under a title at the left it would overlap it, or seem to belong to nothing.
  leftSubtitle: { textAlign: 'left', marginTop: 0 },
  indentedSubtitle: { marginLeft: MIN_SIDE_WIDTH },
  back: { flexDirection: 'row', alignItems: 'center', marginLeft: -4 },
  backLabel: { ...typography.callout, fontWeight: '400' },
});
