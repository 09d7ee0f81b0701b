// How the status of a session looks: label, glyph, colour and badge. Colours of the status itself are the same in both
// schemes; a badge has a pair for each.

import { colors, lightTheme, type ThemeColorKey, type ThemePalette } from '../../ground/theme/themeTokens';
import type { SessionStatus } from '../../shared/sessions/sessionStatusTypes';

interface BadgeColors {
  readonly background: string;
  readonly text: string;
}

export interface BadgePalette {
  readonly light: BadgeColors;
  readonly dark: BadgeColors;
}

const UNKNOWN_ICON = 'ellipse-outline';
const FADED = 0.5;

const palette = (
  lightBackground: string,
  lightText: string,
  darkBackground: string,
  darkText: string,
): BadgePalette => ({
  light: { background: lightBackground, text: lightText },
  dark: { background: darkBackground, text: darkText },
});

const PURPLE = palette('#E7DFEF', '#67369A', '#1F102E', '#B198CB');
const BLUE = palette('#D6EFF9', '#005D86', '#002E42', '#63C0EA');
const ORANGE = palette('#FFEFD7', '#824F01', '#4C2E01', '#FFB546');
const TEAL = palette('#D7F1ED', '#026351', '#01332A', '#60C9B7');
const RED = palette('#FCE4E6', '#95363F', '#471A1E', '#F49BA4');
const GRAY = palette('#EEEEEE', '#585858', '#2C2C2C', '#B8B8B8');

interface Look {
  readonly label: string;
  readonly icon: string;
  readonly color: ThemeColorKey;
  readonly badge: BadgePalette;
  readonly opacity?: number;
}

/** Lists and filters show the statuses in this order. */
const LOOKS: Readonly<Record<SessionStatus, Look>> = {
  scheduled: { label: 'Scheduled', icon: 'ellipse', color: 'statusScheduled', badge: PURPLE },
  'in-progress': { label: 'In progress', icon: 'play', color: 'statusInProgress', badge: BLUE },
  incomplete: { label: 'Incomplete', icon: 'warning', color: 'statusIncomplete', badge: ORANGE },
  'ready-to-submit': {
    label: 'Ready to submit',
    icon: 'arrow-forward',
    color: 'statusReadyToSubmit',
    badge: TEAL,
  },
  submitted: { label: 'Submitted', icon: 'checkmark', color: 'statusSubmitted', badge: TEAL },
  'pending-validation': {
    label: 'Pending validation',
    icon: 'time-outline',
    color: 'statusPendingValidation',
    badge: PURPLE,
  },
  validating: {
    label: 'Validating',
    icon: 'time-outline',
    color: 'statusValidating',
    badge: BLUE,
    opacity: FADED,
  },
  declined: { label: 'Declined', icon: 'close', color: 'statusDeclined', badge: RED },
  canceled: { label: 'Canceled', icon: 'close', color: 'statusCanceled', badge: GRAY, opacity: FADED },
  inactive: {
    label: 'Inactive',
    icon: 'remove-circle-outline',
    color: 'statusCanceled',
    badge: GRAY,
    opacity: FADED,
  },
  error: { label: 'Error', icon: 'alert-circle-outline', color: 'statusDeclined', badge: RED },
  draft: { label: 'Draft', icon: 'remove-circle-outline', color: 'statusCanceled', badge: GRAY },
};

const statuses = Object.entries(LOOKS) as [SessionStatus, Look][];
const tableOf = <Value>(read: (look: Look) => Value) =>
  Object.fromEntries(statuses.map(([status, look]) => [status, read(look)])) as Record<SessionStatus, Value>;

export const SESSION_STATUS_LABELS: Readonly<Record<SessionStatus, string>> = tableOf(({ label }) => label);
/** For callers outside this program. */
export const SESSION_STATUS_COLORS: Readonly<Record<SessionStatus, string>> = tableOf(
  ({ color }) => lightTheme[color],
);
export const STATUS_BADGE_COLORS: Readonly<Record<SessionStatus, BadgePalette>> = tableOf(
  ({ badge }) => badge,
);

/** Rows of a newer server may hold a status that this version doesn't know. */
const lookOf = (status: string): Look | undefined =>
  Object.hasOwn(LOOKS, status) ? LOOKS[status as SessionStatus] : undefined;

export const getSessionStatusLabel = (status: string): string => lookOf(status)?.label ?? status;

export const getSessionStatusIcon = (status: string): string => lookOf(status)?.icon ?? UNKNOWN_ICON;

export const getSessionStatusColor = (status: string): string =>
  lightTheme[lookOf(status)?.color ?? 'statusCanceled'];

const TONES = new Map(statuses.map(([, { color, badge }]) => [lightTheme[color], badge]));

/** The tone of a status colour in which texts can be read, on the palette's surfaces and on a soft tint of the colour. */
export const readableStatusColor = (color: string, palette: ThemePalette): string =>
  TONES.get(color)?.[palette === colors.dark ? 'dark' : 'light'].text ?? color;

export const getSessionStatusOpacity = (status: string): number => lookOf(status)?.opacity ?? 1;
