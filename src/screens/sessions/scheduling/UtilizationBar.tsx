// How much of a service's authorized time is used. A service without authorized time shows a full bar.
import { GradientTrack } from '../../../components/display/GradientTrack';
import {
  type ServiceUtilization,
  serviceUtilizationText,
} from '../../../services/sessions/editing/serviceUtilization';

export interface UtilizationBarProps {
  readonly utilization: ServiceUtilization;
  /** The fill of a little time, so that it can be seen. */
  readonly minimumPercent: number;
}

export function UtilizationBar({ utilization, minimumPercent }: UtilizationBarProps) {
  const { current, maximum } = utilization;
  const fraction = maximum > 0 ? Math.min(1, current / maximum) : 1;
  return (
    <GradientTrack
      percent={fraction > 0 ? Math.max(minimumPercent, 100 * fraction) : 0}
      accessibilityLabel={serviceUtilizationText(current, maximum)}
    />
  );
}
