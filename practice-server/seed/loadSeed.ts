// Fills an organisation with synthetic data laid out around the present day, and refuses data that
// the application could not show.

import type { PracticeUser } from '../identity/users';
import type { Organisation } from '../store/Organisation';
import type { PracticeClock } from '../store/PracticeClock';
import { addConcepts } from './addConcepts';
import { addLargeCaseload } from './addLargeCaseload';
import { addLearner, LEARNERS } from './addLearner';
import { addLearnerProfile, addLibraries } from './addLibraries';
import { addPractice } from './addPractice';
import { addHiddenSessions, addRunningSession, addSessions } from './addSessions';
import { addTargets, type Target } from './addTargets';
import { checkSeed } from './checkSeed';
import { SeedBuilder } from './SeedBuilder';

/** "in-progress" adds a session that runs now; "hidden-sessions" adds sessions that no list shows. */
export type SeedName = 'default' | 'in-progress' | 'hidden-sessions';
export type SeedSize = 'normal' | 'large';

export interface SeedSurroundings {
  /** Of the addresses by which the application finds a code system. */
  codeSystemDomain: string;
  clock: PracticeClock;
  users: readonly PracticeUser[];
}

/** Gives the ids of the rows by name. */
export function loadSeed(
  organisation: Organisation,
  { codeSystemDomain, clock, users }: SeedSurroundings,
  name: SeedName,
  size: SeedSize,
): Record<string, string> {
  const seed = new SeedBuilder(organisation, codeSystemDomain, clock);
  addConcepts(seed);
  addPractice(seed, users);
  addLibraries(seed);
  const targets: Record<string, Target[]> = {};
  for (const [index, learner] of LEARNERS.entries()) {
    addLearner(seed, learner);
    addLearnerProfile(seed, learner.key);
    targets[learner.key] = addTargets(seed, learner.key, index === 0);
  }
  addSessions(seed, targets);
  if (name === 'in-progress') addRunningSession(seed);
  if (name === 'hidden-sessions') addHiddenSessions(seed);
  const isFirst = organisation.profile.key === 'north';
  if (size === 'large' && isFirst) addLargeCaseload(seed);
  checkSeed(organisation, users);
  return seed.ids;
}
