// `npm run package`: makes a Debian package in dist/, which brings all that the application takes but the browser engine.
// VIMA_SETTINGS names the settings of the environment that it is for.
// --unpacked DIR  lays out there what the package would hold, and makes none

import './requireNode.mjs';
import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { install } from './install.mjs';
import { inTurn } from './inTurn.mjs';
import { readSettings } from './readSettings.mjs';

process.chdir(resolve(import.meta.dirname, '..'));
const { unpacked } = parseArgs({ options: { unpacked: { type: 'string' } } }).values;
const { name, productName, version, description } = JSON.parse(readFileSync('package.json', 'utf8'));
const PROGRAM = `/opt/${name}`;
/** What the host loads when it runs, and what that loads. */
const MODULES = [
  'ws',
  'nspell',
  'is-buffer',
  'dictionary-en',
  'better-sqlite3-multiple-ciphers/build/Release/better_sqlite3.node',
  'better-sqlite3-multiple-ciphers/LICENSE',
];
const STARTER = `#!/bin/sh
here=$(dirname "$(readlink -f "$0")")
exec "$here/node" "$here/host/main.js" "$@"
`;
const MENU_ENTRY = `[Desktop Entry]
Type=Application
Name=${productName}
Comment=${description}
Exec=${PROGRAM}/${name}
Icon=${name}
Categories=Office;
`;
/** Under Wayland the engine names its window after the page that it starts with, and the desktop looks for that entry. */
const WAYLAND_NAME = 'chrome-bundle.localhost__.host_start_1-Default';

if (!process.env.VIMA_SETTINGS) {
  console.error('A package is made for a real environment: name the file of its settings in VIMA_SETTINGS.');
  process.exit(1);
}
readSettings(process.env.VIMA_SETTINGS);
if (!unpacked) {
  if (process.config.variables.node_shared) {
    console.error(
      'Most of this Node.js lies in a library of the system. Take one from nodejs.org for the package.',
    );
    process.exit(1);
  }
  await inTurn(install);
}
const root = unpacked ?? mkdtempSync(join(tmpdir(), `${name}-`));
layOut(join(root, PROGRAM));
if (!unpacked) pack();

function layOut(program) {
  execFileSync(process.execPath, ['scripts/build.mjs', '--out', program], { stdio: 'inherit' });
  for (const path of MODULES) {
    cpSync(join('node_modules', path), join(program, 'node_modules', path), { recursive: true });
  }
  const node = dirname(dirname(process.execPath));
  const license = ['LICENSE', 'share/doc/nodejs/LICENSE'].map((file) => join(node, file)).find(existsSync);
  if (license) cpSync(license, join(program, 'node.LICENSE'));
  cpSync(process.execPath, join(program, 'node'));
  writeFileSync(join(program, name), STARTER, { mode: 0o755 });
  const share = join(root, 'usr/share');
  cpSync('src/ground/theme/mark.svg', join(share, `icons/hicolor/scalable/apps/${name}.svg`));
  mkdirSync(join(share, 'applications'), { recursive: true });
  writeFileSync(join(share, `applications/${name}.desktop`), `${MENU_ENTRY}StartupWMClass=${name}\n`);
  writeFileSync(join(share, `applications/${WAYLAND_NAME}.desktop`), `${MENU_ENTRY}NoDisplay=true\n`);
}

function pack() {
  const architecture = execFileSync('dpkg', ['--print-architecture'], { encoding: 'utf8' }).trim();
  // A package of the same version would never replace the one before.
  const builtAt = new Date().toISOString().replace(/\D/g, '').slice(0, 14);
  // What was compiled here may need it.
  const { glibcVersionRuntime: libc } = process.report.getReport().header;
  const kilobytes = Number.parseInt(execFileSync('du', ['-sk', '--apparent-size', root]), 10);
  const control = `Package: ${name}
Version: ${version}+${builtAt}
Architecture: ${architecture}
Maintainer: Brevan
Installed-Size: ${kilobytes}
Depends: google-chrome-stable | chromium, libsecret-tools, libglib2.0-bin, libc6 (>= ${libc})
Description: ${description}
`;
  mkdirSync(join(root, 'DEBIAN'));
  writeFileSync(join(root, 'DEBIAN/control'), control);
  // Whoever builds may keep their own files from others.
  execFileSync('chmod', ['-R', 'u=rwX,go=rX', root]);
  mkdirSync('dist', { recursive: true });
  execFileSync('dpkg-deb', ['--root-owner-group', '--build', root, 'dist'], { stdio: 'inherit' });
  rmSync(root, { recursive: true });
}
