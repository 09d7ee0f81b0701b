// @vitest-environment jsdom
import { fireEvent } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { cleanPastedText } from './cleanPastedText';

test('a pasted text comes without what shows as boxes or not at all, and a name in one line', () => {
  const field = document.body.appendChild(document.createElement('textarea'));
  const insert = vi.fn();
  document.execCommand = insert;
  cleanPastedText();
  /** Null where the engine pastes. */
  const paste = (text: string): string | null => {
    // False from `fireEvent` means that the default was prevented and the cleaned text inserted
    // instead.
    const isLeft = fireEvent.paste(field, { clipboardData: { getData: () => text } });
    return isLeft ? null : insert.mock.lastCall?.[2];
  };
  expect(paste('Tired.\vNurse called.\u2028Calm.')).toBe('Tired.\nNurse called.\nCalm.');
  expect(paste('Sto\u200bne\ufeff')).toBe('Stone');
  // Tab, line break and the joiner inside the emoji all stay, so nothing differs and the engine
  // pastes.
  expect(paste('Home:\r\n\tcalm 👩‍👧')).toBeNull();
  field.setAttribute('enterkeyhint', 'done');
  expect(paste('trials\r\nacross 3 settings')).toBe('trials across 3 settings');
});
