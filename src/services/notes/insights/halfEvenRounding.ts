// Rounds halves to the even neighbour, as the scores of earlier sessions are rounded.

export function roundHalfEven(value: number): number {
  const floor = Math.floor(value);
  return value - floor === 0.5 && floor % 2 === 0 ? floor : Math.round(value);
}

/** Never above 100. */
export const percentHalfEven = (part: number, whole: number): number =>
  part > whole ? 100 : roundHalfEven((part / whole) * 100);

export const roundHundredthsHalfEven = (value: number): number => roundHalfEven(value * 100) / 100;
