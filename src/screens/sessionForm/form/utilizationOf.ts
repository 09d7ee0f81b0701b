/*
 * Turns a form's service into its utilization, passing on its hours, frequency and dates; absent
 * minutes for today count as 0.
 */
import {
  buildServiceUtilization,
  type ServiceUtilization,
} from '../../../services/session/serviceUtilization';
import type { FormService } from './formItems';

export const utilizationOf = (service: FormService): ServiceUtilization =>
  buildServiceUtilization(
    service.totalHours,
    service.frequency,
    service.startDate,
    service.endDate,
    service.usedMinutesToday ?? 0,
  );
