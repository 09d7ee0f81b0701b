import { fireEvent, screen } from '@testing-library/react';

/** Draws a line on the pad of that name. */
export async function drawStroke(padName: string): Promise<void> {
  const pad = await screen.findByRole('img', { name: padName });
  // The pages of the tests know no capture.
  pad.setPointerCapture = () => {};
  fireEvent.pointerDown(pad, { clientX: 10, clientY: 20 });
  const move = { clientX: 30, clientY: 25 };
  fireEvent.pointerMove(pad, { ...move, coalescedEvents: [new PointerEvent('pointermove', move)] });
  fireEvent.pointerUp(pad);
}
