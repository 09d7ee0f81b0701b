// The content of the observation tab: what the target's form of measure asks for, in the way that the screen is used.
import { StyleSheet, View } from 'react-native';
import { InfoBanner } from '../../../components/banners/InfoBanner';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing } from '../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { isTaskAnalysis } from '../../../services/observations/targetRules';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { AbcTargetPanel } from '../abc/AbcTargetPanel';
import { MeasureEntry } from '../cards/MeasureEntry';
import { EditedData } from '../editMode/EditedData';
import type { EditSession } from '../editMode/useEditSession';
import { TaskAnalysisSection } from '../taskAnalysis/TaskAnalysisSection';
import type { TaskAnalysisTrials } from '../taskAnalysis/useTaskAnalysisTrials';
import type { CollectionView } from './collectionView';

export interface ObservationContentProps {
  readonly view: CollectionView;
  readonly target: TargetListItem;
  readonly edit: EditSession;
  readonly trials: TaskAnalysisTrials;
  readonly sessionMinutes: number;
}

/**
 * The banner stands above whichever content is chosen, and the empty view after it keeps space at
 * the end.
 */
export function ObservationContent(props: ObservationContentProps) {
  const { bannerText } = props.view;
  const palette = usePalette();
  return (
    <>
      {bannerText ? <InfoBanner message={bannerText} theme={palette} /> : null}
      <Measure {...props} />
      <View style={styles.end} />
    </>
  );
}

/**
 * The order of the checks matters. ABC targets come first because their panel handles editing
 * itself, through `isEditing`. Edit mode comes next, so that a task analysis being corrected gets
 * the edited data and not its live section. What remains is entered through the general measure.
 */
function Measure({ view, target, edit, trials, sessionMinutes }: ObservationContentProps) {
  // Read before the first return, though only the ABC panel uses it: hooks must run in the same
  // order at every render. When another session is loaded, the panel gets null in place of this
  // id.
  const encounterServiceId = useDataCollectionStore((state) => state.encounterServiceId);
  if (view.isAbcTarget) {
    return (
      <AbcTargetPanel
        goalId={target.id}
        behaviorName={target.name}
        encounterAssignmentId={view.encounterAssignmentId}
        encounterServiceId={view.isOtherSessionLoaded ? null : encounterServiceId}
        isLiveMode={view.isLiveMode}
        isEditing={view.isEditMode}
      />
    );
  }
  if (view.isEditMode) return <EditedData target={target} edit={edit} />;
  // `trials` matters only in this branch; the other forms of measure ignore it, as task analysis
  // ignores `sessionMinutes`.
  if (isTaskAnalysis(target)) return <TaskAnalysisSection view={view} target={target} open={trials} />;
  return <MeasureEntry view={view} target={target} sessionMinutes={sessionMinutes} />;
}

const styles = StyleSheet.create({ end: { height: spacing.xl } });
