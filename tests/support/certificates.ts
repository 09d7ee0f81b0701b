// Certificates and https servers made on the spot, for tests of trust and of uploads.

import { createPublicKey } from 'node:crypto';
import * as https from 'node:https';
import type { AddressInfo } from 'node:net';
import { generate } from 'selfsigned';

/**
 * Generates key pairs with certificates and serves them over https on the loopback address. What
 * makeCertificate returns can be passed back to it, as the issuer of the next certificate or as
 * the key to certify again. A finished chain then goes to startHttpsServer, leaf first.
 */
export interface Certificate {
  cert: string;
  key: string;
}

/** Signed by the issuer, or by itself without one. */
export async function makeCertificate(options: {
  commonName?: string;
  organization?: string;
  isAuthority?: boolean;
  issuer?: Certificate;
  /** Another certificate for the same key. */
  keyOf?: Certificate;
}): Promise<Certificate> {
  const { commonName, organization, isAuthority = false, issuer, keyOf } = options;
  const subject = [
    ...(commonName ? [{ name: 'commonName', value: commonName }] : []),
    ...(organization ? [{ name: 'organizationName', value: organization }] : []),
  ];
  // createPublicKey accepts a private key and derives its public half, so the other certificate's
  // key is all that is needed here.
  const publicKey = keyOf && createPublicKey(keyOf.key);
  // With neither name given, the subject holds the country alone. A reused key decides the key
  // type, so that an RSA pair is not treated as an elliptic curve one.
  const made = await generate(subject.length > 0 ? subject : [{ name: 'countryName', value: 'US' }], {
    keyType: publicKey?.asymmetricKeyType === 'rsa' ? 'rsa' : 'ec',
    algorithm: 'sha256',
    extensions: [
      { name: 'basicConstraints', cA: isAuthority, critical: true },
      {
        name: 'subjectAltName',
        altNames: [
          { type: 2, value: 'localhost' },
          { type: 7, ip: '127.0.0.1' },
        ],
      },
    ],
    ...(publicKey && {
      keyPair: {
        privateKey: keyOf.key,
        publicKey: publicKey.export({ type: 'spki', format: 'pem' }).toString(),
      },
    }),
    ...(issuer && { ca: { cert: issuer.cert, key: issuer.key } }),
  });
  return { cert: made.cert, key: made.private };
}

/** Presents the leaf with the further certificates, in that order. */
export async function startHttpsServer(
  chain: [leaf: Certificate, ...above: Certificate[]],
  listener: Parameters<typeof https.createServer>[1],
): Promise<{ port: number; close(): void }> {
  const server = https.createServer(
    { key: chain[0].key, cert: chain.map(({ cert }) => cert).join('\n') },
    listener,
  );
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    port: (server.address() as AddressInfo).port,
    close() {
      // close() alone would let open connections run on.
      server.closeAllConnections();
      server.close();
    },
  };
}
