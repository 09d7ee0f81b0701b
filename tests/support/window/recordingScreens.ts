// The screens on which a running session is recorded, its list of targets and the open target, and what the server has of it.
import type { Locator, Page } from 'playwright-core';
import type { PracticeServer } from '../../../practice-server/startPracticeServer';

/**
 * A covered screen can stay in the document, so only the visible element counts; two matches would
 * make a strict Playwright action fail.
 */
export const targetList = (page: Page) => page.getByTestId('observations-scroll').filter({ visible: true });
export const openTargetScreen = (page: Page) =>
  page.getByTestId('data-collection-observation-scroll').filter({ visible: true });
/**
 * A string has to match the whole name, case included. Playwright ignores exact for a regular
 * expression, so there the pattern alone decides.
 */
export const named = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true }).filter({ visible: true });
/** Behaviors have one name with all their objectives. */
export const targetRow = (page: Page, target: string) =>
  named(targetList(page), /^/).filter({ hasText: target }).first();

/**
 * Goes by way of the list, so it works from another open target too.
 */
export async function openTarget(page: Page, target: string): Promise<void> {
  await backToList(page);
  await targetRow(page, target).click();
  await openTargetScreen(page).waitFor();
}

export async function backToList(page: Page): Promise<void> {
  // This check answers at once and doesn't wait: a target screen that is still opening counts as
  // closed.
  if (await openTargetScreen(page).isVisible()) {
    const close = named(page, /^(Go back|Close)$/).last();
    await close.click();
    // Asked while the steps of a trial are half answered.
    const leave = named(page, 'Exit Target');
    // Either the question or the list comes up next. Taking the first match keeps the wait from
    // failing when both are visible.
    await leave.or(targetList(page)).first().waitFor();
    if (await leave.isVisible()) await leave.click();
  }
  await targetList(page).waitFor();
}

/** What the server has of a session since then, as "Names colors: DTT-Yes". */
export function recordedSince(
  { control, ids }: PracticeServer,
  sessionId: string | undefined,
  start: number,
): string[] {
  const nameOfId = new Map(Object.entries(ids).map(([name, id]) => [id, name]));
  // Deleted rows drop out here, and with them whatever is joined through them below.
  const rows = (table: string) => control.rows('north', table).filter(({ deleted }) => !deleted);
  const targets = new Map(rows('msemr_goal').map(({ id, msemr_name }) => [id, msemr_name]));
  // Serves twice: its keys tell which entries belong to the session, its values name their
  // targets.
  const observations = new Map(
    rows('msemr_observation')
      .filter(({ kvt_encounterservice_id }) => kvt_encounterservice_id === sessionId)
      .map(({ id, kvt_target_id }) => [id, targets.get(kvt_target_id)]),
  );
  const entries = rows('msemr_observationcomponent').filter(({ msemr_observation_id }) =>
    observations.has(msemr_observation_id),
  );
  const targetOf = new Map(
    entries.map(({ id, msemr_observation_id }) => [id, observations.get(msemr_observation_id)]),
  );
  const steps = rows('kvt_goaltargetobservation').filter(({ kvt_observationcomponent_id }) =>
    targetOf.has(kvt_observationcomponent_id),
  );
  // The start itself counts, and an unreadable time never does. Steps get a second of leeway: with
  // a start of 10000, a step at 9000 counts, an entry at 9999 doesn't.
  const isNew = (time: unknown, from = start) => Date.parse(String(time)) >= from;
  // Taken from all steps, old ones too: an entry that has any is told by its steps alone.
  const withSteps = new Set(steps.map(({ kvt_observationcomponent_id }) => kvt_observationcomponent_id));
  // Entries come first, then steps; the result isn't sorted by time.
  return [
    ...entries
      .filter(({ id, msemr_valuedatetime }) => !withSteps.has(id) && isNew(msemr_valuedatetime))
      .map((entry) => {
        // An entry with neither id looks up the text "undefined", finds no name and reads as
        // "entry".
        const answer = nameOfId.get(
          String(entry.msemr_obscomponentcode_id ?? entry.kvt_componentresponse_id),
        );
        return `${targetOf.get(entry.id)}: ${answer ?? 'entry'}`;
      }),
    ...steps
      .filter(({ kvt_datetime }) => isNew(kvt_datetime, start - 1_000))
      .map((step) => {
        const answer = nameOfId.get(String(step.kvt_promptlevel_id ?? step.kvt_valuecodeableconcept_id));
        return `${targetOf.get(step.kvt_observationcomponent_id)}: ${answer}`;
      }),
  ];
}
