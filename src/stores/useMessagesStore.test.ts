/*
 * Drives the messages store through its own actions and checks unread counts, message ids and
 * whether the state object is kept. The store outlives a single test, so the registered resets run
 * before each one. Expected totals include the samples, which bring three unread messages of their
 * own.
 */
import { beforeEach, expect, test } from 'vitest';
import { resetAllStores } from '../ground/platform/StoreResetRegistry';
import { conversationId } from './Conversation';
import { totalUnread, useMessagesStore } from './useMessagesStore';

const store = () => useMessagesStore.getState();
const NEW_LEARNER = { learnerId: 'l1', learnerName: 'Noa', channel: 'care' } as const;
const textBy = (authorId: string) =>
  ({ authorId, authorName: 'Somebody', kind: 'text', text: 'Hi' }) as const;

beforeEach(resetAllStores);

test('a message of the user reads the conversation, one of others adds to what is unread', () => {
  const id = conversationId('l1', 'care');
  store().sendMessage(NEW_LEARNER, textBy('other'));
  // The conversation exists by now, so the new name is ignored.
  store().sendMessage({ ...NEW_LEARNER, learnerName: 'Renamed' }, textBy('other'));
  expect(store().conversations[id]).toMatchObject({ unread: 2, learnerName: 'Noa', verified: false });
  // Two from the sends above and three from the samples.
  expect(totalUnread(store().conversations)).toBe(5);
  store().sendMessage(NEW_LEARNER, textBy('me'));
  const [first, , last] = store().conversations[id]?.messages ?? [];
  expect(store().conversations[id]?.unread).toBe(0);
  resetAllStores();
  expect([totalUnread(store().conversations), store().conversations[id]]).toEqual([3, undefined]);
  store().sendMessage(NEW_LEARNER, textBy('me'));
  // The reset drops the messages but not the counter behind the ids; otherwise the last id would
  // repeat the first.
  const ids = [first, last, store().conversations[id]?.messages[0]].map((message) => message?.id);
  expect(new Set(ids).size).toBe(3);
});

test('what changes nothing leaves the state as it is', () => {
  const before = store();
  store().setDraft('a', '');
  store().markRead('nowhere');
  store().markRead('seed-learner-1-family');
  // Compared by identity.
  expect(store()).toBe(before);
  store().setDraft('a', '  ');
  expect(store().drafts).toEqual({ a: '  ' });
  store().setDraft('a', '');
  expect(store().drafts).toEqual({});
});
