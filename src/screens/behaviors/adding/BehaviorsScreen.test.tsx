// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { databaseService } from '../../../database/databaseService';
import { BehaviorsScreen } from './BehaviorsScreen';

vi.mock('../../../components/page/platformChecks', async (original) => ({
  ...(await original<object>()),
  hasFinePointer: () => true,
}));

const screens = setUpClinicalScreens('supervisor');
const { clinical } = screens;

async function open(names: readonly string[] = []) {
  clinical.signIn('supervisor');
  renderRoute(
    'Behaviors',
    {
      carePlanId: clinical.id('mia'),
      categoryName: 'Disruption',
      categoryConceptId: clinical.id('Disruption/entry'),
      episodeOfCareId: clinical.id('mia-episode'),
    },
    BehaviorsScreen,
  );
  for (const name of names) await create(name);
}
async function create(name: string) {
  await press('Add Behavior');
  const input = await screen.findByLabelText('Add Behavior input');
  fireEvent.change(input, { target: { value: name } });
  fireEvent.keyDown(input, { key: 'Enter' });
  await screen.findByRole('button', { name: `${name.trim()}, added` });
}
const plans = () =>
  clinical.rows<{ id: string; title: string }>(
    `SELECT cp.id, cp.msemr_title AS title FROM msemr_careplan cp JOIN msemr_careplancategory category
       ON category.msemr_careplan_id = cp.id AND category.msemr_plancategoryidentifier_id = ?
     WHERE cp.msemr_patientidentifier_id = ? AND cp.msemr_title <> 'Throwing things' ORDER BY cp.CreatedAt, title`,
    clinical.id('Disruption'),
    clinical.id('mia'),
  );
const isDisabled = (name: string) => screen.getByRole('button', { name }).ariaDisabled === 'true';

it('puts the ticked behaviours into the care plan, each once although one failed', async () => {
  await open([' Kicks ', 'Screams']);
  const transaction = databaseService.transaction;
  const write = vi.spyOn(databaseService, 'transaction');
  write.mockImplementationOnce(transaction).mockRejectedValueOnce(new Error('disk full'));
  await press('Add');
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Could not add the selected/));
  await waitFor(() => expect(isDisabled('Kicks, added')).toBe(true));
  expect(isDisabled('Screams, added')).toBe(false);

  await press('Add');
  const learner = await screen.findByText(/^StudentDetails .*"initialTab":"future"/);
  const added = await plans();
  expect(added.map(({ title }) => title)).toEqual(['Kicks', 'Screams']);
  expect(learner.textContent).toContain(`"scrollToGoalId":"${added[1]?.id}"`);
});

it('writes names and deletions when they are saved, and asks before it drops them', async () => {
  await open(['Kicks', 'Screams', 'Spits']);
  await press('Edit behaviors');
  await press('Delete Spits');
  await press('Delete');
  const [first, second] = await screen.findAllByLabelText('Edit behavior name');
  fireEvent.change(first as Element, { target: { value: ' Kicks doors ' } });
  fireEvent.change(second as Element, { target: { value: '  ' } });
  await press('Cancel edit mode');
  expect(screens.alerts.last()).toMatchObject({
    title: 'Discard Changes',
    buttons: ['Keep Editing', 'Discard'],
  });

  await press('Done editing');
  await screen.findByRole('button', { name: 'Kicks doors, added' });
  expect(screen.getAllByRole('button', { name: /, added$/ }).map(({ ariaLabel }) => ariaLabel)).toEqual([
    'Kicks doors, added',
    'Screams, added',
  ]);
});

it('writes the other names when a renamed behaviour was deleted on another device', async () => {
  await open(['Kicks', 'Spits']);
  await press('Edit behaviors');
  for (const input of await screen.findAllByLabelText('Edit behavior name')) {
    fireEvent.change(input, { target: { value: `${(input as HTMLInputElement).value} often` } });
  }
  await clinical.rows("DELETE FROM kvtemr_codesystemconcept WHERE kvtemr_name = 'Kicks'");
  await press('Done editing');
  await waitFor(() => expect(screens.alerts.last()).toMatchObject({ title: 'Error' }));
  await waitFor(() => expect(screen.getAllByLabelText('Edit behavior name')).toHaveLength(1));
  await press('Done editing');
  await screen.findByRole('button', { name: 'Spits often, added' });
});
