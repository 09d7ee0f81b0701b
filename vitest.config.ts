import { defineConfig } from 'vitest/config';
import { publicRootCertificates } from './scripts/publicRootCertificates.mjs';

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
    setupFiles: ['tests/support/waitPatiently.ts'],
    server: { deps: { inline: [/react-native/, /@react-navigation/] } },
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 60_000 } },
  },
});
