// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { lightTheme } from '../../ground/theme/themeTokens';
import { SmallButton } from '../buttons/SmallButton';
import { SavingOverlay } from '../display/SavingOverlay';

afterEach(cleanup);

/**
 * The overlay stands beside the fields and not around them, because the cover makes its siblings
 * inert, not its own content.
 */
function Form({ isSaving }: { readonly isSaving: boolean }) {
  return (
    <div>
      <div data-testid="fields">
        <SmallButton label="Save" disabled={isSaving} onPress={() => {}} />
      </div>
      <SavingOverlay visible={isSaving} theme={lightTheme} />
    </div>
  );
}

test('what is saved is out of reach meanwhile; after a failure the focus is back where it was', () => {
  const { rerender } = render(<Form isSaving={false} />);
  const save = screen.getByRole('button', { name: 'Save' });
  // The focus has to be there before the overlay shows: the element to return to is noted as the
  // cover comes.
  save.focus();
  rerender(<Form isSaving />);
  expect(screen.getByTestId('fields').inert).toBe(true);
  // As a browser does for a disabled button.
  save.blur();
  // After the blur the focus lies on the body, the one state in which the cover gives it back. Had
  // the user moved elsewhere, it would stay there.
  rerender(<Form isSaving={false} />);
  expect(screen.getByTestId('fields').inert).toBe(false);
  expect(document.activeElement).toBe(save);
});
