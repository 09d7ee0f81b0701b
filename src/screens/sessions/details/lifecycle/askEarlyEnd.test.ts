import { beforeEach, expect, it, vi } from 'vitest';
import { EndSessionService } from '../../../../services/sessions/ending/EndSessionService';
import { askEarlyEnd, earlyEndParams } from './askEarlyEnd';
import type { EarlyEndAnswer } from './showEarlyEndQuestion';

const preview = {
  scheduledEndIso: '2026-03-04T15:00:00.000Z',
  shortenedEndIso: '2026-03-04T14:40:00.000Z',
};
const previewEarlyEnd = vi.spyOn(EndSessionService, 'previewEarlyEnd');
const answerWith = (answer: EarlyEndAnswer) => ({ ask: async () => answer });

beforeEach(() => previewEarlyEnd.mockResolvedValue(preview));

it.each([
  ['endNow', { earlyEndAtIso: preview.shortenedEndIso }],
  ['keepScheduledEnd', { keepScheduledEnd: true }],
  ['cancel', {}],
] as const)('%s ends the session with %o', async (answer, params) => {
  const decision = await askEarlyEnd('one', answerWith(answer));
  expect(decision.kind).toBe(answer);
  expect(earlyEndParams(decision)).toEqual(params);
});

it('asks nothing when the end is not early or can’t be told, nor for a screen that is gone', async () => {
  const ask = vi.fn();
  previewEarlyEnd.mockResolvedValueOnce(null);
  expect(await askEarlyEnd('one', { ask })).toEqual({ kind: 'notEarly' });
  previewEarlyEnd.mockRejectedValueOnce(new Error('closed'));
  expect(await askEarlyEnd('one', { ask })).toEqual({ kind: 'notEarly' });
  expect(await askEarlyEnd('one', { ask, isAbandoned: () => true })).toEqual({ kind: 'cancel' });
  expect(ask).not.toHaveBeenCalled();
});

it('takes one answer of the questions that are open at once for a session', async () => {
  const answers: ((answer: EarlyEndAnswer) => void)[] = [];
  const ask = () => new Promise<EarlyEndAnswer>((resolve) => answers.push(resolve));
  const questions = ['one', 'one', 'other'].map((id) => askEarlyEnd(id, { ask }));
  await vi.waitFor(() => expect(answers).toHaveLength(3));
  for (const answer of answers) answer('endNow');
  expect((await Promise.all(questions)).map(({ kind }) => kind)).toEqual(['endNow', 'cancel', 'endNow']);
  expect(await askEarlyEnd('one', answerWith('endNow'))).toMatchObject({ kind: 'endNow' });
});
