import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { publicRootCertificates } from './scripts/publicRootCertificates.mjs';

// Every test file loads its modules anew, and some of these libraries consist of hundreds of small files: each is made into
// one before the first test. Whatever uses React is among them, so that there is only one React.
const optimizer = {
  enabled: true,
  include: [
    '@auth0/auth0-spa-js',
    '@react-navigation/native',
    '@sentry/browser',
    '@testing-library/react',
    'axios',
    'date-fns',
    'fake-indexeddb',
    'fake-indexeddb/auto',
    'react',
    'react-dom',
    'react-dom/client',
    'react-native-web',
    'react/jsx-dev-runtime',
    'react/jsx-runtime',
    'zustand',
    'zustand/react/shallow',
    'zustand/shallow',
    'zustand/vanilla',
  ],
};

/** Largest files first, as always, but for one that is small and takes a minute: everybody would wait for it at the end. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLongest = ({ moduleId }: TestSpecification) => moduleId.endsWith('/sync/twoDevices.test.ts');
    const sorted = await super.sort(files);
    return [...sorted.filter(isLongest), ...sorted.filter((file) => !isLongest(file))];
  }
}

export default defineConfig({
  define: {
    __DEV__: 'false',
    __PACKAGED__: 'false',
    __PUBLIC_ROOT_CERTIFICATES__: JSON.stringify(publicRootCertificates()),
  },
  resolve: {
    mainFields: ['module', 'main'],
    alias: [{ find: /^react-native$/, replacement: 'react-native-web' }],
    extensions: ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'],
  },
  test: {
    include: [
      'src/**/*.test.{ts,tsx}',
      'host/**/*.test.ts',
      'practice-server/**/*.test.ts',
      'tests/support/**/*.test.ts',
    ],
    environment: 'node',
    setupFiles: ['tests/support/waitPatiently.ts', 'tests/support/heedComplaints.ts'],
    // A file waits for a fifth of its time: for its modules, an answer, a moment to pass.
    maxWorkers: availableParallelism() + 1,
    server: { deps: { inline: [/react-native/, /@react-navigation/] } },
    sequence: { sequencer: LongestFirst },
    deps: { optimizer: { ssr: optimizer, client: optimizer } },
    // A line that is written while a file ends would fail the run.
    disableConsoleIntercept: true,
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 60_000 } },
  },
});
