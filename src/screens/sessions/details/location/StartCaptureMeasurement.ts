// Measures how long it takes to find the place where a visit starts, and reports it once for each start.
import { analyticsService } from '../../../../ground/analytics/analyticsService';
import type { DevicePosition } from '../../../../services/sessions/location/deviceLocationService';

export class StartCaptureMeasurement {
  private startedAt: number | null = null;
  private firstFixMs: number | undefined;
  private isReported = false;

  begin(): void {
    this.startedAt ??= Date.now();
  }

  /** A coarse position came. */
  noteFirstFix(): void {
    this.firstFixMs = this.elapsed();
  }

  /** The first outcome counts. */
  complete(outcome: 'acquired' | 'failed', position?: Partial<DevicePosition> | null): void {
    if (this.startedAt === null || this.isReported) return;
    this.isReported = true;
    analyticsService.track('gps_captured', {
      action: 'session_start',
      outcome,
      ...(this.firstFixMs !== undefined && { firstFixMs: this.firstFixMs }),
      ...(outcome === 'acquired' && { settledFixMs: this.elapsed() }),
      ...(position?.source && { method: position.source }),
      ...(position?.accuracy !== undefined && { gpsAccuracyM: Math.round(position.accuracy) }),
    });
  }

  private elapsed(): number {
    return Date.now() - (this.startedAt ?? Date.now());
  }
}
