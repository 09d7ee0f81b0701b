// @vitest-environment jsdom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { catchSyncs } from '../../../../tests/support/screens/catchSyncs';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { databaseService } from '../../../database/databaseService';
import { BehaviorDetailsScreen } from './BehaviorDetailsScreen';

/**
 * Runs the behaviour details screen against a clinical test database, signed in as a supervisor.
 * open renders the route, press and type act as the user, and planOf reads back what was stored. A
 * colleague's change is played by writing to the database directly while the form is open, which
 * shows what a save overwrites and what it leaves alone. Alerts are looked up and answered through
 * screens.alerts.
 */
const screens = setUpClinicalScreens('supervisor');
const { clinical } = screens;

/**
 * The learner is Mia whichever behaviour is opened. No patientName is passed, so the screen has to
 * take the name from the plan.
 */
function open(behaviorId: string, canEditCarePlan = true) {
  renderRoute(
    'BehaviorDetails',
    { behaviorId, patientId: clinical.id('mia'), canEditCarePlan },
    BehaviorDetailsScreen,
  );
}
/**
 * Replaces the whole text of the field, and waits for the field to appear first.
 */
const type = async (label: string, value: string) =>
  fireEvent.change(await screen.findByLabelText(label), { target: { value } });
/**
 * Throws when there is no such button, as while a spinner stands in its place during a save;
 * within waitFor that only means another try.
 */
const canSave = () => screen.getByRole('button', { name: 'Save behavior' }).ariaDisabled !== 'true';
/**
 * The left join keeps a plan without a category, whose category is then null. The result is
 * undefined when the plan itself is gone.
 */
const planOf = async (id: string) =>
  (
    await clinical.rows(
      `SELECT cp.msemr_title AS title, cp.kvt_topography AS topography,
         category.msemr_plancategoryidentifier_id AS category
       FROM msemr_careplan cp LEFT JOIN msemr_careplancategory category ON category.msemr_careplan_id = cp.id
       WHERE cp.id = ?`,
      id,
    )
  )[0];

it('shows a behaviour with the objectives in their phases, and lets only an editor change it', async () => {
  const id = clinical.id('mia-throwing');
  await clinical.put('msemr_careplan', { id: 'bare', msemr_title: 'Bare', msemr_planintent: 'Plan' });
  // The objective stands on the plan twice, and is still one.
  const kvtemr_goal_id = clinical.id('mia-throwing-frequency');
  await clinical.put('msemr_careplangoal', { id: 'again', msemr_careplan_id: id, kvtemr_goal_id });
  open(id, false);
  await screen.findByText('Throwing things');
  expect(screen.getByRole('heading', { level: 1, name: 'Mia Stone' })).toBeTruthy();
  expect(screen.getByText('Offer a choice and praise it.')).toBeTruthy();
  expect(screen.queryByRole('button', { name: /Edit|Add objectives/ })).toBeNull();
  await press('Objective: Reduce Frequency');
  // The name in these params comes from the plan, as open gave none, and the missing right to edit
  // is handed on.
  await screen.findByText(/^ObjectiveDetails .*"patientName":"Mia Stone","canEditCarePlan":false/);
  cleanup();

  open('bare');
  await screen.findByText('No objectives.');
  // This plan was stored with little more than a title, so three of its details have nothing to
  // show.
  expect(screen.getAllByText('Undefined')).toHaveLength(3);
  cleanup();
  open('nowhere');
  await screen.findByText('Behavior not found.');
});

it('saves trimmed texts and the category, and keeps them when a write fails', async () => {
  const id = clinical.id('mia-throwing');
  open(id);
  await press('Edit behavior');
  await type('Behavior name', 'Throws');
  expect(canSave()).toBe(true);
  // Typing the saved name again undoes the change, so there is nothing left to save.
  await type('Behavior name', 'Throwing things');
  expect(canSave()).toBe(false);
  // This behaviour has an objective, which rules out its removal.
  expect(screen.getByRole('button', { name: 'Remove behavior' }).ariaDisabled).toBe('true');

  await type('Topography', ' Throws toys. ');
  await press('Select category');
  await press('Safety');
  // Fails the next transaction only. The spy is in place just before the save, so that this is the
  // one it hits.
  const write = vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('disk full'));
  await press('Save behavior');
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Failed to save changes/));
  write.mockRestore();
  // The button is back and enabled, which shows that the edits outlived the failure; nothing is
  // typed again before the second save.
  await waitFor(() => expect(canSave()).toBe(true));
  await press('Save behavior');
  await screen.findByRole('button', { name: 'Edit behavior' });
  await screen.findByText('Throws toys.');
  // The title is as it was, the spaces around the topography are gone, and the category is stored
  // by its id.
  expect(await planOf(id)).toEqual({
    title: 'Throwing things',
    topography: 'Throws toys.',
    category: clinical.id('Safety'),
  });
});

it('takes no more edits while a sync holds up their save: it closed over them', async () => {
  open(clinical.id('mia-throwing'));
  await press('Edit behavior');
  await type('Topography', 'Throws toys.');
  // Held from before the save, so that the same element can be tested during it.
  const form = screen.getByLabelText('Topography');
  // Climbs from the field to the root and stops at an inert ancestor. Reaching null means that
  // none was found, so the field still takes input.
  const isTaking = () => {
    let element: HTMLElement | null = form;
    while (element && !element.inert) element = element.parentElement;
    return element === null;
  };
  // The promise below replaces this at once, since its executor runs synchronously.
  let endSync = () => {};
  const synced = new Promise<void>((resolve) => (endSync = resolve));
  // Stays open until endSync is called, and the save has to wait behind it.
  const syncing = databaseService.transaction(() => synced);
  expect(isTaking()).toBe(true);
  await press('Save behavior');
  expect(isTaking()).toBe(false);
  endSync();
  await syncing;
  await screen.findByText('Throws toys.');
});

it('saves a changed text over that of a colleague, with the category', async () => {
  const id = clinical.id('mia-throwing');
  open(id);
  await press('Edit behavior');
  await type('Topography', 'Throws toys.');
  await press('Select category');
  await press('Safety');
  // Changes the same text that is being edited; the form doesn't know of it, and the user's
  // version is expected to win.
  await clinical.rows("UPDATE msemr_careplan SET kvt_topography = 'Throws blocks.' WHERE id = ?", id);
  await press('Save behavior');
  await screen.findByRole('button', { name: 'Edit behavior' });
  expect(await planOf(id)).toMatchObject({ topography: 'Throws toys.', category: clinical.id('Safety') });
});

it('keeps the texts that a colleague changed while others were edited', async () => {
  const id = clinical.id('mia-throwing');
  open(id);
  await press('Edit behavior');
  await type('Behavior name', 'Throws');
  // Here the colleague changes a text the user left alone. Were the save to write the whole draft,
  // it would put the old topography back.
  await clinical.rows("UPDATE msemr_careplan SET kvt_topography = 'Throws toys.' WHERE id = ?", id);
  await press('Save behavior');
  await screen.findByText('Throws toys.');
  expect(await planOf(id)).toMatchObject({ title: 'Throws', topography: 'Throws toys.' });
});

it('says so when a colleague has removed the behavior that is saved', async () => {
  const landSync = catchSyncs();
  const id = clinical.id('mia-throwing');
  open(id);
  await press('Edit behavior');
  await type('Topography', 'Throws toys.');
  // The row is gone before the save starts, so there is nothing to update, and the user must be
  // told rather than see a save that seems to work.
  await clinical.rows('DELETE FROM msemr_careplan WHERE id = ?', id);
  await press('Save behavior');
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/This behavior was removed/));
  // Let through only after the alert was seen; the screen then finds the plan missing.
  landSync();
  await screen.findByText('Behavior not found.');
});

it('removes a behaviour without objectives, whatever was typed', async () => {
  await clinical.put('msemr_careplan', { id: 'bare', msemr_title: 'Bare', msemr_planintent: 'Plan' });
  open('bare');
  await press('Edit behavior');
  await type('Behavior name', 'Barer');
  await press('Cancel editing');
  // The question is left unanswered, so the typed name is still unsaved when the removal begins.
  expect(screens.alerts.last()).toMatchObject({ title: 'Discard Changes' });
  await press('Remove behavior');
  await screens.alerts.press('Remove');
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Remove behavior' })).toBeNull());
  // No row is left, as opposed to a row with empty fields.
  expect(await planOf('bare')).toBeUndefined();
});
