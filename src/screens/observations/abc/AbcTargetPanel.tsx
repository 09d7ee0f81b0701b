// What the data collection screen shows of a behaviour that is observed with its antecedents and consequences: a button
// that records an observation, and those of the session.
import { useFocusEffect, useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useCallback, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList, ThemedListRow } from '../../../components/lists/GroupedList';
import { formatTime } from '../../../ground/dates/formatDates';
import { logger } from '../../../ground/logger/logger';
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
  readonly isLiveMode: boolean;
  readonly isEditing: boolean;
}

const log = logger.child('AbcTargetPanel');

export function AbcTargetPanel(props: AbcTargetPanelProps) {
  const { goalId, behaviorName, encounterAssignmentId, encounterServiceId, isLiveMode, isEditing } = props;
  const palette = usePalette();
  const navigation = useNavigation<StackNavigationProp<SessionsParams>>();
  const events = useSessionEvents(encounterServiceId, goalId);
  const openEntry = (observationId?: string) =>
    navigation.navigate('AbcCapture', {
      screen: 'AbcObservationEntry',
      params: { encounterAssignmentId, goalId, behaviorName, observationId },
    });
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
      {events.length === 0 ? (
        <Text testID="abc-target-panel-empty" style={[typography.subhead, { color: palette.textSecondary }]}>
          No ABC observations recorded this session.
        </Text>
      ) : (
        <GroupedList separatorInset={spacing.md} style={styles.list}>
          {events.map((event) => (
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

/** Unfinished ones first, and the newest first among each. Read whenever the screen gets its focus. */
function useSessionEvents(encounterServiceId: string | null, goalId: string): AbcSessionObservation[] {
  const [events, setEvents] = useState<AbcSessionObservation[]>([]);
  useFocusEffect(
    useCallback(() => {
      if (!encounterServiceId) {
        setEvents([]);
        return undefined;
      }
      let isWanted = true;
      listSessionAbcObservationsForGoal(encounterServiceId, goalId).then(
        (read) => {
          if (isWanted) setEvents(read);
        },
        (error) => log.error("Failed to load the session's ABC events", error),
      );
      return () => {
        isWanted = false;
      };
    }, [encounterServiceId, goalId]),
  );
  return events.toReversed().sort((first, second) => Number(first.finished) - Number(second.finished));
}

interface EventRowProps {
  readonly event: AbcSessionObservation;
  /** Null for an observation that can't be opened now. */
  readonly onOpen: ((observationId: string) => void) | null;
}

function EventRow({ event, onOpen }: EventRowProps) {
  const { observationId, capturedLabels, startedAtIso, finished } = event;
  const time = startedAtIso ? formatTime(startedAtIso) : 'Time not recorded';
  const labels = capturedLabels.join(' · ') || 'Nothing captured yet';
  const row = {
    testID: `abc-target-event-${observationId}`,
    label: time,
    sublabel: labels,
    sublabelNumberOfLines: 2,
  };
  if (!onOpen) return <ThemedListRow {...row} value={finished ? undefined : 'Unfinished'} />;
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
