// The repeat of a new session: whether it is offered, its settings, and the rule that they come to.
import { useState } from 'react';
import { useConnectivity } from '../../../../components/hooks/useConnectivity';
import { useEncounterPermission } from '../../../../components/hooks/useEncounterPermission';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { SCHEDULE_ENCOUNTER_PERMISSIONS } from '../../../../services/auth/discovery/encounterPermission';
import { type RepeatRule, validateRepeatRule } from '../../../../services/sessions/series/repeatRules';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { formatDateKey, parseStoredDay } from '../../../../shared/time/calendarDates';
import { nextDayEnd } from '../form/formTimes';
import type { FormValues } from '../form/formValues';
import { findHidingRule, type RepeatHidingRule } from './repeatHidingRules';
import {
  authorizationBound,
  buildRepeatRule,
  NO_REPEAT,
  type RepeatSettings,
  repeatEndDate,
  settingsOn,
  switchRepeat,
} from './repeatSettings';

export interface RepeatOptions {
  readonly values: FormValues;
  readonly userId: string | null;
  readonly isEditMode: boolean;
  readonly isDriveTime: boolean;
  readonly markDirty: () => void;
}

export interface Repeat {
  /** Why a repeat isn't offered; null when it is. */
  readonly hidingRule: RepeatHidingRule | null;
  /**
   * Already moved to the session's present day, so they can differ from what is stored in state.
   */
  readonly settings: RepeatSettings;
  readonly endDate: Date | null;
  /** The last day that the authorization covers. */
  readonly authorizationEnd: Date | null;
  /**
   * The same day as `authorizationEnd`, kept as "yyyy-MM-dd" text for comparing and validating.
   */
  readonly bound: string | null;
  /** The authorization ended before the session's day. */
  readonly hasAuthorizationEnded: boolean;
  /**
   * True when repeat is on, filled in and offered, but neither the user nor the authorization
   * gives an end.
   */
  readonly needsEndDate: boolean;
  /** Null for a session that doesn't repeat. */
  readonly rule: RepeatRule | null;
  /** What is wrong with the rule. */
  readonly messages: readonly string[];
  readonly setIsOn: (isOn: boolean) => void;
  readonly change: (settings: Partial<RepeatSettings>) => void;
}

export function useRepeat({ values, userId, isEditMode, isDriveTime, markDirty }: RepeatOptions): Repeat {
  const { date, service, startTime, endTime } = values;
  const [stored, setSettings] = useState(NO_REPEAT);
  // Derived on each render and not written back. With Wednesday stored, moving the session to
  // Friday shows [5], and moving it back shows [3] again.
  const settings = settingsOn(stored, date);
  const isConnected = useConnectivity();
  const recurringSessionsOn = featureFlagService.isEnabled('enableRecurringSessions');
  // The second argument keeps the check off where an earlier hiding rule applies anyway. The hook
  // itself has to be called on every render.
  const schedulingAccess = useEncounterPermission(
    SCHEDULE_ENCOUNTER_PERMISSIONS,
    recurringSessionsOn && !isEditMode && isConnected,
  );
  const primaryProvider = service?.primaryPractitionerId;
  const hidingRule = findHidingRule({
    recurringSessionsOn,
    isEditMode,
    isConnected,
    schedulingAccess,
    hasStartAndEndTime: startTime !== null && endTime !== null,
    endsNextDay: nextDayEnd(values) !== null,
    serviceHasNoAuthorization: service !== null && !service.authServiceId,
    notAssignmentPrimaryProvider: Boolean(primaryProvider) && !idsEqual(primaryProvider, userId),
    isDriveTime,
  });

  const bound = authorizationBound(service);
  const endDate = repeatEndDate(settings, bound);
  // While the switch is hidden there is no rule, even if `isOn` is true. The settings stay in
  // state and count again once nothing hides it.
  const rule = hidingRule ? null : buildRepeatRule(settings, values, endDate);
  // Both of the user's ways to change the settings pass through here, so each marks the form as
  // changed. A move by settingsOn does not.
  const update = (next: RepeatSettings) => {
    setSettings(next);
    markDirty();
  };
  // `hasAuthorizationEnded` compares days as text, which follows the calendar for zero-padded
  // year-month-day: "2026-05-31" comes before "2026-06-01". An authorization that ends on the
  // session's own day has not ended yet.
  return {
    hidingRule,
    settings,
    endDate,
    bound,
    authorizationEnd: bound === null ? null : parseStoredDay(bound),
    hasAuthorizationEnded: bound !== null && date !== null && bound < formatDateKey(date),
    needsEndDate: settings.isOn && settings.isFilled && !hidingRule && endDate === null,
    rule,
    messages: rule ? validateRepeatRule(rule, bound) : [],
    // Starts from the moved settings, not the stored ones, so switching off also stores the
    // session's present day.
    setIsOn: (isOn) => update(switchRepeat(settings, isOn, values)),
    change: (fields) => update({ ...settings, ...fields }),
  };
}
