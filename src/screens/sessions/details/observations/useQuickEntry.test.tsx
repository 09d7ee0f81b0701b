// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { setUpCollectionSession } from '../../../../../tests/support/collectionSession';
import { runWithAdmissionClosed } from '../../../../ground/platform/commandGate';
import { SessionStopwatches } from '../stopwatches/SessionStopwatches';
import { useQuickEntry } from './useQuickEntry';

const session = setUpCollectionSession();

test('those who can not see a row hear what it has recorded, and nothing when the entry was refused', async () => {
  const spoken = () => document.querySelector('[role="status"][aria-live]')?.textContent;
  const { result } = renderHook(() =>
    useQuickEntry(session.sessionId(), new SessionStopwatches(session.sessionId()), () => {}),
  );
  const { callbacks } = result.current;
  const { id } = session.row('mia-trials');
  callbacks.onInlineDttYes?.(id);
  expect(spoken()).toBe('Names colors, Trial 1, Yes');
  callbacks.onInlineCount?.(session.row('mia-count').id);
  const counted = spoken();
  expect(counted).toMatch(/ 1$/);
  await runWithAdmissionClosed(async () => callbacks.onInlineDttNo?.(id));
  expect(spoken()).toBe(counted);
});
