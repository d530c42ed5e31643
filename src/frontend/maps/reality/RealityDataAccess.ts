/** Reality data as their service lists them. */
export interface RealityDataRecord {
  readonly id: string;
  /** The path of the document to begin reading with. */
  readonly rootDocument?: string;
  /** One of `DefaultSupportedTypes`. */
  readonly type?: string;
  /** Returns the address of a file among the data, signed for a while. */
  getBlobUrl(accessToken: string, path: string): Promise<URL>;
}

/** Asks the service that keeps reality data of projects. */
export interface RealityDataAccess {
  getRealityData(accessToken: string, daxelId: string | undefined, id: string): Promise<RealityDataRecord>;
  /** Returns the address under which the service knows the data. */
  getRealityDataUrl(daxelId: string | undefined, id: string): Promise<string>;
}
