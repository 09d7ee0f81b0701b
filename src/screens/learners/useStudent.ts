import { useCallback, useEffect, useRef, useState } from 'react';
import { useLoaded } from '../../components/hooks/useLoaded';
import { type StudentRecord, useStudentsStore } from '../../stores/useStudentsStore';

const FAILURE = { name: 'StudentsStore', message: 'getStudentById failed', level: 'warn' } as const;

export interface ShownStudent {
  /** Null before it was read, when the learner isn't on this device, and when it can't be read. */
  readonly patient: StudentRecord | null;
  /** Until the first answer. */
  readonly isLoading: boolean;
  readonly hasFailed: boolean;
  readonly reload: () => Promise<void>;
}

/** One learner's record. It stays when a reload finds nothing, or fails. */
export function useStudent(patientId: string): ShownStudent {
  const getStudentById = useStudentsStore((state) => state.getStudentById);
  const held = useRef<StudentRecord | null>(null);
  const load = useCallback(async () => {
    const found = await getStudentById(patientId);
    if (found || held.current?.id !== patientId) held.current = found;
    return held.current;
  }, [patientId, getStudentById]);
  const { value, isLoading, hasFailed, readAgain } = useLoaded(FAILURE, load);
  const [isAnswered, setIsAnswered] = useState(false);
  useEffect(() => {
    if (!isLoading) setIsAnswered(true);
  }, [isLoading]);
  return { patient: value, isLoading: isLoading && !isAnswered, hasFailed, reload: readAgain };
}
