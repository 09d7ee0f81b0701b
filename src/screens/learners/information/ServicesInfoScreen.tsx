// The services that a learner receives today, with how much of their authorized time is used.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback } from 'react';
import { StyleSheet, Text } from 'react-native';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { usePullToRefresh } from '../../../components/lists/usePullToRefresh';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { getServiceUtilizationForPatient } from '../../../queries/learners/services';
import type { StudentsParams } from '../../../routes/routes';
import {
  buildServiceUtilization,
  type ServiceUtilization,
} from '../../../services/sessions/editing/serviceUtilization';
import { LearnerInfoCard, LearnerInfoPage } from './LearnerInfoPage';
import { LearnerInfoPlaceholder } from './LearnerInfoPlaceholder';
import { ServiceUtilizationBar } from './ServiceUtilizationBar';

/**
 * What a card needs. `activityId` is the card's React key, so it has to be unique within the list.
 */
interface ServiceUtilizationRow {
  readonly activityId: string;
  readonly name: string;
  readonly utilization: ServiceUtilization;
}

const TITLE = 'Services';
/**
 * Kept outside the component, so `useLoaded` gets the same object at each render.
 */
const FAILURE = { name: 'ServicesInfoScreen', message: 'setServices', level: 'warn' } as const;

/** For callers outside this program. */
export function ServicesInfoScreen() {
  // Another id in the route gives a new `load` below.
  const { patientId } = useRoute<RouteProp<StudentsParams, 'ServicesInfo'>>().params;
  const navigation = useNavigation();
  const palette = usePalette();
  // Stays the same function until `patientId` changes, so that a mere render doesn't hand
  // `useLoaded` a new reader.
  const load = useCallback(() => readServices(patientId), [patientId]);
  // `readAgain` serves the pull gesture, the header's action and the button of the failure alike,
  // so all three take the same path.
  const { value: services, isLoading, readAgain } = useLoaded(FAILURE, load);
  const { refreshControl, refreshAction } = usePullToRefresh(readAgain);
  // Only loading replaces the whole page. A failure and an empty list are shown inside the page
  // below, where pulling and the refresh action stay at hand.
  if (isLoading) {
    return (
      <LearnerInfoPlaceholder
        title={TITLE}
        theme={palette}
        onBack={navigation.goBack}
        onRetry={readAgain}
        variant="loading"
      />
    );
  }
  // Three cases exclude each other: no value shows the failure with its retry, an empty array
  // shows the text, and a filled one gives a card for each service. The optional chaining makes
  // the last two yield nothing when there is no value.
  return (
    <LearnerInfoPage title={TITLE} refreshControl={refreshControl} trailingActions={[refreshAction]}>
      {services ? null : <ReadFailure onRetry={readAgain} />}
      {services?.length === 0 ? (
        <Text style={[styles.empty, { color: palette.textSecondary }]}>No active services found</Text>
      ) : null}
      {services?.map(({ activityId, name, utilization }) => (
        <LearnerInfoCard key={activityId} title={name}>
          <ServiceUtilizationBar utilization={utilization} />
        </LearnerInfoCard>
      ))}
    </LearnerInfoPage>
  );
}

/**
 * Turns the query's rows into what the cards show. A failing query isn't caught here: the promise
 * rejects, and whoever calls `load` has to deal with it.
 */
async function readServices(patientId: string): Promise<ServiceUtilizationRow[]> {
  const rows = await getServiceUtilizationForPatient(patientId);
  // The arguments of `buildServiceUtilization` go by position, so their order matters more than
  // the names taken from the row.
  return rows.map(({ activityId, name, amountOfHours, frequency, startDate, endDate, usedMinutes }) => ({
    activityId,
    name,
    utilization: buildServiceUtilization(amountOfHours, frequency, startDate, endDate, usedMinutes),
  }));
}

const styles = StyleSheet.create({ empty: { ...typography.body, textAlign: 'center', padding: spacing.lg } });
