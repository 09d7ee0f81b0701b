// @vitest-environment jsdom
import { screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { BEHAVIOR_FOM_RATE_ID } from '../../../config/clinicalIds';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { BehaviorObjectivesScreen } from './BehaviorObjectivesScreen';

const screens = setUpClinicalScreens('supervisor');
const { clinical } = screens;

/**
 * Turns every feature flag off except the one for ABC, which follows the argument, then renders
 * the screen for a seeded behaviour. Waiting for the checkboxes matters, as the screen shows a
 * spinner until the existing names are read.
 */
async function open(isAbcOn: boolean) {
  vi.spyOn(featureFlagService, 'isEnabled').mockImplementation(
    (flag) => flag === 'enableAbcObservation' && isAbcOn,
  );
  const behaviorId = clinical.id('leo-throwing');
  renderRoute('BehaviorObjectives', { behaviorId }, BehaviorObjectivesScreen);
  return screen.findAllByRole('checkbox');
}
const tick = (name: string) => screen.getByRole('checkbox', { name }).click();

// Also fixes the order of the rows. The words "Already added" stay away with the flag off,
// although the same behaviour has Reduce Frequency.
it('offers ABC observations only where they are in use', async () => {
  expect((await open(false)).map(({ ariaLabel }) => ariaLabel)).toEqual([
    'Reduce Frequency',
    'Reduce Duration',
    'Reduce Rate',
  ]);
  expect(screen.queryByText('Already added')).toBeNull();
});

it('adds what is ticked, and what the behaviour has already stays ticked', async () => {
  await open(true);
  const abc = screen.getByRole('checkbox', { name: 'ABC Observation' });
  expect(screen.getByRole('checkbox', { name: 'Reduce Frequency' })).toMatchObject({
    ariaChecked: 'true',
    ariaDisabled: 'true',
    ariaDescription: 'Already added',
  });
  // Ticks ABC only to have something to lose, so that Cancel must ask before leaving.
  abc.click();
  await press('Cancel');
  expect(screens.alerts.last()?.message).toBe('Your selections will not be saved.');
  // The second click takes the tick off again. Only Reduce Rate is left to save, which is why the
  // query must find one new objective and no ABC row.
  abc.click();
  tick('Reduce Rate');
  await press('Save objectives');
  await screen.findByText(/^StudentDetails/);
  await waitFor(() => expect(screen.queryByRole('checkbox')).toBeNull());

  // Reads the tables instead of the screen. The seeded Reduce Frequency is filtered out, and
  // hasTeam tells whether the new goal's care team has at least one participant.
  const created = await clinical.rows(
    `SELECT g.msemr_name AS name, detail.kvtemr_measure_id AS measure,
       (SELECT count(*) FROM msemr_careteamparticipant ctp WHERE ctp.msemr_careteam_id = g.kvt_careteam_id) > 0 AS hasTeam
     FROM msemr_careplangoal cpg JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id
     JOIN kvtemr_goaltarget detail ON detail.kvtemr_goalid_id = g.id
     WHERE cpg.msemr_careplan_id = ? AND g.msemr_name <> 'Reduce Frequency'`,
    clinical.id('leo-throwing'),
  );
  expect(created).toEqual([{ name: 'Reduce Rate', measure: BEHAVIOR_FOM_RATE_ID, hasTeam: 1 }]);
});
