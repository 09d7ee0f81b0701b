// What the identity provider's client finds in a page: an address, cookies, window messages and popup windows. A popup
// signs in at the practice server, as a person who clicks through it would.
//
//   const signIn = installSignInPage();
//   const server = await startIdentityServer();
//   signIn.as = 'clinician@practice.example';
//   await auth0Service.login();
import practiceSettings from '../../../practice-server/settings.practice.json';
import { type PracticeServer, startPracticeServer } from '../../../practice-server/startPracticeServer';
import { settings } from '../../../src/config/settings';

export interface SignInPage {
  /** Who signs in in the next popup; null closes it instead. */
  as: string | null;
  /** The addresses that popups were sent to. */
  readonly popups: URL[];
  /** Called as somebody has signed in. */
  onSignedIn: ((person: string) => void) | null;
  /** False makes the page's popups fail to open. */
  allowsPopups: boolean;
  /** The address that the page was sent to by a full-page redirect. */
  readonly redirects: URL[];
}

const PAGE_ORIGIN = 'https://app.practice.example';

/** Call it before the modules under test are used; it stays for the whole test file. */
export function installSignInPage(): SignInPage {
  const signIn: SignInPage = {
    as: null,
    popups: [],
    onSignedIn: null,
    allowsPopups: true,
    redirects: [],
  };
  const pageWindow = new EventTarget();
  const pageLocation = Object.assign(new URL(PAGE_ORIGIN), {
    assign: (url: string) => void signIn.redirects.push(new URL(url)),
  });
  const cookies = new Map<string, string>();
  const pageDocument = {
    get cookie() {
      return [...cookies].map(([name, value]) => `${name}=${value}`).join('; ');
    },
    set cookie(text: string) {
      const [name = '', value = ''] = text.split(';')[0]?.split('=') ?? [];
      cookies.set(name, value);
    },
  };

  const openPopup = () => {
    if (!signIn.allowsPopups) return null;
    const popup = {
      closed: false,
      close: () => {
        popup.closed = true;
      },
      location: {
        set href(address: string) {
          const url = new URL(address);
          signIn.popups.push(url);
          if (signIn.as === null) popup.closed = true;
          else {
            const person = signIn.as;
            signInAt(url, person).then(
              (message) => {
                signIn.onSignedIn?.(person);
                pageWindow.dispatchEvent(message);
              },
              // The page doesn't load: the person closes it.
              () => popup.close(),
            );
          }
        },
      },
    };
    return popup;
  };

  Object.assign(pageWindow, {
    crypto,
    fetch,
    atob,
    btoa,
    location: pageLocation,
    document: pageDocument,
    open: openPopup,
  });
  const globals = {
    window: pageWindow,
    location: pageLocation,
    document: pageDocument,
    history: { state: null, replaceState: (_state: unknown, _title: string, path: string) => goTo(path) },
    sessionStorage: createSessionStorage(),
  };
  const goTo = (path: string) => {
    pageLocation.href = new URL(path, PAGE_ORIGIN).href;
  };
  for (const [name, value] of Object.entries(globals)) {
    Object.defineProperty(globalThis, name, { value, configurable: true, writable: true });
  }
  return signIn;
}

/** A practice server on a free port, to which the interface's settings point from now on. */
export async function startIdentityServer(): Promise<PracticeServer> {
  const server = await startPracticeServer({ port: 0 });
  const auth0 = { ...practiceSettings.auth0, domain: new URL(server.url).host };
  Object.assign(settings, { auth0: Object.assign(settings.auth0, auth0), brevanApiBaseUrl: server.url });
  // For modules that a test loads afresh.
  Object.assign(globalThis, { __SETTINGS_OVERRIDES__: { auth0, brevanApiBaseUrl: server.url } });
  return server;
}

async function signInAt(address: URL, email: string): Promise<MessageEvent> {
  const url = new URL(address);
  url.searchParams.delete('prompt');
  url.searchParams.set('login_hint', email);
  const page = await (await fetch(url)).text();
  const [, response = '{}'] = /response: (\{.*\}) \};/.exec(page) ?? [];
  const data = { type: 'authorization_response', response: JSON.parse(response) };
  return new MessageEvent('message', { origin: url.origin, data });
}

function createSessionStorage(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> {
  const items = new Map<string, string>();
  return {
    getItem: (key) => items.get(key) ?? null,
    setItem: (key, value) => void items.set(key, value),
    removeItem: (key) => void items.delete(key),
  };
}
