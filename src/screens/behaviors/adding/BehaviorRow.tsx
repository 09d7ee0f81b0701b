import { memo } from 'react';
import { usePalette } from '../../../components/hooks/usePalette';
import { goalStatusDisplay } from '../../../components/icons/goalStatusDisplay';
import { ThemedListRow } from '../../../components/lists/GroupedList';
import { useCopyMenu } from '../../../components/toasts/CopyMenuProvider';
import type { LibraryBehavior } from '../../../services/behaviors/behaviorLibrary';
import { CheckCircle } from '../../carePlan/CheckCircle';

interface BehaviorRowProps {
  readonly behavior: LibraryBehavior;
  readonly isChosen: boolean;
  readonly onToggle: (behaviorId: string) => void;
}

/** Statuses of a behaviour without an objective, which say nothing about its phase. */
const STATUSES_WITHOUT_PHASE: readonly string[] = ['active', 'inactive'];

/** One that the care plan has already is ticked for good. */
export const BehaviorRow = memo(function BehaviorRow({ behavior, isChosen, onToggle }: BehaviorRowProps) {
  const { id, name, status, isAdded } = behavior;
  const palette = usePalette();
  const showCopyMenu = useCopyMenu();
  const isTicked = isAdded || isChosen;
  const phase =
    isAdded && !STATUSES_WITHOUT_PHASE.includes(status) ? goalStatusDisplay(status).label : undefined;
  return (
    <ThemedListRow
      label={name}
      sublabel={phase}
      hideChevron
      disabled={isAdded}
      onPress={() => onToggle(id)}
      onLongPress={(event) => showCopyMenu(name, event?.nativeEvent.pageX, event?.nativeEvent.pageY)}
      accessibilityLabel={[name, isTicked ? 'added' : 'not added', phase].filter(Boolean).join(', ')}
      accessibilityHint=""
      trailing={<CheckCircle checked={isTicked} disabled={isAdded} theme={palette} />}
    />
  );
});
