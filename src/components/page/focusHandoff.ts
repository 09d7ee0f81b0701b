// Fields that save on blur ask here whether a blur is the user leaving the field. One that a cover (data gate, lock), a
// sheet or another program's window causes holds the commit until that is gone: then the field gets its focus back or, if
// another field has taken it, the held commit runs.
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

interface CoveredField {
  readonly field: Element;
  /** Null until the cover has taken the focus; a field that saves nothing never has one. */
  readonly finish: (() => void) | null;
}

const NEVER_HOLDS = () => false;

let covered: CoveredField | null = null;
let sheetField: Element | null = null;
let sheetFocus: Element | null = null;
let pending: PendingHandoff | null = null;
let restoreGuard: () => boolean = NEVER_HOLDS;
let restoreOwed = false;

/** Returns whether a field had focus as the cover came up. */
export function rememberCoveredFocus(): boolean {
  const field = focusedField();
  if (!field) return false;
  const earlier = covered;
  covered = { field, finish: null };
  if (earlier && earlier.field !== field) finishHandoff(earlier);
  return true;
}

/** To be called when a cover has gone. Another one may still lie there. */
export function releaseCoveredFocus(): void {
  if (restoreOwed) restoreFocus(null);
  if (!covered || restoreGuard()) return;
  const handoff = covered;
  covered = null;
  giveBackFocus(handoff, null);
}

/** To be called before the screens go, with the window for instance: their fields save what was typed, covered ones too. */
export function commitTypedText(): void {
  const held = new Map([covered, pending].flatMap((handoff) => (handoff ? [[handoff.field, handoff]] : [])));
  covered = null;
  pending = null;
  restoreOwed = false;
  (globalThis.document?.activeElement as Partial<HTMLElement> | null | undefined)?.blur?.();
  for (const handoff of held.values()) finishHandoff(handoff);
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
  return [covered, pending].some((handoff) => handoff?.finish && handoff.field === element);
}

/** Whether the window has lost the focus, and not the field within it: the field gets it back with the window. */
export function isWindowBlur({ target }: FieldFocusEvent): boolean {
  return target === document.activeElement;
}

/** True when the blur was no leaving of the field, so that the caller must not commit now. */
export function claimFocusHandoff(blurEvent: FieldFocusEvent, finish: () => void): boolean {
  const field = elementOf(blurEvent);
  if (!field) return false;
  const wasCovered = field === covered?.field && covered.finish === null;
  if (wasCovered) covered = { field, finish };
  // It had the focus again.
  else if (field === covered?.field) covered = null;
  if (field === sheetField) sheetField = null;
  else if (isWindowBlur(blurEvent)) window.addEventListener('focus', endWindowBlur, { once: true });
  else return wasCovered;
  const earlier = pending;
  pending = { field, finish };
  if (earlier && earlier.field !== field) finishHandoff(earlier);
  return true;
}

/** A blur handler that commits when the user leaves the field. */
export function useFocusHandoffCommit(commit: () => void): (event: FieldFocusEvent) => void {
  const latestCommit = useEventCallback(commit);
  return useCallback(
    (event) => {
      if (!claimFocusHandoff(event, latestCommit)) latestCommit();
    },
    [latestCommit],
  );
}

/** An alert, for instance, may have taken the field's focus meanwhile: behind another program it gets no blur for that. */
function endWindowBlur(): void {
  restoreOwed = restoreGuard();
  if (restoreOwed || !pending) return;
  const handoff = pending;
  pending = null;
  if (handoff.field !== document.activeElement) finishHandoff(handoff);
}

function restoreFocus(lastInSheet: Element | null): void {
  if (pending && restoreGuard()) {
    restoreOwed = true;
    return;
  }
  restoreOwed = false;
  const handoff = pending;
  pending = null;
  if (handoff) giveBackFocus(handoff, lastInSheet);
}

function giveBackFocus(handoff: CoveredField, lastInSheet: Element | null): void {
  if (!handoff.field.isConnected) return;
  const focused = focusedField();
  if (focused === handoff.field) return;
  if (focused === null || focused === lastInSheet) {
    const field = handoff.field as FieldElement;
    if (!field.readOnly && !field.disabled) field.focus();
  } else {
    finishHandoff(handoff);
  }
}

function finishHandoff({ field, finish }: CoveredField): void {
  if (field.isConnected) finish?.();
}

function focusedField(): Element | null {
  const active = typeof document === 'undefined' ? null : document.activeElement;
  return active instanceof HTMLInputElement || active instanceof HTMLTextAreaElement ? active : null;
}

function elementOf(event: FieldFocusEvent): Element | null {
  return typeof Element !== 'undefined' && event.target instanceof Element ? event.target : null;
}
