/*
 * Asks whether a session that is ended before its scheduled time should take the shortened end,
 * keep the scheduled one or go on. Both times are formatted once, so the text and the buttons name
 * the same ones. It changes nothing itself; the caller acts on the answer.
 */
import { ask } from '../../../../ground/platform/ask';
import type { EarlyEndPreview } from '../../../../services/sessions/ending/EndSessionService';
import { formatClockTime } from '../../../../shared/time/dates';

export type EarlyEndAnswer = 'endNow' | 'keepScheduledEnd' | 'cancel';

export function showEarlyEndQuestion(preview: EarlyEndPreview): Promise<EarlyEndAnswer> {
  const scheduled = formatClockTime(preview.scheduledEndIso);
  const shortened = formatClockTime(preview.shortenedEndIso);
  // The order of the buttons counts: sessionFlows.test.ts presses the first one by position, as
  // its label varies.
  return ask<EarlyEndAnswer>(
    'End session early?',
    `This session is scheduled until ${scheduled}. Ending now will change the end time to ${shortened}.`,
    [
      { text: `End at ${shortened}`, answer: 'endNow' },
      { text: `Keep ${scheduled}`, answer: 'keepScheduledEnd' },
      { text: 'Cancel', answer: 'cancel', style: 'cancel' },
    ],
  );
}
