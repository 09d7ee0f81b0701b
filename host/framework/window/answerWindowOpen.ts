// Answers a page that asks whether it may open a window. The page waits, so that a refused window never
// appears on the screen, not even for a moment.

import { PageContents } from './PageContents';
import type { WindowOpenQuestion } from './pageMessages';

export function answerWindowOpen(question: unknown): boolean {
  const { contentsId, url } = question as WindowOpenQuestion;
  return PageContents.fromId(contentsId)?.windowOpens.decide(String(url)).action === 'allow';
}
