// What only a run from the source tree may do: use the local practice server, whose certificate nobody has
// signed (exactly that one is accepted), let tests drive the window, and save a picture of it. An installed
// build never comes here.

import { createHash, X509Certificate } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { engineSwitches } from './framework';
import type { BrowserWindow } from './framework/types';
import type { LocalServer } from './network/tlsProbe';

const CERTIFICATE_FILE = '.cache/practice/cert.pem';
/** The address that the practice settings name. */
const PRACTICE_ADDRESS = 'localhost:8443';
const PRACTICE_PORT = 8443;
/** By then the first screen has drawn itself. */
const PICTURE_DELAY_MS = 3000;

/** The local practice server, as the network check has to know it; null where none has ever run. */
export function practiceServer(env: NodeJS.ProcessEnv): LocalServer | null {
  const file = env.VIMA_PRACTICE_CERTIFICATE || CERTIFICATE_FILE;
  if (!fs.existsSync(file)) return null;
  const certificate = new X509Certificate(fs.readFileSync(file));
  return { host: PRACTICE_ADDRESS, port: Number(env.VIMA_PRACTICE_PORT) || PRACTICE_PORT, certificate };
}

export function applyDevelopmentSwitches(env: NodeJS.ProcessEnv): void {
  const { arguments: switches, resolverRules } = engineSwitches;
  const practice = practiceServer(env);
  if (practice) {
    switches.push(`--ignore-certificate-errors-spki-list=${publicKeyDigest(practice.certificate)}`);
  }
  // Several practice servers can run at once, each on a port of its own.
  if (env.VIMA_PRACTICE_PORT) {
    resolverRules.push(`MAP ${PRACTICE_ADDRESS} 127.0.0.1:${env.VIMA_PRACTICE_PORT}`);
  }
  if (env.VIMA_DEBUG_PORT) switches.push(`--remote-debugging-port=${env.VIMA_DEBUG_PORT}`);
}

/** For a machine without a display: the only way to see the window there. */
export function savePictureOf(window: BrowserWindow, env: NodeJS.ProcessEnv): void {
  const file = env.VIMA_PICTURE;
  if (!file) return;
  const save = async () => {
    const picture = await window.webContents.capturePage();
    fs.mkdirSync(path.dirname(file), { recursive: true });
    fs.writeFileSync(file, picture.toPNG());
    console.log(`The window is open; its picture is in ${file}.`);
  };
  window.webContents.once('did-finish-load', () => {
    setTimeout(() => save().catch((error) => console.error('[picture]', error)), PICTURE_DELAY_MS);
  });
}

function publicKeyDigest(certificate: X509Certificate): string {
  const key = certificate.publicKey.export({ type: 'spki', format: 'der' });
  return createHash('sha256').update(key).digest('base64');
}
