// Why no learner is listed: the search found none, or the account has none, which often means the wrong organization.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { environmentDisplayNameFor, getEnvironmentName } from '../../../ground/environment/environments';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useStudentsStore } from '../../../stores/useStudentsStore';

/**
 * Equal to the side of the drawing's `viewBox`, so one unit of a path is one pixel. Another value
 * scales the whole drawing, as the `viewBox` stays at 160.
 */
const ART_SIZE = 160;

/**
 * Takes no props, because the FlatList gets it as its `ListEmptyComponent`; it reads the stores
 * itself to find out why the list is empty.
 */
export function EmptyLearnerList() {
  const palette = usePalette();
  const { isLoading, error, hasAnyStudents } = useStudentsStore();
  const color = { color: palette.textSecondary };
  // Says nothing as long as the reason isn't certain. While loading the list shows a spinner, an
  // error has its own alert above the list, and null means that it isn't known yet whether the
  // account has learners. Without this, "No Learners" could flash up before the first answer.
  if (isLoading || error !== null || hasAnyStudents === null) return null;
  // The account has learners but none is listed, so it was the search that found nothing.
  if (hasAnyStudents) {
    return <Text style={[typography.body, styles.noResults, color]}>No results</Text>;
  }
  // Names the organization signed in to, so that a wrong one can be noticed, and offers the way to
  // switch. The press reads the auth store through `getState()`, so this component doesn't have to
  // subscribe to it.
  return (
    <View style={styles.state}>
      <LearnersArt color={palette.primary} />
      <Text accessibilityRole="header" aria-level={2} style={[styles.title, { color: palette.text }]}>
        No Learners in your list
      </Text>
      <Text style={[styles.text, color]}>There are no learners associated with your account.</Text>
      <Text testID="learners-empty-organization" style={[styles.text, color]}>
        {`Signed in to ${environmentDisplayNameFor(getEnvironmentName())}`}
      </Text>
      <Text style={[styles.text, color]}>
        Expecting learners? You may be signed in to the wrong organization.
      </Text>
      <Touchable
        accessibilityRole="button"
        testID="learners-manage-environments"
        onPress={() => useAuthStore.getState().setEnvManagerMode('switch', 'StudentsTab')}
        style={styles.link}
      >
        <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>Manage Environments</Text>
      </Touchable>
    </View>
  );
}

/**
 * Plain `svg` elements, which need React to render to the DOM. Hidden from screen readers, since
 * the heading below says the same. One color serves for everything: the disc is filled at 8%, the
 * two outer figures are stroked at 40%, and the middle one comes last at full strength, on top.
 */
function LearnersArt({ color }: { readonly color: string }) {
  return (
    <svg
      aria-hidden
      width={ART_SIZE}
      height={ART_SIZE}
      viewBox="0 0 160 160"
      fill="none"
      stroke={color}
      strokeWidth={3}
      strokeLinecap="round"
    >
      <circle cx={80} cy={80} r={72} fill={color} fillOpacity={0.08} stroke="none" />
      <g strokeOpacity={0.4}>
        <circle cx={44} cy={72} r={11} />
        <path d="M24 112c0-13 8-22 20-22 5 0 9 1 12 4" />
        <circle cx={116} cy={72} r={11} />
        <path d="M136 112c0-13-8-22-20-22-5 0-9 1-12 4" />
      </g>
      <circle cx={80} cy={62} r={16} />
      <path d="M50 118c0-18 12-30 30-30s30 12 30 30" />
    </svg>
  );
}

/**
 * The link is a single line of text, so `minHeight` is what gives it a target large enough for a
 * finger.
 */
const styles = StyleSheet.create({
  noResults: { padding: spacing.lg, textAlign: 'center' },
  state: { alignItems: 'center', gap: spacing.sm, padding: spacing.lg },
  title: { ...typography.title3, textAlign: 'center', marginTop: spacing.md },
  text: { ...typography.body, textAlign: 'center' },
  link: { minHeight: 44, justifyContent: 'center', paddingHorizontal: spacing.md },
});
