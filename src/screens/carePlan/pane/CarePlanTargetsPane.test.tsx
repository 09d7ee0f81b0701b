// @vitest-environment jsdom
import { useRoute } from '@react-navigation/native';
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { changeTargetPhase } from '../../../queries/targets/targetPhases';
import { CarePlanTargetsPane } from './CarePlanTargetsPane';

const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());
afterEach(cleanup);

/**
 * Takes the target from the route, so the selected row follows the params with which the screen
 * was opened.
 */
function TargetScreen({ isDisabled = false }) {
  const { targetId } = useRoute().params as { targetId: string };
  return (
    <CarePlanTargetsPane
      patientId={clinical.id('mia')}
      selectedTargetId={targetId}
      canEditCarePlan
      isDisabled={isDisabled}
    />
  );
}
/** Edits the target until it is saved. */
function EditedScreen() {
  const [isEditing, setIsEditing] = useState(true);
  // The pane is enabled only once the write is through. While disabled it doesn't follow stored
  // data, so the change has to reach it when editing ends.
  const save = () => changeTargetPhase(clinical.id('mia-steps'), 'OnHold').then(() => setIsEditing(false));
  return (
    <>
      <TargetScreen isDisabled={isEditing} />
      <button type="button" aria-label="Save" onClick={save} />
    </>
  );
}
const open = (Screen = () => <TargetScreen />) =>
  renderRoute('TargetConfiguration', { targetId: clinical.id('mia-trials') }, Screen, []);
const row = (name: string) => screen.findByRole('button', { name });

it('replaces the screen by that of another target, and keeps what was folded and searched', async () => {
  open();
  fireEvent.click(await row('Daily Living section, expanded'));
  fireEvent.click(await row('Open Names colors'));
  expect(screen.queryByText(/^ObjectiveDetails/)).toBeNull();
  // This target is a behavior child and therefore opens as an objective; other targets open in
  // 'TargetConfiguration'.
  fireEvent.click(await row('Open Reduce Rate'));
  await screen.findByText(/^ObjectiveDetails .*"canEditCarePlan":true/);
  // The old screen must be gone, not merely covered: pushing the new one on top would leave the
  // pane mounted below it.
  expect(screen.queryByTestId('care-plan-targets-pane')).toBeNull();

  // Unmounting drops the component state, so the group can only come back folded from what the
  // pane remembers for the learner.
  cleanup();
  open();
  await row('Daily Living section, collapsed');
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'washes' } });
  await row('Open Washes hands');
});

it('shows what the screen beside it has saved', async () => {
  open(EditedScreen);
  await row('Open Washes hands');
  fireEvent.click(await row('Save'));
  // A target on hold is no longer in progress, so it drops out once the pane reads its rows again.
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Open Washes hands' })).toBeNull());
});

it('takes nothing while it is disabled', async () => {
  open(() => <TargetScreen isDisabled />);
  // The rows are still drawn while the pane is disabled, so the click does land on one and must be
  // ignored by it.
  fireEvent.click(await row('Open Washes hands'));
  expect(screen.queryByText(/^TargetConfiguration/)).toBeNull();
  expect((screen.getByRole('searchbox') as HTMLInputElement).readOnly).toBe(true);
});
