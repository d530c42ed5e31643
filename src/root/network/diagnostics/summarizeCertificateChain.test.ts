import type { DetailedPeerCertificate } from "node:tls";
import { expect, test } from "vitest";
import { getPublicRoots, summarizeCertificateChain } from "./summarizeCertificateChain.ts";

/** A chain of certificates, each signed by the next; the last one names itself as its issuer. */
function createChain(...names: string[]): DetailedPeerCertificate {
  const certificates = names.map((CN) => ({ subject: { CN }, fingerprint256: CN }) as DetailedPeerCertificate);
  for (const [i, certificate] of certificates.entries()) {
    const issuer = certificates[i + 1] ?? certificate;
    Object.assign(certificate, { issuer: issuer.subject, issuerCertificate: issuer });
  }
  return certificates[0];
}

test("a chain is public when any certificate in it is known", () => {
  const [publicRoot] = getPublicRoots().commonNames;
  const crossSigned = createChain("host", publicRoot, "dropped root");
  expect(summarizeCertificateChain(crossSigned, true)).toEqual({
    issuer: publicRoot,
    root: "dropped root",
    isPublicRoot: true,
    trusted: true,
  });
  expect(summarizeCertificateChain(createChain("host", "company"), false, "REFUSED")).toEqual({
    issuer: "company",
    root: "company",
    isPublicRoot: false,
    trusted: false,
    trustError: "REFUSED",
  });
  expect(summarizeCertificateChain({} as DetailedPeerCertificate, false)).toBeUndefined();
});
