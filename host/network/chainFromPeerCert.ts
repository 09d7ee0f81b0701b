// Lists the certificate chain that a peer presented, leaf first. The connection links certificates by the
// issuer's name alone; here every link is a verified signature of a certificate authority, so that a
// genuine certificate served beside a forged leaf never passes for its issuer.

import { createHash, X509Certificate } from 'node:crypto';
import type { DetailedPeerCertificate } from 'node:tls';
import type { TlsChainEntry } from '../contract';

/** As the connection reports it: a self-signed certificate is its own issuer. */
export type PeerCertificate = Pick<DetailedPeerCertificate, 'subject' | 'raw'> & {
  issuerCertificate?: PeerCertificate;
};

export function chainFromPeerCert(
  peer: PeerCertificate | null | undefined,
  signedBy: (certificate: PeerCertificate, issuer: PeerCertificate) => boolean = isSignedByAuthority,
): TlsChainEntry[] {
  const chain: TlsChainEntry[] = [];
  const seen = new Set<string>();
  let certificate = peer;
  while (certificate?.raw) {
    const sha256 = createHash('sha256').update(certificate.raw).digest('hex');
    if (seen.has(sha256)) break;
    seen.add(sha256);
    chain.push({ subject: subjectOf(certificate), sha256 });
    const issuer: PeerCertificate | undefined = certificate.issuerCertificate;
    if (issuer && issuer !== certificate && !signedBy(certificate, issuer)) break;
    certificate = issuer;
  }
  return chain;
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
