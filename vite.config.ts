import { readFileSync } from 'node:fs';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { publicRootCertificates } from './scripts/publicRootCertificates.mjs';

type Settings = typeof import('./settings.json');

/** The maker's file store and website, which the document screens show. */
const FRAMED_DOCUMENTS = ['privacyPolicyUrl', 'termsUrl'] as const;
/** Where a page of the development server reaches the host. */
const HOST_SOURCES = 'http://host.localhost ws://host.localhost ws:';

/** The page's own form of a module comes first. */
const EXTENSIONS = ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'];

// The interface: one page, served by the host over its private scheme.
export default defineConfig({
  plugins: [react(), interfacePage(), memoryEngine()],
  base: './',
  resolve: {
    alias: [{ find: /^react-native$/, replacement: 'react-native-web' }],
    extensions: EXTENSIONS,
  },
  optimizeDeps: { rolldownOptions: { resolve: { extensions: EXTENSIONS } } },
  define: {
    __DEV__: JSON.stringify(process.env.NODE_ENV !== 'production'),
    __PUBLIC_ROOT_CERTIFICATES__: JSON.stringify(publicRootCertificates()),
    // For the development server; a build says what it is for.
    __PACKAGED__: 'false',
    __SETTINGS_OVERRIDES__: readFileSync('practice-server/settings.practice.json', 'utf8'),
    global: 'globalThis',
  },
  build: {
    outDir: 'dist/web',
    emptyOutDir: true,
    target: 'chrome120',
    sourcemap: true,
    license: { fileName: 'licenses.md' },
    assetsInlineLimit: 0,
    // Everything comes from the disk of the same machine.
    chunkSizeWarningLimit: 2500,
    rolldownOptions: {
      output: {
        entryFileNames: 'static/js/[name]-[hash].js',
        chunkFileNames: 'static/js/[name]-[hash].js',
        assetFileNames: 'static/media/[name]-[hash][extname]',
      },
    },
  },
});

/** Fills in the mark, and the two web origins that the page may show in a frame. */
function interfacePage(): Plugin {
  let isServed = false;
  let overrides = '{}';
  return {
    name: 'interface-page',
    configResolved(config) {
      isServed = config.command === 'serve';
      overrides = config.define?.__SETTINGS_OVERRIDES__ ?? overrides;
    },
    transformIndexHtml(html) {
      const page = html
        .replace('%FRAME_SOURCES%', frameSources(JSON.parse(overrides)))
        .replace('%MARK%', readFileSync('src/ground/theme/mark.svg', 'utf8'));
      if (!isServed) return page;
      // The development server puts scripts of its own into the page.
      return page
        .replace("connect-src 'self'", `connect-src 'self' ${HOST_SOURCES}`)
        .replace("script-src 'self'", "script-src 'self' 'unsafe-inline'");
    },
  };
}

/** Puts the compiled module of the in-memory database where its script fetches it. */
function memoryEngine(): Plugin {
  const fileName = 'wasm/sql-wasm-browser.wasm';
  const read = () => readFileSync('node_modules/sql.js/dist/sql-wasm-browser.wasm');
  return {
    name: 'memory-engine',
    configureServer({ middlewares }) {
      middlewares.use(`/${fileName}`, (_request, response) => {
        response.setHeader('content-type', 'application/wasm').end(read());
      });
    },
    generateBundle() {
      this.emitFile({ type: 'asset', fileName, source: read() });
    },
  };
}

function frameSources(overrides: Partial<Settings>): string {
  const settings: Settings = { ...JSON.parse(readFileSync('settings.json', 'utf8')), ...overrides };
  return [...new Set(FRAMED_DOCUMENTS.map((name) => new URL(settings[name]).origin))].join(' ');
}
