import { beforeEach, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { combineGuidsStrict, generateIdFromValue } from '../../ground/ids/ids';
import {
  addPromptLevels,
  listPromptLevelsForTarget,
  loadPromptingWorkflow,
  savePromptingWorkflow,
} from './promptingWorkflow';

const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());

const target = () => clinical.id('mia-count');
const content = (name: string) => ({ name, description: null, scoreAsCorrect: false });
const ownLevels = async () =>
  (await listPromptLevelsForTarget(target())).filter(({ isShared, isDeleted }) => !isShared && !isDeleted);
const save = async (kept: Awaited<ReturnType<typeof ownLevels>>, removedIds: string[]) =>
  savePromptingWorkflow(target(), await loadPromptingWorkflow(target()), kept, removedIds);

it('gives a prompt level the id that another device derives from its target and name', async () => {
  await addPromptLevels(target(), [content('Mirror')]);
  const id = combineGuidsStrict(target(), generateIdFromValue('Mirror'));
  expect(await ownLevels()).toMatchObject([{ id, name: 'Mirror' }]);
  expect((await clinical.queuedChanges()).map(({ recordId, operation }) => [recordId, operation])).toEqual([
    [id, 'insert'],
    [id, 'insert'],
  ]);
});

it('brings a removed prompt level back behind the others', async () => {
  await addPromptLevels(target(), [content('Mirror'), content('Tap')]);
  const [mirror, tap] = await ownLevels();
  await save([tap as NonNullable<typeof tap>], [mirror?.id ?? '']);
  expect(await ownLevels()).toMatchObject([{ name: 'Tap' }]);

  await addPromptLevels(target(), [content('Mirror')]);
  expect(await ownLevels()).toMatchObject([{ name: 'Tap' }, { id: mirror?.id, name: 'Mirror' }]);
});

it('leaves alone what a colleague changed meanwhile', async () => {
  await addPromptLevels(target(), [content('Mirror'), content('Tap')]);
  const shown = await ownLevels();
  await savePromptingWorkflow(target(), { delaySeconds: 3 }, [], [shown[0]?.id ?? '']);
  await savePromptingWorkflow(target(), { minimumScore: 80 }, [...shown].reverse(), []);
  expect(await loadPromptingWorkflow(target())).toMatchObject({ delaySeconds: 3, minimumScore: 80 });
  expect(await ownLevels()).toMatchObject([{ name: 'Tap' }]);
});

it('stores nothing of a workflow whose level cannot come into force', async () => {
  clinical.signIn('supervisor');
  const saving = savePromptingWorkflow('removed', { delaySeconds: 3 }, [], [], 'a level');
  await expect(saving).rejects.toThrow('no msemr_goal');
  expect((await loadPromptingWorkflow('removed')).delaySeconds).toBeNull();
});

it('never overwrites a level that another device has renamed', async () => {
  const id = combineGuidsStrict(target(), generateIdFromValue('Mirror'));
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
