// Whether the summary of a target's data in a session is final: some measures need a minimum of trials for that.

export type ObservationStatus = 'final' | 'preliminary';

const ALWAYS_FINAL: ReadonlySet<string> = new Set([
  'count',
  'skillacquisitioncount',
  'duration',
  'skillacquisitionduration',
  'rate',
  'skillacquisitionrate',
]);
const NEEDS_TRIALS: ReadonlySet<string> = new Set(['dtt', 'prompt', 'taskanalysis']);

export function getObservationStatus(
  kind: string,
  trials: number,
  minimumTrials: number,
): ObservationStatus | undefined {
  if (ALWAYS_FINAL.has(kind)) return 'final';
  if (!NEEDS_TRIALS.has(kind)) return undefined;
  return trials >= minimumTrials ? 'final' : 'preliminary';
}
