// Lists the certificate chain that a peer presented, leaf first. The connection links certificates by the
// issuer's name alone; here every link is a verified signature of a certificate authority, so that a
// genuine certificate served beside a forged leaf never passes for its issuer. For old devices, many servers send a public
// root as an older one has signed it; the root itself is listed then, and the chain ends there.

import { createHash, X509Certificate } from 'node:crypto';
import { type DetailedPeerCertificate, rootCertificates } from 'node:tls';
import type { TlsChainEntry } from '../contract';

/** As the connection reports it: a self-signed certificate is its own issuer. */
export type PeerCertificate = Pick<DetailedPeerCertificate, 'subject' | 'raw'> & {
  issuerCertificate?: PeerCertificate;
};

export function chainFromPeerCert(
  peer: PeerCertificate | null | undefined,
  signedBy: (certificate: PeerCertificate, issuer: PeerCertificate) => boolean = isSignedByAuthority,
  publicRoots: readonly string[] = rootCertificates,
): TlsChainEntry[] {
  const chain: TlsChainEntry[] = [];
  const seen = new Set<string>();
  let certificate = peer;
  while (certificate?.raw) {
    const root = findRoot(certificate.raw, publicRoots);
    const sha256 = createHash('sha256')
      .update(root?.raw ?? certificate.raw)
      .digest('hex');
    if (seen.has(sha256)) break;
    seen.add(sha256);
    chain.push({ subject: subjectOf(certificate), sha256 });
    if (root) break;
    const issuer: PeerCertificate | undefined = certificate.issuerCertificate;
    if (issuer && issuer !== certificate && !signedBy(certificate, issuer)) break;
    certificate = issuer;
  }
  return chain;
}

const rootsByName = new WeakMap<readonly string[], Map<string, X509Certificate[]>>();

/** The root of that name and that very key: what the key has signed, the root has signed. */
function findRoot(raw: Buffer, publicRoots: readonly string[]): X509Certificate | undefined {
  try {
    const certificate = new X509Certificate(raw);
    const namesakes = byName(publicRoots).get(certificate.subject) ?? [];
    return namesakes.find(({ publicKey }) => publicKey.equals(certificate.publicKey));
  } catch {
    return undefined;
  }
}

function byName(publicRoots: readonly string[]): Map<string, X509Certificate[]> {
  const known = rootsByName.get(publicRoots);
  if (known) return known;
  const roots = new Map<string, X509Certificate[]>();
  for (const pem of publicRoots) {
    const root = new X509Certificate(pem);
    roots.set(root.subject, [...(roots.get(root.subject) ?? []), root]);
  }
  rootsByName.set(publicRoots, roots);
  return roots;
}

function isSignedByAuthority(certificate: PeerCertificate, issuer: PeerCertificate): boolean {
  try {
    const authority = new X509Certificate(issuer.raw);
    return authority.ca && new X509Certificate(certificate.raw).verify(authority.publicKey);
  } catch {
    return false;
  }
}

/** A subject may carry a name twice; the first one stands for it. */
function subjectOf({ subject }: PeerCertificate): string {
  return [subject?.CN].flat()[0] || [subject?.O].flat()[0] || '(unknown)';
}
