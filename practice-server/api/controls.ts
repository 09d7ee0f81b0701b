// The controls over HTTP, below a path that the application never calls. They need no token: the
// server listens on the loopback address only.

import type { PracticeControl } from '../PracticeControl';
import type { PracticeApp, PracticeContext } from './PracticeApi';

/**
 * Turns HTTP requests into calls on the control object and its results into JSON. The middleware
 * has to be registered before the routes, because Hono runs handlers in the order of registration
 * and it must wrap each of them. Routes whose control returns nothing to report answer with
 * `done`.
 */
export function addControlRoutes(app: PracticeApp, control: PracticeControl): void {
  // An empty body counts as an empty object, so a POST can leave it out. Text that is no JSON
  // throws here and ends as the 400 of the middleware.
  const body = async (c: PracticeContext) => JSON.parse((await c.req.text()) || '{}');
  const done = (c: PracticeContext) => c.json({ done: true });

  // Mistakes in a control answer the test that made them, not the list of problems.
  app.use('/practice/*', async (c, next) => {
    c.set('report', () => {});
    await next();
    // Hono catches what a handler throws and keeps it in `c.error` before `next` resolves, so
    // there is nothing to catch here; the response is replaced afterwards.
    if (c.error) c.res = c.json({ error: c.error.message }, 400);
  });

  app.get('/practice/health', (c) => c.json({ ready: true }));
  app.get('/practice/ids', (c) => c.json(control.ids));
  app.post('/practice/reset', async (c) => c.json({ ids: control.reset(await body(c)) }));

  app.get('/practice/requests', (c) =>
    c.json(control.requests(Number(c.req.query('since') ?? 0), c.req.query('path'))),
  );
  app.delete('/practice/requests', (c) => {
    control.clearRequests();
    return done(c);
  });

  app.get('/practice/problems', (c) => c.json(control.problems()));
  app.delete('/practice/problems', (c) => {
    control.clearProblems();
    return done(c);
  });

  app.get('/practice/rules', (c) => c.json(control.rules()));
  app.post('/practice/rules', async (c) => c.json({ id: control.addRule(await body(c)) }));
  // The id is optional: without it `removeRule` receives undefined.
  app.delete('/practice/rules/:id?', (c) => {
    control.removeRule(c.req.param('id'));
    return done(c);
  });
  app.post('/practice/scenario', async (c) => {
    // Takes the scenario's name out of the body; whatever else the body holds goes on as the
    // target.
    const { name, ...target } = await body(c);
    return c.json({ ids: control.scenario(name, target) });
  });

  app.get('/practice/rows/:org/:table', (c) =>
    c.json(control.rows(c.req.param('org'), c.req.param('table'))),
  );
  app.get('/practice/rows/:org/:table/:id', (c) => {
    const { org, table, id } = c.req.param();
    const row = control.row(org, table, id);
    return row ? c.json(row) : c.json({ error: 'There is no such row' }, 404);
  });
  app.patch('/practice/rows/:org/:table/:id', async (c) => {
    const { org, table, id } = c.req.param();
    return c.json(control.changeRow(org, table, id, await body(c)));
  });
  app.delete('/practice/rows/:org/:table/:id', (c) => {
    const { org, table, id } = c.req.param();
    // Deleting shares `changeRow` with the PATCH route; null in place of the changed values marks
    // the deletion.
    return c.json(control.changeRow(org, table, id, null));
  });

  app.post('/practice/sessions/:id/verdict', async (c) => {
    const { status, reason } = await body(c);
    control.verdict(c.req.param('id'), status, reason);
    return done(c);
  });
  app.put('/practice/flags/:org', async (c) => {
    control.setFlags(c.req.param('org'), await body(c), c.req.query('user'));
    return done(c);
  });
  app.post('/practice/clock', async (c) => {
    control.setClock(await body(c));
    return done(c);
  });
  app.post('/practice/tokens', async (c) => {
    control.setTokens(await body(c));
    return done(c);
  });
  app.post('/practice/behaviour', async (c) => {
    control.setBehaviour(await body(c));
    return done(c);
  });
  // The pattern in the path admits just these two words, which is what makes the cast below true.
  // Another word doesn't match this route at all.
  app.post('/practice/series/:state{complete|stalled}', (c) => {
    control.settleSeries(c.req.param('state') as 'complete' | 'stalled');
    return done(c);
  });
  app.get('/practice/jobs', (c) => c.json(control.jobs()));
  app.post('/practice/jobs', async (c) => c.json(control.addJob(await body(c))));
  app.get('/practice/blobs', (c) => c.json(control.blobs()));
}
