// The head of a section of an ABC observation: its letter, its title, whether it must be filled in, and its help.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { LetterBadge } from '../../../components/display/LetterBadge';
import { InfoIcon } from '../../../components/icons/statusIcons';
import { spacing, type ThemePalette, typography } from '../../../ground/theme/themeTokens';

export interface AbcSectionHeaderProps {
  /**
   * Null, undefined and an empty string all leave the badge out.
   */
  readonly badge?: string | null;
  readonly badgeColor?: string;
  readonly title: string;
  readonly tag?: string;
  /**
   * Affects only the colour of the tag. The word itself comes from tag, so the two must be chosen
   * to match.
   */
  readonly tagTone?: 'required' | 'optional';
  /**
   * The help button exists only when this is given.
   */
  readonly onHelp?: () => void;
  readonly theme: ThemePalette;
  /**
   * Also names the help button: "abc" gives "abc-help". Without it the button has no test id.
   */
  readonly testID?: string;
}

/**
 * The heading is one accessible element, read as title and tag: "Setting" with the tag "Required"
 * gives "Setting, Required", and without a tag just "Setting". The badge letter is not part of
 * that label. The help button stands outside the heading, so that it can be reached as a control
 * of its own.
 */
export function AbcSectionHeader(props: AbcSectionHeaderProps) {
  const { badge, badgeColor, title, tag, tagTone = 'optional', onHelp, theme, testID } = props;
  return (
    <View testID={testID} style={styles.row}>
      <View
        accessible
        accessibilityRole="header"
        accessibilityLabel={[title, tag].filter(Boolean).join(', ')}
        style={styles.heading}
      >
        {badge ? <LetterBadge letter={badge} theme={theme} color={badgeColor} /> : null}
        <Text style={[styles.title, { color: theme.text }]}>{title}</Text>
        {tag ? (
          <Text
            style={[
              styles.tag,
              { color: tagTone === 'required' ? theme.warningTextOnTint : theme.textTertiaryStronger },
            ]}
          >
            {tag}
          </Text>
        ) : null}
      </View>
      {onHelp ? (
        <Touchable
          accessibilityRole="button"
          accessibilityLabel={`About ${title}`}
          testID={testID && `${testID}-help`}
          hitSlop={spacing.sm}
          onPress={onHelp}
        >
          <InfoIcon size={18} color={theme.textTertiary} />
        </Touchable>
      ) : null}
    </View>
  );
}

/**
 * Heading and title may both shrink, so a long title wraps instead of pushing the help button out
 * of the row.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: spacing.sm },
  heading: { flexDirection: 'row', alignItems: 'center', flexShrink: 1, gap: spacing.sm },
  title: { ...typography.headline, fontWeight: '700', flexShrink: 1 },
  tag: { ...typography.caption1, fontWeight: '600' },
});
