// Fills an organisation with synthetic data laid out around the present day, and refuses data that
// the application could not show.

import type { PracticeWorld } from '../PracticeWorld';
import type { Organisation } from '../store/Organisation';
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

/** Gives the ids of the rows by name. */
export function loadSeed(
  organisation: Organisation,
  { options, clock, users }: Pick<PracticeWorld, 'options' | 'clock' | 'users'>,
  name: SeedName,
  size: SeedSize,
): Record<string, string> {
  const seed = new SeedBuilder(organisation, options.settings, clock);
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
