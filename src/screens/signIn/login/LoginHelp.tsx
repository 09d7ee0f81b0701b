// Answers to what newcomers ask most about signing in, behind a line that opens them.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';

/**
 * A stretch of text in one weight. Runs are joined without separators, so the spaces around a bold
 * word belong to the plain runs beside it.
 */
interface TextRun {
  readonly text: string;
  readonly bold?: boolean;
}

const plain = (text: string): TextRun => ({ text });
const bold = (text: string): TextRun => ({ text, bold: true });

/**
 * The first run of each item serves as that item's React key, and each run's text as its key
 * within the item. A new item therefore needs an opening of its own, and no text may occur twice
 * inside one item: two runs of ", " would clash. "Create Account" and "Sign In" repeat the button
 * labels of `LoginScreen`, so they need to change together.
 */
export const LOGIN_HELP_ITEMS: readonly (readonly TextRun[])[] = [
  [
    plain('First time here? Tap '),
    bold('Create Account'),
    plain(' above. We’ll email you a link — tap it, then come back here and tap '),
    bold('Sign In'),
    plain('. Can’t find the email? Check Junk or Spam.'),
  ],
  [
    plain('Coming from the older Vima app? Your old sign-in doesn’t carry over — tap '),
    bold('Create Account'),
    plain(' to make a new one with the same work email.'),
  ],
  [
    plain('Rather not set a password? Use '),
    bold('Google'),
    plain(', '),
    bold('Microsoft'),
    plain(' or '),
    bold('Apple'),
    plain(' instead — just pick the account with that same work email.'),
  ],
  [plain('No invite code needed. Your work email gets you in the door.')],
  [
    plain('Sharing this device? '),
    bold('Sign in with your own account'),
    plain(
      '. Accounts already on it are put away, not deleted, and come back when that person signs in here again.',
    ),
  ],
];

const QUESTION = 'Need a hand signing in?';

/**
 * Starts closed on each mount, as the state lives only in this component. The answers are not
 * rendered at all while closed, and `isExpanded` drives the chevron and the accessibility state
 * along with them.
 */
export function LoginHelp() {
  const [isExpanded, setIsExpanded] = useState(false);
  const palette = usePalette();
  return (
    <View style={styles.block}>
      <Touchable
        testID="login-help-toggle"
        accessibilityRole="button"
        accessibilityLabel={QUESTION}
        accessibilityHint="Double tap to show help for signing in"
        accessibilityState={{ expanded: isExpanded }}
        onPress={() => setIsExpanded(!isExpanded)}
        style={styles.toggle}
      >
        <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>{QUESTION}</Text>
        <Icon name={isExpanded ? 'chevron-up' : 'chevron-down'} size={16} color={palette.primaryTextStrong} />
      </Touchable>
      {isExpanded ? (
        <View testID="login-help-body" role="list" style={styles.list}>
          {LOGIN_HELP_ITEMS.map((runs) => (
            <HelpItem key={runs[0]?.text} runs={runs} />
          ))}
        </View>
      ) : null}
    </View>
  );
}

/**
 * The runs are Text elements nested in one Text, which lets bold words flow and wrap inside the
 * sentence. Separate siblings in the row would be laid out as columns.
 */
function HelpItem({ runs }: { readonly runs: readonly TextRun[] }) {
  const palette = usePalette();
  // An array used inside another array below; React Native flattens nested styles, with later
  // entries winning.
  const style = [typography.subhead, { color: palette.textSecondary }];
  return (
    <View role="listitem" style={styles.item}>
      <Text style={style}>•</Text>
      <Text style={[style, styles.itemText]}>
        {runs.map(({ text, bold: isBold }) => (
          <Text key={text} style={isBold && styles.bold}>
            {text}
          </Text>
        ))}
      </Text>
    </View>
  );
}

/**
 * `block` centres its children, so `list` must stretch itself to get the full width. `itemText`
 * takes what the bullet leaves, which makes long answers wrap beside it.
 */
const styles = StyleSheet.create({
  block: { alignItems: 'center', marginTop: spacing.md },
  toggle: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    minHeight: 44,
    paddingHorizontal: spacing.md,
  },
  list: { alignSelf: 'stretch', gap: spacing.sm },
  item: { flexDirection: 'row', gap: spacing.sm },
  itemText: { flex: 1 },
  bold: { fontWeight: '700' },
});
