import { fireEvent, screen } from '@testing-library/react';

/** Draws a line with the mouse on the pad of that name. */
export async function drawStroke(padName: string): Promise<void> {
  const pad = await screen.findByRole('img', { name: padName });
  fireEvent.mouseDown(pad, { clientX: 10, clientY: 20, buttons: 1 });
  fireEvent.mouseMove(pad, { clientX: 30, clientY: 25, buttons: 1 });
  fireEvent.mouseUp(pad, { clientX: 30, clientY: 25 });
}
