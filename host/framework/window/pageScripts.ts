// What the host runs in a page before the page's own scripts: its isolated script, the bridge script of
// the window behind it, and in the page itself only the receiving end of the bridge objects.

import fs from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { WebPreferences } from '../types';
import { PAGE_WORLD, type PageConfiguration } from './pageMessages';

export interface PageScript {
  source: string;
  worldName?: string;
}

export function pageScripts(
  contentsId: number,
  secretPath: string,
  preferences: WebPreferences,
): PageScript[] {
  if (preferences.javascript === false) return [];
  const configuration: PageConfiguration = {
    contentsId,
    secretPath,
    hasPreload: preferences.preload !== undefined,
    argv: preferences.additionalArguments ?? [],
    devTools: preferences.devTools ?? true,
  };
  const isolated = [`const hostPage = ${JSON.stringify(configuration)};`, builtScript('pageRuntime.js')];
  if (!preferences.preload) return [{ source: inTopFrame(isolated.join('\n')), worldName: PAGE_WORLD }];
  const preload = `try {\n${readScript(preferences.preload)}\n} catch (error) { hostPreloadFailed(error); }`;
  return [
    { source: inTopFrame(atOwnAddress([...isolated, preload].join('\n'))), worldName: PAGE_WORLD },
    { source: inTopFrame(atOwnAddress(builtScript('mainWorld.js'))) },
  ];
}

/** Frames inside the page get nothing. */
function inTopFrame(source: string): string {
  return `if (window === window.top) {\n${source}\n}`;
}

/** A "data:" address causes no request that could be held back, so its page must not find the bridge. */
function atOwnAddress(source: string): string {
  return `if (origin !== 'null') {\n${source}\n}`;
}

const scripts = new Map<string, string>();

function builtScript(name: string): string {
  return readScript(fileURLToPath(new URL(`./${name}`, import.meta.url)));
}

function readScript(file: string): string {
  let source = scripts.get(file);
  if (source === undefined) {
    source = fs.readFileSync(file, 'utf8');
    scripts.set(file, source);
  }
  return source;
}
