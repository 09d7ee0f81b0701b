// What tells the technician what a target is about: where it belongs, and what to say, to do and to bring.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { StyleSheet } from 'react-native';
import { CaretFollowingScrollView } from '../../../components/fields/CaretFollowingScrollView';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { GroupedList } from '../../../components/lists/GroupedList';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { spacing } from '../../../ground/theme/themeTokens';
import { saveTargetSettings } from '../../../queries/targets/saveTargetSettings';
import {
  loadTargetConfigurationForm,
  type TargetConfigurationForm,
} from '../../../queries/targets/targetConfigurationForm';
import type { StudentsParams } from '../../../routes/routes';
import { ConfigurationRow } from '../../behaviors/configuration/ConfigurationRow';
import { EditScreen } from './EditScreen';
import { InstructionsSection } from './form/MeasureSection';
import { NameField } from './form/NameField';
import { LoadingScreen } from './LoadingScreen';
import { changedValues, isClosedTarget, type SharedSettings } from './target/targetEdits';

const TITLE = 'Target Definition';
const NAME = 'TargetDefinitionScreen';

/**
 * Reads the target and hands it to DefinitionForm, which keeps the edits. Without the route
 * parameter the definition is shown for reading only.
 */
export function TargetDefinitionScreen() {
  const { targetId, canEditCarePlan = false } =
    useRoute<RouteProp<StudentsParams, 'TargetDefinition'>>().params;
  const { value, ...loaded } = useLoaded(
    NAME,
    useCallback(() => loadTargetConfigurationForm(targetId), [targetId]),
  );
  if (!value) return <LoadingScreen title={TITLE} loaded={loaded} notFound="Target not found." />;
  // The key drops the edits when another target is shown, so they can't be saved to the wrong one.
  // Reading the same target again keeps them.
  return (
    <DefinitionForm key={value.id} form={value} isEditor={canEditCarePlan} readAgain={loaded.readAgain} />
  );
}

interface DefinitionFormProps {
  readonly form: TargetConfigurationForm;
  readonly isEditor: boolean;
  readonly readAgain: () => Promise<void>;
}

/**
 * Lays the edits over the stored form to get what is shown, and compares the two to get what is
 * saved.
 */
function DefinitionForm({ form, isEditor, readAgain }: DefinitionFormProps) {
  const readableColumn = useReadableColumnStyle();
  // Holds the touched fields only. The others come straight from the stored form, so they take on
  // new values as soon as it has been read again.
  const [edits, setEdits] = useState<Partial<SharedSettings>>({});
  // Merges into the latest edits, so two changes made before the next render are both kept.
  const change = (part: Partial<SharedSettings>) => setEdits((current) => ({ ...current, ...part }));
  // The order counts: edits come last and win. With "Wave" stored and "Waves" typed, the name
  // shown is "Waves", while the domain still comes from the form.
  const values = { ...form, ...edits };
  // The edits keep a field once it was touched, so they can't tell by themselves whether there is
  // something to save. This comparison with the stored values does, and its result is also what
  // gets saved.
  const changes = changedValues<SharedSettings>(edits, form);
  const isDirty = Object.keys(changes).length > 0;
  // What is being typed goes on over the text that it was made from.
  useFollowStoredData(() => void readAgain(), !isDirty);
  // A closed target stays read-only even for those who may edit the care plan.
  const isEditable = isEditor && !isClosedTarget(form);
  // A name made up of spaces counts as empty and blocks saving. With a patient's name as the
  // title, the screen's own title moves to the subtitle; without one it is the title and there is
  // no subtitle. Only the changed fields are passed on to be saved.
  return (
    <EditScreen
      name={NAME}
      title={form.patientName || TITLE}
      subtitle={form.patientName ? TITLE : undefined}
      isDirty={isDirty}
      canSave={isDirty && values.name.trim() !== ''}
      isEditable={isEditable}
      onSave={() => saveTargetSettings({ kind: 'target', id: form.id }, changes, new Date().toISOString())}
    >
      <CaretFollowingScrollView contentContainerStyle={[styles.content, readableColumn]}>
        <GroupedList separatorInset={spacing.md}>
          <NameField
            value={values.name}
            savedName={form.name}
            isEditable={isEditable}
            onChange={(name) => change({ name })}
          />
          <ConfigurationRow label="Domain" value={form.domainName || '—'} />
          <ConfigurationRow label="Sub-domain" value={form.subDomainName || '—'} />
          <ConfigurationRow label="Goal" value={form.goalName || '—'} valueFlex />
        </GroupedList>
        <InstructionsSection values={values} isEditable={isEditable} onChange={change} />
      </CaretFollowingScrollView>
    </EditScreen>
  );
}

const styles = StyleSheet.create({ content: { paddingTop: spacing.sm, paddingBottom: spacing.xl } });
