// Rules for text that users type into small fields.

/** The number that the digits of `text` spell, brought into the range; null without a digit. */
export function clampTypedInteger(text: string, min: number, max: number): number | null {
  const digits = text.replace(/[^0-9]/g, '');
  return digits ? Math.min(max, Math.max(min, Number(digits))) : null;
}

/** As `clampTypedInteger`, for what people copy from paper: "66.7" is 67, not 667, and "4/5" is no number, least of all 45. */
export function roundTypedNumber(text: string, min: number, max: number): number | null {
  if (SEVERAL_NUMBERS.test(text)) return null;
  const [whole = '', decimals = ''] = withoutThousandsCommas(text).split(/[.,]/);
  const hasDecimals = /^\d/.test(decimals);
  const digits = whole.replace(/\D/g, '') || (hasDecimals ? '0' : '');
  if (!digits) return null;
  return clampTypedInteger(String(Number(digits) + (/^[5-9]/.test(decimals) ? 1 : 0)), min, max);
}

/** The number with which the text begins, "1,5" being one and a half and "1,200" twelve hundred; null without one. */
export function leadingNumber(text: string): number | null {
  const number = Number.parseFloat(withoutThousandsCommas(text).replace(DECIMAL_COMMA, '$1.'));
  return Number.isFinite(number) ? number : null;
}

/** A share, a time or a range. */
const SEVERAL_NUMBERS = /\d\s*(?:[/:–-]|of|to)\s*\d/i;
const DECIMAL_COMMA = /^(\s*[+-]?\d*),(?=\d)/;
const THOUSANDS_COMMA = /(?<=[1-9][\d,]*),(?=\d{3}(?!\d))/g;

export const withoutThousandsCommas = (text: string): string => text.replace(THOUSANDS_COMMA, '');

export function capitalizeFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}
