// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { type Download, recordDownloads } from '../../../tests/support/window/downloads';
import { PaperDataService } from './PaperDataService';
import { learnerInitials } from './paperData/assemblePaperDataModel';
import type { PaperDataModel } from './paperData/paperDataModel';

const clinical = setUpClinicalDb();
let downloads: Download[];
/**
 * Stands in for fetch, so no request leaves the test and its calls can be counted.
 */
const server = vi.fn<typeof fetch>();

// Resetting drops the calls and answers of the test before, which the call counts below rely on. A
// new Response is made per call because a body can be read only once.
beforeEach(() => {
  downloads = recordDownloads();
  vi.stubGlobal(
    'fetch',
    server.mockReset().mockImplementation(async () => new Response('%PDF')),
  );
});
// The retry tests switch to fake timers; left on, they would stall later tests that wait for a
// timeout.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Reads the body of the latest request, so after two sheets in one test it gives the second model.
 */
const sentModel = (): PaperDataModel =>
  JSON.parse(String(server.mock.lastCall?.[1]?.body)).PaperDataModel as PaperDataModel;
const sheetOfMia = (options = {}) =>
  PaperDataService.generatePdfForStudent(clinical.id('mia'), 'mia anne stone', options);

// Initials come from the first and last word only, in capitals, which leaves out "de la". One word
// gives one letter and a blank name gives none.
it.each([
  ['maria de la cruz', 'MC'],
  ['mia', 'M'],
  [' ', ''],
])('shortens "%s" to "%s"', (name, initials) => expect(learnerInitials(name)).toBe(initials));

describe("a learner's sheet", () => {
  it('holds what data can be written on, each in its own form', async () => {
    await sheetOfMia();
    const model = sentModel();
    expect(model).toMatchObject({ ProviderName: null, LearnerInitials: 'MS' });
    // Baseline comes before active targets, and these before those in maintenance.
    expect(model.DttTargets.map(({ GoalTarget }) => GoalTarget.Name)).toEqual([
      'Names shapes',
      'Names colors',
      'Names foods',
    ]);
    expect(model.PromptTargets.map(({ TargetBreadcrumb }) => TargetBreadcrumb.TargetName)).toEqual([
      'Names animals',
    ]);
    expect(model.TaskAnalysisTargets.flatMap(({ GoalTarget }) => GoalTarget.Steps[0])).toContainEqual({
      Name: 'Open the drawer',
    });
    expect(model.SkillCountTargets.length).toBeGreaterThan(0);
    expect(model.Behaviors.map(({ BehaviorName }) => BehaviorName)).toEqual(['Throwing things']);
    // The size of 4 is the length of "%PDF", the body of the default answer: the file holds what
    // the server sent. Its name carries initials, not the learner's name.
    expect(downloads).toEqual([
      {
        filename: expect.stringMatching(/^Paper Data - MS - \d{4}-\d\d-\d\d_\d\d-\d\d-\d\d\.pdf$/),
        type: 'application/pdf',
        size: 4,
      },
    ]);
  });

  it('takes a sheet whose first line comes late, as viewers do', async () => {
    // After 1020 line breaks the four characters "%PDF" fill bytes 1021 to 1024, so the mark ends
    // just within the first 1024 bytes, where viewers commonly look for it.
    server.mockImplementation(async () => new Response(`${'\n'.repeat(1020)}%PDF-1.7\n\u00ff`));
    await sheetOfMia();
    expect(downloads).toHaveLength(1);
  });
});

describe("a session's sheet", () => {
  const sheetOf = (session: string, sessionStatus: string) =>
    PaperDataService.generatePdfForSession(clinical.id(session), 'Mia Stone', 'Ada/Moss', { sessionStatus });

  it('names the session, and after its submission lists only targets with data', async () => {
    await sheetOf('session-today-1300', 'scheduled');
    const { DateOfSessionGeneratedFrom, DttTargets } = sentModel();
    expect(DateOfSessionGeneratedFrom).toMatch(/^\d{4}-\d\d-\d\d /);
    expect(DttTargets.length).toBeGreaterThan(0);
    // The slash in "Ada/Moss" has become an underscore, as it would otherwise separate folders.
    expect(downloads[0]?.filename).toMatch(/^Paper Data - Ada_Moss - MS - /);
    // The same session is used again, so the emptied lists come from the status passed in, not
    // from other data.
    await sheetOf('session-today-1300', 'submitted');
    expect(sentModel()).toMatchObject({ DttTargets: [], SkillCountTargets: [], Behaviors: [] });
  });

  it('needs a learner', async () => {
    // The id is given as it is, not through clinical.id, so no session is found for it.
    const sheet = PaperDataService.generatePdfForSession('unknown', 'Mia Stone', '');
    await expect(sheet).rejects.toThrow('Could not resolve patient for this session.');
  });
});

describe('a server that fails', () => {
  const pdf = { headers: { 'Content-Type': 'application/pdf' } };
  // Each row gives a body, its response options and the expected message. Three of them have
  // status 200, two even with the content type of a PDF, so neither status nor type is enough to
  // accept an answer.
  it.each([
    ['what it says about the learner', 'No sheet for Mia', { status: 500 }, 'Server returned 500 (response'],
    ['the sign-in page of a network', '<html>Sign in', {}, 'got no document'],
    ['the word of a filter', '{"error":"blocked"}', pdf, 'got no document'],
    ['an empty answer', '', pdf, 'got no document'],
  ])('is asked three times, and %s reaches nobody', async (_case, body, init, message) => {
    // Only these two are faked; other timing functions that the database or promises may use keep
    // running.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    server.mockImplementation(async () => new Response(body, init));
    // The handler is attached at once, since the rejection arrives while the timers are being
    // advanced and would otherwise count as unhandled.
    const failure = sheetOfMia().catch((error: unknown) => error);
    await vi.waitFor(() => expect(server).toHaveBeenCalledTimes(1));
    // The second attempt follows within 1 second and the third within 2 more, which makes three
    // calls with the first.
    await vi.advanceTimersByTimeAsync(1000);
    await vi.advanceTimersByTimeAsync(2000);
    expect(String(await failure)).toContain(message);
    // The first case has the learner's name in the server's answer; the error may tell its status,
    // but not its text.
    expect(String(await failure)).not.toContain('Mia');
    expect(server).toHaveBeenCalledTimes(3);
    expect(downloads).toEqual([]);
  });

  it('is not asked again after the caller gave up', async () => {
    const request = new AbortController();
    // The abort happens during the request, which then fails like a lost connection. The call must
    // still resolve, without a retry or a download.
    server.mockImplementation(async () => {
      request.abort();
      throw new TypeError('Failed to fetch');
    });
    await sheetOfMia({ signal: request.signal });
    expect(server).toHaveBeenCalledTimes(1);
    expect(downloads).toEqual([]);
  });
});
