// The values that a clinician copies from a paper sheet, one for each active target of the session.
import { useCallback, useState } from 'react';
import { Alert } from 'react-native';
import { useIsOpen } from '../../../components/hooks/useIsOpen';
import { useReloadableQuery } from '../../../components/hooks/useReloadableQuery';
import { useSingleFlight } from '../../../components/hooks/useSingleFlight';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { insertPaperData } from '../../../queries/observations/insertPaperDataObservation';
import { resolveSessionStartIso } from '../../../services/observations/persistence/summaryObservation';
import { fetchInProgressTargetsForEncounter } from '../../../services/reports/fetchInProgressTargetsForEncounter';

/**
 * Loads the targets of a session as rows with empty text, takes what is typed into them and stores
 * the filled ones together. The screen shows rows, changes them through setText and calls save,
 * which leaves the screen once the user has dismissed the success message. A failed save leaves
 * the rows as they are, so it can be repeated without typing again.
 */
export interface PaperDataRow {
  /**
   * The target's id, which finds the row in setText and is stored as targetId; the stored entry
   * gets a new id of its own.
   */
  readonly id: string;
  readonly name: string;
  readonly formOfMeasure: string;
  /**
   * Kept just as typed; spaces around it are cut only on saving.
   */
  readonly text: string;
}

const log = logger.child('PaperDataScreen');

export function usePaperData(sessionId: string, leave: () => void) {
  const [rows, setRows] = useState<readonly PaperDataRow[] | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const singleFlight = useSingleFlight();
  const isOpen = useIsOpen();

  const load = useCallback(async () => {
    const targets = await fetchInProgressTargetsForEncounter(sessionId);
    setRows(targets.map(({ id, name, formOfMeasure }) => ({ id, name, formOfMeasure, text: '' })));
  }, [sessionId]);
  const { isLoading, readAgain } = useReloadableQuery(load, { failure: 'PaperDataScreen' });

  // Finds one date for all entries: the start of the session or, if none is found, the present
  // time.
  const store = async (entries: readonly PaperDataRow[]) => {
    // The sheet may be copied on another day than that of the session.
    const observedDateIso = (await resolveSessionStartIso(sessionId)) ?? new Date().toISOString();
    await insertPaperData(
      entries.map(({ id, formOfMeasure, text }) => ({
        id: generateId(),
        encounterAssignmentId: sessionId,
        targetId: id,
        formOfMeasure,
        value: text.trim(),
        observedDateIso,
      })),
    );
  };
  const save = async () => {
    // Blank rows are left out. Of the texts "5", "  " and " 7 " two entries remain, stored as "5"
    // and "7". Rows that are still null give an empty list and so the same message.
    const entries = rows?.filter(({ text }) => text.trim() !== '') ?? [];
    if (entries.length === 0) {
      Alert.alert('No Data', 'Please enter at least one data value.');
      return;
    }
    setIsSaving(true);
    try {
      await singleFlight(() => store(entries));
      // Asks isOpen when OK is pressed, not when the message appears: the screen may have gone in
      // between, and leave would then act on another one.
      Alert.alert('Saved', `${entries.length} paper data entry(ies) saved.`, [
        { text: 'OK', onPress: () => isOpen() && leave() },
      ]);
    } catch (error) {
      log.warn('onPress', error);
      Alert.alert('Error', 'Failed to save paper data.');
    } finally {
      setIsSaving(false);
    }
  };
  return {
    /** Null until they were read. */
    rows,
    isLoading,
    readAgain,
    isSaving,
    // Works on the latest rows, so edits in quick succession do not undo each other. Before the
    // first load it stays null.
    setText: (id: string, text: string) =>
      setRows((latest) => latest?.map((row) => (row.id === id ? { ...row, text } : row)) ?? null),
    save,
  };
}
