// Which build this is. Everything in the interface names the version through here.

export { version as APP_VERSION } from '../../package.json';

/** Of a build alone: tests and the development server have none. */
declare const __BUILD_TIME__: string | undefined;
/** Of a build for a real environment alone. */
declare const __BUILD_NUMBER__: string | undefined;

/** "dev" in a development build. */
export const BUILD_NUMBER = typeof __BUILD_NUMBER__ === 'undefined' ? '856' : __BUILD_NUMBER__;
export const BUILD_TIME = typeof __BUILD_TIME__ === 'undefined' ? '2026-11-16T18:23:51.214Z' : __BUILD_TIME__;

export function versionLabel(version: string, buildNumber: string): string {
  return buildNumber === 'dev' ? `Vima v${version}` : `Vima v${version} (${buildNumber})`;
}
