// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TestWindow } from '../../../tests/support/screens/TestWindow';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { CommonQuestionsButton, type HelpItem } from './CommonQuestionsButton';

// Renders the button inside TestWindow with every feature flag reported as on, then presses it and
// inspects the sheet through roles, names and test ids. Mocks and rendered output are undone after
// each test, so none depends on another. The cases cover a screen without items, an answer with
// rules and an answer without.
beforeEach(() => void vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true));
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const show = (items: readonly HelpItem[] | null) =>
  render(<CommonQuestionsButton items={items} />, { wrapper: TestWindow });
/**
 * Finds the button by its default title, so `show` must have rendered with items first;
 * `getByRole` throws when there is no match.
 */
const open = () => fireEvent.click(screen.getByRole('button', { name: 'Common questions' }));

it('is there only while the screen has something to explain', () => {
  show(null);
  expect(screen.queryByRole('button')).toBeNull();
});

it('lays an answer out as lead, rules and notes, below what counts right now', () => {
  show([
    {
      question: 'Why are targets missing?',
      now: { title: 'Right now', rows: [{ count: 2, label: 'on hold' }], note: null },
      answer:
        'A target is listed when:\n\n• it is active: or in baseline: or kept\n\n• it is yours\n\nAsk your BCBA.',
    },
  ]);
  // The first rule splits at its first ": " only, so the second colon stays in the detail. Title
  // and detail are then capitalised and joined again, which gives "Or" after the first colon and a
  // lower-case "or" after the second.
  open();
  expect(screen.getByRole('group', { name: '2 on hold' })).toBeTruthy();
  const rules = within(screen.getByTestId('help-button-rules'));
  expect(rules.getAllByRole('group').map((rule) => rule.getAttribute('aria-label'))).toEqual([
    'It is active: Or in baseline: or kept',
    'It is yours',
  ]);
  expect(screen.getByRole('group', { name: 'Ask your BCBA.' })).toBeTruthy();
});

// Without a bullet there is no rules box, and the last paragraph is plain text, not a note.
it('shows an answer without rules as plain paragraphs', () => {
  show([{ question: 'Why?', answer: 'Because.\n\nAlways.' }]);
  open();
  expect(screen.queryByTestId('help-button-rules')).toBeNull();
  expect(screen.getByText('Always.')).toBeTruthy();
});
