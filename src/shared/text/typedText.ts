// Rules for text that users type into small fields.

/** The number that the digits of `text` spell, brought into the range; null without a digit. */
export function clampTypedInteger(text: string, min: number, max: number): number | null {
  const digits = text.replace(/[^0-9]/g, '');
  return digits ? Math.min(max, Math.max(min, Number(digits))) : null;
}

export function capitalizeFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}
