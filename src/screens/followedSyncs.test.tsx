// @vitest-environment jsdom
// Lists that nobody would think to open anew follow the syncs that land while somebody looks at them.
import { fireEvent, screen, waitFor } from '@testing-library/react';
import type { ComponentType } from 'react';
import { expect, it, vi } from 'vitest';
import { catchSyncs } from '../../tests/support/screens/catchSyncs';
import { setUpClinicalScreens } from '../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../tests/support/screens/renderRoute';
import { featureFlagService } from '../ground/flags/featureFlagService';
import { generateId } from '../ground/ids/ids';
import { createUserGoal } from '../queries/carePlan/goalBank';
import { insertTargetComment, updateTargetComment } from '../queries/targets/saveTargetComment';
import { insertLibraryTargetDefinition } from '../queries/targets/targetDefinitions';
import type { StudentsParams } from '../routes/routes';
import { createCustomBehavior } from '../services/behaviors/behaviorLibrary';
import { ensureBehaviorObjective } from '../services/behaviors/behaviorObjectives';
import { BehaviorsScreen } from './behaviors/adding/BehaviorsScreen';
import { BehaviorObjectivesScreen } from './behaviors/newObjectives/BehaviorObjectivesScreen';
import { GoalsScreen } from './carePlan/goals/GoalsScreen';
import { TargetsScreen } from './carePlan/targets/TargetsScreen';
import { CareTeamManagementScreen } from './reports/careTeam/CareTeamManagementScreen';
import { TargetDefinitionScreen } from './targets/config/TargetDefinitionScreen';
import { TargetCommentScreen } from './targets/history/TargetCommentScreen';

/**
 * Each case shows a screen, waits until it has loaded, changes the data without touching the
 * screen and then lets a sync land by hand; the new text must appear without opening the screen
 * again. The cases differ only in their screen, its parameters, the change and the texts to look
 * for, and one test body runs them all. A separate test covers a comment field, which follows
 * syncs while it is untouched but must keep what somebody has typed.
 */
const { clinical } = setUpClinicalScreens('supervisor');

/**
 * The default lets one table mix cases of different routes; each route name is still checked
 * against StudentsParams.
 */
interface Case<Name extends keyof StudentsParams = keyof StudentsParams> {
  readonly route: Name;
  readonly Screen: ComponentType;
  /**
   * Called within the test, so the ids are looked up when the case runs and not while the table is
   * built.
   */
  readonly params: () => object;
  /**
   * Must match exactly one element, since findByText rejects when there are several.
   */
  readonly before: RegExp;
  /** Another device's work. */
  readonly change: () => Promise<unknown>;
  /**
   * May match before the change too, because the test compares numbers of matches and not mere
   * presence.
   */
  readonly after: RegExp;
}

/**
 * Parameters shared by the three screens that add something to Mia's care plan.
 */
const adding = () => ({ carePlanId: clinical.id('mia'), canEditCarePlan: true });

const CASES: Readonly<Record<string, Case>> = {
  'the goals to choose from': {
    route: 'Goals',
    Screen: GoalsScreen,
    params: () => ({ ...adding(), subDomainConceptId: clinical.id('Labeling/entry') }),
    before: /^Browse Goal Library/,
    change: () =>
      createUserGoal({
        subDomainId: clinical.id('Labeling/entry'),
        userId: clinical.id('supervisor'),
        goalName: 'Says hello',
        generateIdFn: generateId,
      }),
    after: /^Says hello$/,
  },
  'the targets to choose from': {
    route: 'Targets',
    Screen: TargetsScreen,
    params: () => ({ ...adding(), goalDefinitionId: clinical.id('goal-naming') }),
    before: /^Browse Target Library/,
    change: () =>
      insertLibraryTargetDefinition(
        clinical.id('goal-naming'),
        'Names tools',
        clinical.id('supervisor'),
        generateId,
      ),
    after: /^Names tools$/,
  },
  'the behaviors of a category': {
    route: 'Behaviors',
    Screen: BehaviorsScreen,
    params: () => ({ ...adding(), categoryConceptId: clinical.id('Disruption/entry') }),
    before: /^Your Behaviors$/,
    change: () => createCustomBehavior('Kicks', clinical.id('Disruption/entry'), generateId),
    after: /^Kicks$/,
  },
  'the kinds of objectives that a behavior has': {
    route: 'BehaviorObjectives',
    Screen: BehaviorObjectivesScreen,
    params: () => ({ behaviorId: clinical.id('leo-throwing') }),
    before: /^Reduce Rate$/,
    // The name of the objective is on the screen before and after; what changes is its mark as
    // already added.
    change: () => ensureBehaviorObjective(clinical.id('leo-throwing'), 'Reduce Rate', true, generateId),
    after: /^Already added$/,
  },
  'what a target is about': {
    route: 'TargetDefinition',
    Screen: TargetDefinitionScreen,
    params: () => ({ targetId: clinical.id('mia-trials') }),
    before: /^Mia Stone$/,
    // Plain SQL goes around the functions with which the app saves, as a row written by a sync
    // would.
    change: () =>
      clinical.rows(
        "UPDATE msemr_goal SET kvt_instructions = 'Point first' WHERE id = ?",
        clinical.id('mia-trials'),
      ),
    after: /^Point first$/,
  },
  'the people of a care team': {
    route: 'CareTeamManagement',
    Screen: CareTeamManagementScreen,
    params: () => ({ patientId: clinical.id('mia'), episodeOfCareId: clinical.id('mia-episode') }),
    before: /^Ada Moss$/,
    change: () =>
      clinical.rows("UPDATE contact SET fullname = 'Ada Rivers' WHERE id = ?", clinical.id('clinician')),
    after: /^Ada Rivers$/,
  },
};

// The syncs are caught before the screen is rendered, because a screen subscribes while it mounts
// and a later catch would miss it.
it.each(Object.entries(CASES))('follows a sync: %s', async (_name, { route, Screen, params, ...shown }) => {
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  clinical.signIn('supervisor');
  const landSync = catchSyncs();
  // The table knows the parameters only as an object, so the cast is needed to satisfy the type of
  // the route.
  renderRoute(route, params() as never, Screen, [{ name: 'StudentsList' }]);
  await screen.findByText(shown.before);
  // Counted before the change, with a query that accepts none. If two matches are there already, a
  // third must appear; if there are none, one is enough.
  const count = screen.queryAllByText(shown.after).length;
  await shown.change();
  landSync();
  // getAllByText throws while nothing matches, and waitFor takes that as a reason to try again.
  await waitFor(() => expect(screen.getAllByText(shown.after).length).toBeGreaterThan(count));
});

// Goes through two syncs: the first finds the field untouched and replaces its text, the second
// comes after typing and must leave it alone.
it('follows a comment until somebody changes it here', async () => {
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  clinical.signIn('supervisor');
  const landSync = catchSyncs();
  const targetId = clinical.id('mia-trials');
  const commentId = await insertTargetComment(targetId, 'Sit beside her');
  renderRoute('TargetComment', { targetId, commentId }, TargetCommentScreen);
  await screen.findByDisplayValue('Sit beside her');
  // The last argument is the text stored so far, which is why the second update below names 'Sit
  // opposite'.
  await updateTargetComment(commentId, 'Sit opposite', 'Sit beside her');
  landSync();
  const field = await screen.findByDisplayValue('Sit opposite');
  fireEvent.change(field, { target: { value: 'Sit opposite, please' } });
  // The database now says 'Stand' while the field says 'Sit opposite, please'. Taking over the
  // stored text here would throw away what the person has typed.
  await updateTargetComment(commentId, 'Stand', 'Sit opposite');
  landSync();
  expect(screen.getByDisplayValue('Sit opposite, please')).toBeTruthy();
});
