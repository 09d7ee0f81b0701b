// A change in the conditions of a target that a clinician records: from then on its data are seen in another light.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { format, setSeconds } from 'date-fns';
import { useState } from 'react';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { DATE_FORMAT } from '../../../../config/constants';
import { spacing } from '../../../../ground/theme/themeTokens';
import { deleteObservation } from '../../../../queries/observations/observations';
import { findTargetLearnerId } from '../../../../queries/targets/findTargetLearnerId';
import {
  insertConditionChange,
  updateConditionChange,
} from '../../../../queries/targets/insertConditionChange';
import type { StudentsParams } from '../../../../routes/routes';
import { parseDateMs } from '../../../../shared/time/dates';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { EditScreen } from '../../config/EditScreen';
import { TextAreaField } from '../../config/form/TextAreaField';
import { RemoveButton } from '../../config/RemoveButton';
import { HistoryItemColumn } from '../HistoryItemColumn';
import { PickedDateField } from '../PickedDateField';
import { usePickedDate } from '../usePickedDate';

/**
 * Stands as the title when no patientName came with the route, and as the subtitle beneath the
 * name otherwise.
 */
const TITLE = 'Condition Change';

/** A full quarter of an hour would pass for somebody's midnight, and the change for one of that day. */
const timeOfNow = (): Date => setSeconds(new Date(), 1);

/**
 * One screen serves both for a new change and for a stored one. An observationId in the route
 * params means the change exists: saving then updates it, and an editor can remove it. Without the
 * id, saving inserts a new one.
 */
export function ConditionChangeScreen() {
  const { params } = useRoute<RouteProp<StudentsParams, 'ConditionChange'>>();
  const { targetId, targetName, observationId, canEdit = false, changedByName, patientName } = params;
  const savedLabel = params.label ?? '';
  const { savedDate, date, pickDate } = usePickedDate(() =>
    params.date ? new Date(parseDateMs(params.date)) : timeOfNow(),
  );
  const [label, setLabel] = useState(savedLabel);
  // The dates are compared as objects, not by their time, so the form starts out clean only if
  // usePickedDate hands back one and the same Date for both until a day is picked. The label is
  // compared untrimmed: a space added at its end makes the form dirty, though the save trims it
  // off.
  const isDirty = label !== savedLabel || date !== savedDate;
  const save = async () => {
    const change = { label: label.trim(), dateIso: date.toISOString() };
    if (observationId) {
      // What the screen opened with goes along beside the new values, so the update can tell what
      // was edited here from what merely stands in the form.
      const shown = { label: savedLabel, dateIso: savedDate.toISOString() };
      return updateConditionChange(observationId, change, shown);
    }
    // A new change has to name its learner, who is looked up from the target. An update skips
    // this, as the observationId already says which row is meant.
    const patientId = await findTargetLearnerId(targetId);
    return insertConditionChange({ ...change, targetId, patientId });
  };
  // A label of nothing but spaces can't be saved, and a new change can't be saved on a picked date
  // alone.
  return (
    <EditScreen
      name="ConditionChangeScreen"
      title={patientName || TITLE}
      subtitle={patientName ? TITLE : undefined}
      isDirty={isDirty}
      canSave={isDirty && label.trim() !== ''}
      isEditable={canEdit}
      onSave={save}
    >
      {(run) => (
        <HistoryItemColumn targetName={targetName}>
          <GroupedList separatorInset={spacing.md}>
            <TextAreaField
              label="Condition"
              value={label}
              onChange={setLabel}
              isEditable={canEdit}
              placeholder="What has changed?"
              autoFocus={canEdit && !observationId}
            />
            {canEdit ? (
              <PickedDateField label="Date of change" date={date} onChange={pickDate} />
            ) : (
              <ConfigurationRow label="Date" value={format(savedDate, DATE_FORMAT)} />
            )}
            {changedByName ? <ConfigurationRow label="Changed by" value={changedByName} valueFlex /> : null}
          </GroupedList>
          {observationId && canEdit ? (
            <RemoveButton
              noun="condition change"
              onConfirmed={() => run(() => deleteObservation(observationId))}
            />
          ) : null}
        </HistoryItemColumn>
      )}
    </EditScreen>
  );
}
