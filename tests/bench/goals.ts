// The figures that the program is held to next. Benches judge what they measured; `npm run bench` prints all of it at the end.

interface JudgedFigure {
  readonly figure: string;
  readonly measured: string;
  readonly goal: string;
  readonly verdict: 'met' | 'missed';
}

interface Goal {
  readonly unit?: string;
  readonly most?: number;
  readonly least?: number;
}

/** Each bench is a program of its own; they share only the process. */
const shared = globalThis as { judgedFigures?: JudgedFigure[] };

export function judge(figure: string, value: number, { unit = '', most, least }: Goal): void {
  const isMet = value <= (most ?? Number.POSITIVE_INFINITY) && value >= (least ?? Number.NEGATIVE_INFINITY);
  shared.judgedFigures ??= [];
  shared.judgedFigures.push({
    figure,
    measured: `${Number(value.toFixed(value < 10 ? 2 : 0))}${unit}`,
    goal: `${most === undefined ? `${least}${unit} or more` : `${most}${unit} or less`}`,
    verdict: isMet ? 'met' : 'missed',
  });
}
