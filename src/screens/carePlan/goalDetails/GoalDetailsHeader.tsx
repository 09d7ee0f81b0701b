/*
 * Draws the header of a goal's page, as a toolbar on desktop and as a screen header elsewhere.
 * Both take their state and actions from `editing`: outside edit mode they offer Edit, within it
 * Cancel and saving. Null leaves only the title and the way back. Nothing is stored here; the
 * buttons just call what the owner of `editing` passed in.
 */
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { Button } from '../../../components/buttons/Button';
import { DesktopPageToolbar } from '../../../components/headers/DesktopPageToolbar';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import type { StudentsParams } from '../../../routes/routes';
import type { GoalEditing } from './useGoalEditing';

const TITLE = 'Goal Details';

interface GoalDetailsHeaderProps {
  /** Null for who can't edit the care plan. */
  readonly editing: GoalEditing | null;
  /**
   * Used only by the desktop toolbar, and there only outside edit mode.
   */
  readonly onAddTargets: () => void;
}

export function GoalDetailsHeader(props: GoalDetailsHeaderProps) {
  const { editing } = props;
  const { goBack } = useNavigation();
  const { patientName } = useRoute<RouteProp<StudentsParams, 'GoalDetails'>>().params;
  const title = patientName || TITLE;
  // While editing there is no back button, so the header's ways out are to cancel or to save.
  const onBack = editing?.isEditing ? undefined : goBack;
  // The hook stands in the condition but runs on every render, before any return, so the order of
  // hooks stays the same.
  if (useIsDesktop()) {
    return <DesktopPageToolbar title={title} onBack={onBack} actions={<ToolbarActions {...props} />} />;
  }
  // The patient's name takes the title when it is known and moves the page's own title below;
  // otherwise the subtitle would repeat the title.
  const subtitle = patientName ? TITLE : undefined;
  if (!editing?.isEditing) {
    // Stays null for those who can't edit, and the header then gets an empty list of actions.
    const edit = editing && [{ text: 'Edit', label: 'Edit', onPress: editing.start }];
    return <ScreenHeader flat {...{ title, subtitle, onBack }} trailingActions={edit ?? []} />;
  }
  return (
    <ScreenHeader
      flat
      {...{ title, subtitle }}
      leadingAction={{ text: 'Cancel', label: 'Cancel', onPress: editing.cancel }}
      trailingActions={[
        {
          text: 'OK',
          label: 'Save',
          disabled: !editing.hasChanged || editing.isSaving,
          onPress: editing.save,
        },
      ]}
    />
  );
}

/**
 * Save is disabled until something has changed and shows that it is loading while the save runs.
 */
function ToolbarActions({ editing, onAddTargets }: GoalDetailsHeaderProps) {
  if (!editing) return null;
  if (!editing.isEditing) {
    return (
      <>
        <Button label="Edit" onPress={editing.start} />
        <Button label="Add targets" variant="primary" onPress={onAddTargets} />
      </>
    );
  }
  return (
    <>
      <Button label="Cancel" onPress={editing.cancel} />
      <Button
        label="Save"
        variant="primary"
        disabled={!editing.hasChanged}
        loading={editing.isSaving}
        onPress={editing.save}
      />
    </>
  );
}
