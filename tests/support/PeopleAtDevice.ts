// Colleagues who share one device, and the one plain rule for it: what can be read belongs to somebody who has proved who
// they are since the last lock or start. The rule is told of proofs and locks, and looks at the window after every change.
import type { chooseRootRoute } from '../../src/navigation/root/chooseRootRoute';
import type { AuthWindow } from './authWindow';

export class PeopleAtDevice {
  /** Whoever the device's PIN speaks for at a start: who worked here last, and who signed in last. */
  private remembered: Set<string>;
  private proven = new Set<string>();
  private behindLock = new Set<string>();
  private readonly trail: string[] = [];
  /** The window has shown what it should not. */
  isBroken = false;

  constructor(
    private readonly people: readonly string[],
    private readonly route: typeof chooseRootRoute,
    lastAtWork: string,
  ) {
    this.remembered = new Set([lastAtWork]);
  }

  /** For a failure: what happened, up to it. */
  get story(): string {
    return this.trail.join('\n');
  }

  tell(event: string): void {
    this.trail.push(event);
  }

  // --- What happens ---------------------------------------------------------------------------------

  signIn(person: string): void {
    this.proven.add(person);
    this.remembered.add(person);
    this.tell(`    ${nameOf(person)} signs in`);
  }

  lock(): void {
    for (const person of this.proven) this.behindLock.add(person);
    this.proven.clear();
  }

  enterPin(): void {
    for (const person of this.behindLock) this.proven.add(person);
  }

  /** The lock was left without being opened. */
  leaveLock(): void {
    this.behindLock.clear();
  }

  /** From now on the PIN speaks for whoever chose it. */
  chooseLock(): void {
    this.remembered = new Set(this.proven);
  }

  signOut(person: string): void {
    for (const group of [this.remembered, this.proven, this.behindLock]) group.delete(person);
  }

  start(): void {
    this.proven.clear();
    this.behindLock = new Set(this.remembered);
  }

  // --- What can be read -----------------------------------------------------------------------------

  watch(window: AuthWindow): void {
    window.auth.subscribe(() => this.look(window));
  }

  private look(window: AuthWindow): void {
    const owner = this.readable(window);
    if (!owner) return;
    this.remembered = new Set([owner]);
    if (this.proven.has(owner)) return;
    this.tell(`    ${nameOf(owner)}'s records can be read, who has proved nothing`);
    this.isBroken = true;
  }

  /** Whose records the window shows, or would with one more click. */
  readable(window: AuthWindow): string | null {
    const state = window.auth.getState();
    if (!state.isAuthenticated || state.isLocked || state.isLoading) return null;
    if (!['Main', 'EnvManager'].includes(this.routeOf(window))) return null;
    const account = window.databaseService.openAccountKey();
    return this.people.find((person) => account?.endsWith(`~${person.replace(/[^a-z]+/g, '-')}`)) ?? null;
  }

  routeOf(window: AuthWindow): ReturnType<typeof chooseRootRoute> {
    return this.route({
      isVersionBlocked: false,
      auth: window.auth.getState(),
      hasStoredAccounts: window.envPicker.getState().discoveredEnvs.length > 0,
      isSupportEligible: false,
    });
  }
}

export const nameOf = (person: string): string => person.split('@')[0] ?? person;
