/** Whether the host runs under end-to-end tests. */
export function isLumaroInE2E(): boolean {
  return Boolean(process.env.LUMARO_IN_E2E_TESTS);
}

let packagedVersion: string | undefined;

/** Called at the very start of a packaged product, with its version: three numbers with dots between them. */
export function setPackagedVersion(version: string): void {
  if (!/^\d+\.\d+\.\d+$/.test(version)) {
    throw new Error(`Product version "${version}" must be three numbers, such as 3.4.1`);
  }
  packagedVersion = version;
}

/** Whether this is an installed product, not one that runs from its sources. */
export function isPackaged(): boolean {
  return packagedVersion !== undefined;
}

/** The product's version; "99.9.9" when it runs from its sources or under end-to-end tests. */
export function getLumaroVersion(): string {
  return packagedVersion === undefined || isLumaroInE2E() ? "99.9.9" : packagedVersion;
}
