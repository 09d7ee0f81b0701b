// A header that opens and closes the content under it. A section given `expanded` shows what its caller says and only
// reports presses.
import { type ReactNode, useState } from 'react';
import { type StyleProp, StyleSheet, Text, type TextStyle, View, type ViewStyle } from 'react-native';
import { typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { usePalette } from '../hooks/usePalette';
import { Icon } from '../icons/Icon';
import { animateNextLayout } from '../page/animateNextLayout';

export interface CollapsibleSectionProps {
  readonly title: string;
  readonly titleStyle?: StyleProp<TextStyle>;
  /**
   * Goes to whichever row is outermost: the one that holds `leading`, or else the header itself.
   */
  readonly headerRowStyle?: StyleProp<ViewStyle>;
  readonly chevronColor?: string;
  /**
   * Read on the first render only; changing it later neither opens nor closes the section.
   */
  readonly initiallyExpanded?: boolean;
  readonly expanded?: boolean;
  /**
   * Receives the state the press asks for, not the one still shown.
   */
  readonly onToggle?: (expanded: boolean) => void;
  readonly titleAccessory?: ReactNode;
  /** Announces the title as a heading. */
  readonly titleIsHeading?: boolean;
  /**
   * Stands beside the toggle and not inside it, so a control placed here keeps its own presses.
   */
  readonly leading?: ReactNode;
  readonly children?: ReactNode;
}

export function CollapsibleSection(props: CollapsibleSectionProps) {
  const { leading, headerRowStyle, initiallyExpanded = true, children } = props;
  const [ownExpanded, setOwnExpanded] = useState(initiallyExpanded);
  // Only null and undefined fall back to the section's own state; a given `false` keeps it closed.
  const expanded = props.expanded ?? ownExpanded;
  // The animation is requested before the changes that cause the new layout. The own state is
  // written even when the caller controls the section: with `expanded` false, a press stores true
  // and reports true, yet the content stays closed until the caller passes true.
  const toggle = () => {
    animateNextLayout();
    setOwnExpanded(!expanded);
    props.onToggle?.(!expanded);
  };
  // The computed `expanded` must follow the spread, which may carry undefined. With a `leading`
  // element the row style is withheld here, since the outer row already has it and it would apply
  // twice.
  const header = (
    <SectionToggle
      {...props}
      headerRowStyle={leading ? undefined : headerRowStyle}
      expanded={expanded}
      toggle={toggle}
    />
  );
  return (
    <View>
      {leading ? (
        <View style={[styles.leadingRow, headerRowStyle]}>
          {leading}
          <View style={styles.besideLeading}>{header}</View>
        </View>
      ) : (
        header
      )}
      {expanded ? children : null}
    </View>
  );
}

interface SectionToggleProps extends CollapsibleSectionProps {
  readonly expanded: boolean;
  readonly toggle: () => void;
}

function SectionToggle({ expanded, toggle, title, titleIsHeading = false, ...props }: SectionToggleProps) {
  const palette = usePalette();
  // Used by the heading variant alone, where the pressed element isn't the one that has to dim.
  const [pressed, setPressed] = useState(false);
  const accessibility = {
    accessibilityRole: 'button' as const,
    accessibilityLabel: `${title} section, ${expanded ? 'expanded' : 'collapsed'}`,
    accessibilityHint: `Tap to ${expanded ? 'collapse' : 'expand'} this section`,
    accessibilityState: { expanded },
    'aria-expanded': expanded,
  };
  const content = (
    <>
      <View style={styles.titleBlock}>
        <Text
          accessibilityRole={titleIsHeading ? 'header' : undefined}
          aria-level={titleIsHeading ? 2 : undefined}
          style={[typography.headline, { color: palette.text }, props.titleStyle]}
        >
          {title}
        </Text>
        {props.titleAccessory}
      </View>
      <Icon
        name={expanded ? 'chevron-up' : 'chevron-down'}
        size={20}
        color={props.chevronColor ?? palette.textSecondary}
      />
    </>
  );
  // Without a heading the whole row is the button, and Touchable dims it by itself.
  if (!titleIsHeading) {
    return (
      <Touchable
        {...accessibility}
        activeOpacity={0.7}
        onPress={toggle}
        style={[styles.header, props.headerRowStyle]}
      >
        {content}
      </Touchable>
    );
  }
  // A button hides the roles of what it contains from screen readers, so a heading inside one
  // would be lost. Here the button is an empty layer placed after the content and stretched over
  // the row, which also puts it above `titleAccessory`. Having nothing visible to dim, it reports
  // its presses to the row, which takes the same opacity of 0.7 as the other variant.
  return (
    <View style={[styles.header, props.headerRowStyle, pressed && styles.pressed]}>
      {content}
      <Touchable
        {...accessibility}
        activeOpacity={1}
        onPress={toggle}
        onPressIn={() => setPressed(true)}
        onPressOut={() => setPressed(false)}
        style={StyleSheet.absoluteFill}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  titleBlock: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 8 },
  leadingRow: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  besideLeading: { flex: 1 },
  pressed: { opacity: 0.7 },
});
