/*
 * Passes a picker item's hours, frequency, dates and today's minutes to buildServiceUtilization,
 * with absent minutes counted as 0.
 */
import {
  buildServiceUtilization,
  type ServiceUtilization,
} from '../../../../services/sessions/editing/serviceUtilization';
import type { ServicePickerItem } from './formItems';

export const utilizationOf = (service: ServicePickerItem): ServiceUtilization =>
  buildServiceUtilization(
    service.totalHours,
    service.frequency,
    service.startDate,
    service.endDate,
    service.usedMinutesToday ?? 0,
  );
