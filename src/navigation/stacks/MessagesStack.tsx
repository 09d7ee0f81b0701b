/*
 * Builds a stack of an inbox and its threads, in which learnerId is the identity of a thread
 * screen, so the threads of two learners count as different screens.
 */
import type { MessagesParams } from '../../routes/routes';
import { lazyScreen } from './lazyScreen';
import { defineStack, RouteStack } from './RouteStack';

const loadInbox = () => import('../../screens/shell/messages/InboxScreen');
const loadThread = () => import('../../screens/shell/messages/ThreadRoute');

const stack = defineStack<MessagesParams>({
  Inbox: { screen: lazyScreen(loadInbox, 'InboxScreen') },
  Thread: { screen: lazyScreen(loadThread, 'ThreadRoute'), idParam: 'learnerId' },
});

export function MessagesStack() {
  return <RouteStack stack={stack} />;
}
