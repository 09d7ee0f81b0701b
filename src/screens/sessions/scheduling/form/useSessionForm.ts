// Everything that the scheduling form holds and works out: what is chosen, what can be chosen, and what keeps it from
// being saved. Nothing is written before the save.
import { useEffect, useState } from 'react';
import { useFeatureFlagRevision } from '../../../../components/hooks/useFeatureFlagRevision';
import { errorReporter } from '../../../../ground/reporting/errorReporter';
import type { SessionSchedulingParams } from '../../../../routes/routes';
import { getMinimumSessionDuration } from '../../../../services/sessions/editing/sessionTimes';
import {
  isHeldWhereItWas,
  type SessionFormInput,
  type SessionValidation,
  validateSession,
} from '../../../../services/sessions/editing/validateSession';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { type DriveTimeForm, useDriveTimeRoute } from '../driveTime/useDriveTimeRoute';
import { displayName } from '../pickers/pickerItems';
import { type Repeat, useRepeat } from '../repeat/useRepeat';
import type { FormLearner, FormLocation, ServicePickerItem } from './formItems';
import {
  type ChoicePicker,
  chooseDate,
  chooseEndTime,
  chooseLearner,
  chooseLocation,
  chooseService,
  chooseStartTime,
  type FormLocks,
  type FormValues,
  initialFormValues,
  lockedLearnerOf,
  pickerAfter,
} from './formValues';
import type { StoredForm } from './readStoredForm';
import { useCreatePermission } from './useCreatePermission';
import { useEditPrefill } from './useEditPrefill';
import { type FormChoices, useFormChoices } from './useFormChoices';
import { type Pickers, usePickers } from './usePickers';

/**
 * The choosers replace the form's values as a whole, so one choice can change others, and in a new
 * session they may open the next picker.
 */
export interface FormActions {
  readonly chooseDate: (date: Date) => void;
  readonly chooseLearner: (learner: FormLearner) => void;
  readonly chooseService: (service: ServicePickerItem) => void;
  readonly chooseLocation: (location: FormLocation) => void;
  readonly chooseStartTime: (time: Date) => void;
  readonly chooseEndTime: (time: Date) => void;
  readonly setIsTelecare: (isTelecare: boolean) => void;
}

export interface SessionFormModel {
  /** Absent for a new session. */
  readonly sessionId: string | undefined;
  readonly userId: string | null;
  readonly values: FormValues;
  readonly locks: FormLocks;
  readonly choices: FormChoices;
  readonly pickers: Pickers;
  readonly actions: FormActions;
  readonly driveTime: DriveTimeForm;
  readonly repeat: Repeat;
  /** The stored session is being read. */
  readonly isPrefilling: boolean;
  /** Reads the session again that could not be read; null while the form has what it needs. */
  readonly readAgain: (() => void) | null;
  /** What is known of the stored session; null until then, and for a new one. */
  readonly rules: StoredForm['rules'] | null;
  /**
   * Handed to updateSession together with the changes, so that the update also gets what the form
   * had read.
   */
  readonly shown: StoredForm['shown'] | undefined;
  readonly validation: SessionValidation;
  /**
   * Stricter than a valid form: it also needs a change, or a declined session, and stays false
   * while the stored session, the learners, the services or the permission are still awaited.
   */
  readonly canSave: boolean;
}

/** So that a picker doesn't open into the closing of the one before, or into the opening of the screen. */
const NEXT_PICKER_DELAY_MS = 120;
const FIRST_PICKER_DELAY_MS = 300;

/**
 * The values are the source of the rest: lists, drive time, repeat, validation and permission are
 * worked out from them in each render. For an edit the pre-fill puts the stored values in place
 * first, and its end releases the held lists and lets the form be saved.
 */
export function useSessionForm(params: SessionSchedulingParams): SessionFormModel {
  const { encounterAssignmentId: sessionId } = params;
  const isEditMode = sessionId !== undefined;
  const userId = useAuthStore((state) => state.userId);
  useFeatureFlagRevision();
  // The initialiser runs for the first render only, so params that change later don't reset what
  // was chosen.
  const [values, setValues] = useState(() => initialFormValues(params));
  // True from the first render of an edit, so that services and locations are held before their
  // first load could start.
  const [isPrefilling, setIsPrefilling] = useState(isEditMode);
  const [stored, setStored] = useState<StoredForm | null>(null);
  // Works on the current values and not on those of this render, so it keeps a change that was set
  // just before it.
  const markDirty = () => setValues((current) => ({ ...current, isDirty: true }));

  const choices = useFormChoices(values, userId, isPrefilling);
  const prefill = useEditPrefill({
    sessionId,
    userId,
    isUntouched: !values.isDirty,
    onRead: (read) => {
      // The user may change something while the reading is under way. Using it then would wipe
      // that change out, so the whole reading is dropped.
      if (values.isDirty) return;
      setStored(read);
      setValues((current) => ({ ...current, ...read.values }));
      // In the first reading this list and the locations are held and don't load by themselves, so
      // they have to be filled here.
      choices.services.fill(read.services);
      choices.locations.fill(read.locations);
    },
    onEnd: () => setIsPrefilling(false),
  });
  // Once a reading has succeeded, a later one that fails leaves the form usable with what it has.
  const isUnreadable = prefill.hasFailed && stored === null;
  const status = useSessionsStore(({ getSessionById }) => sessionId && getSessionById(sessionId)?.status);
  const rules = stored?.rules ?? null;
  const isServiceLocked = Boolean(rules?.encounterHasData || rules?.wasScheduledAgainstAuthorization);
  const isLearnerFixed = lockedLearnerOf(params) !== null;
  // A locked service locks the learner as well, because the services are looked up by the
  // learner's episode of care.
  const locks = { learner: isLearnerFixed || isServiceLocked, service: isServiceLocked };

  const driveTime = useDriveTimeRoute({
    isDriveTime: isDriveTimeService(values.service, stored?.values.service),
    stored: stored?.route ?? null,
    startLocationId: values.location?.id,
    markDirty,
  });
  const { isDriveTime } = driveTime;
  const repeat = useRepeat({ values, userId, isEditMode, isDriveTime, markDirty });
  const minimumSessionDuration = useMinimumDuration();
  const { learners, services } = choices;
  // A learner list that failed counts as still loading, so that the validation doesn't take its
  // emptiness for an answer.
  const input: SessionFormInput = {
    selectedLearner: values.learner && { id: values.learner.id, name: displayName(values.learner) },
    selectedService: values.service,
    selectedLocation: values.location,
    startTime: values.startTime,
    endTime: values.endTime,
    date: values.date,
    isEditMode,
    editMetadata: rules,
    learners: learners.items,
    isLoadingPickers: learners.isLoading || learners.hasFailed,
    isLoadingServices: services.isLoading,
    isPrefillInProgress: isPrefilling,
    minimumSessionDuration,
  };
  const checked = validateSession(input);
  // The validation's input also tells whether the session was held there, in which case the
  // permission is asked without the day.
  const { permission, isChecking } = useCreatePermission(values, userId, isHeldWhereItWas(input));
  // A null permission adds no error; while the check runs, isChecking holds back the save instead.
  const refusal = permission && !permission.allowed && permission.reason ? [permission.reason] : [];
  const moreErrors = [...refusal, ...driveTime.errors];
  // Refusals and drive time errors make the form invalid just like its own errors, and follow them
  // in the alert.
  const validation = {
    ...checked,
    isValid: checked.isValid && moreErrors.length === 0,
    errors: [...checked.errors, ...moreErrors],
  };

  const pickers = usePickers();
  // Takes the new values, then opens the picker that follows in a new session. pickerAfter gets
  // the values from before the choice. If a new day leaves no learner, the learner picker opens
  // after 120 ms, whichever one pickerAfter had named.
  const choose = (picker: ChoicePicker, next: FormValues) => {
    setValues(next);
    const following = isEditMode ? null : pickerAfter(picker, values, locks);
    if (!following) return;
    // Another day takes the learner away, and with it the services.
    pickers.showSoon(next.learner ? following : 'learner', NEXT_PICKER_DELAY_MS);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, as the screen opens
  useEffect(() => {
    // Only a new session that comes with a start time opens its first picker by itself. A learner
    // fixed by the params leaves the service as the first thing to choose.
    if (!params.startTime || isEditMode) return;
    pickers.showSoon(isLearnerFixed ? 'service' : 'learner', FIRST_PICKER_DELAY_MS);
  }, []);

  return {
    sessionId,
    userId,
    values,
    locks,
    choices,
    pickers,
    actions: {
      // Builds on the values of this render and sets the result whole, without merging.
      chooseDate: (date) => choose('date', chooseDate(values, date, locks)),
      chooseLearner: (learner) => choose('learner', chooseLearner(values, learner)),
      chooseService: (service) => choose('service', chooseService(values, service)),
      chooseLocation: (location) => choose('location', chooseLocation(values, location)),
      chooseStartTime: (time) => choose('startTime', chooseStartTime(values, time)),
      chooseEndTime: (time) => choose('endTime', chooseEndTime(values, time)),
      // Goes round choose, since no picker follows from it, and so marks the form as changed
      // itself.
      setIsTelecare: (isTelecare) => setValues({ ...values, isTelecare, isDirty: true }),
    },
    driveTime,
    repeat,
    isPrefilling,
    readAgain: isUnreadable ? prefill.readAgain : null,
    rules,
    shown: stored?.shown,
    validation,
    canSave:
      validation.isValid &&
      // What a session was declined for may be put right elsewhere: saved as it is, it is judged again.
      (values.isDirty || status === 'declined') &&
      !isPrefilling &&
      !isUnreadable &&
      !learners.isLoading &&
      !services.isLoading &&
      !isChecking &&
      repeat.messages.length === 0 &&
      !repeat.needsEndDate,
  };
}

/** Undefined while the service is the stored session's: then the session itself tells. */
function isDriveTimeService(service: ServicePickerItem | null, storedService?: ServicePickerItem | null) {
  if (!service) return false;
  // With s1 stored, choosing s1 gives undefined and choosing s2 gives the flag of s2, or false if
  // it has none. A new session has no stored service, so the flag decides.
  return service.id === storedService?.id ? undefined : Boolean(service.isDriveTime);
}

/** Minutes; null when the organisation sets none, undefined until that is known. */
function useMinimumDuration(): number | null | undefined {
  const [minimum, setMinimum] = useState<number | null>();
  useEffect(() => {
    let isOpen = true;
    getMinimumSessionDuration().then(
      (minutes) => {
        // Set even when the form has closed meanwhile: the tag belongs to the error reporter, only
        // the state to the form.
        errorReporter.setTag('min_session_duration', minutes === null ? 'unconfigured' : String(minutes));
        if (isOpen) setMinimum(minutes);
      },
      () => {
        // Left undefined, a failed reading would look like one that is still under way.
        if (isOpen) setMinimum(null);
      },
    );
    return () => {
      isOpen = false;
    };
  }, []);
  return minimum;
}
