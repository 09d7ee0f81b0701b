// One learner's record. The record shown before stays until an answer comes, and when a reload finds nothing.
import { useCallback, useEffect, useState } from 'react';
import { type StudentRecord, useStudentsStore } from '../../stores/useStudentsStore';

export interface ShownStudent {
  readonly patient: StudentRecord | null;
  /** Until the first answer. */
  readonly isLoading: boolean;
  readonly reload: () => void;
}

export function useStudent(patientId: string): ShownStudent {
  const getStudentById = useStudentsStore((state) => state.getStudentById);
  const [patient, setPatient] = useState<StudentRecord | null>(null);
  const [isLoading, setIsLoading] = useState(true);
  const [reloads, setReloads] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a reload asks again
  useEffect(() => {
    let isCurrent = true;
    void getStudentById(patientId).then((found) => {
      if (!isCurrent) return;
      setPatient((held) => found ?? (held?.id === patientId ? held : null));
      setIsLoading(false);
    });
    return () => {
      isCurrent = false;
    };
  }, [patientId, getStudentById, reloads]);
  const reload = useCallback(() => setReloads((count) => count + 1), []);
  return { patient, isLoading, reload };
}
