// A device of somebody who signed in, made of nothing but `fetch`. Tests use it to talk to the
// practice server as the application does.

import { createHash, randomBytes } from 'node:crypto';
import practiceSettings from './settings.practice.json';

const CLIENT_VERSION = { DbSchemaVersion: '10' };

/**
 * From the discoverable-envs answer the device needs two addresses: environmentUrl names the
 * organisation in platform requests, ostrelUrl is the base of record requests.
 */
interface Environment {
  name: string;
  environmentUrl: string;
  ostrelUrl: string;
}

export interface PulledTable {
  rows: Record<string, unknown>[];
  isDone: boolean;
  error?: string;
}

export class PracticeDevice {
  /**
   * Private, so that signIn is the only way to a device and each one starts with tokens.
   */
  private constructor(
    readonly url: string,
    readonly tokens: { access_token: string; id_token: string; refresh_token: string },
    /** The first environment of the person. */
    readonly environment: Environment | undefined,
  ) {}

  static async signIn(url: string, email = 'clinician@practice.example'): Promise<PracticeDevice> {
    const { audience, clientId } = practiceSettings.auth0;
    // Only the SHA-256 of the verifier goes with the authorisation request; the verifier itself
    // follows with the code. 32 random bytes give 43 characters in base64url, the shortest that
    // PKCE allows.
    const verifier = randomBytes(32).toString('base64url');
    const redirectUri = 'https://app.practice.example';
    const query = new URLSearchParams({
      client_id: clientId,
      audience,
      scope: 'openid profile email offline_access',
      redirect_uri: redirectUri,
      response_type: 'code',
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
      code_challenge_method: 'S256',
      state: 'state',
      nonce: 'nonce',
      login_hint: email,
    });
    // The code stands in the Location header of the redirect. Following it would request the
    // application's address and lose the code.
    const sentBack = await fetch(`${url}/authorize?${query}`, { redirect: 'manual' });
    const code = new URL(sentBack.headers.get('Location') ?? '').searchParams.get('code') ?? '';
    const tokens = await requestTokens(url, {
      grant_type: 'authorization_code',
      client_id: clientId,
      redirect_uri: redirectUri,
      code,
      code_verifier: verifier,
    });
    const headers = { Authorization: `Bearer ${tokens.access_token}` };
    const environments = await fetch(`${url}/api/v1/auth/discoverable-envs`, { headers });
    const [environment] = (await environments.json()) as Environment[];
    return new PracticeDevice(url, tokens, environment);
  }

  /** A request to the platform, in the name of the organisation. */
  platform(path: string, init: RequestInit = {}): Promise<Response> {
    // A person without organisations has no environment; the header is then empty, which
    // platformOrganisation refuses like a missing one.
    const organisation = { 'X-Brevan-Org-Id': this.environment?.environmentUrl ?? '' };
    return this.send(this.url + path, init, organisation);
  }

  /** A request to the record service of the organisation. */
  records(path: string, init: RequestInit = {}): Promise<Response> {
    return this.send(this.environment?.ostrelUrl + path, init, { 'ZUMO-API-VERSION': '2.0.0' });
  }

  /**
   * Waits for the whole answer and reads it line by line: t names the table, c the columns, and v
   * holds rows as bare lists of values. With the columns id and name, the values 1 and Ann become
   * { id: 1, name: Ann }. A table's error is kept with the table and doesn't end the pull.
   */
  async pull(query = 'monthsOfData=6&includeDeleted=true'): Promise<Map<string, PulledTable>> {
    const answer = await this.platform(`/api/v1/pull?${query}`, {
      headers: { Accept: 'application/x-ndjson' },
    });
    if (!answer.ok) throw new Error(`The pull was refused with ${answer.status}`);
    const tables = new Map<string, PulledTable>();
    let columns: string[] = [];
    for (const text of (await answer.text()).trim().split('\n')) {
      const line = JSON.parse(text);
      const table = tables.get(line.t) ?? { rows: [], isDone: false };
      tables.set(line.t, table);
      if (line.error) table.error = line.error;
      if (line.done) table.isDone = true;
      // Must come before the rows of the same line are read. The columns stay in force for later
      // lines until another c replaces them.
      if (line.c) columns = line.c;
      for (const values of line.v ?? []) {
        table.rows.push(Object.fromEntries(columns.map((column, index) => [column, values[index]])));
      }
    }
    return tables;
  }

  /** Sends changes through the platform; gives the answer to each. */
  async push(...changes: object[]): Promise<Record<string, unknown>[]> {
    const answer = await this.platform('/api/v1/push', {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-ndjson' },
      body: changes.map((change) => JSON.stringify(change)).join('\n'),
    });
    if (!answer.ok) throw new Error(`The push was refused with ${answer.status}`);
    const lines = (await answer.text()).split('\n').map((line) => JSON.parse(line));
    return lines.filter((line) => !line.done);
  }

  /**
   * The new tokens go to the caller only: requests of this device go on with those of the sign-in.
   */
  refresh() {
    const { clientId } = practiceSettings.auth0;
    const { refresh_token } = this.tokens;
    return requestTokens(this.url, { grant_type: 'refresh_token', client_id: clientId, refresh_token });
  }

  private send(url: string, init: RequestInit, more: Record<string, string>): Promise<Response> {
    const headers = new Headers({
      Authorization: `Bearer ${this.tokens.access_token}`,
      'Content-Type': 'application/json',
      ...CLIENT_VERSION,
      ...more,
    });
    // Set last, so the caller's headers win: this is how push replaces application/json with its
    // own type.
    new Headers(init.headers).forEach((value, name) => {
      headers.set(name, value);
    });
    // The merged headers must follow the spread, or init.headers would displace them.
    return fetch(url, { ...init, headers });
  }
}

async function requestTokens(url: string, form: Record<string, string>) {
  const answer = await fetch(`${url}/oauth/token`, { method: 'POST', body: new URLSearchParams(form) });
  // Read before the status is checked, because a refusal names its error in the body.
  const body = await answer.json();
  if (!answer.ok) throw new Error(`No tokens: ${body.error}`);
  return body as PracticeDevice['tokens'];
}
