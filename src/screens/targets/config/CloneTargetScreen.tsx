// Makes a second target like this one in the same goal, without its data.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { Alert, StyleSheet, View } from 'react-native';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { usePalette } from '../../../components/hooks/usePalette';
import { useSingleFlight } from '../../../components/hooks/useSingleFlight';
import { GroupedList } from '../../../components/lists/GroupedList';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { runCarePlanCommand } from '../../../ground/platform/commandGate';
import { spacing } from '../../../ground/theme/themeTokens';
import { loadTargetConfigurationForm } from '../../../queries/targets/targetConfigurationForm';
import { cloneTarget } from '../../../queries/targets/targets';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import { useIsLastScreen } from '../../carePlan/useIsLastScreen';
import { NameField } from './form/NameField';
import { LoadingScreen } from './LoadingScreen';

const TITLE = 'Clone Target';
/**
 * Passed to the loader and also used as the category of the log.
 */
const NAME = 'CloneTargetScreen';

/**
 * Mounts the form only once the source target is there, because the form copies the name into its
 * state a single time.
 */
export function CloneTargetScreen() {
  const { targetId } = useRoute<RouteProp<StudentsParams, 'CloneTarget'>>().params;
  // useCallback keeps the loading function the same between renders until targetId changes.
  const { value, ...loaded } = useLoaded(
    NAME,
    useCallback(() => loadTargetConfigurationForm(targetId), [targetId]),
  );
  // Covers loading, failure and a target that doesn't exist, as there is no value in any of the
  // three.
  if (!value) return <LoadingScreen title={TITLE} loaded={loaded} notFound="Target not found." />;
  return <CloneForm sourceName={value.name} />;
}

function CloneForm({ sourceName }: { readonly sourceName: string }) {
  const { targetId, canEditCarePlan } = useRoute<RouteProp<StudentsParams, 'CloneTarget'>>().params;
  const navigation = useNavigation<CarePlanNavigation>();
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  // Starts as the name of the source. A later change of sourceName wouldn't reset what was typed.
  const [name, setName] = useState(sourceName);
  const [isSaving, setIsSaving] = useState(false);
  // Saving can be started by the OK button and by submitting the name field. isSaving only
  // disables the button, and not before the next render, so the command itself goes through this
  // guard.
  const once = useSingleFlight();
  const isLastScreen = useIsLastScreen();
  // The name that is stored: " Jump " becomes "Jump". Blanks alone give '', which disables OK.
  const newName = name.trim();

  const save = async () => {
    // Submitting from the keyboard doesn't pass the disabled button, so the empty name has to be
    // refused here too.
    if (newName === '') return;
    setIsSaving(true);
    try {
      const newGoalId = await once(async () => {
        // Generated here and not by the command, so that the id is known for opening the new
        // target afterwards. The care plan goal gets a separate id of its own.
        const id = generateId();
        await runCarePlanCommand(() =>
          cloneTarget({
            sourceTargetId: targetId,
            newGoalId: id,
            careplanGoalId: generateId(),
            name: newName,
            nowIso: new Date().toISOString(),
          }),
        );
        return id;
      });
      // Asked after the wait, since the user may have moved to another screen meanwhile and
      // shouldn't be pulled away from it. Replacing instead of pushing means that going back from
      // the new target doesn't return to this form.
      if (isLastScreen()) navigation.replace('TargetConfiguration', { targetId: newGoalId, canEditCarePlan });
    } catch (error) {
      logger.child(NAME).error('Failed to clone the target', error);
      Alert.alert('Error', 'Failed to clone target. Please try again.');
      // Reset only on failure, which makes OK and Cancel usable again with the typed name still in
      // place. After success the buttons stay disabled while the screen is replaced.
      setIsSaving(false);
    }
  };
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      <ScreenHeader
        flat
        title={TITLE}
        leadingAction={{ text: 'Cancel', label: 'Cancel', disabled: isSaving, onPress: navigation.goBack }}
        trailingActions={[
          {
            text: isSaving ? 'Saving…' : 'OK',
            label: 'Save',
            disabled: newName === '' || isSaving,
            onPress: () => void save(),
          },
        ]}
      />
      <View style={[styles.content, readableColumn]}>
        <GroupedList>
          <NameField
            autoFocus
            value={name}
            savedName={sourceName}
            onChange={setName}
            onSubmit={() => void save()}
          />
        </GroupedList>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 }, content: { paddingTop: spacing.sm } });
