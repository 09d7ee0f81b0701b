/*
 * Pins the wording of conversation rows and card times by running tables of inputs against
 * expected texts. Two builders fill in what a case leaves open, and the time test fixes the clock
 * so that today and yesterday have a set meaning.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Conversation, ConversationMessage } from '../../../stores/Conversation';
import { cardTime, conversationPreviewText, conversationTimeLabel } from './messageTexts';

const message = (fields: Partial<ConversationMessage>): ConversationMessage => ({
  id: 'm',
  authorId: 'other',
  authorName: 'Dana',
  kind: 'text',
  timestamp: '2031-05-06T09:30:00',
  ...fields,
});
/**
 * Sets just the two fields that the tested functions read, hence the cast through unknown.
 */
const conversation = (lastActivity: string, ...messages: ConversationMessage[]) =>
  ({ lastActivity, messages }) as unknown as Conversation;

// Brings the real clock back even after a failed test, so the fake time can't leak into the next
// one.
afterEach(() => void vi.useRealTimers());

test('a row says when something last happened', () => {
  vi.useFakeTimers({ now: new Date('2031-05-06T18:00:00') });
  // The calendar day decides, not the hours passed: 23:59 is only some 18 hours before the faked
  // 18:00, yet it reads Yesterday.
  const cases = [
    ['2031-05-06T09:05:00', '9:05 AM'],
    ['2031-05-05T23:59:00', 'Yesterday'],
    ['2031-05-04T12:00:00', 'May 4'],
    ['', ''],
  ] as const;
  for (const [at, label] of cases) expect(conversationTimeLabel(conversation(at))).toBe(label);
  expect([cardTime('2031-05-04T12:00:00'), cardTime('soon')]).toEqual(['May 4 · 12:00 PM', '']);
});

test('a row quotes its last message', () => {
  const cases: [last: Partial<ConversationMessage> | null, text: string][] = [
    [null, 'No messages yet'],
    [{ text: 'Hello' }, 'Hello'],
    [{ text: 'Hello', authorId: 'me' }, 'You: Hello'],
    [{ kind: 'snapshot', authorId: 'me' }, 'Progress snapshot shared'],
    [{ kind: 'system' }, 'Shared from record'],
    [{ kind: 'system', shareTitle: 'Care plan update' }, 'Care plan update'],
  ];
  // A null case builds a conversation with no messages at all.
  for (const [last, text] of cases) {
    expect(conversationPreviewText(conversation('', ...(last ? [message(last)] : [])))).toBe(text);
  }
});
