// Saves the form: a new session, a series of them, or the changes of an existing one. A save that fails leaves the form as
// it is and says why. Until then the form with its changes is only left when the user says so.
import { useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useEffect, useRef, useState } from 'react';
import { Alert } from 'react-native';
import { useLeaveGuard } from '../../../../components/hooks/useLeaveGuard';
import { useSingleFlight } from '../../../../components/hooks/useSingleFlight';
import { confirmLeavePage } from '../../../../components/page/confirmLeavePage';
import { useScopedToast } from '../../../../components/toasts/toastContext';
import { requestErrorMessage } from '../../../../ground/logger/requestErrorMessage';
import type { SessionsParams } from '../../../../routes/routes';
import { UnknownLocationError } from '../../../../services/sessions/location/LocationGuard';
import { trackSeriesGeneration } from '../../../../services/sessions/series/SeriesGenerationTracker';
import {
  AssignmentUnavailableError,
  RecurringSchedulePermissionError,
} from '../../../../services/sessions/series/seriesErrors';
import { isCanceledStatus } from '../../../../services/sessions/status/sessionStatusRules';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { type SeriesSaving, seriesCreatedMessage } from '../../../../shared/sessions/seriesTexts';
import type { SessionForm } from '../../../../stores/sessions/SessionsState';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { serviceDisplayName } from '../pickers/serviceNames';
import { SERIES_DECLINED, scheduleSeries } from '../repeat/scheduleSeries';
import { log } from './formLog';
import type { SessionFormModel } from './useSessionForm';

export interface SaveSession {
  readonly save: () => Promise<void>;
  readonly isSaving: boolean;
  /** Of a series that is being made: until then the form can't be left. Null while the user is asked. */
  readonly shownProgress: SeriesSaving | null;
}

/**
 * Derived from readSaveable, whose check rules out null for each choice, so the functions that
 * take it need no tests of their own.
 */
type Saveable = ReturnType<typeof readSaveable>;

const CANNOT_SAVE_TITLE = 'Cannot Save';
const NO_END_DATE_MESSAGE = 'Choose an end date for the repeating sessions.';

/**
 * The save checks the form, then takes the series path if there is a repeat rule and the single
 * path otherwise. Both end in leaveSaved; a throw from either ends in reportFailure, with the form
 * still open.
 */
export function useSaveSession(form: SessionFormModel): SaveSession {
  const navigation = useNavigation<StackNavigationProp<SessionsParams>>();
  const { showToast } = useScopedToast();
  const [isSaving, setIsSaving] = useState(false);
  const [progress, setProgress] = useState<SeriesSaving | null>(null);
  const [isAsking, setIsAsking] = useState(false);
  // A ref, because isSaving only changes with the next render: a second press before that would
  // still read false and start another save.
  const isRunning = useRef(false);
  const saveOnce = useSingleFlight();
  const leaveSaved = useChangesGuard(form, progress !== null);
  const { sessionId, repeat } = form;

  const saveSession = async (input: Saveable) => {
    const { createSession, updateSession, setDate } = useSessionsStore.getState();
    const driveTimeRoute = form.driveTime.forSave();
    if (sessionId !== undefined) {
      // sessionFormOf names the form's user as practitioner. Left in the changes, that could hand
      // an existing session to whoever edits it.
      const { practitionerId: _unchanged, ...changes } = sessionFormOf(input, form);
      await saveOnce(() => updateSession(sessionId, { ...changes, driveTimeRoute, shown: form.shown }));
      leaveSaved(navigation.goBack);
      return;
    }
    // A new session has no stored route to leave alone, so 'leave' becomes an absent key; the
    // update above passes the value on as it is.
    const session = { ...sessionFormOf(input, form), ...(driveTimeRoute !== 'leave' && { driveTimeRoute }) };
    const id = await saveOnce(() => createSession(session));
    // The form can be open without the sessions list beneath it. Then it goes back to the screen
    // that it came from instead of to the new session in the list.
    if (!navigation.getState().routes.some(({ name }) => name === 'SessionsList')) {
      leaveSaved(navigation.goBack);
      return;
    }
    // Not awaited: the list turns to the day of the new session while the form closes.
    void setDate(input.date);
    leaveSaved(() => navigation.popTo('SessionsList', id ? { scrollToId: id } : undefined));
  };

  const saveSeries = async (input: Saveable, rule: NonNullable<typeof repeat.rule>) => {
    const patientId = input.learner.id;
    const series = {
      ...input,
      rule,
      patientId,
      practitionerId: form.userId,
      locationId: input.location.id,
      bound: repeat.bound,
    };
    // The progress feeds shownProgress, and onAsking hides it as long as a question to the user is
    // open.
    const { seriesIds, count } = await saveOnce(() =>
      scheduleSeries(series, { onProgress: setProgress, onAsking: setIsAsking }),
    );
    // Neither this call nor setDate is awaited, so the message and the way out don't wait for
    // them.
    void trackSeriesGeneration({ seriesIds, patientId, count });
    void useSessionsStore.getState().setDate(input.date);
    showToast({ message: seriesCreatedMessage(count), variant: 'success' });
    leaveSaved(navigation.goBack);
  };

  const save = async () => {
    // Checked before isRunning is set, so a form with a problem returns early without blocking the
    // next try.
    const problem = problemOf(form);
    if (problem) {
      Alert.alert(CANNOT_SAVE_TITLE, problem);
      return;
    }
    if (isRunning.current) return;
    isRunning.current = true;
    setIsSaving(true);
    try {
      // Inside the try, so that a form with a gap is reported like any other failed save.
      const input = readSaveable(form);
      await (repeat.rule ? saveSeries(input, repeat.rule) : saveSession(input));
    } catch (error) {
      reportFailure(error, form);
    } finally {
      // Runs after success and failure alike. After a declined or failed series the progress must
      // be null again, or the form could not be left.
      isRunning.current = false;
      setIsSaving(false);
      setProgress(null);
      setIsAsking(false);
    }
  };
  return { save, isSaving, shownProgress: isAsking ? null : progress };
}

/** Gives the way to leave with everything saved. */
function useChangesGuard(
  { sessionId, values }: SessionFormModel,
  isSavingSeries: boolean,
): (leave: () => void) => void {
  // Null until a save has succeeded. Setting it lifts the guard in one render, and the effect
  // after that render carries out the leaving.
  const [leaveSaved, setLeaveSaved] = useState<(() => void) | null>(null);
  const status = useSessionsStore(({ getSessionById }) => sessionId && getSessionById(sessionId)?.status);
  // Nobody misses the changes of a session that was canceled.
  const hasChanges = values.isDirty && !(status && isCanceledStatus(status));
  // While a series is being made the attempt to leave is dropped without a question, since proceed
  // is never called.
  useLeaveGuard(hasChanges && leaveSaved === null, (proceed) => {
    if (!isSavingSeries) confirmLeavePage(proceed);
  });
  // Only after the render that lifts the guard.
  useEffect(() => leaveSaved?.(), [leaveSaved]);
  // Wrapped in a function because React calls a function given to a state setter as an updater:
  // passed bare, leave would run at once, with the guard still up.
  return (leave) => setLeaveSaved(() => leave);
}

/**
 * The errors of the validation come first, one to a line; a missing end date is only named when
 * there are none.
 */
function problemOf({ validation, repeat }: SessionFormModel): string | null {
  if (!validation.isValid) return validation.errors.join('\n');
  return repeat.needsEndDate ? NO_END_DATE_MESSAGE : null;
}

/** The choices of a form that passed its validation. */
function readSaveable({ values }: SessionFormModel) {
  const { date, learner, service, location, startTime, endTime } = values;
  // The validation has run before this, so the throw is for a form that passed it with a gap. It
  // also narrows the types for everything after it.
  if (!date || !learner || !service || !location || !startTime || !endTime) {
    throw new Error('The session form is not filled in');
  }
  return { date, learner, service, location, startTime, endTime };
}

/**
 * Shared by creating and updating. The checked choices come from the input; telecare is read from
 * the form's values, as it is no choice that could be missing.
 */
function sessionFormOf(input: Saveable, { userId, values }: SessionFormModel): SessionForm {
  const { date, startTime, endTime, service, location } = input;
  return {
    date,
    startTime,
    endTime,
    practitionerId: userId ?? undefined,
    isTelecare: values.isTelecare,
    serviceId: service.id,
    locationId: location.id,
  };
}

function reportFailure(error: unknown, { sessionId, values, choices }: SessionFormModel): void {
  // Compared by identity, so scheduleSeries has to throw this very value. Both cases end without a
  // log entry or an alert.
  if (error === SERIES_DECLINED || error instanceof SyncCancelledError) return;
  // These are answers that the rules can give to a proper request, so they are logged as a note
  // and not as an error. The user gets an alert either way.
  const isRefusal =
    error instanceof RecurringSchedulePermissionError ||
    error instanceof UnknownLocationError ||
    error instanceof AssignmentUnavailableError;
  if (isRefusal) log.note('save session refused', error);
  else log.error('save session failed', error);
  const label = values.service && serviceDisplayName(values.service, choices.services.items);
  const action = sessionId === undefined ? 'create' : 'update';
  Alert.alert(
    'Error',
    error instanceof AssignmentUnavailableError
      ? AssignmentUnavailableError.messageFor(label)
      : requestErrorMessage(error, `Failed to ${action} session.`),
  );
}
