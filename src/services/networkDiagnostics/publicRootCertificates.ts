// The publicly trusted root certificates of TLS servers. A chain that holds none of them was signed by somebody on the
// way. The build takes them from Node's own list.

interface RootCertificate {
  readonly name: string;
  /** Of the DER encoding, in lower-case hexadecimal digits. */
  readonly sha256: string;
}

declare const __PUBLIC_ROOT_CERTIFICATES__: readonly RootCertificate[];

export const PUBLIC_ROOT_CA_FINGERPRINTS: ReadonlySet<string> = new Set(
  __PUBLIC_ROOT_CERTIFICATES__.map(({ sha256 }) => sha256),
);
