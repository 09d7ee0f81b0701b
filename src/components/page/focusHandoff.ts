// Fields that save on blur ask here whether a blur is the user leaving the field. A blur caused by a cover (data gate,
// lock) commits nothing; one caused by a sheet holds the commit until the sheet closes, when the field gets its focus
// back or, if another field has taken it, the held commit runs.
import { useCallback } from 'react';
import { useEventCallback } from '../hooks/useEventCallback';

/** What is used of a focus or blur event. */
export interface FieldFocusEvent {
  readonly target?: unknown;
}

type FieldElement = HTMLInputElement | HTMLTextAreaElement;

interface PendingHandoff {
  readonly field: Element;
  readonly finish: () => void;
}

const NEVER_HOLDS = () => false;

let coveredField: Element | null = null;
let sheetField: Element | null = null;
let sheetFocus: Element | null = null;
let pending: PendingHandoff | null = null;
let restoreGuard: () => boolean = NEVER_HOLDS;
let restoreOwed = false;

/** Returns whether a field had focus as the cover came up. */
export function rememberCoveredFocus(): boolean {
  coveredField = focusedField();
  return coveredField !== null;
}

export function releaseCoveredFocus(): void {
  coveredField = null;
  if (restoreOwed) restoreFocus(null);
}

/** While `guard` holds, focus is not given back; returns its remover. */
export function setFocusRestoreGuard(guard: () => boolean): () => void {
  restoreGuard = guard;
  return () => {
    if (restoreGuard === guard) restoreGuard = NEVER_HOLDS;
  };
}

export function rememberFocusForSheet(): void {
  sheetField = focusedField() ?? sheetField;
}

export function forgetFocusForSheet(): void {
  sheetField = null;
}

/** Focus handler of the sheet's own fields. */
export function noteSheetFocus(event: FieldFocusEvent): void {
  sheetFocus = elementOf(event);
}

export function restoreFocusAfterSheet(): void {
  const lastInSheet = sheetFocus;
  sheetField = null;
  sheetFocus = null;
  restoreFocus(lastInSheet);
}

export function isPendingHandoffField(element: unknown): boolean {
  return pending !== null && pending.field === element;
}

/** True when the blur was no leaving of the field, so that the caller must not commit now. */
export function claimFocusHandoff(blurEvent: FieldFocusEvent, finish: () => void): boolean {
  const field = elementOf(blurEvent);
  if (!field) return false;
  const wasCovered = field === coveredField;
  if (wasCovered) coveredField = null;
  const wasUnderSheet = field === sheetField;
  if (wasUnderSheet) {
    sheetField = null;
    const earlier = pending;
    pending = { field, finish };
    if (earlier && earlier.field !== field && earlier.field.isConnected) earlier.finish();
  }
  return wasCovered || wasUnderSheet;
}

/** A blur handler that commits, unless a cover or a sheet caused the blur. */
export function useFocusHandoffCommit(commit: () => void): (event: FieldFocusEvent) => void {
  const latestCommit = useEventCallback(commit);
  return useCallback(
    (event) => {
      if (!claimFocusHandoff(event, latestCommit)) latestCommit();
    },
    [latestCommit],
  );
}

function restoreFocus(lastInSheet: Element | null): void {
  if (pending && restoreGuard()) {
    restoreOwed = true;
    return;
  }
  restoreOwed = false;
  const handoff = pending;
  pending = null;
  if (!handoff?.field.isConnected) return;
  const focused = focusedField();
  if (focused === handoff.field) return;
  if (focused === null || focused === lastInSheet) {
    const field = handoff.field as FieldElement;
    if (!field.readOnly && !field.disabled) field.focus();
  } else {
    handoff.finish();
  }
}

function focusedField(): Element | null {
  const active = typeof document === 'undefined' ? null : document.activeElement;
  return active instanceof HTMLInputElement || active instanceof HTMLTextAreaElement ? active : null;
}

function elementOf(event: FieldFocusEvent): Element | null {
  return typeof Element !== 'undefined' && event.target instanceof Element ? event.target : null;
}
