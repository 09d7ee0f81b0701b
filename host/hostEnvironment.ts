// What this run of the host is: where the interface comes from, which origin is its own, and what the
// environment variables ask for.

import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { settings } from '../src/config/settings';
import { LOG_LEVEL_ARGUMENT, LOG_LEVEL_VARIABLE } from './bridge/copyLogLevel';
import { originOf } from './window/windowSecurity';

export const APP_SCHEME = 'app';
/** Loaded from files instead, the page would have no origin and couldn't fetch its own parts. */
export const APP_ORIGIN = 'app://bundle';
const DEFAULT_DEV_PORT = '8080';

export interface HostEnvironment {
  /** The page comes from a development server. */
  isDev: boolean;
  DEV_URL: string;
  OWN_ORIGIN: string;
  AUTH0_DOMAIN: string;
  /** Address of the interface page. */
  pageUrl: string;
  windowArguments: string[];
  logRequests: boolean;
}

export function resolveHostEnvironment(isPackaged: boolean, env: NodeJS.ProcessEnv): HostEnvironment {
  const isDev = !isPackaged && env.VIMA_PREVIEW !== '1';
  const DEV_URL = env.VIMA_DEV_URL || `http://localhost:${env.WEB_DEV_PORT || DEFAULT_DEV_PORT}`;
  const logLevel = env[LOG_LEVEL_VARIABLE];
  return {
    isDev,
    DEV_URL,
    OWN_ORIGIN: isDev ? originOf(DEV_URL) : APP_ORIGIN,
    AUTH0_DOMAIN: env.AUTH0_DOMAIN || settings.auth0.domain,
    pageUrl: isDev ? DEV_URL : `${APP_ORIGIN}/index.html`,
    windowArguments: logLevel ? [LOG_LEVEL_ARGUMENT + logLevel] : [],
    logRequests: env.VIMA_LOG_API === '1',
  };
}

/** The built interface stands beside the built host. */
export const DIST_DIR = path.resolve(fileURLToPath(new URL('../web', import.meta.url)));
