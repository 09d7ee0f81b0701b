// The root certificates that public certificate authorities use for TLS servers, from Node's own list. Builds and tests
// hand them to the interface, which can't ask Node.

import { X509Certificate } from 'node:crypto';
import { rootCertificates } from 'node:tls';

export function publicRootCertificates() {
  return rootCertificates.map((pem) => {
    const { subject, fingerprint256 } = new X509Certificate(pem);
    return { name: nameOf(subject), sha256: fingerprint256.replaceAll(':', '').toLowerCase() };
  });
}

function nameOf(subject) {
  const parts = new Map(subject.split('\n').map((line) => line.split(/=(.*)/s, 2)));
  return parts.get('CN') ?? parts.get('OU') ?? parts.get('O') ?? subject;
}
