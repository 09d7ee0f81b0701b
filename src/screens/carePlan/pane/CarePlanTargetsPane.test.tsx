// @vitest-environment jsdom
import { useRoute } from '@react-navigation/native';
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { CarePlanTargetsPane } from './CarePlanTargetsPane';

const clinical = setUpClinicalDb();
afterEach(cleanup);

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
const open = (Screen = () => <TargetScreen />) =>
  renderRoute('TargetConfiguration', { targetId: clinical.id('mia-trials') }, Screen, []);
const row = (name: string) => screen.findByRole('button', { name });

it('replaces the screen by that of another target, and keeps what was folded and searched', async () => {
  open();
  fireEvent.click(await row('Daily Living section, expanded'));
  fireEvent.click(await row('Open Names colors'));
  expect(screen.queryByText(/^ObjectiveDetails/)).toBeNull();
  fireEvent.click(await row('Open Reduce Rate'));
  await screen.findByText(/^ObjectiveDetails .*"canEditCarePlan":true/);
  expect(screen.queryByTestId('care-plan-targets-pane')).toBeNull();

  cleanup();
  open();
  await row('Daily Living section, collapsed');
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'washes' } });
  await row('Open Washes hands');
});

it('takes nothing while it is disabled', async () => {
  open(() => <TargetScreen isDisabled />);
  fireEvent.click(await row('Open Washes hands'));
  expect(screen.queryByText(/^TargetConfiguration/)).toBeNull();
  expect((screen.getByRole('searchbox') as HTMLInputElement).readOnly).toBe(true);
});
