// A list to which names are added by typing. An entry whose naming ends without a name goes again.
import { useEffect, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import type { ParticipantEntry } from '../../../services/notes/narrative/noteFormTypes';

type Entries = readonly ParticipantEntry[];

interface Naming {
  readonly id: string;
  readonly text: string;
  /** Stays when the entry is left without one. */
  readonly previousName: string;
}

export interface EntryChanges {
  /** Gets what to make of the entries; `isEdit` unless only an empty entry comes or goes. */
  readonly change: (change: (entries: Entries) => Entries, isEdit: boolean) => void;
}

export function useEditableEntries({ change }: EntryChanges) {
  const [naming, setNaming] = useState<Naming | null>(null);

  const removeUnnamed = () => {
    if (!naming) return;
    change((entries) => entries.filter(({ id, name }) => id !== naming.id || name.trim()), false);
  };
  const finish = useEventCallback(() => {
    removeUnnamed();
    setNaming(null);
  });
  useEffect(() => finish, [finish]);

  return {
    naming,
    finish,
    add() {
      removeUnnamed();
      const entry = { id: `new-${Date.now()}`, name: '', checked: true };
      change((entries) => [...entries, entry], false);
      setNaming({ id: entry.id, text: '', previousName: '' });
    },
    rename({ id, name }: ParticipantEntry) {
      removeUnnamed();
      setNaming({ id, text: name, previousName: name });
    },
    type(text: string) {
      if (!naming) return;
      setNaming({ ...naming, text });
      const name = text.trim() ? text : naming.previousName;
      change(
        (entries) => entries.map((entry) => (entry.id === naming.id ? { ...entry, name } : entry)),
        true,
      );
    },
  };
}
