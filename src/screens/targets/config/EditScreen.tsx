// The frame of the screens that edit a part of a target: "OK" stores it and leaves, and no way out drops edits unasked.
import { useNavigation } from '@react-navigation/native';
import { type ReactNode, useRef, useState } from 'react';
import { Alert, StyleSheet, View } from 'react-native';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { KeyboardAvoidingContainer } from '../../../components/fields/KeyboardAvoidingContainer';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { usePalette } from '../../../components/hooks/usePalette';
import { confirmDiscardChanges } from '../../../components/page/confirmLeavePage';
import { logger } from '../../../ground/logger/logger';
import { runCarePlanCommand } from '../../../ground/platform/commandGate';
import { type HistoryNavigation, markHistoryChanged } from '../history/dataPointRoutes';
import { DISCARD_QUESTION, reasonOfFailure } from './formTexts';

export interface EditScreenProps {
  readonly title: string;
  readonly subtitle?: string;
  /** Category of the log. */
  readonly name: string;
  readonly isDirty: boolean;
  /** Also when nothing was changed, as for a new entry that is already filled in. */
  readonly canSave?: boolean;
  /** False for who can only look. */
  readonly isEditable?: boolean;
  readonly onSave: () => Promise<unknown>;
  /** Other than the one below, the screen that shows what was saved. */
  readonly sourceRouteKey?: string;
  /** A function receives what stores something else and leaves, such as a removal. */
  readonly children: ReactNode | ((run: (work: () => Promise<unknown>) => void) => ReactNode);
}

export function EditScreen(props: EditScreenProps) {
  const { title, subtitle, isDirty, canSave = isDirty, isEditable = true, children } = props;
  const navigation = useNavigation<HistoryNavigation>();
  const palette = usePalette();
  const [isSaving, setIsSaving] = useState(false);
  const leave = useLeaveGuard(isDirty, (proceed) => confirmDiscardChanges(DISCARD_QUESTION, proceed));
  useDesktopEditLock(isDirty);

  /** Known at once: a second press must not store an entry twice, nor leave two screens. */
  const isRunning = useRef(false);

  const run = async (work: () => Promise<unknown>) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setIsSaving(true);
    try {
      await runCarePlanCommand(work);
      markHistoryChanged(navigation, props.sourceRouteKey);
      leave();
    } catch (error) {
      logger.child(props.name).error('Failed to save', error);
      Alert.alert('Error', reasonOfFailure(error));
      setIsSaving(false);
      isRunning.current = false;
    }
  };
  const cancel = { text: 'Cancel', label: 'Cancel', disabled: isSaving, onPress: navigation.goBack };
  const confirm = {
    text: isSaving ? 'Saving…' : 'OK',
    label: 'Save',
    disabled: !canSave || isSaving,
    onPress: () => void run(props.onSave),
  };
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      <ScreenHeader
        flat
        title={title}
        subtitle={subtitle}
        {...(isEditable
          ? { leadingAction: cancel, trailingActions: [confirm] }
          : { onBack: navigation.goBack })}
      />
      <KeyboardAvoidingContainer style={styles.fill}>
        {typeof children === 'function' ? children((work) => void run(work)) : children}
      </KeyboardAvoidingContainer>
      <SavingOverlay visible={isSaving} theme={palette} />
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
