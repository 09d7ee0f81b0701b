// At which stage the first build of an account's database failed; the account layer picks its message by it.

const STAGES = ['buildFailed', 'noCareTeamData'] as const;

/** "noCareTeamData": everything was loaded, and the signed-in user is not in it. */
export type ClientInitialSyncStage = (typeof STAGES)[number];

export function clientInitialSyncStageError(stage: ClientInitialSyncStage, message: string): Error {
  return Object.assign(new Error(message), { clientInitialSyncStage: stage });
}

export function clientInitialSyncStageOf(error: unknown): ClientInitialSyncStage | null {
  if (!(error instanceof Error) || !('clientInitialSyncStage' in error)) return null;
  return STAGES.find((stage) => stage === error.clientInitialSyncStage) ?? null;
}
