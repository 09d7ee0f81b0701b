// Reads stored option-set values, which hold the label or the code, as number or as text.
import {
  type OptionSetCodes,
  SERVICE_TYPE_CODES,
  SESSION_STATUS_OPTIONS,
  VALIDATION_STATUS_CODES,
} from '../../config/optionSets';

export type StoredOption = string | number | null | undefined;

const CODE_TEXT = /^\d+(\.\d+)?$/;

/** Null for a code without a label; text that is no code is taken for the label. */
export function optionLabel(value: StoredOption, codes: OptionSetCodes): string | null {
  if (value == null) return null;
  if (typeof value === 'string' && !CODE_TEXT.test(value)) return value;
  return codes[Math.round(Number(value))] ?? null;
}

/** Undefined for a text that is no label of the set. */
export function codeOfLabel(label: unknown, codes: OptionSetCodes): number | undefined {
  const option = Object.entries(codes).find(([, known]) => known === label);
  return option && Number(option[0]);
}

export const toAssignmentStatusName = (value: StoredOption): string | null =>
  optionLabel(value, SESSION_STATUS_OPTIONS) || null;

export function serviceTypeCode(value: StoredOption): number | null {
  return codeOfLabel(optionLabel(value, SERVICE_TYPE_CODES), SERVICE_TYPE_CODES) ?? null;
}

// --- Validation of a session --------------------------------------------------------------------

export const parseValidationStatus = (value: StoredOption): string | null =>
  value === '' ? null : optionLabel(value, VALIDATION_STATUS_CODES);

export const isValidationPassed = (value: StoredOption): boolean => parseValidationStatus(value) === 'Passed';

export const isValidationError = (value: StoredOption): boolean => parseValidationStatus(value) === 'Error';

export const isValidatingStatus = (value: StoredOption): boolean =>
  value === 'Validating' || value === '862590004';

export const isValidatingOrPassed = (value: StoredOption): boolean =>
  isValidatingStatus(value) || value === 'Passed' || value === '862590000';
