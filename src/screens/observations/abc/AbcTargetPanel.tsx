// What the data collection screen shows of a behaviour that is observed with its antecedents and consequences: a button
// that records an observation, and those of the session.
import { useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useCallback } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList, ThemedListRow } from '../../../components/lists/GroupedList';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { formatTime } from '../../../ground/dates/formatDates';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { SessionsParams } from '../../../routes/routes';
import {
  type AbcSessionObservation,
  listSessionAbcObservationsForGoal,
} from '../../../services/behaviors/abcObservations';

export interface AbcTargetPanelProps {
  readonly goalId: string;
  readonly behaviorName: string;
  readonly encounterAssignmentId: string;
  /** Null while another session is loaded: nothing is listed then. */
  readonly encounterServiceId: string | null;
  /**
   * Either this or isEditing enables the record button. The two differ for the list: live mode
   * alone opens unfinished observations, while editing opens finished ones as well.
   */
  readonly isLiveMode: boolean;
  readonly isEditing: boolean;
}

/**
 * An empty list rather than null, so that without a loaded session the panel says that nothing was
 * recorded.
 */
const NO_EVENTS: readonly AbcSessionObservation[] = [];

export function AbcTargetPanel(props: AbcTargetPanelProps) {
  const { goalId, behaviorName, encounterAssignmentId, encounterServiceId, isLiveMode, isEditing } = props;
  const palette = usePalette();
  const navigation = useNavigation<StackNavigationProp<SessionsParams>>();
  const { events, isUnknown, readAgain } = useSessionEvents(encounterServiceId, goalId);
  // Without an id the entry screen is opened for a new observation. The button wraps the call in
  // its own function, so that nothing a press handler is passed can be taken for an observation
  // id.
  const openEntry = (observationId?: string) =>
    navigation.navigate('AbcCapture', {
      screen: 'AbcObservationEntry',
      params: { encounterAssignmentId, goalId, behaviorName, observationId },
    });
  // The order of the cases matters: a failed read comes first, so that it is not presented as an
  // empty session. Until the first read is done, events is undefined, which is not a length of 0,
  // so an empty GroupedList is shown instead of the claim that nothing was recorded. In live mode
  // without editing, a finished event gets null for onOpen and can't be pressed.
  return (
    <View testID="abc-target-panel" style={styles.panel}>
      <PrimaryActionButton
        label="Record ABC"
        accessibilityLabel={`Record an ABC observation for ${behaviorName}`}
        disabled={!isLiveMode && !isEditing}
        onPress={() => openEntry()}
      />
      <Text accessibilityRole="header" style={[styles.title, { color: palette.textSecondary }]}>
        This session
      </Text>
      {isUnknown ? (
        <ReadFailure onRetry={readAgain} />
      ) : events?.length === 0 ? (
        <Text testID="abc-target-panel-empty" style={[typography.subhead, { color: palette.textSecondary }]}>
          No ABC observations recorded this session.
        </Text>
      ) : (
        <GroupedList separatorInset={spacing.md} style={styles.list}>
          {events?.map((event) => (
            <EventRow
              key={event.observationId}
              event={event}
              onOpen={isEditing || (isLiveMode && !event.finished) ? openEntry : null}
            />
          ))}
        </GroupedList>
      )}
    </View>
  );
}

/** Unfinished ones first, and the newest first among each. Read again whenever they may have changed. */
function useSessionEvents(encounterServiceId: string | null, goalId: string) {
  // The function stays the same until one of the ids changes, so a mere render does not hand
  // useLoaded a new one.
  const load = useCallback(
    async () =>
      encounterServiceId ? listSessionAbcObservationsForGoal(encounterServiceId, goalId) : NO_EVENTS,
    [encounterServiceId, goalId],
  );
  const { value, hasFailed, readAgain } = useLoaded('AbcTargetPanel', load);
  useFollowStoredData(() => void readAgain());
  // toReversed makes a copy, so sort, which works in place, leaves the loaded value alone. The
  // newest come first only if the service lists the oldest first. Number turns unfinished into 0
  // and finished into 1, and because sort is stable the reversed order survives within each group.
  // Loaded as A finished, B unfinished, C finished, D unfinished, it becomes D, C, B, A and then
  // D, B, C, A.
  const events = value
    ?.toReversed()
    .sort((first, second) => Number(first.finished) - Number(second.finished));
  // A failure counts as unknown only while there is no value. If a later read fails and the
  // earlier value is still held, the list stays on the screen.
  return { events, isUnknown: hasFailed && value === null, readAgain };
}

interface EventRowProps {
  readonly event: AbcSessionObservation;
  /** Null for an observation that can't be opened now. */
  readonly onOpen: ((observationId: string) => void) | null;
}

function EventRow({ event, onOpen }: EventRowProps) {
  const { observationId, capturedLabels, startedAtIso, finished } = event;
  const time = startedAtIso ? formatTime(startedAtIso) : 'Time not recorded';
  // Joining no labels gives an empty string, which is falsy, so the fallback text takes its place.
  // Two labels become, for example, "Demand · Other".
  const labels = capturedLabels.join(' · ') || 'Nothing captured yet';
  // Shared by both forms of the row, so its test id and texts are the same whether or not it can
  // be pressed.
  const row = {
    testID: `abc-target-event-${observationId}`,
    label: time,
    sublabel: labels,
    sublabelNumberOfLines: 2,
  };
  // Without onPress there is no action to name, so the value tells the state, and a finished
  // observation shows none.
  if (!onOpen) return <ThemedListRow {...row} value={finished ? undefined : 'Unfinished'} />;
  // The visible value names the action, so the state is put into the accessibility label, ahead of
  // the time and the labels.
  return (
    <ThemedListRow
      {...row}
      value={finished ? 'Edit' : 'Finish'}
      accessibilityLabel={`${finished ? 'Saved' : 'Unfinished'} ABC observation, ${time}, ${labels}`}
      accessibilityHint={`Opens the observation to ${finished ? 'edit' : 'finish'} it`}
      onPress={() => onOpen(observationId)}
    />
  );
}

const styles = StyleSheet.create({
  panel: { gap: spacing.smd },
  title: { ...typography.footnote, textTransform: 'uppercase' },
  list: { marginHorizontal: 0, marginVertical: 0 },
});
