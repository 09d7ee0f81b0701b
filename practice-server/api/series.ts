// Repeating sessions: checking a plan, creating a series, and generating its sessions a little later.

import { randomUUID } from 'node:crypto';
import type { PracticeWorld, Series } from '../PracticeWorld';
import {
  localDate,
  localTime,
  type Occurrence,
  type RepeatRule,
  seriesOccurrences,
} from '../sessions/seriesDates';
import { learnerOf, serviceOf } from '../sessions/sessionFacts';
import type { Organisation, Row } from '../store/Organisation';
import { SessionStatus } from '../store/optionSets';
import { actorOf, bearerOf, jsonBody, type PracticeApp, type PracticeContext, Refusal } from './PracticeApi';

/**
 * Until this time has passed a new series is listed as generating, with no generated sessions.
 */
const GENERATION_DELAY_MS = 500;

/**
 * The check and the creation compute occurrences and conflicts in the same way, so a plan can be
 * tried before it is stored. Creation adds the series to world.series, which the list and
 * complete-generation read. Its sessions are written by generateSessions, from the timer or from
 * complete-generation, whichever comes first.
 */
export function addSeriesRoutes(app: PracticeApp, world: PracticeWorld): void {
  // These requests name no organisation: it is the one that knows the learner.
  const organisationOf = (c: PracticeContext, learnerId: unknown): Organisation => {
    if (c.req.header('X-Brevan-Org-Id')) c.get('report')('header', 'X-Brevan-Org-Id does not belong here');
    const { organisations } = actorOf(c, world);
    // The organisation must be one of the actor's and must also have the learner as a contact; the
    // first that fits is taken. An unknown learner and one of a foreign organisation get the same
    // 403.
    const found = world.organisations.find(
      (organisation) =>
        organisations.includes(organisation.profile.key) && organisation.find('contact', learnerId as string),
    );
    if (!found) throw new Refusal(403, { title: 'Forbidden' });
    return found;
  };

  app.post('/api/v1/sessions/series-checks', async (c) => {
    const body = await jsonBody(c);
    const organisation = organisationOf(c, body.patientId);
    const occurrences = seriesOccurrences(body.recurrence as RepeatRule);
    // Occurrences without a conflict give null and are dropped, so this list can be shorter than
    // occurrenceCount.
    const conflicts = occurrences.flatMap((occurrence) => conflictOf(organisation, body, occurrence) ?? []);
    return c.json({ occurrenceCount: occurrences.length, conflicts, warnings: { messages: [] } });
  });

  app.post('/api/v1/sessions', async (c) => {
    const body = await jsonBody(c);
    const organisation = organisationOf(c, body.patientId);
    // This check and the two below come before the series is stored, so a refused request leaves
    // nothing behind.
    if (!organisation.find('msemr_careplanactivity', body.assignmentId as string)) {
      throw new Refusal(404, {
        title: 'Not found',
        detail: `Assignment '${body.assignmentId}' was not found.`,
      });
    }
    const occurrences = seriesOccurrences(body.recurrence as RepeatRule);
    if (!occurrences.length) {
      throw new Refusal(400, { title: 'Domain error', detail: 'The repeat has no session in its period.' });
    }
    // With allowDoubleBooking no conflict is looked for; otherwise the first one found is enough
    // to refuse.
    if (
      !body.allowDoubleBooking &&
      occurrences.some((occurrence) => conflictOf(organisation, body, occurrence))
    ) {
      throw new Refusal(409, { title: 'Domain error', detail: 'The repeat overlaps other sessions.' });
    }
    // The whole request is kept because generateSessions and listEntry later read the assignment,
    // location, times and repeat from it.
    const series: Series = {
      id: randomUUID(),
      patientId: String(body.patientId),
      practitionerId: String(body.practitionerId),
      organisation,
      state: 'generating',
      request: body,
      occurrences,
    };
    world.series.push(series);
    // By the time this runs, complete-generation may already have written the sessions, hence the
    // look at the state.
    world.delayedWork.after(GENERATION_DELAY_MS, () => {
      if (series.state === 'generating') generateSessions(world, series);
    });
    return c.json({ seriesIds: [series.id] }, 201);
  });

  app.get('/api/v1/encounters/patient/:learner/recurring', (c) => {
    const learnerId = c.req.param('learner');
    const organisation = organisationOf(c, learnerId);
    const { from, to } = c.req.query();
    // A series is shown if its period touches the asked one, ends included: one that ends on the
    // day of from is shown, one that ended the day before is not. A missing bound leaves that side
    // open. The dates are compared as text, so both must be written alike.
    const shown = world.series.filter((series) => {
      const { startDate, endDate } = series.request.recurrence as RepeatRule;
      return series.patientId === learnerId && (!from || endDate >= from) && (!to || startDate <= to);
    });
    return c.json(shown.map((series) => listEntry(world, organisation, series)));
  });

  app.post('/api/v1/sessions/series/:series/complete-generation', (c) => {
    bearerOf(c);
    const series = world.series.find(({ id }) => id === c.req.param('series'));
    if (!series) throw new Refusal(404, { title: 'Not found' });
    // Calling this for a complete series writes nothing and answers 204 again.
    generateSessions(world, series);
    return c.body(null, 204);
  });
}

/** Writes the sessions of a series that are still missing. */
export function generateSessions(world: PracticeWorld, series: Series): void {
  if (series.state === 'complete') return;
  // Set before the first write, so that a second call returns at once and no session is written
  // twice.
  series.state = 'complete';
  const { organisation, request } = series;
  const activity = organisation.find('msemr_careplanactivity', request.assignmentId as string);
  const write = (table: string, id: string, values: Record<string, unknown>) => {
    // There is no caller's change to refuse here, so any outcome but a written row is thrown as a
    // plain error.
    const result = world.writeAsServer(organisation, table, id, values);
    if (result.kind !== 'written')
      throw new Error(`A session of the series was not written: ${JSON.stringify(result)}`);
  };
  // Each occurrence becomes two rows. The encounter is written first because the assignment refers
  // to its id.
  for (const { start, end } of series.occurrences) {
    const period = { start: start.toISOString(), end: end.toISOString() };
    // From milliseconds to minutes: 5,400,000 give 90.
    const minutes = (end.getTime() - start.getTime()) / 60_000;
    const encounterId = randomUUID();
    write('msemr_encounter', encounterId, {
      msemr_periodstart: period.start,
      kvtemr_periodend: period.end,
      kvtemr_duration: minutes,
      kvt_location_id: request.locationId,
      kvt_scheduletype: 'EncounterOccurrence',
    });
    // The authorised service named in the request wins; without one, that of the assignment's
    // activity is used.
    write('kvt_encounterassignment', randomUUID(), {
      kvt_encounter_id: encounterId,
      kvt_servicetype: 'Assignment',
      kvt_periodstart: period.start,
      kvt_periodend: period.end,
      kvt_duration: minutes,
      kvt_encounterpractitioner_id: series.practitionerId,
      kvt_careplanactivity_id: activity?.id,
      kvt_authorizationservice_id:
        request.authorizationServiceId ?? activity?.values.kvt_authorizationservice_id,
      kvt_bcbasupervisionviatelehealth: false,
      statuscode: 'Scheduled',
      kvt_validationstatus: 'Passed',
    });
  }
}

/**
 * Gives null when the occurrence is free for both the learner and the practitioner.
 */
function conflictOf(
  organisation: Organisation,
  request: Record<string, unknown>,
  { start, end }: Occurrence,
) {
  const overlapping = organisation.live('kvt_encounterassignment').filter((session) => {
    // Canceled and draft sessions take up no time, so they do not block a plan.
    const isOpen =
      session.values.statuscode !== SessionStatus.canceled &&
      session.values.statuscode !== SessionStatus.draft;
    const sessionStart = Date.parse(String(session.values.kvt_periodstart));
    // Sessions that only touch do not overlap: one from 9 to 10 leaves an occurrence from 10 to 11
    // free, because its end is not later than 10.
    return (
      isOpen &&
      sessionStart < end.getTime() &&
      Date.parse(String(session.values.kvt_periodend)) > start.getTime()
    );
  });
  // The learner is found through learnerOf, while the practitioner below is compared straight from
  // the session's column.
  const isOfLearner = (session: Row) => learnerOf(organisation, session)?.id === request.patientId;
  const patientBusy = overlapping.some(isOfLearner);
  const providerBusy = overlapping.some(
    (session) => session.values.kvt_encounterpractitioner_id === request.practitionerId,
  );
  // An overlap between other people is no conflict for this request.
  if (!patientBusy && !providerBusy) return null;
  // Date and times are those of the planned occurrence, not of the session it collides with.
  return {
    patientBusy,
    providerBusy,
    date: localDate(start),
    startTime: localTime(start),
    endTime: localTime(end),
  };
}

/**
 * The counts come from the planned occurrences, not from stored rows. The generated number is
 * therefore either 0 or all of them, and upcoming sessions, measured by the world's clock, are
 * counted even while the series is still generating.
 */
function listEntry(world: PracticeWorld, organisation: Organisation, series: Series): object {
  const { request, practitionerId, occurrences } = series;
  const rule = request.recurrence as RepeatRule;
  const activity = organisation.find('msemr_careplanactivity', request.assignmentId as string);
  return {
    id: series.id,
    practitionerId,
    practitionerName: organisation.find('contact', practitionerId)?.values.fullname ?? null,
    generationState: series.state,
    scheduleType: 'RecurringEncounter',
    isDraft: false,
    recurrencePattern: rule.pattern,
    recurrenceDays: rule.days?.map(({ day }) => day) ?? [],
    dayOfMonth: rule.monthlyDay ?? null,
    startTime: request.startTime,
    endTime: request.endTime,
    startDate: rule.startDate,
    endDate: rule.endDate,
    generatedOccurrences: series.state === 'complete' ? occurrences.length : 0,
    upcomingSessions: occurrences.filter(({ start }) => start.getTime() > world.clock.now()).length,
    healthCareService:
      request.serviceCode || (activity && serviceOf(organisation, activity)?.values.msemr_name),
  };
}
