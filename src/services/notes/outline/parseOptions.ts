// Splits the printed value of a choice field into the chosen options and what was typed for them. Labels and details may
// hold the signs that separate them, so what the outline recorded is used before anything is guessed.
import { hasDetailBox, optionForLabel, optionLabel } from '../fields/noteFields';
import type { ConfiguredField } from '../template/configuredNoteTemplate';
import type { OutlineField } from './NoteOutline';

export interface ParsedOption {
  readonly option: string;
  readonly detail?: string;
}

/** Between two options, and between an option and its detail. */
export const OPTION_SIGN = ', ';
export const DETAIL_SIGN = ': ';

const byLength = (first: string, second: string): number => second.length - first.length;

/** By the labels alone: the longest label that leads to a reading of the whole text wins. */
export function parseOptionText(
  field: ConfiguredField,
  text: string,
  isMultiple: boolean,
): ParsedOption[] | null {
  const candidates = (field.options ?? [])
    .map((option) => ({ option, label: optionLabel(field, option) }))
    .filter(({ label }) => label)
    .toSorted((first, second) => byLength(first.label, second.label));
  const readings = new Map<number, ParsedOption[] | null>();

  const parse = (at: number): ParsedOption[] | null => {
    let reading = readings.get(at);
    if (reading === undefined) {
      reading = null;
      for (const { option, label } of candidates) {
        if (text.startsWith(label, at)) reading = parseAfter(option, at + label.length);
        if (reading) break;
      }
      readings.set(at, reading);
    }
    return reading;
  };

  const parseAfter = (option: string, end: number): ParsedOption[] | null => {
    if (end === text.length) return [{ option }];
    if (isMultiple && text.startsWith(OPTION_SIGN, end)) {
      const others = parse(end + OPTION_SIGN.length);
      if (others) return [{ option }, ...others];
    }
    const start = end + DETAIL_SIGN.length;
    if (!hasDetailBox(field, option) || !text.startsWith(DETAIL_SIGN, end) || start === text.length)
      return null;
    let sign = isMultiple ? text.indexOf(OPTION_SIGN, start + 1) : -1;
    for (; sign >= 0; sign = text.indexOf(OPTION_SIGN, sign + 1)) {
      const others = parse(sign + OPTION_SIGN.length);
      if (others) return [{ option, detail: text.slice(start, sign) }, ...others];
    }
    return [{ option, detail: text.slice(start) }];
  };

  return parse(0);
}

/** With the details that were recorded, by the option's label. Null when a piece is no option of the field. */
export function parseWithDetails(
  field: ConfiguredField,
  text: string,
  details: Readonly<Record<string, string>>,
  isMultiple: boolean,
): ParsedOption[] | null {
  const known = new Map<string, ParsedOption>();
  for (const option of field.detailOptions ?? []) {
    const label = optionLabel(field, option);
    const detail = Object.hasOwn(details, label) ? details[label] : '';
    if (detail) known.set(label + DETAIL_SIGN + detail, { option, detail });
  }
  const pieces = isMultiple ? cutPieces(text, [...known.keys()].sort(byLength)) : [text];
  const options = pieces.map((piece) => known.get(piece) ?? { option: optionForLabel(field, piece) });
  return options.every(({ option }) => field.options?.includes(option)) ? options : null;
}

function cutPieces(text: string, known: readonly string[]): string[] {
  const pieces: string[] = [];
  for (let at = 0; at < text.length; ) {
    const rest = text.slice(at);
    const whole = known.find((piece) => rest === piece || rest.startsWith(piece + OPTION_SIGN));
    const piece = whole ?? rest.split(OPTION_SIGN, 1)[0] ?? '';
    if (piece) pieces.push(piece);
    at += piece.length + OPTION_SIGN.length;
  }
  return pieces;
}

/** By the labels that were recorded as chosen, at their offsets or, where the text was changed, in their order. */
export function parseChosenOptions(
  field: ConfiguredField,
  text: string,
  { chosen = [], at = [] }: Pick<OutlineField, 'chosen' | 'at'>,
): ParsedOption[] | null {
  const options = chosen.map((label) => optionForLabel(field, label));
  if (!options.every((option) => field.options?.includes(option))) return null;
  const details = detailsAtOffsets(text, chosen, at) ?? detailsInOrder(text, chosen);
  return details && options.map((option, index) => withDetail(option, details[index]));
}

const withDetail = (option: string, detail: string | undefined): ParsedOption =>
  detail ? { option, detail } : { option };

/** An empty text stands for an option without a detail. */
type Details = readonly string[];

function detailsAtOffsets(text: string, chosen: readonly string[], at: readonly number[]): Details | null {
  if (at.length !== chosen.length || at[0] !== 0) return null;
  const details = chosen.map((label, index) => {
    const start = at[index] ?? 0;
    const next = at[index + 1];
    const isSeparated = index === 0 || text.slice(start - OPTION_SIGN.length, start) === OPTION_SIGN;
    const piece = text.slice(start, next === undefined ? undefined : next - OPTION_SIGN.length);
    return isSeparated ? detailAfter(label, piece) : null;
  });
  return details.some((detail) => detail === null) ? null : details.map((detail) => detail ?? '');
}

/** Null when the piece is neither the label nor the label with a detail. */
function detailAfter(label: string, piece: string): string | null {
  if (piece === label) return '';
  const isDetailed = piece.startsWith(label + DETAIL_SIGN);
  return (isDetailed && piece.slice(label.length + DETAIL_SIGN.length)) || null;
}

function detailsInOrder(text: string, chosen: readonly string[]): Details | null {
  const [label, ...others] = chosen;
  if (label === undefined) return null;
  const [next] = others;
  if (next === undefined) {
    const detail = detailAfter(label, text);
    return detail === null ? null : [detail];
  }
  if (!text.startsWith(label)) return null;
  const following = OPTION_SIGN + next;
  const restFrom = (sign: number) => detailsInOrder(text.slice(sign + OPTION_SIGN.length), others);
  if (text.startsWith(following, label.length)) {
    const rest = restFrom(label.length);
    if (rest) return ['', ...rest];
  }
  if (!text.startsWith(DETAIL_SIGN, label.length)) return null;
  const start = label.length + DETAIL_SIGN.length;
  for (let sign = text.indexOf(following, start + 1); sign >= 0; sign = text.indexOf(following, sign + 1)) {
    const rest = restFrom(sign);
    if (rest) return [text.slice(start, sign), ...rest];
  }
  return null;
}
