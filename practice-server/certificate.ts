// The certificate of the practice server. It is made at the first start and kept, so that unpackaged
// builds of the application can accept exactly this one.

import { createPublicKey, generateKeyPair, randomUUID } from 'node:crypto';
import { link, mkdir, readFile, unlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { generate } from 'selfsigned';

export interface Certificate {
  cert: string;
  key: string;
}

const YEARS_VALID = 10;

export async function loadCertificate(folder: string): Promise<Certificate> {
  await mkdir(folder, { recursive: true });
  // The key comes first because the certificate is made from it. If only cert.pem is missing, a
  // new certificate is made for the key that was kept.
  const key = await readOrMake(join(folder, 'key.pem'), makeKey);
  const cert = await readOrMake(join(folder, 'cert.pem'), () => makeCertificate(key));
  return { cert, key };
}

/** Several servers may start at once: the first file in place counts for all of them. */
async function readOrMake(path: string, make: () => Promise<string>): Promise<string> {
  // A missing file gives undefined and leads on to making one. Other errors, such as a lack of
  // permission, are thrown, so that they don't pass for a first start.
  const existing = await readFile(path, 'utf8').catch(ignoring('ENOENT'));
  if (existing) return existing;
  // The random suffix gives each server that starts at the same time a file of its own, so none
  // can read a half-written key under the final name.
  const temporaryPath = `${path}.${randomUUID()}`;
  await writeFile(temporaryPath, await make(), { mode: 0o600 });
  // A link fails with EEXIST when another server was first, where a rename would replace that
  // server's file.
  await link(temporaryPath, path).catch(ignoring('EEXIST'));
  await unlink(temporaryPath);
  // Read back rather than returned from memory: a server that came second has to use the first
  // one's file, not what it made itself.
  return readFile(path, 'utf8');
}

const ignoring = (code: string) => (error: NodeJS.ErrnoException) => {
  if (error.code !== code) throw error;
};

async function makeKey(): Promise<string> {
  const { privateKey } = await promisify(generateKeyPair)('rsa', { modulusLength: 2048 });
  return privateKey.export({ type: 'pkcs8', format: 'pem' }).toString();
}

async function makeCertificate(privateKey: string): Promise<string> {
  const publicKey = createPublicKey(privateKey).export({ type: 'spki', format: 'pem' }).toString();
  const notAfterDate = new Date();
  notAfterDate.setFullYear(notAfterDate.getFullYear() + YEARS_VALID);
  const { cert } = await generate([{ name: 'commonName', value: 'localhost' }], {
    keyPair: { privateKey, publicKey },
    algorithm: 'sha256',
    notAfterDate,
    extensions: [
      { name: 'basicConstraints', cA: false },
      { name: 'keyUsage', digitalSignature: true, keyEncipherment: true },
      { name: 'extKeyUsage', serverAuth: true },
      {
        name: 'subjectAltName',
        altNames: [
          { type: 2, value: 'localhost' },
          { type: 7, ip: '127.0.0.1' },
        ],
      },
    ],
  });
  return cert;
}
