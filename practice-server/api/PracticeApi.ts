// What the endpoint files share: the type of the application, refusals, and the organisation and the
// person behind a request.

import type { HttpBindings } from '@hono/node-server';
import type { Context, Hono } from 'hono';
import type { Bearer } from '../identity/TokenIssuer';
import type { PracticeWorld } from '../PracticeWorld';
import type { Organisation, Row } from '../store/Organisation';
import type { Report } from '../traffic/Problems';
import type { AppliedRule } from '../traffic/Rules';

export interface PracticeEnv {
  Bindings: HttpBindings;
  Variables: {
    report: Report;
    rules: AppliedRule[];
    bearer: Bearer | null;
    /** What to do once the answer is on its way; not done when the connection was lost. */
    onAnswered: (() => void)[];
  };
}

export type PracticeApp = Hono<PracticeEnv>;
export type PracticeContext = Context<PracticeEnv>;

/** Ends a request with a status and a JSON or text body. */
export class Refusal extends Error {
  override name = 'Refusal';

  constructor(
    readonly status: number,
    readonly body: unknown = null,
    readonly headers: Record<string, string> = {},
  ) {
    super(`Refused with ${status}`);
  }
}

export function bearerOf(c: PracticeContext): Bearer {
  const bearer = c.get('bearer');
  if (!bearer) throw new Refusal(401, { code: 'unauthorized' });
  return bearer;
}

/**
 * The person whose rights count: during a support session its customer, otherwise the bearer.
 */
export function actorOf(c: PracticeContext, world: PracticeWorld) {
  const { user } = bearerOf(c);
  const sessionId = c.req.header('X-Brevan-Support-Session');
  if (!sessionId) return user;
  const session = world.supportSessions.get(sessionId);
  if (session?.supporter !== user || session.expiresAt < world.clock.now()) {
    throw new Refusal(403, { code: 'support_session_ended' });
  }
  return session.target;
}

/** The organisation that a platform request names in its header. */
export function platformOrganisation(c: PracticeContext, world: PracticeWorld): Organisation {
  bearerOf(c);
  const name = c.req.header('X-Brevan-Org-Id');
  if (!name) {
    c.get('report')('header', 'X-Brevan-Org-Id is missing');
    throw new Refusal(400, { code: 'organization_required' });
  }
  return memberOrganisation(c, world, name);
}

/** The organisation that the path of a record request begins with. */
export function recordOrganisation(c: PracticeContext, world: PracticeWorld): Organisation {
  return memberOrganisation(c, world, c.req.param('org') ?? '');
}

function memberOrganisation(c: PracticeContext, world: PracticeWorld, name: string): Organisation {
  const organisation = world.organisation(name);
  if (!organisation || !actorOf(c, world).organisations.includes(organisation.profile.key)) {
    throw new Refusal(403, { code: 'not_a_member' });
  }
  return organisation;
}

/** The contact row of the person behind a request. */
export function contactOf(c: PracticeContext, world: PracticeWorld, organisation: Organisation): Row {
  const contact = organisation.contactByEmail(actorOf(c, world).email);
  if (!contact) throw new Refusal(404, { code: 'no_contact' });
  return contact;
}

export async function jsonBody(c: PracticeContext): Promise<Record<string, unknown>> {
  const text = await c.req.text();
  try {
    const body = JSON.parse(text || '{}');
    if (body && typeof body === 'object' && !Array.isArray(body)) return body;
  } catch {
    // Falls through to the refusal below.
  }
  c.get('report')('body', 'The body is no JSON object');
  throw new Refusal(400, { code: 'invalid_body' });
}
