export interface AccessibilityHintProps {
  readonly hint: string | undefined;
  readonly describedBy: string | undefined;
}

/** Pairs a hint with the element that shows it, so that the page refers to the note only while there is one. */
export function accessibilityHintProps(
  hint: string | null | undefined,
  describedById: string,
): AccessibilityHintProps {
  return { hint: hint ?? undefined, describedBy: hint ? describedById : undefined };
}
