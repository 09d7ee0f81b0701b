// Ending a session before its scheduled end would shorten it. This asks the clinician whether that is meant. Of questions
// about one session that are open at once, the first answer counts and the others end as cancelled.
import { logger } from '../../../../ground/logger/logger';
import {
  type EarlyEndPreview,
  EndSessionService,
} from '../../../../services/sessions/ending/EndSessionService';
import { type EarlyEndAnswer, showEarlyEndQuestion } from './showEarlyEndQuestion';

export type EarlyEndDecision =
  | { readonly kind: 'notEarly' | 'cancel' | 'keepScheduledEnd' }
  | { readonly kind: 'endNow'; readonly endAtIso: string };

/** What the end of the session, or the screen that ends it, takes of the decision. */
export interface EarlyEndParams {
  readonly keepScheduledEnd?: true;
  readonly earlyEndAtIso?: string;
}

export interface EarlyEndOptions {
  /** The screen that asks is gone. */
  readonly isAbandoned?: () => boolean;
  readonly ask?: (preview: EarlyEndPreview) => Promise<EarlyEndAnswer>;
}

/** Numbers the questions and the accepted answers in one row. */
let counter = 0;
const acceptedAt = new Map<string, number>();

const log = logger.child('EarlyEndQuestion');

export async function askEarlyEnd(
  encounterAssignmentId: string,
  { isAbandoned = () => false, ask = showEarlyEndQuestion }: EarlyEndOptions = {},
): Promise<EarlyEndDecision> {
  counter += 1;
  const ticket = counter;
  const preview = await readPreview(encounterAssignmentId);
  if (!preview) return { kind: 'notEarly' };
  if (isAbandoned()) return { kind: 'cancel' };

  const answer = await ask(preview);
  const isLate = (acceptedAt.get(encounterAssignmentId) ?? 0) > ticket;
  if (answer === 'cancel' || isLate) return { kind: 'cancel' };
  counter += 1;
  acceptedAt.set(encounterAssignmentId, counter);
  return answer === 'endNow'
    ? { kind: 'endNow', endAtIso: preview.shortenedEndIso }
    : { kind: 'keepScheduledEnd' };
}

export function earlyEndParams(decision: EarlyEndDecision): EarlyEndParams {
  if (decision.kind === 'endNow') return { earlyEndAtIso: decision.endAtIso };
  // One that came before the planned start may be confirmed after it, and would be early then.
  return decision.kind === 'cancel' ? {} : { keepScheduledEnd: true };
}

/** A session whose times can't be read is ended like any other. */
async function readPreview(encounterAssignmentId: string): Promise<EarlyEndPreview | null> {
  try {
    return await EndSessionService.previewEarlyEnd(encounterAssignmentId);
  } catch (error) {
    log.warn(
      'could not read whether this end is early; ending without the question',
      { encounterAssignmentId },
      error,
    );
    return null;
  }
}
