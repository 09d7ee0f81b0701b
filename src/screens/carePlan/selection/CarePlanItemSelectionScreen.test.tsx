// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { DIR_BUSINESS_UNIT_ID } from '../../../config/clinicalIds';
import { databaseService } from '../../../database/databaseService';
import { CarePlanItemSelectionScreen } from './CarePlanItemSelectionScreen';

/**
 * The set-up runs once for the whole file, and every test reads its seeded records through the one
 * `clinical` handle.
 */
const { clinical } = setUpClinicalScreens();

// The authorization is stored before the screen is mounted, so the first read of the root already
// finds it. As its period lies far ahead, it must not change which goal bank applies today.
beforeEach(async () => {
  // Until then the learner's goals are those of the present programme.
  await clinical.put('kvtemr_authorization', {
    id: 'another programme next year',
    kvtemr_episodeofcare_id: clinical.id('mia-episode'),
    kvtemr_periodstartdate: '2098-01-01 05:00:00',
    kvtemr_periodenddate: '2098-12-31 05:00:00',
    owningbusinessunit_id: DIR_BUSINESS_UNIT_ID,
  });
  const params = { carePlanId: clinical.id('mia'), canEditCarePlan: true };
  // Where a test goes on to another route, it expects text made of the route's name and its
  // parameters, such as `Goals … "subDomainName":"Labeling"`. The regular expressions below depend
  // on that form.
  renderRoute('CarePlanItemSelection', params, CarePlanItemSelectionScreen);
});

/**
 * The field is missing until the root was read, so the helper waits for it. It replaces the whole
 * text in one change, and hits follow only after the debounce, so callers have to wait for them.
 */
const search = async (text: string) =>
  fireEvent.change(await screen.findByRole('searchbox'), { target: { value: text } });

it('leads from a domain to the goals of its sub-domain, and back level by level', async () => {
  await press('Select: Daily Living');
  await screen.findByRole('button', { name: 'Select: Self-Care' });
  await press(/back/i);
  const sections = await screen.findAllByRole('heading', { level: 2 });
  expect(sections.map(({ textContent }) => textContent)).toEqual(['Skill Acquisition', 'Behavior Reduction']);

  // The sub-domain carries no domain of its own; the expected `domainName` is the title of the
  // level on which Labeling was pressed.
  await press('Select: Communication');
  await press('Select: Labeling');
  await screen.findByText(/^Goals .*"subDomainName":"Labeling",.*"domainName":"Communication"/);
});

it('finds entries of every kind with their places, and opens them', async () => {
  await search('names');
  // Pressing the heading of an open group folds it, which is why the target's row has to vanish
  // while the goal below stays within reach.
  await press('Targets, 2 results');
  await waitFor(() => expect(screen.queryByRole('button', { name: /^Names clothes/ })).toBeNull());
  await press('Names and asks for things, Communication / Labeling');
  const definition = clinical.id('goal-naming');
  await screen.findByText(new RegExp(`^Targets .*"goalDefinitionId":"${definition}"`));

  // A new search text mounts the result list afresh, so the targets folded above are unfolded
  // again and can be pressed.
  await search('names c');
  await press('Names clothes, Communication / Labeling / Names and asks for things');
  await search('safe');
  await press('Safety');
  await screen.findByText(/^Behaviors .*"categoryName":"Safety"/);
});

it('drills from a found domain, and back clears a search first', async () => {
  await search('daily');
  await press('Daily Living');
  await screen.findByRole('button', { name: 'Select: Self-Care' });
  // The search starts one level below the root, so the test can tell clearing from going up: after
  // back, Self-Care is still there, not the list of domains.
  await search('zebra');
  await screen.findByText('No results found');
  await press(/back/i);
  await screen.findByRole('button', { name: 'Select: Self-Care' });
});

it('says when a search can not be answered', async () => {
  // The root must be read before the database starts to fail. Otherwise the root itself would
  // fail, and the message would not prove that a failing search is reported.
  await screen.findByRole('button', { name: 'Select: Safety' });
  vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('database closed'));
  await search('names');
  await screen.findByText('Search is unavailable right now');
});
