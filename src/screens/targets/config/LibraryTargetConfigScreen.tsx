// The default configuration of a library target: what a learner's target starts with that is made from it. It can be
// filled in from a target that works well.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { StyleSheet } from 'react-native';
import { CaretFollowingScrollView } from '../../../components/fields/CaretFollowingScrollView';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { spacing } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import type { PhaseProgressionConfig } from '../../../services/targets/phases/phaseRules';
import { fieldVisibilityForMeasureType } from '../../../shared/targets/measureFields';
import { ConfigurationRow } from '../../behaviors/configuration/ConfigurationRow';
import { useExpandedField } from '../../behaviors/configuration/useExpandedField';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import { placeText } from '../../carePlan/placeText';
import { phaseProgressionSignature } from '../../observations/rules/phaseProgressionRules';
import { EditScreen } from './EditScreen';
import { MasterySection } from './form/MasterySection';
import { InstructionsSection, MeasureSection } from './form/MeasureSection';
import { NameField } from './form/NameField';
import { SavingProblem } from './form/SavingProblem';
import { useMeasureOptions } from './form/useTargetOptions';
import { BreadcrumbTitle } from './header/BreadcrumbTitle';
import { LoadingScreen } from './LoadingScreen';
import { type LibraryTarget, loadLibraryTarget, saveLibraryTarget } from './library/libraryTarget';
import { PhaseProgressionSection } from './rules/PhaseProgressionSection';
import {
  changedValues,
  progressionInUse,
  type SharedSettings,
  savingProblem,
  shownValues,
} from './target/targetEdits';

const TITLE = 'Default Configuration';
const NAME = 'LibraryTargetConfigScreen';

/**
 * Reads the library target, together with the target to fill it in from if the route names one,
 * and mounts the form when both are combined in one value.
 */
export function LibraryTargetConfigScreen() {
  const { planDefGoalId, prefillFromTargetId } =
    useRoute<RouteProp<StudentsParams, 'LibraryTargetConfig'>>().params;
  // Both ids are dependencies, because the prefilled values are part of what is loaded.
  const { value, ...loaded } = useLoaded(
    NAME,
    useCallback(
      () => loadLibraryTarget(planDefGoalId, prefillFromTargetId),
      [planDefGoalId, prefillFromTargetId],
    ),
  );
  if (!value) return <LoadingScreen title={TITLE} loaded={loaded} notFound="Target not found." />;
  // The key remounts the form for another library target. Its states read `saved` only on mount,
  // so without the key the edits of one target would be shown on the next.
  return <LibraryForm key={planDefGoalId} saved={value} />;
}

/**
 * Keeps the edits apart from what is stored and derives the rest on each render: the shown values
 * first, then whether progression applies, then the changes, and from these whether OK is enabled.
 * Each step uses the result of earlier ones, so their order matters.
 */
function LibraryForm({ saved }: { readonly saved: LibraryTarget }) {
  const { params } = useRoute<RouteProp<StudentsParams, 'LibraryTargetConfig'>>();
  // updatedTaskStepNames is undefined as long as no new steps were handed to this route. It stays
  // in the route parameters instead of in a state of the form.
  const { planDefGoalId, updatedTaskStepNames } = params;
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  const field = useExpandedField();
  // Uses the techniques of the prefill where it has them, otherwise the stored ones. Later edits
  // don't affect this choice.
  const options = useMeasureOptions(
    saved.prefilled.values.interventionTechniqueIds ?? saved.values.interventionTechniqueIds,
  );
  // The prefill starts out as edits and not as stored values, so that it can be seen as a change
  // and saved without the user touching a field.
  const [edits, setEdits] = useState<Partial<SharedSettings>>(saved.prefilled.values);
  // Rules from the prefill take precedence over the stored ones. Unlike the edits, this is a whole
  // configuration and is replaced as a whole.
  const [progression, setProgression] = useState<PhaseProgressionConfig>(
    saved.prefilled.progression ?? saved.progression,
  );
  // Merges into the latest edits, so two changes before the next render are both kept. change({
  // name }) leaves the other edited fields alone.
  const change = (part: Partial<SharedSettings>) => setEdits((current) => ({ ...current, ...part }));
  const values = shownValues(saved.values, edits, progression);
  // Follows the shown form of measure. When the rules aren't in use, their section disappears and
  // the mastery section gets null, but the state keeps them in case the form is switched back.
  const hasProgression = progressionInUse(values.formOfMeasure, progression) !== null;
  // Compared with what is stored, not with the prefill the form opened with.
  const changes = changedValues<SharedSettings>(values, saved.values);
  // Compares signatures because the configuration may be a different object with the same content.
  // Rules that aren't in use don't count as new.
  const hasNewRules =
    hasProgression && phaseProgressionSignature(progression) !== phaseProgressionSignature(saved.progression);
  // Values, rules and steps are stored together, so a change in one of them is enough. Step names
  // count as changed as soon as the route carries them, without being compared to the stored ones.
  const isDirty = Object.keys(changes).length > 0 || hasNewRules || updatedTaskStepNames !== undefined;
  // Rules are checked only when they would be stored; unchanged ones are passed as null.
  const problem = savingProblem(values, hasNewRules ? progression : null);
  const section = { values, field, isEditable: true, onChange: change };
  // The frame gets isDirty and canSave separately: edits with a problem can't be saved, yet still
  // count as edits when leaving. The problem itself is shown only once the form is dirty, so
  // untouched stored values raise no message.
  return (
    <EditScreen
      name={NAME}
      title={TITLE}
      isDirty={isDirty}
      canSave={isDirty && problem === null}
      onSave={() =>
        saveLibraryTarget(
          planDefGoalId,
          {
            changes,
            progression: hasNewRules ? progression : null,
            stepNames: updatedTaskStepNames ?? null,
          },
          saved,
        )
      }
    >
      <SavingProblem problem={isDirty ? problem : null} />
      <CaretFollowingScrollView contentContainerStyle={[styles.content, readableColumn]}>
        <BreadcrumbTitle
          path={placeText(params.domainName, params.subDomainName, params.goalName)}
          title={values.name}
          theme={palette}
          style={styles.title}
        />
        <GroupedList>
          <NameField
            value={values.name}
            savedName={saved.values.name}
            onChange={(name) => change({ name })}
          />
        </GroupedList>
        <MeasureSection {...section} options={options}>
          {fieldVisibilityForMeasureType(values.formOfMeasure).showSteps ? (
            <StepsRow count={(updatedTaskStepNames ?? saved.stepNames).length} />
          ) : null}
        </MeasureSection>
        <MasterySection {...section} progression={hasProgression ? progression : null} />
        {hasProgression ? (
          <PhaseProgressionSection
            ownerId={planDefGoalId}
            mastery={{ score: values.masteryThreshold, count: values.consecutiveSessions }}
            config={progression}
            isEditable
            onChange={setProgression}
          />
        ) : null}
        <InstructionsSection {...section} />
      </CaretFollowingScrollView>
    </EditScreen>
  );
}

/**
 * Reads the route itself, so the form only has to pass the count. That count is of the updated
 * names if there are any, otherwise of the stored ones.
 */
function StepsRow({ count }: { readonly count: number }) {
  // The key identifies this very screen in the navigation state. It is passed as sourceRouteKey,
  // so the steps screen knows which route it was opened from.
  const { key, params } = useRoute<RouteProp<StudentsParams, 'LibraryTargetConfig'>>();
  const navigation = useNavigation<CarePlanNavigation>();
  return (
    <ConfigurationRow
      label="Steps"
      value={String(count)}
      onPress={() =>
        navigation.navigate('TaskAnalysisStepsConfig', {
          planDefGoalId: params.planDefGoalId,
          sourceRouteKey: key,
        })
      }
    />
  );
}

const styles = StyleSheet.create({
  content: { paddingTop: spacing.sm, paddingBottom: spacing.xl },
  title: { paddingHorizontal: spacing.md },
});
