// Whether the interface runs in the desktop host's window. Either sign is enough: the keystore bridge, or the
// framework's product token in the user agent (the bridge script may have failed).

/** The host puts this token into the user agent of its windows. */
const DESKTOP_PRODUCT_TOKEN = ' Electron/';

interface PageScope {
  __electronSecure?: unknown;
  navigator?: { userAgent?: string };
}

export function isDesktopWindow(): boolean {
  const page = globalThis as PageScope & { window?: PageScope };
  return isDesktopScope(page) || (page.window !== undefined && isDesktopScope(page.window));
}

function isDesktopScope(scope: PageScope): boolean {
  return (
    Boolean(scope.__electronSecure) || Boolean(scope.navigator?.userAgent?.includes(DESKTOP_PRODUCT_TOKEN))
  );
}
