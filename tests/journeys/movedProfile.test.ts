// A clinician's data folder is copied to a new machine, whose keyring doesn't hold the key that sealed its secrets. The
// keyring is a folder here: the application reaches any through the same tool.

import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { signInWithPin } from '../support/practiceUser';
import { startJourneyPerTest } from '../support/window/journey';

const journey = await startJourneyPerTest();

/** The tool and the entries of a machine's keyring. */
function makeKeyring() {
  const dir = mkdtempSync(join(tmpdir(), 'vima-keyring-'));
  onTestFinished(() => rmSync(dir, { recursive: true, force: true }));
  const tool = `#!/bin/sh
for entry; do :; done
case $1 in
  store) cat > "${dir}/$entry" ;;
  lookup) [ -f "${dir}/$entry" ] && cat "${dir}/$entry" ;;
esac`;
  writeFileSync(join(dir, 'secret-tool'), tool, { mode: 0o755 });
  return {
    env: { PATH: dir + delimiter + process.env.PATH },
    keys: () => readdirSync(dir).filter((name) => name !== 'secret-tool'),
  };
}

test('on a new machine its owner signs in again, and works on', async () => {
  const old = makeKeyring();
  const first = await journey.launch(old.env);
  await signInWithPin(first, 'Ada Moss');
  expect(old.keys()).toHaveLength(1);
  await first.close();

  const keyring = makeKeyring();
  const app = await journey.launch(keyring.env);
  await signInWithPin(app, 'Ada Moss');
  expect(keyring.keys()).toHaveLength(1);
});
