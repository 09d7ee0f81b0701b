// The day of an entry while it is edited. Whoever picks the saved day again gets its time of day back, too: then nothing has
// changed, and the entry keeps its place among others of that day.
import { isSameDay } from 'date-fns';
import { useState } from 'react';

export function usePickedDate(readSaved: () => Date) {
  const [savedDate] = useState(readSaved);
  const [date, setDate] = useState(savedDate);
  const pickDate = (day: Date) => setDate(isSameDay(day, savedDate) ? savedDate : day);
  return { savedDate, date, pickDate };
}
