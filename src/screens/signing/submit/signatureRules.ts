// What the signatures that a note's template asks for mean for the submit: which pads there are, how many are signed, and
// why the session can't be submitted yet.
import { CHOOSE_CAREGIVER_TEXT } from '../../../services/signing/signatureRefusals';
import type { SignatureRequirement } from '../../../services/signing/signatureRequirements';
import { LOADING_CAREGIVERS_TEXT } from '../review/caregiverTexts';
import type { caregiverSignerState } from '../review/useCaregiverSigners';

export interface PadFacts {
  readonly isProviderSigned: boolean;
  readonly isCaregiverSigned: boolean;
}

/**
 * Made by signaturePads and read by the summary, the block reason and the layout, so that they
 * agree on what counts as a pad.
 */
export interface SignaturePads {
  /** Absent without such a pad. */
  readonly provider?: SignatureRequirement;
  readonly caregiver?: SignatureRequirement;
  /**
   * From 0 to 2: a type that the template lists twice still counts as one pad.
   */
  readonly padCount: number;
  /**
   * Optional pads count too, so "1 of 2 signed" can stand beside a submit that nothing blocks.
   */
  readonly signedCount: number;
  /** The first one, as the template lists them, without which nothing is submitted. */
  readonly missing: 'provider' | 'caregiver' | null;
}

/**
 * Up to three names are listed in full. Beyond that two are shown with a count, which is then at
 * least 2, so "others" is right: four names end in "or 2 others".
 */
const MAX_NAMES = 3;
const SIGNER_REASONS = {
  failed:
    'The client’s caregivers didn’t load, so nobody can be named as the signer. Open the caregiver signature and tap Try again.',
  loading: LOADING_CAREGIVERS_TEXT,
  unnamed: CHOOSE_CAREGIVER_TEXT,
} as const;

export function signaturePads(requirements: readonly SignatureRequirement[], facts: PadFacts): SignaturePads {
  const provider = requirements.find(({ type }) => type === 'service_provider_live');
  const caregiver = requirements.find(({ type }) => type === 'caregiver');
  // Any type without a pad here counts as not unsigned. A supervising signature therefore can't
  // block the submit, even when its requirement says `blocksSubmit`.
  const isUnsigned = ({ type }: SignatureRequirement) =>
    (type === 'service_provider_live' && !facts.isProviderSigned) ||
    (type === 'caregiver' && !facts.isCaregiverSigned);
  const pads = [provider, caregiver].filter((pad) => pad !== undefined);
  // Searches the requirements rather than `pads`, which has the provider first whatever the
  // template says.
  const missing = requirements.find((requirement) => requirement.blocksSubmit && isUnsigned(requirement));
  return {
    provider,
    caregiver,
    padCount: pads.length,
    signedCount: pads.filter((pad) => !isUnsigned(pad)).length,
    missing: missing ? (missing.type === 'caregiver' ? 'caregiver' : 'provider') : null,
  };
}

export function signedSummary({ signedCount, padCount }: SignaturePads): string {
  // Must come before the comparison: with no pads both counts are 0, and the text would be
  // "Signed".
  if (signedCount === 0) return 'Not signed';
  return signedCount === padCount ? 'Signed' : countText({ signedCount, padCount });
}

export const countText = ({ signedCount, padCount }: Pick<SignaturePads, 'signedCount' | 'padCount'>) =>
  `${signedCount} of ${padCount} signed`;

/** `padHint`: why nothing can be signed now. */
export function submitBlockReason(
  { missing, padCount }: SignaturePads,
  signerState: ReturnType<typeof caregiverSignerState>,
  padHint: string | null,
): string | null {
  // The hint outranks a missing signature, as asking for one that can't be given would lead
  // nowhere. Without pads it is passed over.
  if (padHint !== null && padCount > 0) return padHint;
  if (missing === 'caregiver') return 'Have the caregiver sign below';
  if (missing === 'provider') return 'Sign the service provider signature below';
  // Reached once no blocking signature is missing. A null state is passed on as null, which lets
  // the submit through.
  return signerState && SIGNER_REASONS[signerState];
}

/** Who signs, and when. */
export function signaturesNote(
  requirements: readonly SignatureRequirement[],
  supervisorNames: readonly string[],
): string {
  const own = 'Your digital signature is applied when you tap Submit.';
  if (!requirements.some(({ type }) => type === 'supervising_bcba')) return own;
  // An empty list drops the brackets as well, leaving "The supervising BCBA signs after you
  // submit."
  const names = supervisorNames.length > 0 ? ` (${alternatives(supervisorNames)})` : '';
  return `${own} The supervising BCBA${names} signs after you submit.`;
}

function alternatives(names: readonly string[]): string {
  const shown = names.length > MAX_NAMES ? [...names.slice(0, 2), `${names.length - 2} others`] : names;
  // Reversing puts the last name in front, where destructuring can split it off; the rest are
  // turned back before they are joined. `toReversed` copies, so the caller's list keeps its order.
  // A single name comes back alone, without "or".
  const [last = '', ...others] = shown.toReversed();
  return others.length > 0 ? `${others.toReversed().join(', ')} or ${last}` : last;
}
