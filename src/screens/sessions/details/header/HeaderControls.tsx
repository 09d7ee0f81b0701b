// What can be done on the present tab, at the right end of the header.
import { View } from 'react-native';
import { Button } from '../../../../components/buttons/Button';
import { HeaderActionButton } from '../../../../components/headers/HeaderActionButton';
import { SEEN_FIRST } from '../../../../components/page/restingHand';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import type { SessionNavigation } from '../lifecycle/FlowScreen';
import type { PrimaryButton } from '../primaryAction/primaryButton';
import type { NoteTabHost } from '../useNoteTabHost';
import type { SessionFacts } from '../useSessionFacts';
import type { SessionDetailsTab } from '../useSessionTabs';

export interface HeaderControlsProps {
  readonly facts: SessionFacts;
  readonly activeTab: SessionDetailsTab;
  readonly note: NoteTabHost;
  readonly isDesktop: boolean;
  /** Drawn here in a wide window, at the bottom of the page in any other. */
  readonly primary: PrimaryButton | null;
  readonly navigation: Pick<SessionNavigation, 'navigate'>;
  readonly onEdit: () => void;
}

/**
 * Its fields fit Button as they are, so a wide header spreads it; a narrow one first renames two
 * of them for HeaderActionButton.
 */
interface Control {
  readonly label: string;
  readonly accessibilityLabel: string;
  readonly testID?: string;
  readonly onPress: () => void;
}

/**
 * A narrow window gets the control of the tab and nothing else, or null, so neither the review
 * button nor the primary one appears here.
 */
export function HeaderControls(props: HeaderControlsProps) {
  const { isDesktop, activeTab, note, primary } = props;
  const control = controlOf(props);
  if (!isDesktop) {
    if (!control) return null;
    // HeaderActionButton calls the visible words `text` and the spoken name `label`. The test ID
    // and the press handler go through unchanged.
    const { label: text, accessibilityLabel: label, ...action } = control;
    return <HeaderActionButton action={{ text, label, ...action }} />;
  }
  // The three buttons don't depend on each other. On the note tab a shown narrative, a review
  // action and a primary button stand side by side, in that order.
  return (
    <>
      {control ? <Button {...control} /> : null}
      {activeTab === 'session-note' && note.reviewAction ? (
        <Button
          variant="primary"
          label="Review Session Note"
          testID="toolbar-review-note"
          {...note.reviewAction}
        />
      ) : null}
      {primary ? (
        <View dataSet={SEEN_FIRST}>
          <Button {...primary} variant="primary" testID="toolbar-primary-action" />
        </View>
      ) : null}
    </>
  );
}

/**
 * Gives the one control of the present tab, or null for none. There is no default case, so with
 * strict null checks a new tab without a case of its own fails to compile.
 */
function controlOf(props: HeaderControlsProps): Control | null {
  const { facts, activeTab, note, isDesktop, navigation, onEdit } = props;
  switch (activeTab) {
    case 'general':
      return facts.canEdit ? { label: 'Edit', accessibilityLabel: 'Edit session', onPress: onEdit } : null;
    case 'session-note':
      return note.isNarrativeShown
        ? { label: 'Edit', accessibilityLabel: 'Edit narrative', onPress: note.editNarrative }
        : null;
    case 'observations': {
      const { id: encounterAssignmentId, patientId } = facts.session;
      const isOffered =
        featureFlagService.isEnabled('enableAbcObservation') && facts.isInProgress && facts.isOwner;
      // The capture screens need a patient. This check also narrows the type of `patientId` for
      // the press handler below.
      if (!isOffered || !patientId) return null;
      return {
        label: '+ ABC',
        accessibilityLabel: 'Record an ABC observation',
        testID: isDesktop ? 'toolbar-add-abc' : 'session-add-abc',
        // AbcCapture is a navigator of its own: the outer object names the screen to open in it,
        // and the inner `params` are for that screen.
        onPress: () =>
          navigation.navigate('AbcCapture', {
            screen: 'AbcBehaviorPicker',
            params: { encounterAssignmentId, patientId },
          }),
      };
    }
  }
}
