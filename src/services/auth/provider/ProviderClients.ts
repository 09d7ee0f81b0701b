// The identity provider's client, which keeps its session in the secure store. A new sign-in gets a client of its own.
import type { Auth0Client, ICache } from '@auth0/auth0-spa-js';
import { AUTH0_CONFIG } from '../../../ground/environment/brevanApi';
import { logger } from '../../../ground/logger/logger';
import { presentTime } from '../../../ground/platform/serverClock';
import { singleFlight } from '../../../shared/calls/singleFlight';
import { openSecureCache } from './auth0SecureCache';
import { type ClearSnapshot, clearSnapshot, isStale, overtakeOperations } from './clearFence';

const SCOPE = 'openid profile email offline_access';

const log = logger.child('Auth0Service.web');

export class ProviderClients {
  private client: Auth0Client | null = null;
  private cache: ReturnType<typeof openSecureCache> | null = null;
  private readonly load = singleFlight(async () => {
    const cache = openSecureCache();
    this.cache = cache;
    const client = await createClient(cache);
    await completeRedirectSignIn(client);
    this.client = client;
    return client;
  });

  async current(): Promise<Auth0Client> {
    return this.client ?? this.load();
  }

  /**
   * For a sign-in. With its first token it takes the place of the client before: a refresh that still runs there ends in
   * vain, and doesn't bring the person before back into the slot.
   */
  async openNext(): Promise<{ client: Auth0Client; snapshot: ClearSnapshot }> {
    const cache = openSecureCache(() => {
      if (isStale(snapshot)) return false;
      this.cache?.close();
      this.cache = cache;
      this.client = client;
      overtakeOperations(snapshot);
      return true;
    });
    const client = await createClient(cache);
    const snapshot = clearSnapshot();
    return { client, snapshot };
  }

  /** Gives the current client, whose requests end in vain from now on. The next one starts anew. */
  async retire(): Promise<Auth0Client> {
    const client = await this.current();
    this.client = null;
    this.cache?.close();
    overtakeOperations();
    return client;
  }
}

export async function createClient(cache: ICache): Promise<Auth0Client> {
  const { Auth0Client } = await import('@auth0/auth0-spa-js');
  const { domain, clientId, audience } = AUTH0_CONFIG;
  return new Auth0Client({
    domain,
    clientId,
    cache,
    useRefreshTokens: true,
    useRefreshTokensFallback: false,
    // On a device whose clock is hours ahead each new token would have expired: nothing was sent or received any more.
    nowProvider: () => presentTime().getTime(),
    authorizationParams: { audience, scope: SCOPE, redirect_uri: location.origin },
  });
}

/** Ends a sign-in by redirect when the page has just come back from the provider. */
async function completeRedirectSignIn(client: Auth0Client): Promise<void> {
  const query = new URLSearchParams(location.search);
  if (!query.has('state') || !(query.has('code') || query.has('error'))) return;
  try {
    await client.handleRedirectCallback();
    log.info('completed redirect-fallback login');
  } catch (error) {
    log.warn('redirect callback failed', error);
  } finally {
    history.replaceState(history.state, '', location.pathname);
  }
}
