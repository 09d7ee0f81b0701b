// Tells the clinician that a rule added a step to what is taught, or took one back. A change that still waits for the
// server is told as such, and its outcome later. Everything lives in memory: notices end with the page.
import { chainStepAt, countedUnit, type TaStepRule } from './stepRules';

export interface StepChangeNotice {
  /** The rule added a step. */
  readonly added?: boolean;
  /** The server has not confirmed the change yet. */
  readonly pending?: boolean;
  readonly message: string;
}

export interface StepChangeWording {
  readonly targetName: string;
  readonly rule: TaStepRule;
  readonly chaining: number;
  /** The texts of the steps, in sequence order. */
  readonly steps: readonly string[];
  /** How many steps were taught before. */
  readonly from: number;
  readonly to: number;
  readonly phaseProgressionOn: boolean;
}

type Listener = (notice: StepChangeNotice) => void;

interface Subscriber {
  readonly spacingMs: number;
  readonly withdraw?: () => void;
}

interface PendingNotice {
  /** Set once the server has answered. */
  applied?: boolean;
  wording?: StepChangeWording;
}

/** By history row id in lower case. */
const pending = new Map<string, PendingNotice>();
const subscribers = new Map<Listener, Subscriber>();
let queue: StepChangeNotice[] = [];
let pause: ReturnType<typeof setTimeout> | undefined;

// --- Texts ----------------------------------------------------------------------------------------------

/** Of a change that is made, or, with `pending`, of one that waits for the server. */
export function stepChangeNotice(
  wording: StepChangeWording & { readonly pending?: boolean },
): StepChangeNotice {
  const added = wording.rule.kind === 'addStep';
  if (!wording.pending) {
    return { added, pending: false, message: added ? addedMessage(wording) : takenBackMessage(wording) };
  }
  const verb = added ? 'will be taught' : 'will stop being taught';
  const message = `${wording.targetName}: Rule met — ${changedStep(wording)} ${verb} once the server accepts the change. The server hasn't confirmed it yet, so History doesn't show it.`;
  return { added, pending: true, message };
}

function addedMessage(wording: StepChangeWording): string {
  const { targetName, to, steps, phaseProgressionOn } = wording;
  const isLast = to >= steps.length ? ' All steps are now taught, so no more steps will be added.' : '';
  const scoring =
    isLast && phaseProgressionOn
      ? ' Automated phase progression now scores the whole chain, counting sessions from this change.'
      : '';
  return `${targetName}: Rule met — ${changedStep(wording)} is now being taught.${isLast}${scoring} Logged in History and marked on the graph.`;
}

function takenBackMessage(wording: StepChangeWording): string {
  const { targetName, rule, from, steps, phaseProgressionOn } = wording;
  const paused =
    from >= steps.length && phaseProgressionOn
      ? ' Automated phase progression pauses until all steps are taught again.'
      : '';
  return `${targetName}: Score below ${rule.score}% for ${rule.count} ${countedUnit(rule)} — ${changedStep(wording)} is no longer being taught.${paused} Logged in History and marked on the graph.`;
}

function refusedNotice(wording: StepChangeWording): StepChangeNotice {
  const state = wording.rule.kind === 'addStep' ? 'is not being taught' : 'is still being taught';
  const message = `${wording.targetName}: The server didn't accept the step change, so ${changedStep(wording)} ${state}. Nothing was logged in History.`;
  return { added: false, pending: false, message };
}

/** The step that was added or taken back, as the user knows it. */
function changedStep({ rule, chaining, steps, from, to }: StepChangeWording): string {
  const numbered = steps.map((text, index) => ({ number: index + 1, name: text.trim() }));
  const step = chainStepAt(numbered, chaining, rule.kind === 'addStep' ? to : from);
  if (!step) return 'A step';
  return step.name ? `Step ${step.number} (${step.name})` : `Step ${step.number}`;
}

// --- Changes that wait for the server -------------------------------------------------------------------

export function markStepChangeNoticePending(historyRowId: string): void {
  pending.set(historyRowId.toLowerCase(), {});
}

export function forgetStepChangeNotice(historyRowId: string): void {
  pending.delete(historyRowId.toLowerCase());
}

/** Tells that the change waits, or its outcome when the server was faster. */
export function setStepChangeNoticeWording(historyRowId: string, wording: StepChangeWording): void {
  const entry = pending.get(historyRowId.toLowerCase());
  if (!entry) return;
  if (entry.applied !== undefined) {
    showOutcome(historyRowId, wording, entry.applied);
    return;
  }
  entry.wording = wording;
  showStepChangeNotice(stepChangeNotice({ ...wording, pending: true }));
}

export function resolveStepChangeNotice(historyRowId: string, applied: boolean): void {
  const entry = pending.get(historyRowId.toLowerCase());
  if (!entry) return;
  if (entry.wording) showOutcome(historyRowId, entry.wording, applied);
  else entry.applied = applied;
}

function showOutcome(historyRowId: string, wording: StepChangeWording, applied: boolean): void {
  forgetStepChangeNotice(historyRowId);
  showStepChangeNotice(applied ? stepChangeNotice(wording) : refusedNotice(wording));
}

// --- Handing out ----------------------------------------------------------------------------------------

export function showStepChangeNotice(notice: StepChangeNotice): void {
  queue.push(notice);
  handOut();
}

/** Without subscribers notices wait. The largest spacing of all subscribers separates them. */
export function subscribeStepChangeNotices(
  listener: Listener,
  spacingMs = 0,
  withdraw?: () => void,
): () => void {
  subscribers.set(listener, { spacingMs, withdraw });
  handOut();
  return () => {
    subscribers.delete(listener);
  };
}

/** For another account: also takes back what is on screen. */
export function clearStepChangeNotices(): void {
  queue = [];
  pending.clear();
  clearTimeout(pause);
  pause = undefined;
  for (const { withdraw } of subscribers.values()) withdraw?.();
}

function handOut(): void {
  while (pause === undefined && subscribers.size > 0) {
    const notice = queue.shift();
    if (!notice) return;
    for (const listener of [...subscribers.keys()]) listener(notice);
    const spacing = Math.max(0, ...[...subscribers.values()].map(({ spacingMs }) => spacingMs));
    if (spacing === 0) continue;
    pause = setTimeout(() => {
      pause = undefined;
      handOut();
    }, spacing);
  }
}
