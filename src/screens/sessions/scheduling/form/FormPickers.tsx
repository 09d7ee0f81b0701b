// The pickers of the form's fields, of which at most one is open.
import { format, parseISO } from 'date-fns';
import { DatePickerModal } from '../../../../components/modals/DatePickerModal';
import { TimePickerSheet } from '../../../../components/modals/TimePickerSheet';
import { LONG_DATE_FORMAT } from '../../../../config/constants';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import { SearchablePicker, type SearchablePickerProps } from '../pickers/SearchablePicker';
import { ServicePicker } from '../pickers/ServicePicker';
import type { FormLearner, FormLocation } from './formItems';
import { presentTimeOn, proposedEnd } from './formTimes';
import type { ChoicePicker } from './formValues';
import type { FormList } from './useFormList';
import type { SessionFormModel } from './useSessionForm';

interface FormPickersProps {
  /**
   * Supplies the values, the lists, the name of the open picker and the actions; the pickers below
   * are driven from it and hold no choice of their own here.
   */
  readonly form: SessionFormModel;
  /** The day from which the form was opened. */
  readonly openedOn: string | undefined;
}

/**
 * Handed to the date picker only while a service is set; without one the picker gets undefined.
 */
const DATE_NOTIFICATION = 'The service, location and times will be reset if the date is changed.';
const LEARNER_NOTIFICATION = 'The service, location and times will be reset if learner is changed.';
const SERVICE_NOTIFICATION = 'The location and times will be reset if assignment is changed.';
const NO_SERVICES_BODY =
  'You have no services assigned to you for this date. If you expect a service here, your authorization may have ended or changed — please contact your agency.';

/**
 * Renders all six pickers at once and shows the one whose name equals `pickers.openPicker`, so a
 * field opens by name and two can't be visible together. Choices leave through `actions`; nothing
 * is written to the form here.
 */
export function FormPickers({ form, openedOn }: FormPickersProps) {
  const { values, choices, pickers, actions } = form;
  const { date, service, location, startTime, endTime } = values;
  // For the three pickers that offer a list. Only `onClose` is wired to `hide`; nothing here
  // closes a picker after `onSelect`.
  const controls = (picker: ChoicePicker) => ({
    visible: pickers.openPicker === picker,
    onClose: pickers.hide,
  });
  // For the date and the two times, whose pickers confirm a Date. They take `onCancel` in place of
  // `onClose`.
  const timeControls = (picker: ChoicePicker, choose: (time: Date) => void) => ({
    visible: pickers.openPicker === picker,
    onCancel: pickers.hide,
    // The choice is handed on first and the picker hidden second; cancelling hides it without
    // touching the values.
    onConfirm: (time: Date) => {
      choose(time);
      pickers.hide();
    },
  });
  // Fallback for both time fields, renewed on each render. At 14:20 with no start chosen, the
  // start opens at 14:20 and the end at 15:20, since `proposedEnd` adds 60 minutes; at 23:30 the
  // end stops at 23:59. These are only suggestions: the form stores a time once it is confirmed.
  const now = presentTimeOn(date);
  return (
    <>
      <DatePickerModal
        {...timeControls('date', actions.chooseDate)}
        weekStartsOn={useAuthStore((state) => state.weekStartsOn)}
        value={date}
        defaultDisplayDate={openedOn ? parseISO(openedOn) : undefined}
        notification={service ? DATE_NOTIFICATION : undefined}
      />
      <SearchablePicker<FormLearner>
        {...controls('learner')}
        {...listProps(choices.learners)}
        title="Learner"
        searchable
        searchPlaceholder="Search learners"
        keyOf={({ id, episodeOfCareId }) => `${id}|${episodeOfCareId}`}
        emptyTitle="No learners for this date"
        emptyBody={noLearnersBody(date)}
        notification={service ? LEARNER_NOTIFICATION : undefined}
        onRetry={choices.reload}
        onSelect={actions.chooseLearner}
      />
      <ServicePicker
        {...controls('service')}
        {...listProps(choices.services)}
        selectedId={service?.id}
        emptyTitle="No services for this date"
        emptyBody={NO_SERVICES_BODY}
        notification={location ? SERVICE_NOTIFICATION : undefined}
        onRetry={choices.reload}
        onSelect={actions.chooseService}
      />
      <SearchablePicker<FormLocation>
        {...controls('location')}
        {...locationProps(form)}
        searchable
        searchPlaceholder="Search locations"
        emptyTitle="No locations available"
        onSelect={actions.chooseLocation}
      />
      <TimePickerSheet
        {...timeControls('startTime', actions.chooseStartTime)}
        mode="time"
        value={startTime ?? now}
      />
      <TimePickerSheet
        {...timeControls('endTime', actions.chooseEndTime)}
        mode="time"
        value={endTime ?? proposedEnd(startTime ?? now)}
      />
    </>
  );
}

/**
 * Renames `hasFailed` to the `loadFailed` that the pickers expect, so that a failed list can be
 * told from an empty one.
 */
function listProps<Item>({ items, isLoading, hasFailed }: FormList<Item>) {
  return { items, isLoading, loadFailed: hasFailed };
}

/**
 * The location field has two sources, and its title, empty text and retry must switch together
 * with its list: a retry has to reload the list that is on show. The picked props are those that
 * the location picker doesn't set itself, so the spread overrides none of its others.
 */
function locationProps({
  driveTime,
  choices,
}: SessionFormModel): Pick<
  SearchablePickerProps<FormLocation>,
  'title' | 'items' | 'isLoading' | 'loadFailed' | 'emptyBody' | 'onRetry'
> {
  // The starting points of a drive are a list of their own, with their own reload;
  // `choices.reload` belongs to the other lists.
  if (driveTime.isDriveTime) {
    return {
      ...listProps(driveTime.locations),
      title: 'Starting location',
      emptyBody: 'There are no locations on this device to drive from.',
      onRetry: driveTime.reloadLocations,
    };
  }
  return {
    ...listProps(choices.locations),
    title: 'Location',
    emptyBody: 'There are no locations set up for this learner.',
    onRetry: choices.reload,
  };
}

function noLearnersBody(date: Date | null): string {
  // Without a day there is nothing to format, so the text stays general. This case has to come
  // before the call of `format`.
  if (!date) return 'You have no assignments on the selected date.';
  const day = format(date, LONG_DATE_FORMAT);
  return `You have no assignments on ${day}. Try another date, or contact your agency if a learner should be assigned to you here.`;
}
