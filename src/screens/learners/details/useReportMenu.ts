// The documents that can be made of a learner's care plan.
import { useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useState } from 'react';
import type { ActionMenuAction } from '../../../components/buttons/ActionMenu';
import type { StudentsParams } from '../../../routes/routes';
import type { StudentRecord } from '../../../stores/useStudentsStore';

/**
 * `isPaperDataOpen` and `closePaperData` serve the one action that stays on this screen; the
 * others navigate away.
 */
export interface ReportMenu {
  readonly actions: readonly ActionMenuAction[];
  readonly select: (id: string) => void;
  readonly isPaperDataOpen: boolean;
  readonly closePaperData: () => void;
}

/**
 * Shared by the list and by `select`, which must agree on it.
 */
const PAPER_DATA = 'paper-data';

/**
 * Apart from the first two, an id is also the `reportType` of the route, so renaming one changes
 * what the report screen gets.
 */
const ACTIONS: readonly ActionMenuAction[] = [
  { id: PAPER_DATA, title: 'Download Paper Data', image: 'arrow.down.doc' },
  { id: 'export-graphs', title: 'Export Graphs', image: 'chart.bar' },
  { id: 'reassessment', title: 'Generate Reassessment Report', image: 'doc.text' },
  { id: 'assessment', title: 'Generate Initial Assessment Report', image: 'doc.plaintext' },
];

/** Nothing can be made until the learner's record is there. */
export function useReportMenu(patient: StudentRecord | null, episodeOfCareId: string | null): ReportMenu {
  const navigation = useNavigation<StackNavigationProp<StudentsParams>>();
  const [isOpen, setIsOpen] = useState(false);
  // Paper data only sets the open flag. Of the rest, 'export-graphs' is sent as 'graphs', while
  // 'reassessment' and 'assessment' go unchanged. A null episode becomes undefined, which leaves
  // the optional parameter unset.
  const select = (id: string) => {
    if (!patient) return;
    if (id === PAPER_DATA) return setIsOpen(true);
    navigation.navigate('ReassessmentReport', {
      patientId: patient.id,
      reportType: id === 'export-graphs' ? 'graphs' : id,
      episodeOfCareId: episodeOfCareId ?? undefined,
    });
  };
  // The open flag counts only together with a record, so whoever shows the paper data can rely on
  // having a patient.
  return {
    actions: ACTIONS,
    select,
    isPaperDataOpen: isOpen && patient !== null,
    closePaperData: () => setIsOpen(false),
  };
}
