/*
 * Plays short sequences of proofs, locks, openings and sign-outs, and checks after them what each
 * person may see. The state lives in the modules under test, so the order of the calls within a
 * test is what is being tested.
 */
import { beforeEach, expect, it } from 'vitest';
import { setSupportSessionState } from './supportSession';
import {
  accessTo,
  isHere,
  mayWrite,
  noteGone,
  noteLocked,
  noteOpened,
  noteProven,
  noteUnlocked,
} from './whoIsHere';

const ANN = 'ann@practice.example';
const BOB = 'Bob@practice.example';
const KIT = 'kit@staff.practice.example';

// Without a name, noteGone empties both sets, those here and those behind the lock.
beforeEach(() => {
  noteGone();
  setSupportSessionState({ sessionId: null, engineerEmail: null, targetEmail: null });
});

it('lets people see their own account from their proof to the lock, and again after it', () => {
  expect(accessTo(ANN)).toBe('sign-in');
  noteProven(ANN);
  expect([accessTo(' Ann@Practice.example'), accessTo(BOB)]).toEqual(['open', 'sign-in']);
  noteLocked();
  // The second lock finds nobody here and must still keep Ann behind the lock.
  noteLocked();
  expect([accessTo(ANN), accessTo(BOB), isHere(ANN)]).toEqual(['locked', 'sign-in', false]);
  noteUnlocked();
  expect(accessTo(ANN)).toBe('open');
});

it('asks everybody to sign in again who left the lock without opening it, but not who signed in since', () => {
  noteProven(ANN);
  noteLocked();
  noteGone();
  noteProven(BOB);
  noteUnlocked();
  expect([accessTo(ANN), accessTo(BOB)]).toEqual(['sign-in', 'open']);
});

it('knows one person here once their account is open', () => {
  noteProven(ANN);
  noteProven(BOB);
  expect(accessTo(ANN)).toBe('open');
  noteOpened(BOB);
  expect([accessTo(ANN), accessTo(BOB)]).toEqual(['sign-in', 'open']);
});

it('shows a customer’s account to the engineer of the support session, to read only', () => {
  noteProven(ANN);
  noteProven(KIT);
  setSupportSessionState({ sessionId: 'session', engineerEmail: KIT, targetEmail: BOB });
  // During a session this returns early, so Ann and Kit both keep their place. That is why Ann's
  // account is open again at the end without a new proof.
  noteOpened(BOB);
  expect([accessTo(BOB), isHere(BOB), mayWrite()]).toEqual(['open', false, false]);
  noteLocked();
  expect(accessTo(BOB)).toBe('locked');
  noteUnlocked();
  setSupportSessionState({ sessionId: null, engineerEmail: null, targetEmail: null });
  expect([accessTo(BOB), accessTo(ANN), mayWrite()]).toEqual(['sign-in', 'open', true]);
});
