// Vite plugin for the interface page: fills in the two web origins that the page may show in a frame, and
// lets a page of the development server reach the host.

import { readFileSync } from 'node:fs';

/** The maker's file store and website, which the document screens show. */
const FRAMED_DOCUMENTS = ['privacyPolicyUrl', 'termsUrl'];
const HOST_SOURCES = 'http://host.localhost ws://host.localhost ws:';

export function interfacePage() {
  let isServed = false;
  return {
    name: 'interface-page',
    configResolved(config) {
      isServed = config.command === 'serve';
    },
    transformIndexHtml(html) {
      const page = html.replace('%FRAME_SOURCES%', frameSources());
      if (!isServed) return page;
      // The development server puts scripts of its own into the page.
      return page
        .replace("connect-src 'self'", `connect-src 'self' ${HOST_SOURCES}`)
        .replace("script-src 'self'", "script-src 'self' 'unsafe-inline'");
    },
  };
}

function frameSources() {
  const overrides = process.env.VIMA_SETTINGS ? readJson(process.env.VIMA_SETTINGS) : {};
  const settings = { ...readJson('settings.json'), ...overrides };
  return [...new Set(FRAMED_DOCUMENTS.map((name) => new URL(settings[name]).origin))].join(' ');
}

function readJson(file) {
  return JSON.parse(readFileSync(file, 'utf8'));
}
