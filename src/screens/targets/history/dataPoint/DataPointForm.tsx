// Enters a data point by hand, or corrects one that was. What others change meanwhile stays, where it wasn't changed here too.
import { useState } from 'react';
import { GroupedList } from '../../../../components/lists/GroupedList';
import {
  type DataPointValues,
  EMPTY_DATA_POINT,
  editableValues,
  isCompleteDataPoint,
  isSameData,
} from '../../../../services/observations/manualEntries/dataPointValues';
import {
  deleteManualDataPoint,
  saveManualDataPoint,
} from '../../../../services/observations/manualEntries/saveManualDataPoint';
import { parseDateMs } from '../../../../shared/time/dates';
import { EditScreen } from '../../config/EditScreen';
import { TextAreaField } from '../../config/form/TextAreaField';
import { RemoveButton } from '../../config/RemoveButton';
import { HistoryItemColumn } from '../HistoryItemColumn';
import { PickedDateField } from '../PickedDateField';
import { usePickedDate } from '../usePickedDate';
import { type LoadedDataPoint, useDataPointParams } from './useDataPoint';
import { ValuesEditor } from './ValuesEditor';

interface DataPointFormProps {
  readonly name: string;
  readonly title: string;
  readonly loaded: LoadedDataPoint;
}

export function DataPointForm({ name, title, loaded }: DataPointFormProps) {
  // Held from the first render: a later load can pass in newer data, but the form goes on
  // comparing with what it showed when it opened.
  const [{ target, dataPoint, form }] = useState(loaded);
  // The name in the route wins. The loaded one steps in when the route has none.
  const { patientName = form.patientName, sourceRouteKey } = useDataPointParams();
  const { savedDate, date, pickDate } = usePickedDate(() =>
    dataPoint?.date ? new Date(parseDateMs(dataPoint.date)) : new Date(),
  );
  const savedNote = dataPoint?.note.text ?? '';
  // A new data point starts from the empty values, a stored one from its editable ones. Both stay
  // fixed as the baseline, while the values state below takes the edits.
  const [savedValues] = useState(() => (dataPoint ? editableValues(target, dataPoint) : EMPTY_DATA_POINT));
  const [values, setValues] = useState<DataPointValues>(savedValues);
  const [note, setNote] = useState(savedNote);
  // Values are compared by content, since each edit builds a new object. The date is compared as
  // an object, so savedDate and date have to be the same one until a day is picked.
  const isDirty = !isSameData(values, savedValues) || date !== savedDate || note !== savedNote;
  // A null id marks a new data point. The baseline goes along as shown, so that the service can
  // tell a field edited here from one that merely stood in the form, and keep what others changed
  // in the latter.
  const save = () =>
    saveManualDataPoint({
      ...values,
      id: dataPoint?.id ?? null,
      target,
      date,
      note,
      categoryId: target.observationCategoryId ?? null,
      shown: { date: savedDate, note: savedNote, values: savedValues },
    });
  // A change of date or comment alone makes the form dirty, but saving also needs values that are
  // complete for the target. The button to remove is there for a stored data point, and its
  // deletion goes through the run of EditScreen, as a save does through onSave.
  return (
    <EditScreen
      name={name}
      title={patientName || title}
      subtitle={patientName ? title : undefined}
      isDirty={isDirty}
      canSave={isDirty && isCompleteDataPoint(target, values)}
      onSave={save}
      sourceRouteKey={sourceRouteKey}
    >
      {(run) => (
        <HistoryItemColumn targetName={target.name}>
          <GroupedList>
            <PickedDateField date={date} onChange={pickDate} />
          </GroupedList>
          <ValuesEditor target={target} values={values} onChange={setValues} />
          <GroupedList>
            <TextAreaField label="Comment" value={note} onChange={setNote} placeholder="Comment (optional)" />
          </GroupedList>
          {dataPoint ? (
            <RemoveButton
              noun="data point"
              onConfirmed={() => run(() => deleteManualDataPoint(dataPoint.id))}
            />
          ) : null}
        </HistoryItemColumn>
      )}
    </EditScreen>
  );
}
