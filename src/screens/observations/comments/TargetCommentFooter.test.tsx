// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, expect, test, vi } from 'vitest';
import { TargetCommentFooter } from './TargetCommentFooter';
import type { TargetComment } from './useTargetComment';

// Unmounts what a test rendered, so that the label query of the next one finds a single field.
afterEach(cleanup);

/**
 * With initial metrics the provider draws its children at once instead of waiting for a native
 * measurement.
 */
const METRICS = {
  frame: { x: 0, y: 0, width: 1280, height: 900 },
  insets: { top: 0, left: 0, right: 0, bottom: 0 },
};

/**
 * The cast lets a test give only the fields that its form reads. The narrative switch is allowed,
 * so there is a second control in the footer for the focus to move to.
 */
function renderComment(comment: object): HTMLTextAreaElement {
  render(
    <SafeAreaProvider initialMetrics={METRICS}>
      <TargetCommentFooter comment={comment as TargetComment} canIncludeInNarrative />
    </SafeAreaProvider>,
  );
  return screen.getByLabelText('Target comment');
}

// `fireEvent.blur` sends the event without moving the focus: the field remains the document's
// active element, as when the window loses the focus. Only the later blur of the switch really
// leaves the editor.
test('a saved comment is typed on, and stays open while its switch or another program is used', () => {
  const commit = vi.fn();
  const editor = { isOpen: true, draft: 'Tired', isUnsaved: false, isSaving: false, commit };
  const input = renderComment({ form: 'saved', editor });
  expect(input.selectionStart).toBe('Tired'.length);
  fireEvent.blur(input);
  const toggle = screen.getByRole('switch');
  act(() => toggle.focus());
  expect(commit).not.toHaveBeenCalled();
  act(() => toggle.blur());
  expect(commit).toHaveBeenCalledOnce();
});

test('the comment of a running session is saved as another program comes to the front', () => {
  const save = vi.fn();
  const input = renderComment({ form: 'composer', draft: 'Tired', isUnsaved: true, save });
  act(() => input.focus());
  fireEvent.blur(input);
  expect(save).toHaveBeenCalledOnce();
});
