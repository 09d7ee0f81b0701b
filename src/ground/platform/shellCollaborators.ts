// What the application's frame calls of features that load with their own part of the program. Each registers here as
// its module loads; the frame leaves out what isn't there.

export interface StepChangeNotice {
  /** The rule added a step. */
  readonly added?: boolean;
  /** The server has not confirmed the change yet. */
  readonly pending?: boolean;
  readonly message: string;
}

export interface ShellCollaborators {
  dataCollection: {
    /** Never rejects. */
    awaitPendingWrites(): Promise<void>;
    /** How many targets of the session are shown, and why the others are not; null while none are loaded. */
    describeTargets(): string | null;
  };

  phaseProgression: {
    /** Gives one notice at a time; `withdraw` takes the one on screen back. */
    subscribeStepChangeNotices(
      listener: (notice: StepChangeNotice) => void,
      spacingMs: number,
      withdraw: () => void,
    ): () => void;
  };

  sessionNotes: {
    /** Writes what was typed into open notes. Never rejects. */
    saveDrafts(): Promise<void>;
  };

  supportSession: {
    /** Ends it because somebody else signs in, whose step of the account lifecycle this is. */
    endForNextPerson(): Promise<void>;
  };

  seeding: {
    /** Fills the open database for a test run. */
    runSeedScenario(name: string, options: { userId: string | null }): Promise<void>;
  };
}

const registered: Partial<ShellCollaborators> = {};

export function registerShellCollaborator<Name extends keyof ShellCollaborators>(
  name: Name,
  collaborator: ShellCollaborators[Name],
): void {
  registered[name] = collaborator;
}

export function shellCollaborator<Name extends keyof ShellCollaborators>(
  name: Name,
): ShellCollaborators[Name] | undefined {
  return registered[name];
}
