// What a session passes before its signing opens: a sign-in, times that the clinician stands by, the server's present
// verdict, and a note and data. The first obstacle ends the way, with an alert that says what to do.
import { Alert } from 'react-native';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { logger } from '../../../../ground/logger/logger';
import { ask } from '../../../../ground/platform/ask';
import {
  assignmentHas1OrMoreObservations,
  encounterServiceHasObservations,
} from '../../../../queries/sessions/sessionDataState';
import { getAssignmentIdById } from '../../../../queries/sessions/sessions';
import { getDeadSessionMode } from '../../../../services/auth/identity/deadSessionMode';
import { signInAsToContinueMessage } from '../../../../services/auth/identity/SignInNeededError';
import { sessionNotePersister } from '../../../../services/notes/drafts/SessionNotePersister';
import { sessionTimingGate } from '../../../../services/sessions/editing/sessionTimingGate';
import type { Session } from '../../../../services/sessions/list/Session';
import {
  isDirectTreatmentClass,
  isSubmittedAssignment,
} from '../../../../services/sessions/status/sessionStatusRules';
import {
  ALREADY_SUBMITTED_TEXT,
  AWAITING_VALIDATION_TEXT,
  SUBMIT_BLOCKED_TITLE,
  validationBlockMessage,
} from '../../../../services/sessions/status/sessionStatusTexts';
import type { SessionStatus } from '../../../../shared/sessions/sessionStatusTypes';
import { isValidationPassed } from '../../../../shared/text/optionLabels';
import { sleep } from '../../../../shared/time/waiting';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { hasNoUnfinishedAbc } from '../lifecycle/endGates';
import type { FlowScreen } from '../lifecycle/FlowScreen';
import { type CheckAttempt, checkLiveValidation, type ValidationBlock } from './checkLiveValidation';
import { Gate2NoAnswerError } from './Gate2NoAnswerError';
import { NOTE_MISSING_TEXT } from './submitNotice';

/**
 * What the flow asks of its screen. State comes through functions instead of values because the
 * flow awaits between its gates and needs the present answer after each wait.
 */
export interface SubmitScreen extends FlowScreen {
  isOwner(): boolean;
  isOnline(): boolean;
  /** Opens the form of the session. */
  edit(): void;
  /**
   * Comes in pairs, true and then false, also when the check in between throws.
   */
  onChecking(isChecking: boolean): void;
}

/**
 * 'declined' is not among them: such a session goes on to the live check, which can bring a newer
 * verdict.
 */
const SENT_STATUSES: readonly SessionStatus[] = ['submitted', 'pending-validation', 'validating'];
/**
 * Gives the server a moment before it is asked again; the wait counts as part of the check.
 */
const RETRY_AFTER_MS = 2_500;
const CHECK_FAILED_TEXT =
  'We couldn’t confirm this session’s validation right now. Tap Retry to check again. If it keeps happening, ' +
  'sync from Settings, then try submitting — or contact your organization.';
const DATA_MISSING_TEXT = 'Please ensure data has been collected before submitting.';
const BOTH_MISSING_TEXT =
  'Please complete the session note and ensure data has been collected before submitting.';
/**
 * Begins with a space because it is appended to one of the two texts above.
 */
const ONLY_ZEROS_TEXT =
  ' Confirm-zero marks alone don’t count as collected data — record at least one actual observation.';

const log = logger.child('SessionDetailsScreen');

/**
 * Runs the gates in a fixed order: the state of the session, its times, the verdict, then note and
 * data in `finish`, which alone opens the signing. Keep one instance per screen, as the guard
 * against a second press lives in it.
 */
export class SubmitFlow {
  private isRunning = false;

  constructor(private readonly screen: SubmitScreen) {}

  /** A second press asks nothing twice. */
  async submit(): Promise<void> {
    if (this.isRunning) return;
    // Set before the first await, so a second press finds it even while the first still waits for
    // the timing gate.
    this.isRunning = true;
    try {
      await this.passGates();
    } finally {
      // Also reached when a gate throws; otherwise the button would stay dead until a new flow is
      // made.
      this.isRunning = false;
    }
  }

  private async passGates(): Promise<void> {
    const session = this.screen.getSession();
    // A missing session ends silently, while `isStoppedAtOnce` has shown its own alert by the time
    // it returns true.
    if (!session || isStoppedAtOnce(session)) return;
    const timing = await sessionTimingGate(session.id);
    // The screen may have been left during the wait. The same question follows later waits, so
    // that no alert or navigation comes from a screen that is gone.
    if (!this.screen.isHere()) return;
    if (timing === 'switchToSessionEditMode') {
      this.screen.edit();
      return;
    }
    // With the flag off no verdict counts, neither a live nor a stored one: note and data decide
    // alone.
    if (!featureFlagService.isEnabled('enableSubmitSessionOnline')) {
      await this.checking(() => this.finish());
    } else if (this.screen.isOnline()) {
      await this.checking(() => this.validate('tap'));
    } else if (isValidationPassed(session.validationStatus)) {
      // Offline the stored status is the only verdict there is. 'Passed' goes on to note and data;
      // 'Error' ends in the alert below.
      await this.checking(() => this.finish());
    } else {
      Alert.alert(SUBMIT_BLOCKED_TITLE, validationBlockMessage(session.validationStatus));
    }
  }

  /**
   * Brackets one check for the screen's indicator. The `finally` keeps a failed check from leaving
   * it on.
   */
  private async checking(check: () => Promise<void>): Promise<void> {
    this.screen.onChecking(true);
    try {
      await check();
    } finally {
      this.screen.onChecking(false);
    }
  }

  // --- The server's verdict -----------------------------------------------------------------------------

  private async validate(attempt: CheckAttempt): Promise<void> {
    // Only the reading of the verdict stands inside the `try`. An error from `finish` further down
    // must not be reported as a failed validation check.
    let block: ValidationBlock;
    try {
      block = await this.readVerdict(attempt);
    } catch (error) {
      this.reportFailure(error, attempt === 'tap' ? 'validation check failed' : 'validation retry failed');
      // The failure is logged even when the screen is gone, but the question is asked only while
      // it is there.
      if (this.screen.isHere()) this.offerRetry('Couldn’t Check Validation', CHECK_FAILED_TEXT);
      return;
    }
    if (!this.screen.isHere()) return;
    // No block means passed. `finish` still runs inside the caller's `checking`, so the indicator
    // stays on until the signing opens or an alert shows.
    if (!block) await this.finish();
    else if (block.canRetry) this.offerRetry(SUBMIT_BLOCKED_TITLE, block.message);
    else Alert.alert(SUBMIT_BLOCKED_TITLE, block.message);
  }

  private async readVerdict(attempt: CheckAttempt): Promise<ValidationBlock> {
    const session = this.screen.getSession();
    // Without a stored assignment there is nothing the server's verdict could be compared with,
    // and a retry would find the same, so none is offered.
    const isStored = session && (await getAssignmentIdById(session.id));
    if (!isStored) return { message: validationBlockMessage(null), canRetry: false };
    return checkLiveValidation(session, this.screen.isOwner(), attempt);
  }

  /** The check has ended while the question is open. */
  private offerRetry(title: string, message: string): void {
    // Not awaited on purpose: waiting here would keep `submit` running and the indicator on for as
    // long as the question is open.
    void ask(title, message, [
      { text: 'Cancel', answer: false, style: 'cancel' },
      { text: 'Retry', answer: true },
    ]).then((isRetry) => {
      // The answer can come much later, so the screen is asked again. The retry then opens a
      // checking phase of its own.
      if (isRetry && this.screen.isHere()) void this.checking(() => this.retry());
    });
  }

  private async retry(): Promise<void> {
    await sleep(RETRY_AFTER_MS);
    if (this.screen.isHere()) await this.validate('retry');
  }

  private reportFailure(error: unknown, step: string): void {
    // A server that does not answer is an ordinary event and gets a note with the session's id;
    // anything else is logged as a warning with its error.
    if (error instanceof Gate2NoAnswerError) {
      const { sessionId } = this.screen;
      log.note(`${step}: the server did not answer`, { sessionId });
    } else {
      log.warn(`SessionDetailsScreen: ${step}`, error);
    }
  }

  // --- The note and the data ------------------------------------------------------------------------------

  private async finish(): Promise<void> {
    // Read anew instead of passed in, because the session may have changed while the verdict was
    // awaited.
    const session = this.screen.getSession();
    if (!session) return;
    // A saved note settles it, and a draft is looked up only without one. An empty text counts as
    // no note.
    const hasNotes = Boolean(session.narrativeText) || (await needsNoNote(session));
    // Classes other than direct treatment need no data and count as having them.
    const data = isDirectTreatmentClass(session.class) ? await readCollectedData(session.id) : 'data';
    if (!this.screen.isHere()) return;
    if (hasNotes && data === 'data') {
      // Nobody could finish it afterwards, and reports leave it out.
      if (!(await hasNoUnfinishedAbc(session.id, session.class, 'submitting')) || !this.screen.isHere())
        return;
      this.screen.navigation.navigate('SignAndSubmitSession', { encounterAssignmentId: session.id });
      return;
    }
    const dataText = hasNotes ? DATA_MISSING_TEXT : BOTH_MISSING_TEXT;
    // Note missing but data there: only the note is named. Note there and only zeros: the data
    // text plus the hint on zeros. Both missing with no rows at all: the text for both, without
    // the hint.
    const text = data === 'data' ? NOTE_MISSING_TEXT : dataText + (data === 'zeros' ? ONLY_ZEROS_TEXT : '');
    Alert.alert('Incomplete Session', text);
  }
}

/** Whether the session is in no state to be signed. */
function isStoppedAtOnce({ status, assignmentStatus, submittedOn }: Session): boolean {
  const deadSession = getDeadSessionMode();
  // Comes before the status, so that someone who has to sign in is told so first, whatever state
  // the session is in.
  if (deadSession) {
    Alert.alert('Sign-in needed', signInAsToContinueMessage(deadSession.owner));
    return true;
  }
  if (!SENT_STATUSES.includes(status)) return false;
  // The assignment can already count as submitted while the status still says 'validating'; then
  // the first text applies, not the one about waiting.
  if (status === 'submitted' || isSubmittedAssignment(assignmentStatus, submittedOn)) {
    Alert.alert('Session Already Submitted', ALREADY_SUBMITTED_TEXT);
  } else {
    Alert.alert('Validation In Progress', AWAITING_VALIDATION_TEXT);
  }
  return true;
}

/** What was typed and never saved would be left behind: a submitted session takes no note any more. */
const needsNoNote = async ({ id, class: encounterClass }: Session): Promise<boolean> =>
  encounterClass === 'nonBillable' && !(await sessionNotePersister.hasDraft(id));

/** Zeros: the clinician only stated what did not occur. A read that fails must not keep a session from its submit. */
async function readCollectedData(sessionId: string): Promise<'data' | 'zeros' | 'none'> {
  // Observations just recorded may still be on their way to the database. Querying before they
  // land could report a session with data as empty.
  await useDataCollectionStore.getState().awaitPendingWrites();
  // Compares with `false` on purpose: only a definite no leads on to the question whether there
  // are zeros.
  if ((await assignmentHas1OrMoreObservations(sessionId)) !== false) return 'data';
  return (await encounterServiceHasObservations(sessionId)) ? 'zeros' : 'none';
}
