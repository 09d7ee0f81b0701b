// Why a new session can't repeat. The first rule that holds hides the switch, and the help tells the user about it.
import type { HelpItem } from '../../../../components/modals/CommonQuestionsButton';
import { FEATURE_FLAG_CATALOGUE } from '../../../../ground/flags/featureFlagCatalogue';
import type { EncounterPermission } from '../../../../services/auth/discovery/encounterPermission';

/**
 * Plain values that useRepeat gathers on each render, so a rule needs no hook or service of its
 * own.
 */
export interface RepeatHidingState {
  readonly recurringSessionsOn: boolean;
  readonly isEditMode: boolean;
  readonly isConnected: boolean;
  /**
   * 'unconfirmed' and 'denied' each have a rule of their own; 'granted' passes both.
   */
  readonly schedulingAccess: EncounterPermission;
  readonly hasStartAndEndTime: boolean;
  readonly endsNextDay: boolean;
  /**
   * useRepeat leaves this false while no service is chosen, so an empty form isn't told about a
   * missing authorization.
   */
  readonly serviceHasNoAuthorization: boolean;
  readonly notAssignmentPrimaryProvider: boolean;
  readonly isDriveTime: boolean;
}

/**
 * `now` explains the rule that is hiding the switch, while `rule` is the same condition put
 * positively, as a bullet in the help.
 */
export interface RepeatHidingRule {
  readonly id: string;
  /**
   * Looks at its own condition only. When several rules hold, their order in the list decides
   * which one the user reads about.
   */
  readonly hides: (state: RepeatHidingState) => boolean;
  /** Why the switch is hidden at present. */
  readonly now: string;
  /** When it shows. */
  readonly rule: string;
}

/**
 * Read once, when the module loads, so that the texts below use the catalogue's title for the
 * feature; the fixed name steps in if the flag isn't listed.
 */
const TITLE =
  FEATURE_FLAG_CATALOGUE.find(({ flag }) => flag === 'enableRecurringSessions')?.title ??
  'Recurring Sessions';

/**
 * The order matters twice: findHidingRule stops at the first match, and the help lists its bullets
 * in this order. Editing while offline, for example, is explained by 'editing', since going online
 * would not bring the switch back.
 */
export const REPEAT_HIDING_RULES: readonly RepeatHidingRule[] = [
  {
    id: 'recurringOff',
    hides: ({ recurringSessionsOn }) => !recurringSessionsOn,
    now: `Repeat is hidden because ${TITLE} are turned off for your organization. Your organization’s administrator can turn on “Repeating sessions” in Brevan Settings & Flags. A Brevan staff account can also turn them on in Settings → Features.`,
    rule: `${TITLE} are turned on for your organization. Your organization’s administrator turns on “Repeating sessions” in Brevan Settings & Flags.`,
  },
  {
    id: 'editing',
    hides: ({ isEditMode }) => isEditMode,
    now: 'Repeat can only be set when creating a new session. To make this a series, create a new session with Repeat on.',
    rule: 'You are creating a new session. Repeat is not offered when you edit one.',
  },
  {
    id: 'offline',
    hides: ({ isConnected }) => !isConnected,
    now: 'Repeat is hidden because you’re offline.',
    rule: 'You are online. Repeating sessions are created on the Brevan server, so they need a connection.',
  },
  {
    id: 'accessUnconfirmed',
    // useRepeat enables the access check only with the feature on, a new session and a connection.
    // The rules for those three come first, so the user reads the underlying cause and not this
    // one.
    hides: ({ schedulingAccess }) => schedulingAccess === 'unconfirmed',
    now: 'Repeat is hidden because the app hasn’t confirmed your access to scheduling on the Brevan server yet. It checks when you sign in and when you open this form online. If Repeat doesn’t appear, close this form and open it again.',
    rule: 'The app has confirmed your access to scheduling on the Brevan server.',
  },
  {
    id: 'noSchedulingAccess',
    // Kept apart from 'unconfirmed' because the advice differs: there, opening the form again may
    // be enough, while here an administrator has to act.
    hides: ({ schedulingAccess }) => schedulingAccess === 'denied',
    now: 'Repeat is hidden because the Brevan server doesn’t let your account schedule repeating sessions. Your account may not have access to scheduling, or repeating sessions may not be turned on for you. Ask your organization’s administrator to check this in Brevan Cloud, then open this form again.',
    rule: 'The Brevan server lets your account schedule repeating sessions. That takes access to scheduling, and repeating sessions turned on for you. Your organization’s administrator manages both in Brevan Cloud.',
  },
  {
    id: 'noTimes',
    // buildRepeatRule returns null without both times, so a switch shown earlier could not lead to
    // a rule.
    hides: ({ hasStartAndEndTime }) => !hasStartAndEndTime,
    now: 'Repeat is hidden until the session has a start time and an end time.',
    rule: 'The session has a start time and an end time.',
  },
  {
    id: 'endsNextDay',
    // The rule built from the form holds two times of day and no day for the end, so 22:00 to
    // 01:00 could not say that it runs past midnight.
    hides: ({ endsNextDay }) => endsNextDay,
    now: 'Repeat is hidden because this session ends the next day. A repeating session has to end on the day it starts.',
    rule: 'The session ends on the day it starts.',
  },
  {
    id: 'noAuthorization',
    // requestOf in scheduleSeries throws for the same gap; hiding the switch keeps the user from
    // getting that far.
    hides: ({ serviceHasNoAuthorization }) => serviceHasNoAuthorization,
    now: 'Repeat is hidden because the selected service has no authorization.',
    rule: 'The selected service has an authorization.',
  },
  {
    id: 'notPrimaryProvider',
    // True only when the service names a primary provider and it is somebody other than the user.
    // A service that names none doesn't hide the switch.
    hides: ({ notAssignmentPrimaryProvider }) => notAssignmentPrimaryProvider,
    now: 'Repeat is hidden because only the assignment’s primary provider can schedule a repeating series.',
    rule: 'You are the primary provider on the selected service’s assignment.',
  },
  {
    id: 'driveTime',
    hides: ({ isDriveTime }) => isDriveTime,
    now: 'Repeat is hidden because Drive Time can only be scheduled one session at a time.',
    rule: 'The selected service is not Drive Time. Drive Time is scheduled one session at a time.',
  },
];

/**
 * Null means that no rule holds and the switch can be offered.
 */
export function findHidingRule(state: RepeatHidingState): RepeatHidingRule | null {
  return REPEAT_HIDING_RULES.find(({ hides }) => hides(state)) ?? null;
}

/**
 * Only the title depends on the rule; the answer is the same for all. ANSWER is declared further
 * down, which works because this function reads it when called, after the module has loaded.
 */
export function hiddenRepeatHelp({ now }: RepeatHidingRule): HelpItem {
  return { question: 'Why don’t I see the Recurring option?', now: { title: now, rows: [] }, answer: ANSWER };
}

/**
 * The bullets are made from the rules themselves, so a new rule appears in the help without a
 * change here. Blank lines separate the entries.
 */
const ANSWER = [
  'Recurring sessions are set with the Repeat switch, below the session’s times. Repeat appears only when:',
  ...REPEAT_HIDING_RULES.map(({ rule }) => `• ${rule}`),
  'If Repeat was on when it disappears, its settings are set aside: Save creates this one session. They come back if Repeat reappears before you save.',
  'The Brevan server can still refuse a series, for example when the assignment is inactive or does not cover every date. Save then says why.',
].join('\n\n');
