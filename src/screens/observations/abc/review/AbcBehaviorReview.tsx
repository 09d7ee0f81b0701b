// Where a supervisor decides what becomes of a behaviour with ABC observations that its care plan doesn't ask for: one
// that isn't on the plan, or one for which ABC isn't a measure yet.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { InfoBanner } from '../../../../components/banners/InfoBanner';
import { SmallButton } from '../../../../components/buttons/SmallButton';
import { Spinner } from '../../../../components/display/Spinner';
import { ScreenHeader } from '../../../../components/headers/ScreenHeader';
import { usePalette } from '../../../../components/hooks/usePalette';
import {
  useIsLargeFontScale,
  useIsLowWindow,
  useReadableColumnStyle,
} from '../../../../components/page/layoutHooks';
import { EDGE_TO_EDGE } from '../../../../ground/theme/edgeToEdge';
import { borderRadius, spacing, typography } from '../../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../../routes/routes';
import type { AbcHistoryEntry } from '../../../../services/behaviors/abcObservations';
import { abcKindColors } from '../../../../services/observations/abcDisplay';
import { AbcStatTile, tileRowStyle } from '../reporting/AbcStatTile';
import { ReviewActions } from './ReviewActions';
import { ReviewedObservations } from './ReviewedObservations';
import { type OpenSheet, ReviewSheets } from './ReviewSheets';
import { recordedByText, topOption } from './reviewTexts';
import { type BehaviorReview, useBehaviorReview } from './useBehaviorReview';
import { useReviewOutcomes } from './useReviewOutcomes';

/**
 * Shows the header in each of the three states, so the way back stays open while loading and after
 * a failure. useBehaviorReview gives 'loading', 'failed' or the loaded review itself; the two
 * strings are tested first, which leaves the last branch with the object that LoadedReview needs.
 */
export function AbcBehaviorReview() {
  const { params } = useRoute<RouteProp<StudentsParams, 'AbcBehaviorReview'>>();
  const navigation = useNavigation();
  const palette = usePalette();
  // retry comes from the same hook as the state, so a press on it changes what is drawn here only
  // through state.
  const { state, retry } = useBehaviorReview(params);
  // Without a patient name the subtitle is the behaviour's name alone, so no separator is left
  // hanging after it.
  const { behaviorName, patientName } = params;
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader
        flat
        title="Review behavior"
        subtitle={patientName ? `${behaviorName} · ${patientName}` : behaviorName}
        onBack={navigation.goBack}
      />
      {state === 'loading' ? (
        <View testID="abc-review-loading" style={styles.centred}>
          <Spinner size="large" color={palette.primary} />
        </View>
      ) : state === 'failed' ? (
        <View testID="abc-review-error" style={styles.centred}>
          <Text style={[typography.body, { color: palette.text }]}>
            Could not load this behavior's observations.
          </Text>
          <SmallButton
            label="Retry"
            accessibilityLabel="Retry loading this behavior's observations"
            testID="abc-review-retry"
            onPress={retry}
          />
        </View>
      ) : (
        <LoadedReview review={state} />
      )}
    </View>
  );
}

/**
 * Mounted only while a loaded review is at hand, so nothing here has to deal with missing data.
 * The open sheet is state of this component: if the screen went back to 'loading', it would
 * unmount and start again with no sheet open.
 */
function LoadedReview({ review }: { readonly review: BehaviorReview }) {
  const { params } = useRoute<RouteProp<StudentsParams, 'AbcBehaviorReview'>>();
  // Both flags count as false when the route leaves them out. The actions then stay hidden, and
  // the behaviour is treated as one that is off the care plan.
  const {
    behaviorName,
    patientId,
    patientName,
    abcGoalId,
    canEditCarePlan = false,
    onCarePlan = false,
  } = params;
  const navigation = useNavigation<StackNavigationProp<StudentsParams, 'AbcBehaviorReview'>>();
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  const { bottom } = useSafeAreaInsets();
  // One outcomes object serves the buttons and the sheets alike, so isBusy holds back both,
  // whichever of them started the work.
  const outcomes = useReviewOutcomes(params);
  // A single value for both sheets, so they can't be open together. ReviewActions sets 'match'
  // from here; from then on ReviewSheets asks for each change through onOpen.
  const [sheet, setSheet] = useState<OpenSheet>(null);
  // Read on a line of its own because it is a hook: placed after the || below, it would be skipped
  // whenever the font is large, and React needs the same hooks in the same order on every render.
  const isLowWindow = useIsLowWindow();
  // Large text or an enlarged page would leave no room above a footer.
  const areActionsInBody = useIsLargeFontScale() || isLowWindow;
  const { observations, description } = review;
  // Built once and then placed either at the end of the scrolled content or in the footer, never
  // in both. It is null for someone who may not edit the care plan, which takes the footer away
  // too. Keeping the behaviour just goes back and records nothing.
  const actions = canEditCarePlan ? (
    <ReviewActions
      onCarePlan={onCarePlan}
      outcomes={outcomes}
      onResolve={() => setSheet('match')}
      onKeep={navigation.goBack}
    />
  ) : null;
  // Unfinished observations count for the banner and the list but are filtered out for the top
  // options. The footer adds the bottom safe area itself. The sheets are left out for a behaviour
  // on the care plan: its main action adds ABC directly, so nothing there would open them.
  return (
    <>
      <ScrollView
        dataSet={EDGE_TO_EDGE}
        testID="abc-review-scroll"
        contentContainerStyle={[styles.content, readableColumn]}
      >
        <InfoBanner
          message={recordedByText(observations)}
          detail="These ABC observations are kept whichever option you choose."
          theme={palette}
          testID="abc-review-banner"
          style={styles.inset}
        />
        {description ? <Description text={description} /> : null}
        <TopOptions finished={observations.filter(({ finished }) => finished)} />
        <ReviewedObservations
          observations={observations}
          onOpenReport={() =>
            navigation.navigate('ObjectiveDetails', {
              objectiveId: abcGoalId,
              patientId,
              patientName,
              canEditCarePlan,
              scrollToAbcObservations: true,
            })
          }
        />
        {areActionsInBody ? actions : null}
      </ScrollView>
      {actions && !areActionsInBody ? (
        <View
          dataSet={EDGE_TO_EDGE}
          style={[
            styles.footer,
            { paddingBottom: bottom, backgroundColor: palette.surface, borderTopColor: palette.separator },
          ]}
        >
          {actions}
        </View>
      ) : null}
      {onCarePlan ? null : (
        <ReviewSheets
          behaviorName={behaviorName}
          review={review}
          outcomes={outcomes}
          open={sheet}
          onOpen={setSheet}
        />
      )}
    </>
  );
}

/**
 * Read out as one element. The label stands in for both texts, which gives screen readers the
 * heading in ordinary case instead of capitals.
 */
function Description({ text }: { readonly text: string }) {
  const palette = usePalette();
  return (
    <View
      accessible
      role="note"
      accessibilityLabel={`As described by the technician. ${text}`}
      testID="abc-review-topography"
      style={[styles.description, styles.inset, { backgroundColor: palette.surface }]}
    >
      <Text style={[styles.overline, { color: palette.textTertiaryStronger }]}>
        AS DESCRIBED BY THE TECHNICIAN
      </Text>
      <Text style={[typography.subhead, { color: palette.text }]}>{text}</Text>
    </View>
  );
}

/**
 * Expects finished observations only, as the caller has filtered them. With none there are no
 * tiles at all; with some, a kind that nobody selected still gets its tile, and topOption fills it
 * with the placeholder.
 */
function TopOptions({ finished }: { readonly finished: readonly AbcHistoryEntry[] }) {
  const palette = usePalette();
  if (finished.length === 0) return null;
  return (
    <View testID="abc-review-tiles" style={tileRowStyle}>
      {(['antecedent', 'consequence'] as const).map((kind) => (
        <AbcStatTile
          key={kind}
          label={`TOP ${kind.toUpperCase()}`}
          value={topOption(finished, kind)}
          variant="option"
          valueColor={abcKindColors(kind, palette).text}
          theme={palette}
        />
      ))}
    </View>
  );
}

/**
 * The content has no horizontal padding, so the banner and the description bring their own margin
 * through inset.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  centred: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.md, padding: spacing.lg },
  content: { gap: spacing.smd, paddingVertical: spacing.md },
  inset: { marginHorizontal: spacing.md },
  description: {
    gap: spacing.xs,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderRadius: borderRadius.smd,
  },
  overline: { ...typography.caption2, fontWeight: '600', letterSpacing: 0.5 },
  footer: { borderTopWidth: StyleSheet.hairlineWidth },
});
