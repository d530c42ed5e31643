/** Whether the host runs under end-to-end tests. */
export function isLumaroInE2E(): boolean {
  return Boolean(process.env.LUMARO_IN_E2E_TESTS);
}

/** What a packaged product says of itself. */
export interface PackagedBuild {
  /** Three numbers with dots between them. */
  readonly version: string;
  /** Tells builds of one version apart. */
  readonly buildId?: string;
  readonly isPrerelease?: boolean;
}

let packagedBuild: PackagedBuild | undefined;

/** Called at the very start of a packaged product. */
export function setPackagedBuild(build: PackagedBuild): void {
  const { version } = build;
  if (!/^\d+\.\d+\.\d+$/.test(version)) {
    throw new Error(`Product version "${version}" must be three numbers, such as 3.4.1`);
  }
  packagedBuild = build;
}

/** Whether this is an installed product, not one that runs from its sources. */
export function isPackaged(): boolean {
  return packagedBuild !== undefined;
}

/** The product's version; "99.9.9" when it runs from its sources or under end-to-end tests. */
export function getLumaroVersion(): string {
  return packagedBuild === undefined || isLumaroInE2E() ? "99.9.9" : packagedBuild.version;
}

export function getBuildId(): string {
  return packagedBuild?.buildId ?? getLumaroVersion();
}

/** Whether this build is for trying what comes next. */
export function isPrerelease(): boolean {
  return packagedBuild?.isPrerelease === true;
}
