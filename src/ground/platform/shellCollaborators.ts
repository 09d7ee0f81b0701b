// What the application's frame calls of features that load with their own part of the program. Each registers here as
// its module loads; the frame leaves out what isn't there.

export interface ShellCollaborators {
  dataCollection: {
    /** Never rejects. */
    awaitPendingWrites(): Promise<void>;
    /** How many targets of the session are shown, and why the others are not; null while none are loaded. */
    describeTargets(): string | null;
    hasUnsavedCorrections(): boolean;
  };

  sessionNotes: {
    /** Writes what was typed into open notes. Never rejects. */
    saveDrafts(): Promise<void>;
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
