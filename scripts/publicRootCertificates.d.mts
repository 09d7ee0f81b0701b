export interface RootCertificate {
  readonly name: string;
  /** Of the DER encoding, in lower-case hexadecimal digits. */
  readonly sha256: string;
}

export function publicRootCertificates(): RootCertificate[];
