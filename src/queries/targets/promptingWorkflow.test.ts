/*
 * Exercises adding prompt levels and saving a workflow against a test database, and checks the
 * outcome through the module's own loaders. Colleagues who work at the same time are played by
 * saves that follow one another, the later one based on what was read before the earlier. Tests in
 * which a level comes into force sign a user in first, as that write needs one.
 */
import { beforeEach, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { combineGuidsStrict, generateIdFromValue } from '../../ground/ids/ids';
import {
  addPromptLevels,
  listPromptLevelsForTarget,
  loadPromptingWorkflow,
  savePromptingWorkflow,
} from './promptingWorkflow';
import { findPromptLevelInForce } from './targetPrompts';

const clinical = setUpClinicalDb();
// All tests write to the same target, so levels left by one would shift the places and names that
// the next expects.
beforeEach(() => clinical.reset());

const NO_WORKFLOW = {
  fadingId: null,
  strategyId: null,
  delaySeconds: null,
  minimumScore: null,
  consecutiveSessions: null,
  autoFade: false,
};
const target = () => clinical.id('mia-count');
const content = (name: string) => ({ name, description: null, scoreAsCorrect: false });
/**
 * Keeps the order of the list, so the tests can compare places as well as names.
 */
const ownLevels = async () =>
  (await listPromptLevelsForTarget(target())).filter(({ isShared, isDeleted }) => !isShared && !isDeleted);

it('gives a prompt level the id that another device derives from its target and name', async () => {
  await addPromptLevels(target(), [content('Mirror')]);
  const id = combineGuidsStrict(target(), generateIdFromValue('Mirror'));
  expect(await ownLevels()).toMatchObject([{ id, name: 'Mirror' }]);
  // The level and its response are two rows under one id, hence two inserts.
  expect((await clinical.queuedChanges()).map(({ recordId, operation }) => [recordId, operation])).toEqual([
    [id, 'insert'],
    [id, 'insert'],
  ]);
});

it('places the own levels of a target behind those that all targets share', async () => {
  const names = async () => (await listPromptLevelsForTarget(target())).map(({ name }) => name);
  const shared = await names();
  await addPromptLevels(target(), [content('Mirror'), content('Tap')]);
  expect(await names()).toEqual([...shared, 'Mirror', 'Tap']);
  // With the last shared level at place n, Mirror and Tap start at n+1 and n+2; the reversed list
  // gives Tap n+1 and Mirror n+2.
  await savePromptingWorkflow(target(), { changes: {}, orderedLevels: (await ownLevels()).reverse() });
  expect(await names()).toEqual([...shared, 'Tap', 'Mirror']);
});

it('brings a removed prompt level back behind the others', async () => {
  await addPromptLevels(target(), [content('Mirror'), content('Tap')]);
  const [mirror, tap] = await ownLevels();
  await savePromptingWorkflow(target(), {
    changes: {},
    orderedLevels: tap && [tap],
    removedIds: [mirror?.id ?? ''],
  });
  expect(await ownLevels()).toMatchObject([{ name: 'Tap' }]);

  // The name leads to the same id again, so the removed row is revived instead of a second one
  // made. Only live levels count for its place, which puts it behind Tap.
  await addPromptLevels(target(), [content('Mirror')]);
  expect(await ownLevels()).toMatchObject([{ name: 'Tap' }, { id: mirror?.id, name: 'Mirror' }]);
});

it('leaves alone what a colleague changed meanwhile', async () => {
  await addPromptLevels(target(), [content('Mirror'), content('Tap')]);
  const shown = await ownLevels();
  await savePromptingWorkflow(target(), {
    changes: { delaySeconds: 3 },
    removedIds: [shown[0]?.id ?? ''],
  });
  // Still names the level that the first save removed. It is passed over and not revived, and the
  // delay of 3 survives because this edit does not mention it.
  await savePromptingWorkflow(target(), {
    changes: { minimumScore: 80 },
    orderedLevels: [...shown].reverse(),
  });
  expect(await loadPromptingWorkflow(target())).toMatchObject({ delaySeconds: 3, minimumScore: 80 });
  expect(await ownLevels()).toMatchObject([{ name: 'Tap' }]);
});

it('stores nothing of a workflow whose level cannot come into force', async () => {
  // Signed out on purpose: the user is only asked for at the last step of the save, when the delay
  // has already been written. That the delay reads null afterwards shows that the whole
  // transaction was undone.
  clinical.signIn(null);
  const activeLevel = { id: 'a level', isChosen: true, shownId: null };
  const saving = savePromptingWorkflow(target(), { changes: { delaySeconds: 3 }, activeLevel });
  await expect(saving).rejects.toThrow('no logged-in user');
  expect((await loadPromptingWorkflow(target())).delaySeconds).toBeNull();
});

it('brings another level into force when the only one that was so is removed: prompts would fade no more', async () => {
  clinical.signIn('supervisor');
  await addPromptLevels(target(), [content('Mirror'), content('Tap')]);
  const [mirror = '', tap = ''] = (await ownLevels()).map(({ id }) => id);
  const chosen = { id: mirror, isChosen: true, shownId: null };
  await savePromptingWorkflow(target(), { changes: {}, activeLevel: chosen });
  // The new level is not marked as chosen, yet it must take over: the removal comes first, and the
  // level in force is then either none or still the `shownId`.
  await savePromptingWorkflow(target(), {
    changes: {},
    removedIds: [mirror],
    activeLevel: { id: tap, isChosen: false, shownId: mirror },
  });
  expect(await findPromptLevelInForce(target())).toMatchObject({ levelId: tap });
});

it('takes the first workflow of a colleague for what it is: only what was edited changes', async () => {
  clinical.signIn('supervisor');
  const [mirror, tap] = [content('Mirror'), content('Tap')];
  await addPromptLevels(target(), [mirror, tap]);
  const [first, second] = (await ownLevels()).map(({ id }) => id);
  const theirs = { ...NO_WORKFLOW, fadingId: 'within', strategyId: 'least', delaySeconds: 4 };
  const active = (id = '', isChosen = false) => ({ id, isChosen, shownId: null });
  // No fading is stored yet, so this `firstWorkflow` is written whole.
  await savePromptingWorkflow(target(), {
    changes: {},
    firstWorkflow: theirs,
    activeLevel: active(second, true),
  });
  // Another form was open since before, and offers its own start.
  await savePromptingWorkflow(target(), {
    changes: { minimumScore: 90 },
    firstWorkflow: { ...NO_WORKFLOW, fadingId: 'across', strategyId: 'most', minimumScore: 90 },
    activeLevel: active(first),
  });
  // By the second save a fading is set, so its `firstWorkflow` is ignored and only the score of 90
  // is written. Its level stays out too: it was not chosen, and the one in force is not the null
  // that its form had shown.
  expect(await loadPromptingWorkflow(target())).toEqual({ ...theirs, minimumScore: 90 });
  expect(await findPromptLevelInForce(target())).toMatchObject({ levelId: second });
});

it('never overwrites a level that another device has renamed', async () => {
  const id = combineGuidsStrict(target(), generateIdFromValue('Mirror'));
  // Holds the id that 'Mirror' leads to, but under another name, as after a rename.
  await clinical.put('kvt_promptlevel', {
    id,
    kvt_target_id: target(),
    kvt_name: 'Point',
    kvt_sequence: 1,
    statecode: 'Active',
  });
  await addPromptLevels(target(), [content('Mirror')]);
  expect(await ownLevels()).toMatchObject([{ id, name: 'Point' }, { name: 'Mirror' }]);
});
