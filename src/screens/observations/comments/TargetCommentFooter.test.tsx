// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, expect, test, vi } from 'vitest';
import { TargetCommentFooter } from './TargetCommentFooter';
import type { TargetComment } from './useTargetComment';

afterEach(cleanup);

const METRICS = {
  frame: { x: 0, y: 0, width: 1280, height: 900 },
  insets: { top: 0, left: 0, right: 0, bottom: 0 },
};

test('a saved comment is typed on, and stays open while its switch is used', () => {
  const commit = vi.fn();
  const editor = { isOpen: true, draft: 'Tired', isUnsaved: false, isSaving: false, commit };
  const comment = { form: 'saved', editor } as unknown as TargetComment;
  render(
    <SafeAreaProvider initialMetrics={METRICS}>
      <TargetCommentFooter comment={comment} canIncludeInNarrative />
    </SafeAreaProvider>,
  );
  const input = screen.getByLabelText<HTMLTextAreaElement>('Target comment');
  expect(input.selectionStart).toBe('Tired'.length);
  const toggle = screen.getByRole('switch');
  fireEvent.blur(input, { relatedTarget: toggle });
  expect(commit).not.toHaveBeenCalled();
  fireEvent.blur(toggle, { relatedTarget: document.body });
  expect(commit).toHaveBeenCalledOnce();
});
