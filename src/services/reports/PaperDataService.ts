// Printable sheets on which a clinician writes data down when the application can't be used during a session.

import { runLongOperation } from '../../ground/logger/longOperations';
import { readSessionForTargets } from '../../queries/sessions/readSessionForTargets';
import { loadStepsForTargets } from '../../queries/targets/targetDetails';
import { formatFileTimestamp } from '../../shared/time/dates';
import { assemblePaperDataModel, isTaskAnalysis } from './paperData/assemblePaperDataModel';
import {
  choosePaperDataForLearner,
  choosePaperDataForSession,
  type PaperDataTargets,
} from './paperData/choosePaperDataTargets';
import { type PaperDataOptions, requestPaperDataPdf } from './paperData/requestPaperDataPdf';

/**
 * What the two kinds of sheet differ in: one for a learner alone has neither provider nor session
 * date, and passes null for both.
 */
interface SheetPeople {
  readonly learnerName: string;
  readonly providerName: string | null;
  readonly sessionDate: string | null;
}

/**
 * Both methods report under this one name, so the log doesn't tell them apart by operation.
 */
const REPORT_OPERATION = 'report_generate';

/** Both end when the sheet was handed over or the caller gave up, and reject on failure. */
export const PaperDataService = {
  generatePdfForSession(
    encounterAssignmentId: string,
    patientName: string,
    providerName: string,
    { sessionStatus, ...options }: PaperDataOptions & { readonly sessionStatus?: string | null } = {},
  ): Promise<void> {
    // The lookup runs inside the operation, so a session that can't be resolved rejects the
    // returned promise and is seen by runLongOperation too.
    return runLongOperation(REPORT_OPERATION, async () => {
      const session = await readSessionForTargets(encounterAssignmentId);
      if (!session?.patientId) throw new Error('Could not resolve patient for this session.');
      // Only this exact status limits the sheet to targets with data; a missing or null status
      // counts as not submitted.
      const isSubmitted = sessionStatus === 'submitted';
      const targets = await choosePaperDataForSession(session.patientId, session, isSubmitted);
      const people = { learnerName: patientName, providerName, sessionDate: session.startedOn };
      await buildAndShare(targets, people, options);
    });
  },

  generatePdfForStudent(
    patientId: string,
    patientName: string,
    options: PaperDataOptions = {},
  ): Promise<void> {
    // No session is read here: the learner's id alone decides which targets are chosen.
    return runLongOperation(REPORT_OPERATION, async () => {
      const targets = await choosePaperDataForLearner(patientId);
      await buildAndShare(
        targets,
        { learnerName: patientName, providerName: null, sessionDate: null },
        options,
      );
    });
  },
};

/**
 * The shared second half of both methods: it loads steps, assembles the model, names the file and
 * requests the PDF. The options, including an abort signal, are passed on to the request.
 */
async function buildAndShare(
  targets: PaperDataTargets,
  people: SheetPeople,
  options: PaperDataOptions,
): Promise<void> {
  // Steps are loaded only for task analyses among the skills, as other targets are laid out
  // without them.
  const steps = await loadStepsForTargets(targets.skills.filter(isTaskAnalysis).map(({ goalId }) => goalId));
  // Taken once, so that the model and the file's name carry the same time.
  const generatedAt = new Date();
  const model = assemblePaperDataModel({ ...targets, ...people, steps, generatedAt });
  const { providerName } = people;
  // An empty provider name is left out just as null is. "Ada/Moss" and "Mia Stone" give "Paper
  // Data - Ada_Moss - MS - " and then the time.
  const names = [...(providerName ? [providerName] : []), model.LearnerInitials];
  const filename = ['Paper Data', ...names.map(sanitizeFilePart), formatFileTimestamp(generatedAt)].join(
    ' - ',
  );
  await requestPaperDataPdf(model, `${filename}.pdf`, options);
}

/** Without the characters that a file's name can't hold. */
const sanitizeFilePart = (text: string): string => text.replace(/[/\\:*?"<>|]/g, '_');
