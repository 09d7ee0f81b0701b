// Whether a data point counts in graphs and analysis, who decided so and why. An editor of the care plan takes it out, with a
// reason, and brings it back.
import { useNavigation } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SmallButton } from '../../../../components/buttons/SmallButton';
import { Avatar } from '../../../../components/display/Avatar';
import { LocalFlagMarker } from '../../../../components/display/LocalFlagMarker';
import { useLeaveGuard } from '../../../../components/hooks/useLeaveGuard';
import { usePalette } from '../../../../components/hooks/usePalette';
import { confirmDiscardChanges } from '../../../../components/page/confirmLeavePage';
import { logger } from '../../../../ground/logger/logger';
import { runCarePlanCommand } from '../../../../ground/platform/commandGate';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import { excludeObservation, restoreObservation } from '../../../../queries/observations/excludeObservation';
import type { DataPoint } from '../../../../services/observations/manualEntries/loadDataPoint';
import type { ExclusionEvent } from '../../../../shared/observations/observationNotes';
import { formatDateAtTime } from '../../../../shared/time/dates';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { TextAreaField } from '../../config/form/TextAreaField';
import { DISCARD_QUESTION } from '../../config/formTexts';
import { type HistoryNavigation, markHistoryChanged } from '../dataPointRoutes';
import { useDataPointParams } from './useDataPoint';

/**
 * The section keeps no copy of whether the data point counts. It shows what dataPoint says, and
 * after a change it waits for reload to bring the new state and the new event.
 */
interface ExclusionSectionProps {
  readonly dataPoint: DataPoint;
  readonly reload: () => Promise<void>;
}

const REASON_REQUIRED = 'A reason for exclusion is required.';
const log = logger.child('DataPointExclusion');

export function ExclusionSection({ dataPoint, reload }: ExclusionSectionProps) {
  // A missing canEdit counts as false here, so the section then shows the state and its events
  // without a button.
  const { canEdit = false } = useDataPointParams();
  const { isExcluded, note } = dataPoint;
  return (
    <FormSection title="ANALYSIS">
      <ConfigurationRow
        label={isExcluded ? 'Excluded from analysis' : 'Included in analysis'}
        trailingAccessory={<LocalFlagMarker flag="enableClinicalDataExclusion" />}
      />
      {note.events.map((event) => (
        <EventRow key={`${event.kind} ${event.occurredAt}`} event={event} />
      ))}
      {canEdit ? <ExclusionAction dataPoint={dataPoint} reload={reload} /> : null}
    </FormSection>
  );
}

/**
 * Any kind other than 'excluded' reads as restored. A date that formatDateAtTime can't format is
 * shown as it is stored, so the row keeps its third line.
 */
function EventRow({ event }: { readonly event: ExclusionEvent }) {
  const { kind, actorName, occurredAt, reason } = event;
  const palette = usePalette();
  const did = kind === 'excluded' ? 'Excluded' : 'Restored';
  return (
    <View style={styles.event}>
      <Avatar name={actorName} size={24} />
      <View style={styles.texts}>
        <Text style={[typography.subhead, { color: palette.text }]}>{`${did} by ${actorName}`}</Text>
        {reason ? <Text style={[typography.subhead, { color: palette.text }]}>{reason}</Text> : null}
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>
          {formatDateAtTime(occurredAt) ?? occurredAt}
        </Text>
      </View>
    </View>
  );
}

/**
 * Restoring takes one press, excluding takes two: the first turns reason from null into '' and so
 * opens the field, the second goes through exclude, which checks the reason and saves.
 */
function ExclusionAction({ dataPoint: { id, isExcluded }, reload }: ExclusionSectionProps) {
  const { sourceRouteKey } = useDataPointParams();
  const navigation = useNavigation<HistoryNavigation>();
  const palette = usePalette();
  /** Null until the user wants to exclude the data point. */
  const [reason, setReason] = useState<string | null>(null);
  // Holds both the hint about a missing reason and the message after a failed save, so one of them
  // replaces the other.
  const [problem, setProblem] = useState<string | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  // Asks before leaving only if there is a reason beyond spaces and no save is running. An opened
  // but empty field can be left without a question.
  useLeaveGuard(Boolean(reason?.trim()) && !isSaving, (proceed) =>
    confirmDiscardChanges(DISCARD_QUESTION, proceed),
  );
  // Both directions go through here, so saving, marking the history, reloading and reporting a
  // failure work alike for them.
  const run = async (work: () => Promise<void>) => {
    setIsSaving(true);
    setProblem(null);
    try {
      // If this rejects, the next three steps are skipped: the field stays open with the typed
      // reason, and the user can press again.
      await runCarePlanCommand(work);
      // Comes after the stored change and before the reload, so the history behind this screen is
      // marked without waiting for the reload.
      markHistoryChanged(navigation, sourceRouteKey);
      // Closes the field, which also ends the leave guard once isSaving is false again.
      setReason(null);
      await reload();
    } catch (error) {
      log.error('Failed to change whether a data point counts', error);
      setProblem('This change could not be saved. Please try again.');
    } finally {
      // Runs on success and on failure. Without it the button would go on loading and Cancel would
      // stay hidden.
      setIsSaving(false);
    }
  };
  const exclude = () => {
    // A reason of spaces alone is trimmed to '' and gets the hint. Otherwise the reason is passed
    // on as typed, with its outer spaces. The promise of run can be dropped because run catches a
    // failure itself.
    if (!reason?.trim()) setProblem(REASON_REQUIRED);
    else void run(() => excludeObservation({ observationId: id, reason }));
  };
  // The message must go too: it is drawn whether or not the field is open, and would otherwise
  // remain below a closed field.
  const cancel = () => {
    setReason(null);
    setProblem(null);
  };
  return (
    <View style={styles.action}>
      {reason === null ? null : (
        <TextAreaField autoFocus label="Reason" value={reason} onChange={setReason} />
      )}
      {problem ? (
        <Text role="alert" style={[typography.subhead, { color: palette.errorTextStrong }]}>
          {problem}
        </Text>
      ) : null}
      {isExcluded ? (
        <SmallButton
          label="Restore to analysis"
          loading={isSaving}
          onPress={() => void run(() => restoreObservation(id))}
        />
      ) : (
        <SmallButton
          label="Exclude from analysis"
          loading={isSaving}
          onPress={reason === null ? () => setReason('') : exclude}
        />
      )}
      {reason === null || isSaving ? null : <SmallButton label="Cancel" onPress={cancel} />}
    </View>
  );
}

const styles = StyleSheet.create({
  event: {
    flexDirection: 'row',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  texts: { flex: 1, minWidth: 0 },
  action: { gap: spacing.sm, padding: spacing.md },
});
