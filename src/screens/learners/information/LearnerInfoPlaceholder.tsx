// A whole page for a learner whose information is being read, is missing, or doesn't exist.
import { StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { Icon } from '../../../components/icons/Icon';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { spacing, type ThemePalette, typography, withAlpha } from '../../../ground/theme/themeTokens';

/**
 * The fields that start with `empty` count just for the variant 'empty'; callers that never use
 * it, such as `PersonalInfoScreen`, leave them out.
 */
export interface LearnerInfoPlaceholderProps {
  readonly title: string;
  readonly theme: ThemePalette;
  readonly onBack: () => void;
  /**
   * Picks the one thing shown in the middle. 'failed' offers a retry through `onRetry`, while
   * 'notFound' is a plain text, for a read that ended without a failure and without a learner.
   */
  readonly variant: 'loading' | 'failed' | 'notFound' | 'empty';
  /** Reads the learner again that could not be read. */
  readonly onRetry: () => unknown;
  readonly emptyIcon?: string;
  /**
   * Colors the icon and, at 12% opacity, the badge behind it, so it has to be a color that
   * `withAlpha` can take.
   */
  readonly emptyTint?: string;
  readonly emptyTitle?: string;
  readonly emptyText?: string;
}

/**
 * Width and height, and halved the corner radius: 64 gives a radius of 32, which makes the badge a
 * circle. The icon of 32 takes up half its width.
 */
const BADGE_SIZE = 64;

/**
 * The header is drawn for all four variants, so the reader can go back while the learner is still
 * loading or after a failure.
 */
export function LearnerInfoPlaceholder(props: LearnerInfoPlaceholderProps) {
  const { title, theme, onBack, variant } = props;
  return (
    <View style={[styles.page, { backgroundColor: theme.background }]}>
      <ScreenHeader flat title={title} onBack={onBack} />
      <View style={styles.middle}>
        {variant === 'loading' ? <Spinner size="large" color={theme.primary} /> : null}
        {variant === 'failed' ? <ReadFailure onRetry={props.onRetry} /> : null}
        {variant === 'notFound' ? (
          <Text style={[typography.body, { color: theme.textSecondary }]}>Patient not found.</Text>
        ) : null}
        {variant === 'empty' ? <EmptyInfo {...props} /> : null}
      </View>
    </View>
  );
}

/**
 * Gets the whole props by spread. The defaults for icon and tint apply when the field is
 * undefined; title and text have none, and missing ones leave their lines blank.
 */
function EmptyInfo(props: LearnerInfoPlaceholderProps) {
  const { theme, emptyIcon = 'information-circle-outline', emptyTint = theme.primary } = props;
  return (
    <>
      <View style={[styles.badge, { backgroundColor: withAlpha(emptyTint, 0.12) }]}>
        <Icon name={emptyIcon} size={32} color={emptyTint} />
      </View>
      <Text style={[styles.title, { color: theme.text }]}>{props.emptyTitle}</Text>
      <Text style={[styles.text, { color: theme.textSecondary }]}>{props.emptyText}</Text>
    </>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.lg, gap: spacing.sm },
  badge: {
    width: BADGE_SIZE,
    height: BADGE_SIZE,
    borderRadius: BADGE_SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: spacing.sm,
  },
  title: { ...typography.title3, textAlign: 'center' },
  text: { ...typography.body, textAlign: 'center' },
});
