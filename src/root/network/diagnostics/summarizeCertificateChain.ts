import { X509Certificate } from "node:crypto";
import { type Certificate, type DetailedPeerCertificate, rootCertificates } from "node:tls";
import type { CertificateSummary } from "./NetworkDiagnosticsReport.ts";

interface PublicRoots {
  /** SHA-256. */
  readonly fingerprints: ReadonlySet<string>;
  readonly commonNames: ReadonlySet<string>;
}

let publicRoots: PublicRoots | undefined;

/** The roots that the runtime brings along. Reading them takes a while, so it happens once. */
export function getPublicRoots(): PublicRoots {
  if (publicRoots) return publicRoots;
  const fingerprints = new Set<string>();
  const commonNames = new Set<string>();
  for (const pem of rootCertificates) {
    const { fingerprint256, subject } = new X509Certificate(pem);
    fingerprints.add(fingerprint256);
    const commonName = /^CN=(.+)$/m.exec(subject)?.[1];
    if (commonName) commonNames.add(commonName);
  }
  publicRoots = { fingerprints, commonNames };
  return publicRoots;
}

/**
 * Who vouches for a host. The whole chain is searched for a public root: servers send cross-signed chains that end
 * at roots which operating systems still trust while the runtime's own list has dropped them.
 */
export function summarizeCertificateChain(
  peer: DetailedPeerCertificate,
  trusted: boolean,
  trustError?: unknown,
): CertificateSummary | undefined {
  const chain = getChain(peer);
  const last = chain.at(-1);
  if (!last) return undefined;
  const { fingerprints, commonNames } = getPublicRoots();
  const isPublicRoot =
    commonNames.has(getCommonName(last.issuer)) ||
    chain.some(
      ({ fingerprint256, subject }) => fingerprints.has(fingerprint256) || commonNames.has(getCommonName(subject)),
    );
  const summary = { issuer: describeName(peer.issuer), root: describeName(last.issuer), isPublicRoot, trusted };
  return trustError ? { ...summary, trustError: String(trustError) } : summary;
}

/** A root names itself as its issuer. */
function getChain(peer: DetailedPeerCertificate): DetailedPeerCertificate[] {
  const chain: DetailedPeerCertificate[] = [];
  const seen = new Set<string>();
  let certificate: DetailedPeerCertificate | undefined = peer;
  while (certificate?.fingerprint256 && !seen.has(certificate.fingerprint256)) {
    chain.push(certificate);
    seen.add(certificate.fingerprint256);
    certificate = certificate.issuerCertificate;
  }
  return chain;
}

/** A name with several common names has them as a list. */
function getCommonName(name: Certificate | undefined): string {
  return first(name?.CN);
}

function describeName(name: Certificate | undefined): string {
  const parts = new Set([first(name?.CN), first(name?.O)]);
  parts.delete("");
  return [...parts].join(", ");
}

function first(value: string | string[] | undefined): string {
  return (Array.isArray(value) ? value[0] : value) ?? "";
}
