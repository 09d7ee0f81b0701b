/*
 * Checks the pure rules that turn a template's requirements and the signed facts into a summary, a
 * reason that blocks the submit and a note on who signs. Each table row runs requirements through
 * signaturePads first, as the other functions read its result.
 */
import { expect, it } from 'vitest';
import {
  DEFAULT_SIGNATURE_REQUIREMENTS,
  type SignatureRequirement,
} from '../../../services/signing/signatureRequirements';
import { signaturePads, signaturesNote, signedSummary, submitBlockReason } from './signatureRules';

/**
 * The caregiver comes first on purpose. signaturePads looks up the provider first, so this order
 * shows that the missing signature follows the template instead.
 */
const BOTH_BLOCK: SignatureRequirement[] = [
  { type: 'caregiver', blocksSubmit: true },
  { type: 'service_provider_live', blocksSubmit: true },
];
const UNSIGNED = { isProviderSigned: false, isCaregiverSigned: false };
const PROVIDER_SIGNED = { ...UNSIGNED, isProviderSigned: true };
const ALL_SIGNED = { isProviderSigned: true, isCaregiverSigned: true };

it.each([
  [
    'the usual ones, unsigned',
    DEFAULT_SIGNATURE_REQUIREMENTS,
    UNSIGNED,
    'Not signed',
    'Sign the service provider signature below',
  ],
  ['an optional caregiver', DEFAULT_SIGNATURE_REQUIREMENTS, PROVIDER_SIGNED, '1 of 2 signed', null],
  ['all signed', BOTH_BLOCK, ALL_SIGNED, 'Signed', null],
  [
    'the first missing one in the order of the template',
    BOTH_BLOCK,
    UNSIGNED,
    'Not signed',
    'Have the caregiver sign below',
  ],
])('tells what is missing for a submit: %s', (_case, requirements, facts, summary, reason) => {
  const pads = signaturePads(requirements, facts);
  expect([signedSummary(pads), submitBlockReason(pads, null, null)]).toEqual([summary, reason]);
});

it('lets a document that can’t be opened hold back signatures only', () => {
  const hint = "Signing isn't available for this note";
  // Without requirements there are no pads, so the hint has nothing to hold back.
  expect(submitBlockReason(signaturePads([], UNSIGNED), null, hint)).toBeNull();
  // Everything is signed and a signer reason is waiting, yet the hint wins; the next line drops
  // the hint, and the signer reason comes through.
  expect(submitBlockReason(signaturePads(BOTH_BLOCK, ALL_SIGNED), 'unnamed', hint)).toBe(hint);
  expect(submitBlockReason(signaturePads(BOTH_BLOCK, ALL_SIGNED), 'unnamed', null)).toMatch(/^Choose which/);
});

// Three names are still listed in full. Five become the first two and a count of the rest, 5 - 2 =
// 3.
it.each([
  [[], 'The supervising BCBA signs after you submit.'],
  [['Ann'], 'The supervising BCBA (Ann) signs after you submit.'],
  [['Ann', 'Ben', 'Cy'], 'The supervising BCBA (Ann, Ben or Cy) signs after you submit.'],
  [['Ann', 'Ben', 'Cy', 'Di', 'Ed'], 'The supervising BCBA (Ann, Ben or 3 others) signs after you submit.'],
])('names who co-signs: %j', (names, text) => {
  const own = 'Your digital signature is applied when you tap Submit.';
  expect(signaturesNote(DEFAULT_SIGNATURE_REQUIREMENTS, names)).toBe(`${own} ${text}`);
  // Without a supervisor in the requirements the names are ignored, however many there are.
  expect(signaturesNote([], names)).toBe(own);
});
