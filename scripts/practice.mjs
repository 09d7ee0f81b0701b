// `npm run practice`: builds the practice server and runs it. Arguments go to it unchanged.

import { importTypeScript } from './importTypeScript.mjs';

await importTypeScript('practice-server/main.ts', 'practice/server.mjs');
