// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  claimFocusHandoff,
  commitTypedText,
  noteSheetFocus,
  releaseCoveredFocus,
  rememberCoveredFocus,
  rememberFocusForSheet,
  restoreFocusAfterSheet,
  setFocusRestoreGuard,
} from './focusHandoff';

/**
 * Made afresh for each test: `field` starts with the focus and saves through `commit` when left,
 * while `other` saves nothing and merely takes the focus.
 */
let field: HTMLInputElement;
let other: HTMLInputElement;
let commit: ReturnType<typeof vi.fn<() => void>>;

const addInput = () => document.body.appendChild(document.createElement('input'));

/** A field that commits when it is left, as the screens write it. */
function commitOnBlur(input: HTMLInputElement, save: () => void): void {
  input.addEventListener('blur', (event) => {
    // The same function is handed over and called here, so `commit` counts a save whether it ran
    // at once or was held.
    if (!claimFocusHandoff(event, save)) save();
  });
}

beforeEach(() => {
  field = addInput();
  other = addInput();
  commit = vi.fn();
  commitOnBlur(field, commit);
  field.focus();
});

afterEach(() => {
  // The handoff state lives in the module and would leak into the next test; these two calls empty
  // it once no guard holds.
  releaseCoveredFocus();
  restoreFocusAfterSheet();
  document.body.replaceChildren();
});

/** Behind another program's window the focus moves without an event. */
function inBackground(move: () => void): void {
  // Focus events do not bubble, but a capturing listener on the window still gets them ahead of
  // the field's own handlers.
  const hide = (event: Event) => event.stopImmediatePropagation();
  for (const type of ['blur', 'focus']) window.addEventListener(type, hide, true);
  move();
  for (const type of ['blur', 'focus']) window.removeEventListener(type, hide, true);
}
/**
 * Only the event is sent: the field stays the active element, which is how a blur of the window is
 * told from a blur of the field.
 */
const leaveWindow = () => field.dispatchEvent(new FocusEvent('blur'));
const returnToWindow = () => window.dispatchEvent(new FocusEvent('focus'));

test('leaving a field commits at once', () => {
  other.focus();
  expect(commit).toHaveBeenCalledOnce();
});

test('a cover commits nothing and gives the focus back; leaving the field then commits', () => {
  // Stores the field without a commit; the blur that follows adds it. On release the body has the
  // focus, so the field gets it back.
  expect(rememberCoveredFocus()).toBe(true);
  field.blur();
  releaseCoveredFocus();
  expect(document.activeElement).toBe(field);
  expect(commit).not.toHaveBeenCalled();
  field.blur();
  expect(commit).toHaveBeenCalledOnce();
});

test('under a second cover the field waits for the last of them to go', () => {
  let isCovered = true;
  const removeGuard = setFocusRestoreGuard(() => isCovered);
  rememberCoveredFocus();
  field.blur();
  // The body has the focus now, so the second cover finds no field and the first entry stays as it
  // was.
  expect(rememberCoveredFocus()).toBe(false);
  releaseCoveredFocus();
  expect(document.activeElement).toBe(document.body);
  isCovered = false;
  releaseCoveredFocus();
  expect(document.activeElement).toBe(field);
  expect(commit).not.toHaveBeenCalled();
  removeGuard();
});

test('a covered field is committed once another has the focus as the cover goes', () => {
  rememberCoveredFocus();
  field.blur();
  other.focus();
  releaseCoveredFocus();
  expect(document.activeElement).toBe(other);
  expect(commit).toHaveBeenCalledOnce();
});

test.each([
  ['has the focus', null],
  ['lies under a cover', rememberCoveredFocus],
  ['lies under a sheet', rememberFocusForSheet],
])('what was typed into a field that %s is committed before its screen goes', (_case, cover) => {
  if (cover) {
    cover();
    field.blur();
    other.focus();
  }
  expect(commit).not.toHaveBeenCalled();
  // A field that still has the focus commits through the blur made here. In the other two cases
  // the blur hits `other`, and the held commit is run instead.
  commitTypedText();
  expect(commit).toHaveBeenCalledOnce();
});

test('going to another program commits nothing; leaving the field after it does, once', () => {
  leaveWindow();
  // The field is still active on return, so its held commit is dropped unrun and the next blur is
  // an ordinary one.
  returnToWindow();
  expect(commit).not.toHaveBeenCalled();
  other.focus();
  expect(commit).toHaveBeenCalledOnce();
});

test.each([
  ['the window closes', () => inBackground(commitTypedText)],
  ['another element has its focus on return', () => [inBackground(() => other.focus()), returnToWindow()]],
])('a field left for another program is committed once when %s', (_case, end) => {
  leaveWindow();
  expect(commit).not.toHaveBeenCalled();
  end();
  expect(commit).toHaveBeenCalledOnce();
});

test('a field goes on after a lock that came up behind another program', () => {
  let locked = true;
  const removeGuard = setFocusRestoreGuard(() => locked);
  leaveWindow();
  inBackground(() => {
    rememberCoveredFocus();
    other.focus();
  });
  // Under the guard the return only notes that a restore is owed; the held commit is neither run
  // nor dropped.
  returnToWindow();
  // Leaves the body with the focus. Were `other` still focused, the release would commit instead
  // of giving the focus back.
  other.remove();
  locked = false;
  releaseCoveredFocus();
  expect(document.activeElement).toBe(field);
  expect(commit).not.toHaveBeenCalled();
  removeGuard();
});

test('a sheet gives the field its focus back, uncommitted', () => {
  rememberFocusForSheet();
  const inSheet = addInput();
  // Without this note the sheet's input would pass for a field the user went to, and the commit
  // would run.
  inSheet.addEventListener('focus', noteSheetFocus);
  inSheet.focus();
  restoreFocusAfterSheet();
  expect(document.activeElement).toBe(field);
  expect(commit).not.toHaveBeenCalled();
});

test('the held commit runs when another field has the focus by then', () => {
  rememberFocusForSheet();
  field.blur();
  other.focus();
  restoreFocusAfterSheet();
  expect(document.activeElement).toBe(other);
  expect(commit).toHaveBeenCalledOnce();
});

test('while the app is locked the field gets neither focus nor commit; unlocking pays the owed restore', () => {
  let locked = true;
  const removeGuard = setFocusRestoreGuard(() => locked);
  rememberFocusForSheet();
  field.blur();
  // The guard turns this into an owed restore, which the later release pays although no cover ever
  // remembered the field.
  restoreFocusAfterSheet();
  expect(document.activeElement).toBe(document.body);
  locked = false;
  releaseCoveredFocus();
  expect(document.activeElement).toBe(field);
  expect(commit).not.toHaveBeenCalled();
  removeGuard();
});

test('a second handed-off field commits the first; a field that is gone is dropped', () => {
  rememberFocusForSheet();
  field.blur();
  const commitOther = vi.fn();
  commitOnBlur(other, commitOther);
  other.focus();
  rememberFocusForSheet();
  // Only one handoff is pending at a time: as `other` takes the place, the commit of `field` runs.
  other.blur();
  expect(commit).toHaveBeenCalledOnce();
  // A field that has left the document gets neither focus nor commit.
  other.remove();
  restoreFocusAfterSheet();
  expect(commitOther).not.toHaveBeenCalled();
});
