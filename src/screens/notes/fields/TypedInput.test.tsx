// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, test } from 'vitest';
import { noteField } from '../../../../tests/support/screens/noteTemplates';
import { TypedInput } from './TypedInput';

// Each case renders its own input named "Hours"; one left over would make getByLabelText find
// several and throw.
afterEach(cleanup);

function Answer() {
  const [text, setText] = useState('');
  const field = noteField('Hours', { type: 'numeric' });
  // An emptied input reports undefined, which the default turns back into the string that `text`
  // must be.
  return <TypedInput field={field} name="Hours" text={text} onChange={(typed = '') => setText(typed)} />;
}

test.each([
  ['1,5', '1.5'],
  ['1,234', '1234'],
  ['1,5,2', '1,5,2'],
  ['5-', '5'],
  ['2-3', '2-3'],
])('"%s" is %s once the field is left', (typed, answer) => {
  render(<Answer />);
  // The order matters: the conversion runs on blur, using the text the change has stored.
  const input = screen.getByLabelText<HTMLInputElement>('Hours');
  fireEvent.focus(input);
  fireEvent.change(input, { target: { value: typed } });
  fireEvent.blur(input);
  expect(input.value).toBe(answer);
});
