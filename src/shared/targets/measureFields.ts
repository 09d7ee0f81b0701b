// Which configuration fields a target has, by the stored code of its form of measure. The target screens show exactly these.
import { MEASURES, measureKindOfCode } from '../measures/MEASURES';
import { type MeasureFieldVisibility, NO_FIELDS, USUAL_FIELDS } from '../measures/targetFields';

/** No field at all for an unknown code. */
export function fieldVisibilityForMeasureType(code: string | null | undefined): MeasureFieldVisibility {
  return visibilityOf(code) ?? NO_FIELDS;
}

/** The usual fields for an unknown code. */
export function fieldVisibilityOrDefault(code: string | null | undefined): MeasureFieldVisibility {
  return visibilityOf(code) ?? USUAL_FIELDS;
}

function visibilityOf(code: string | null | undefined): MeasureFieldVisibility | null {
  // Prompted trials are stored as trials with prompt fading; some targets still have a code of their own.
  if (code === 'Prompt') return { ...NO_FIELDS, showConsecutiveSessions: true };
  const kind = measureKindOfCode(code);
  return kind && MEASURES[kind].targetFields;
}
