// The services that a learner receives today, with how much of their authorized time is used.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { useReloadableQuery } from '../../../components/hooks/useReloadableQuery';
import { usePullToRefresh } from '../../../components/lists/usePullToRefresh';
import { logger } from '../../../ground/logger/logger';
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

interface ServiceUtilizationRow {
  readonly activityId: string;
  readonly name: string;
  readonly utilization: ServiceUtilization;
}

const TITLE = 'Services';

const log = logger.child('ServicesInfoScreen');

export function ServicesInfoScreen() {
  const { patientId } = useRoute<RouteProp<StudentsParams, 'ServicesInfo'>>().params;
  const navigation = useNavigation();
  const palette = usePalette();
  const [services, setServices] = useState<readonly ServiceUtilizationRow[]>([]);
  const load = useCallback(async () => setServices(await readServices(patientId)), [patientId]);
  const { isLoading } = useReloadableQuery(load);
  const { refreshControl, refreshAction } = usePullToRefresh(load);
  if (isLoading) {
    return (
      <LearnerInfoPlaceholder title={TITLE} theme={palette} onBack={navigation.goBack} variant="loading" />
    );
  }
  return (
    <LearnerInfoPage title={TITLE} refreshControl={refreshControl} trailingActions={[refreshAction]}>
      {services.length === 0 ? (
        <Text style={[styles.empty, { color: palette.textSecondary }]}>No active services found</Text>
      ) : null}
      {services.map(({ activityId, name, utilization }) => (
        <LearnerInfoCard key={activityId} title={name}>
          <ServiceUtilizationBar utilization={utilization} />
        </LearnerInfoCard>
      ))}
    </LearnerInfoPage>
  );
}

async function readServices(patientId: string): Promise<ServiceUtilizationRow[]> {
  try {
    const rows = await getServiceUtilizationForPatient(patientId);
    return rows.map(({ activityId, name, amountOfHours, frequency, startDate, endDate, usedMinutes }) => ({
      activityId,
      name,
      utilization: buildServiceUtilization(amountOfHours, frequency, startDate, endDate, usedMinutes),
    }));
  } catch (error) {
    log.warn('setServices', error);
    return [];
  }
}

const styles = StyleSheet.create({ empty: { ...typography.body, textAlign: 'center', padding: spacing.lg } });
