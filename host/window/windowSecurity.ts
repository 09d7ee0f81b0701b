// Decides which addresses are the application's own, what a page may open or be granted, and which
// requests go to the identity provider. The page holds the bridge to the keystore and the databases, so
// nothing foreign may ever take its place.

import { settings } from '../../src/config/settings';
import type {
  BrowserWindowOptions,
  Session,
  WebContents,
  WindowOpenDetails,
  WindowOpenHandlerResponse,
} from '../framework/types';

/** The sign-in page is foreign: it must never run the bridge script, whatever the defaults are. */
const SIGN_IN_POPUP: BrowserWindowOptions = {
  webPreferences: { preload: undefined, contextIsolation: true, nodeIntegration: false, sandbox: true },
};

/** The identity provider places all its tenants under this domain. */
const TENANT_SUFFIX = `.${settings.auth0PublicDomain}`;

const WEB_ADDRESS = /^https?:\/\//;
const MAIL_ADDRESS = /^mailto:/i;

/** Scheme and host, also for the application's own scheme; '' for an address without a host. */
export function originOf(url: string | null | undefined): string {
  const parsed = parse(url);
  return parsed?.host ? `${parsed.protocol}//${parsed.host}` : '';
}

export function makeIsOwnOrigin(ownOrigin: string): (url: string | null | undefined) => boolean {
  return (url) => originOf(url) === ownOrigin;
}

export function makeIsIdentityProviderRequest(auth0Domain: string): (url: string) => boolean {
  return (url) => auth0Domain !== '' && parse(url)?.host === auth0Domain;
}

/**
 * For the application's page. Only the sign-in opens as a window of its own: any other would be an ordinary window of
 * the browser engine, with an address bar, which stays open when the application locks.
 */
export function makeWindowOpenHandler({
  auth0Domain,
  openExternal,
}: {
  auth0Domain: string;
  openExternal(url: string): void;
}): (details: WindowOpenDetails) => WindowOpenHandlerResponse {
  return ({ url }) => {
    const host = parse(url)?.host ?? '';
    const isSignIn = host !== '' && (host === auth0Domain || host.endsWith(TENANT_SUFFIX));
    // The identity client opens its popup blank and then sends it to the provider.
    if (url === 'about:blank' || isSignIn) {
      return { action: 'allow', overrideBrowserWindowOptions: SIGN_IN_POPUP };
    }
    if (WEB_ADDRESS.test(url) || MAIL_ADDRESS.test(url)) openExternal(url);
    return { action: 'deny' };
  };
}

/** For the sign-in popup: its provider may open popups too, but a link, as to its terms, leaves the application. */
export function makePopupOpenHandler({
  openExternal,
}: {
  openExternal(url: string): void;
}): (details: WindowOpenDetails) => WindowOpenHandlerResponse {
  return ({ url, hasAddressBar }) => {
    if (!hasAddressBar) return { action: 'allow', overrideBrowserWindowOptions: SIGN_IN_POPUP };
    if (WEB_ADDRESS.test(url) || MAIL_ADDRESS.test(url)) openExternal(url);
    return { action: 'deny' };
  };
}

/** Keeps the application page where it is; a web address goes to the system's browser instead. */
export function makeNavigationGuard({
  isOwnOrigin,
  openExternal,
}: {
  isOwnOrigin(url: string): boolean;
  openExternal(url: string): void;
}): (event: { preventDefault(): void }, url: string) => void {
  return (event, url) => {
    if (isOwnOrigin(url)) return;
    event.preventDefault();
    if (WEB_ADDRESS.test(url)) openExternal(url);
  };
}

/**
 * Grants the application's own page the location and nobody anything else. The page's own address counts
 * only when the platform names no requesting address: a foreign frame inside the page is not the page.
 */
export function installPermissionHandler(
  ses: Pick<Session, 'setPermissionRequestHandler' | 'setPermissionCheckHandler'>,
  { ownOrigin }: { ownOrigin: string },
): void {
  const isOwnOrigin = makeIsOwnOrigin(ownOrigin);
  const isGranted = (contents: WebContents | null, permission: string, requester: string | undefined) =>
    permission === 'geolocation' && isOwnOrigin(requester || contents?.getURL());
  ses.setPermissionRequestHandler((contents, permission, callback, { requestingUrl }) =>
    callback(isGranted(contents, permission, requestingUrl)),
  );
  ses.setPermissionCheckHandler(isGranted);
}

function parse(url: string | null | undefined): URL | null {
  return url && URL.canParse(url) ? new URL(url) : null;
}
