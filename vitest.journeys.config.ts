import { defineConfig } from 'vitest/config';

// Journeys drive the real window against the practice server: few at a time, with patience. What hangs is noticed by the
// step that waits for it, after a minute; a whole journey of many steps may take long on a busy machine.
export default defineConfig({
  test: {
    include: ['tests/journeys/**/*.test.ts'],
    environment: 'node',
    maxWorkers: 4,
    // All that they share is the test driver: loading it takes a second and more.
    isolate: false,
    testTimeout: 600_000,
    hookTimeout: 600_000,
    expect: { poll: { timeout: 60_000 } },
  },
});
