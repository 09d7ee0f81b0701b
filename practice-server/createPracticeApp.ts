// Puts the endpoints together with what every request passes: cross-origin headers, the request
// log, the faults that tests ask for, and the check of the bearer.

import { Hono } from 'hono';
import { addAccountRoutes } from './api/account';
import { addBlobRoutes } from './api/blobs';
import { addControlRoutes } from './api/controls';
import { addDeviceJobRoutes } from './api/deviceJobs';
import { addIdentityRoutes } from './api/identity';
import { addNoteRoutes } from './api/notes';
import { type PracticeApp, type PracticeContext, type PracticeEnv, Refusal } from './api/PracticeApi';
import { addPullRoutes } from './api/pull';
import { addPushRoutes } from './api/push';
import { addRecordRoutes } from './api/records';
import { addGeneralRoutes, addReportRoutes } from './api/reports';
import { addSeriesRoutes } from './api/series';
import { addSignatureRoutes } from './api/signatures';
import type { PracticeControl } from './PracticeControl';
import type { PracticeWorld } from './PracticeWorld';
import { requestChanges } from './traffic/requestChanges';

const MAX_LOGGED_CHARS = 100_000;
const BINARY_PATHS = '/blob/';

export function createPracticeApp(world: PracticeWorld, control: PracticeControl): PracticeApp {
  const app: PracticeApp = new Hono<PracticeEnv>({ strict: false });

  // Registered first, so it wraps everything below and its headers also reach refusals, unknown
  // paths and errors. The Date header follows the practice clock, which can differ from the
  // computer's.
  app.use(async (c, next) => {
    await next();
    for (const [name, value] of Object.entries(crossOriginHeaders(c))) c.res.headers.set(name, value);
    c.res.headers.set('Date', new Date(world.clock.now()).toUTCString());
  });
  // Answered before the log, the rules and the bearer check are reached, so a preflight takes up
  // no rule and needs no token.
  app.options('*', (c) => c.body(null, 204));

  // Browsers ask for it on their own.
  app.get('/favicon.ico', (c) => c.body(null, 204));

  // The controls stand ahead of the log and the rules, so a rule that delays or drops requests
  // can't get in the way of the request that would remove it.
  addControlRoutes(app, control);

  app.use(async (c, next) => {
    c.set('report', world.problems.reporterFor(`${c.req.method} ${c.req.path}`));
    const url = new URL(c.req.url);
    // Hono keeps the text it has read, so a route can still parse the body afterwards. Bodies
    // under /blob/ are not read here and are logged as empty.
    const body = c.req.path.startsWith(BINARY_PATHS) ? '' : await c.req.text();
    const entry = world.log.add({
      method: c.req.method,
      path: c.req.path,
      query: c.req.query(),
      headers: c.req.header(),
      body: body.slice(0, MAX_LOGGED_CHARS),
    });
    // The rules are taken once for each request, before it is handled. They are matched against
    // the whole body, not the shortened text in the log.
    c.set('rules', world.rules.take(c.req.method, c.req.path, requestChanges(c.req.method, url, body)));
    // Work put on this list while the request is handled runs further down, after the rules are
    // through and if the connection still stands.
    c.set('onAnswered', []);
    await applyRules(c, world, next);
    // After a lost connection the work is skipped and the log entry gets no status, though a
    // change that the route had already written stays.
    if (c.env.incoming.socket.destroyed) return;
    for (const work of c.get('onAnswered')) work();
    entry.status = c.res.status;
    // Reading a pull twice would hold it in memory; its rows can be asked for by the controls.
    const isShortText =
      /json|text/.test(c.res.headers.get('Content-Type') ?? '') && c.req.path !== '/api/v1/pull';
    // The clone is read because a body can be read once, and the original still has to go to the
    // client.
    if (isShortText) entry.answer = (await c.res.clone().text()).slice(0, MAX_LOGGED_CHARS);
  });

  // A missing, foreign or expired token sets the bearer to null and refuses nothing here; the
  // routes decide what they need. It runs inside applyRules, so a request that a rule drops or
  // answers doesn't come this far.
  app.use(async (c, next) => {
    const token = /^Bearer (.+)$/.exec(c.req.header('Authorization') ?? '')?.[1];
    c.set('bearer', token ? await world.tokens.readAccessToken(token) : null);
    await next();
  });

  addIdentityRoutes(app, world);
  addGeneralRoutes(app, world);
  addAccountRoutes(app, world);
  addPushRoutes(app, world);
  addRecordRoutes(app, world);
  addSignatureRoutes(app, world);
  addNoteRoutes(app, world);
  addSeriesRoutes(app, world);
  addDeviceJobRoutes(app, world);
  addReportRoutes(app, world);
  addBlobRoutes(app, world.blobs);
  addPullRoutes(app, world);

  app.notFound((c) => {
    // The report is unset when a request didn't pass the log's middleware, hence the optional
    // call.
    c.get('report')?.('path', 'There is no such endpoint');
    return c.json({ code: 'not_found' }, 404);
  });
  app.onError((error, c) => {
    // A Refusal is a planned answer and isn't reported. Any other error counts as a problem of the
    // server itself and is answered with 500.
    if (error instanceof Refusal) return refusalResponse(error);
    c.get('report')?.('server', error.stack ?? error.message);
    return c.json({ code: 'server_error', title: error.message }, 500);
  });
  return app;
}

function refusalResponse({ status, body, headers }: Refusal): Response {
  // The Response constructor throws when a 204 is given a body, so whatever body the refusal holds
  // is left out.
  if (status === 204) return new Response(null, { status, headers });
  if (typeof body === 'string') return new Response(body, { status, headers });
  // A refusal without a body goes out as the JSON text null, so a rule that gives nothing but
  // status 503 is answered that way.
  return Response.json(body, { status, headers });
}

function crossOriginHeaders(c: PracticeContext): Record<string, string> {
  return {
    'Access-Control-Allow-Origin': c.req.header('Origin') ?? '*',
    'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH, DELETE, OPTIONS',
    'Access-Control-Allow-Headers': c.req.header('Access-Control-Request-Headers') ?? '*',
    'Access-Control-Expose-Headers': 'Retry-After, Date, Location, x-correlation-id, Content-Type',
    'Access-Control-Max-Age': '600',
    'Access-Control-Allow-Private-Network': 'true',
    Vary: 'Origin',
  };
}

/** Runs the request with the delays, changes, lost connections and answers that rules ask for. */
async function applyRules(
  c: PracticeContext,
  world: PracticeWorld,
  next: () => Promise<void>,
): Promise<void> {
  const rules = c.get('rules');
  // The rules take effect one after another, so delays add up: 200 ms and 300 ms hold the request
  // back for 500 ms.
  for (const { match, do: effect } of rules) {
    if (effect.delayMs) await new Promise((resolve) => setTimeout(resolve, effect.delayMs ?? 0));
    // The change is written before the route runs, so a request based on the version before it
    // meets a conflict. It goes to the first organisation that has the row.
    if (effect.change && match?.table && match.id) {
      const { table, id } = match;
      const organisation = world.organisations.find((candidate) => candidate.find(table, id));
      if (organisation) world.writeAsServer(organisation, table, id, effect.change);
    }
  }
  // Returns without calling next, so the route never sees the request and nothing of it is
  // written.
  if (rules.some((rule) => rule.do.drop === 'before')) return closeConnection(c);
  // The first rule with a status wins, and its answer takes the place of the route, which then
  // doesn't run.
  const replacing = rules.find((rule) => typeof rule.do.status === 'number')?.do;
  if (replacing) {
    const { body = null, headers } = replacing;
    c.res = refusalResponse(new Refusal(replacing.status ?? 500, body, headers ?? {}));
  } else {
    await next();
    // The route has done its work by now; a successful answer merely loses its body and becomes a
    // plain 200. Failures keep theirs.
    if (c.res.ok && rules.some((rule) => rule.do.emptyAnswer)) c.res = new Response('');
  }
  // Holds the answer back until every holding rule is removed. What the route wrote is already in
  // place meanwhile.
  await Promise.all(rules.filter((rule) => rule.do.hold).map((rule) => rule.removed));
  if (rules.some((rule) => rule.do.drop === 'after')) closeConnection(c);
}

/**
 * The 499 doesn't reach the client, whose socket is gone. It gives the outer middleware a response
 * to set its headers on.
 */
function closeConnection(c: PracticeContext): void {
  c.env.incoming.socket.destroy();
  c.res = new Response(null, { status: 499 });
}
