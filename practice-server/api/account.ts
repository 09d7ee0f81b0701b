// What belongs to a person: the environments to choose from, permissions, feature flags, the
// database key with its PIN, and support access to a customer's account.

import { createHash, randomUUID } from 'node:crypto';
import { PRACTICE_PIN, type PracticeUser } from '../identity/users';
import type { PracticeWorld } from '../PracticeWorld';
import type { Organisation } from '../store/Organisation';
import {
  actorOf,
  bearerOf,
  contactOf,
  jsonBody,
  type PracticeApp,
  type PracticeContext,
  platformOrganisation,
  Refusal,
  recordOrganisation,
} from './PracticeApi';

/**
 * One hour on the world's clock; after it actorOf refuses the session.
 */
const SUPPORT_SESSION_MS = 3_600_000;

export function addAccountRoutes(app: PracticeApp, world: PracticeWorld): void {
  // Keeps the order of the world, not that of the user's list, so the first environment and the
  // organizationId of the permissions agree.
  const organisationsOf = (user: PracticeUser) =>
    world.organisations.filter(({ profile }) => user.organisations.includes(profile.key));

  // Stands before the routes because Hono runs handlers in the order of registration. The header
  // is only reported; the request goes on.
  app.use('/api/v1/auth/*', async (c, next) => {
    if (c.req.header('X-Brevan-Org-Id')) c.get('report')('header', 'X-Brevan-Org-Id does not belong here');
    await next();
  });

  app.get('/api/v1/auth/discoverable-envs', (c) =>
    c.json(
      organisationsOf(actorOf(c, world)).map((organisation) => ({
        name: organisation.profile.name,
        environmentUrl: organisation.profile.environmentUrl,
        ostrelUrl: world.recordUrl(organisation),
        initialSyncUrl: `${world.url}/api/InitialSync_HttpStart`,
      })),
    ),
  );

  app.get('/api/v1/auth/permissions', (c) => {
    const user = actorOf(c, world);
    const addresses = organisationsOf(user).map(({ profile }) => profile.environmentUrl);
    return c.json({
      organizationId: addresses[0] ?? null,
      accessibleOrganizationIds: addresses,
      personas: [user.persona],
      permissions: null,
      sessionSeries: { schedule: true, read: true },
      timezoneId: Intl.DateTimeFormat().resolvedOptions().timeZone,
      pendingReason: null,
    });
  });

  app.patch('/api/v1/auth/timezone', async (c) => {
    bearerOf(c);
    const { timezoneId } = await jsonBody(c);
    if (typeof timezoneId !== 'string') throw new Refusal(400, { code: 'invalid_time_zone' });
    return c.body(null, 204);
  });

  app.post('/api/v1/auth/verification-email', (c) => {
    bearerOf(c);
    return c.json({ status: 'already_verified' });
  });

  app.delete('/api/v1/auth/account', (c) => {
    bearerOf(c);
    return c.body(null, 204);
  });

  // The member's values win, since they are spread last in both objects. With a on and b off for
  // the organisation and b on for the member, flags has both on, and sources gives org for a and
  // member for b.
  app.get('/api/v1/pull/feature-flags', (c) => {
    const organisation = platformOrganisation(c, world);
    const member = organisation.memberFlags.get(actorOf(c, world).key) ?? {};
    const from = (flags: object, source: string) =>
      Object.fromEntries(Object.keys(flags).map((key) => [key, source]));
    return c.json({
      flags: { ...organisation.flags, ...member },
      sources: { ...from(organisation.flags, 'org'), ...from(member, 'member') },
      orgValues: organisation.flags,
      memberValues: member,
    });
  });

  // Both routes below share this and differ only in how the request names its organisation. A
  // person without a contact row there gets a 404 even if a key exists.
  const keyAnswer = (c: PracticeContext, organisation: Organisation) =>
    c.json({
      userId: contactOf(c, world, organisation).id,
      databaseKey: databaseKey(world, organisation, actorOf(c, world)),
    });
  app.get('/api/user/databaseKey', (c) => keyAnswer(c, platformOrganisation(c, world)));
  app.get('/record/:org/api/user/databaseKey', (c) => keyAnswer(c, recordOrganisation(c, world)));

  app.get('/record/:org/api/user/pin', (c) =>
    c.text(databaseKey(world, recordOrganisation(c, world), actorOf(c, world))),
  );

  app.post('/record/:org/api/user/pin', async (c) => {
    const organisation = recordOrganisation(c, world);
    const user = actorOf(c, world);
    // The quotes belong to the body: "0123" in quotes is accepted, bare digits or five of them are
    // not. The PIN stays text, so a leading zero survives.
    const pin = /^"(\d{4})"$/.exec(await c.req.text())?.[1];
    if (!pin) {
      c.get('report')('body', 'A PIN is a JSON text of four digits');
      throw new Refusal(400, { error: { message: 'A 4-digit PIN is required.' } });
    }
    const key = makeDatabaseKey(organisation, user, pin);
    // Replaces the key of an earlier PIN. It holds for this organisation only and until the world
    // is reset.
    world.databaseKeys.set(keyName(organisation, user), key);
    return c.text(key);
  });

  const resetPassword = async (c: PracticeContext) => {
    const { newPassword } = await jsonBody(c);
    if (typeof newPassword !== 'string' || !newPassword) {
      throw new Refusal(400, { error: { message: 'A new password is required.' } });
    }
    return c.body(null, 204);
  };
  app.post('/api/account/resetPassword', resetPassword);
  app.post('/record/:org/api/account/resetPassword', resetPassword);

  addSupportRoutes(app, world);
}

function addSupportRoutes(app: PracticeApp, world: PracticeWorld): void {
  // The @ is part of the comparison, so that a longer domain that merely ends in the same letters
  // doesn't count.
  const isEligible = (user: PracticeUser) =>
    user.email.endsWith(`@${world.options.settings.staffEmailDomain}`);

  app.get('/api/v1/support/eligibility', (c) => c.json({ eligible: isEligible(bearerOf(c).user) }));

  app.post('/api/v1/support/session', async (c) => {
    // The bearer and not the actor: during a support session actorOf would give the customer, who
    // would then be judged and recorded as the supporter.
    const supporter = bearerOf(c).user;
    if (!isEligible(supporter)) throw new Refusal(403, { code: 'not_eligible' });
    const { targetEmail } = await jsonBody(c);
    if (typeof targetEmail !== 'string' || !targetEmail.includes('@'))
      throw new Refusal(400, { code: 'invalid_email' });
    // Only the typed address is trimmed and put in lower case; it must then equal the stored one
    // exactly.
    const target = world.users.find((user) => user.email === targetEmail.trim().toLowerCase());
    // An unknown address and a person without organisations get the same answer.
    if (!target?.organisations.length) throw new Refusal(404, { code: 'no_environment' });
    // Holds the user objects themselves, not copies, because actorOf compares the supporter by
    // identity.
    const session = {
      sessionId: randomUUID(),
      supporter,
      target,
      expiresAt: world.clock.now() + SUPPORT_SESSION_MS,
    };
    world.supportSessions.set(session.sessionId, session);
    const { sessionId } = session;
    return c.json({
      sessionId,
      targetEmail: target.email,
      expiresAt: new Date(session.expiresAt).toISOString(),
    });
  });

  // An unknown id gets the same 204, so ending a session twice is no error. Requests that still
  // name it are refused by actorOf.
  app.delete('/api/v1/support/session/:id', (c) => {
    bearerOf(c);
    world.supportSessions.delete(c.req.param('id'));
    return c.body(null, 204);
  });

  app.get('/record/:org/api/database/get_sas_upload_uri', (c) => {
    // Called for its refusals alone: 401 without a bearer, 403 for somebody who is no member.
    recordOrganisation(c, world);
    const name = c.req.query('databaseName');
    if (!name) throw new Refusal(400, { error: { message: 'databaseName is required.' } });
    // Encoding keeps a name with a slash in one path segment, as the blob route expects. That
    // route refuses an upload without sig.
    return c.text(`${world.url}/blob/databases/${encodeURIComponent(name)}?sig=practice`);
  });

  app.post('/record/:org/api/database/email_database', async (c) => {
    recordOrganisation(c, world);
    const { DatabaseName } = await jsonBody(c);
    if (typeof DatabaseName !== 'string')
      throw new Refusal(400, { error: { message: 'DatabaseName is required.' } });
    return c.body(null, 204);
  });
}

/**
 * Also goes into the hash of makeDatabaseKey: another format here would change the derived keys,
 * and databases encrypted with the old ones would no longer open.
 */
const keyName = (organisation: Organisation, user: PracticeUser) => `${organisation.profile.key}/${user.key}`;

/** The key of the person's local database there; empty as long as no PIN was chosen. */
function databaseKey(world: PracticeWorld, organisation: Organisation, user: PracticeUser): string {
  // A chosen PIN goes first; without one, people marked with hasDatabaseKey get the key of the
  // practice PIN.
  const chosen = world.databaseKeys.get(keyName(organisation, user));
  return chosen ?? (user.hasDatabaseKey ? makeDatabaseKey(organisation, user, PRACTICE_PIN) : '');
}

/**
 * The same key after every start of the server: databases that devices encrypted with it must go on
 * opening. It protects synthetic data only.
 */
function makeDatabaseKey(organisation: Organisation, user: PracticeUser, pin: string): string {
  // The PIN is not hashed but appended: 32 bytes of hash and 4 of PIN make 36, which is 48
  // characters in base64. Another PIN changes only the end of the key.
  const secret = createHash('sha256')
    .update(`practice/${keyName(organisation, user)}`)
    .digest();
  return Buffer.concat([secret, Buffer.from(pin)]).toString('base64');
}
