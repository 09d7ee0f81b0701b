/*
 * Groups the rows that say for whom, for what and where a session is. Each row reads the shared
 * form model and only opens a picker; the choice comes back through the form's values. The rows
 * depend on each other from top to bottom: learner needs a date, location needs a service.
 */
import { GroupedList } from '../../../../components/lists/GroupedList';
import { spacing } from '../../../../ground/theme/themeTokens';
import { DriveTimeSection } from '../driveTime/DriveTimeSection';
import type { SessionFormModel } from '../form/useSessionForm';
import { detailLines, displayName } from '../pickers/pickerItems';
import { FieldRow } from './FieldRow';
import { ServiceRow } from './ServiceRow';

/** Learner, service and location, and the rest of a drive. */
export function WhoAndWhereSection({ form }: { readonly form: SessionFormModel }) {
  const { values, locks, choices, pickers, driveTime } = form;
  // A chosen location without a name gives the row an empty text instead of null, so null still
  // means that no location was chosen. The location row has no lock, unlike learner and service.
  const { date, learner, service, location } = values;
  return (
    <GroupedList separatorInset={spacing.md}>
      <FieldRow
        label="Learner"
        value={learner && displayName(learner)}
        prompt={date ? 'Select learner' : 'Select a date first'}
        details={learner ? detailLines(learner) : []}
        isEnabled={date !== null && !locks.learner}
        isLocked={locks.learner}
        onPress={() => pickers.show('learner')}
      />
      <ServiceRow form={form} />
      <FieldRow
        label={driveTime.isDriveTime ? 'Starting location' : 'Location'}
        value={location && (location.name ?? '')}
        prompt={service ? 'Select location' : 'Select a service first'}
        details={location ? detailLines(location) : []}
        isEnabled={service !== null}
        isLoading={choices.locations.isLoading}
        onPress={() => pickers.show('location')}
      />
      {driveTime.isDriveTime ? <DriveTimeSection driveTime={driveTime} /> : null}
    </GroupedList>
  );
}
