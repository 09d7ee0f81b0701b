// The SVG text of a drawn signature, as it goes into the attestation record.

export interface SignatureDrawing {
  /** SVG path data, one text for each stroke. */
  paths: readonly string[];
  canvasWidth: number;
  canvasHeight: number;
}

/** The light palette's primary colour, whatever the screen shows: signatures are read on white. */
const INK = '#0098DC';

const NUMBER = /-?\d+(\.\d+)?([eE][+-]?\d+)?/g;

/** Coordinates are rounded to whole points: a signature needs no more, and the text stays small. */
export function signatureSvgFromPaths(drawing: SignatureDrawing): string {
  const width = Math.round(drawing.canvasWidth);
  const height = Math.round(drawing.canvasHeight);
  const strokes = drawing.paths.map(
    (path) =>
      `<path d="${path.replace(NUMBER, wholeNumber)}" stroke="${INK}" stroke-width="2.5" ` +
      'fill="none" stroke-linecap="round" stroke-linejoin="round" />',
  );
  return (
    `<svg viewBox="0 0 ${width} ${height}" width="100%" height="${height}" ` +
    `xmlns="http://www.w3.org/2000/svg" class="signatureSvg">${strokes.join('')}</svg>`
  );
}

/** Plain digits, and never "-0". */
const wholeNumber = (text: string): string => BigInt(Math.round(Number(text))).toString();
