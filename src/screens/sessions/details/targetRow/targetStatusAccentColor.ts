// The colour of a target's phase on lists of targets, and the key by which its accent bar names the phase.

import { ACHIEVEMENT_STATUS_GENERALIZING_ID, RAW_LIFECYCLE_STATUS } from '../../../../config/clinicalIds';
import { lightTheme, type ThemeColorKey, type ThemePalette } from '../../../../ground/theme/themeTokens';
import { idsEqual } from '../../../../shared/ids/idsEqual';

/**
 * Maps a target's status to an accent, a pair of a key and a palette colour name. Both exported
 * functions resolve it through accentOf, so the colour and the key for the same two inputs always
 * come from the same entry. Only the colour depends on the theme, and it is looked up at the time
 * of the call.
 */
interface Accent {
  readonly key: string;
  readonly color: ThemeColorKey;
}

type OptionalText = string | null | undefined;

/**
 * Several entries share a colour, on-hold and proposed for instance, so the key is what tells them
 * apart.
 */
const ACCENTS: Readonly<Record<string, Accent>> = {
  [RAW_LIFECYCLE_STATUS.Active]: { key: 'active', color: 'statusInProgress' },
  [RAW_LIFECYCLE_STATUS.Accepted]: { key: 'baseline', color: 'statusIncomplete' },
  [RAW_LIFECYCLE_STATUS.Completed]: { key: 'completed', color: 'statusSubmitted' },
  [RAW_LIFECYCLE_STATUS.OnHold]: { key: 'on-hold', color: 'statusScheduled' },
  [RAW_LIFECYCLE_STATUS.Proposed]: { key: 'proposed', color: 'statusScheduled' },
  [RAW_LIFECYCLE_STATUS.Cancelled]: { key: 'cancelled', color: 'textSecondary' },
};
const GENERALIZATION: Accent = { key: 'generalization', color: 'statusScheduled' };
const OTHER: Accent = { key: 'other', color: 'statusInProgress' };

export function targetStatusAccentColor(
  status: OptionalText,
  achievementStatusId: OptionalText,
  palette: ThemePalette = lightTheme,
): string {
  return palette[accentOf(status, achievementStatusId).color];
}

export function targetStatusAccentKey(status: OptionalText, achievementStatusId: OptionalText): string {
  return accentOf(status, achievementStatusId).key;
}

function accentOf(status: OptionalText, achievementStatusId: OptionalText): Accent {
  // The achievement status counts only for a completed target; with any other status it is
  // ignored.
  if (
    status === RAW_LIFECYCLE_STATUS.Completed &&
    idsEqual(achievementStatusId, ACHIEVEMENT_STATUS_GENERALIZING_ID)
  ) {
    return GENERALIZATION;
  }
  // The own-property check keeps a status such as "toString" from matching something inherited
  // from Object. Null, empty and unknown statuses end at OTHER.
  return (status && Object.hasOwn(ACCENTS, status) && ACCENTS[status]) || OTHER;
}
