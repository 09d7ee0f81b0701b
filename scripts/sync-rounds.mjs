// Runs long random rounds of two devices and a server: `node scripts/sync-rounds.mjs [rounds] [steps] [first seed]`.
// A failed round prints its seed, which brings the same changes back; with DEVICE_SOURCE_MAPS=1 its errors name files and lines.

import { importTypeScript } from './importTypeScript.mjs';

const { runRounds } = await importTypeScript('tests/syncDevices/rounds.ts', 'sync-rounds.mjs');
process.exit((await runRounds(process.argv.slice(2))) ? 0 : 1);
