// The collapsible card of the session forms.
import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { cardShadow, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { RequiredMark } from '../fields/RequiredMark';
import { usePalette } from '../hooks/usePalette';
import { Icon } from '../icons/Icon';
import { animateNextLayout } from '../page/animateNextLayout';
import { useIsDesktop } from '../page/layoutHooks';

export interface ExpandableSectionProps {
  readonly title: string;
  /**
   * Shown only while the section is open.
   */
  readonly subtitle?: string;
  readonly children?: ReactNode;
  /**
   * Read on the first render only. Closed is the default here, whereas CollapsibleSection starts
   * open.
   */
  readonly initiallyExpanded?: boolean;
  /** Given, the section follows it instead of its own state. */
  readonly expanded?: boolean;
  /**
   * Called with the state the press asks for; a caller that passes `expanded` has to hand that
   * value back for the section to move.
   */
  readonly onToggle?: (expanded: boolean) => void;
  /** Without the frame of a card, for a section inside another one. */
  readonly flush?: boolean;
  readonly titleAccessory?: ReactNode;
  readonly required?: boolean;
}

/**
 * Holds the open state and the frame, while Header draws the row and calls `toggle`. Closed
 * content is unmounted, so state kept inside the children is lost on closing unless it lives
 * further up.
 */
export function ExpandableSection(props: ExpandableSectionProps) {
  const { title, initiallyExpanded = false, flush = false, onToggle, children } = props;
  const palette = usePalette();
  const [ownExpanded, setOwnExpanded] = useState(initiallyExpanded);
  // A given value wins, `false` included; the own state counts only when the caller passes none.
  const expanded = props.expanded ?? ownExpanded;
  // The target is worked out from the state on screen, so a controlled section whose caller
  // ignores the call reports the same value again on the next press. The own state is written in
  // either case.
  const toggle = () => {
    animateNextLayout();
    setOwnExpanded(!expanded);
    onToggle?.(!expanded);
  };
  // The test ID contains the title, so two sections with one title can't be told apart by it.
  return (
    <View
      testID={`expandable-section-${title}`}
      style={flush ? null : [styles.card, { backgroundColor: palette.surface }]}
    >
      <Header {...props} expanded={expanded} toggle={toggle} palette={palette} />
      {expanded ? children : null}
    </View>
  );
}

/**
 * Makes `expanded` required: Header gets the settled value and never has to choose between the
 * caller's and the section's own.
 */
interface HeaderProps extends ExpandableSectionProps {
  readonly expanded: boolean;
  readonly toggle: () => void;
  readonly palette: ThemePalette;
}

function Header({
  title,
  subtitle,
  flush,
  required,
  titleAccessory,
  expanded,
  toggle,
  palette,
}: HeaderProps) {
  const isDesktop = useIsDesktop();
  // The whole row reacts to a press but is taken out of the focus order and the accessibility tree
  // as an element of its own. The chevron inside is the one button that is announced, with the
  // title in its label; without these two flags the same action would be offered twice.
  return (
    <Touchable
      accessible={false}
      focusable={false}
      activeOpacity={0.7}
      onPress={toggle}
      style={[styles.header, isDesktop && styles.desktopHeader, flush && styles.flushHeader]}
    >
      <View style={styles.texts}>
        <View style={styles.titleRow}>
          <Text style={[styles.title, isDesktop && styles.desktopTitle, { color: palette.text }]}>
            {title}
          </Text>
          {required ? <RequiredMark /> : null}
          {titleAccessory}
        </View>
        {subtitle && expanded ? (
          <Text
            style={[styles.subtitle, isDesktop && styles.desktopSubtitle, { color: palette.textSecondary }]}
          >
            {subtitle}
          </Text>
        ) : null}
      </View>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={`${expanded ? 'Collapse' : 'Expand'} ${title} section`}
        accessibilityState={{ expanded }}
        onPress={toggle}
        style={styles.chevron}
      >
        <Icon
          name={expanded ? 'chevron-up' : 'chevron-down'}
          size={isDesktop ? 18 : 24}
          color={palette.statusInProgress}
        />
      </Touchable>
    </Touchable>
  );
}

/**
 * The desktop and flush entries only work because they come later in the style arrays than the
 * entries they override. The chevron keeps a press area of 44 by 44 around a glyph of 18 or 24, so
 * even with a desktop padding of 2 above and below, the header is at least 48 high. In `texts`,
 * the zero minimum width lets a long title shrink and wrap instead of pushing the chevron out of
 * the row.
 */
const styles = StyleSheet.create({
  card: { ...cardShadow, marginHorizontal: spacing.md, marginVertical: spacing.xs, borderRadius: 14 },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: spacing.md,
    paddingVertical: spacing.sm,
  },
  desktopHeader: { paddingVertical: 2 },
  flushHeader: { paddingLeft: 0 },
  texts: { flex: 1, minWidth: 0, paddingVertical: spacing.sm },
  titleRow: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  title: { ...typography.headline, flexShrink: 1 },
  desktopTitle: { fontSize: 13.5, lineHeight: 20 },
  subtitle: typography.subhead,
  desktopSubtitle: { fontSize: 11.5, lineHeight: 16 },
  chevron: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
