// The fictional conversations that the messaging preview starts with. Their learners match nobody's record.
import { type Conversation, type Conversations, conversationId } from './Conversation';

/**
 * Spread into a message, an entry supplies `authorId` and `authorName` together, so the two can't
 * drift apart between samples.
 */
const CLINICIANS = {
  analyst: { authorId: 'seed-bcba', authorName: 'Dana Whitfield, BCBA' },
  technician: { authorId: 'seed-bt', authorName: 'Marcus Hale, BT' },
} as const;

const AVERY = { learnerId: 'seed-learner-1', learnerName: 'Avery Quinn' };
const ROWAN = { learnerId: 'seed-learner-2', learnerName: 'Rowan Ellis' };

/**
 * `id` and `lastActivity` are left out of the type because they are derived below. Keep each
 * `messages` list in ascending time order: the last entry is taken as the latest without comparing
 * timestamps.
 */
const SAMPLES: readonly Omit<Conversation, 'id' | 'lastActivity'>[] = [
  {
    ...AVERY,
    channel: 'care',
    verified: false,
    unread: 2,
    messages: [
      {
        id: 'm1',
        ...CLINICIANS.technician,
        kind: 'text',
        text: 'Avery asked for a break on their own three times this morning.',
        timestamp: '2026-11-12T10:42:00',
      },
      {
        id: 'm2',
        ...CLINICIANS.analyst,
        kind: 'text',
        text: 'Great to hear. Let’s move that target to the next prompt level tomorrow.',
        timestamp: '2026-11-12T11:05:00',
      },
    ],
  },
  {
    ...AVERY,
    channel: 'family',
    verified: true,
    unread: 0,
    messages: [
      {
        id: 'm3',
        authorId: 'me',
        authorName: 'You',
        kind: 'snapshot',
        text: 'Progress this month',
        timestamp: '2026-11-11T16:20:00',
        read: true,
        snapshot: { mastered: 4, requesting: 82, sessions: 11 },
      },
    ],
  },
  {
    ...ROWAN,
    channel: 'care',
    verified: false,
    unread: 1,
    messages: [
      {
        id: 'm4',
        ...CLINICIANS.analyst,
        kind: 'system',
        shareTitle: 'Care plan update',
        shareBody: 'Two communication targets were added for the coming weeks.',
        timestamp: '2026-11-10T09:15:00',
      },
    ],
  },
];

/**
 * `Object.fromEntries` keeps the last entry of a repeated key, so a learner should have one sample
 * per channel. Avery's two differ in channel.
 */
export const SAMPLE_CONVERSATIONS: Conversations = Object.fromEntries(
  SAMPLES.map((sample) => {
    const id = conversationId(sample.learnerId, sample.channel);
    // Avery's care conversation gets 11:05 from `m2`, not 10:42 from `m1`. Without messages,
    // `at(-1)` is undefined and the fallback applies.
    return [id, { ...sample, id, lastActivity: sample.messages.at(-1)?.timestamp ?? '' }];
  }),
);
