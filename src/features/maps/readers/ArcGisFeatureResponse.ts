import { isRecord } from "#core/json/isRecord.ts";
import { HttpResponseError } from "#frontend/services/request.ts";
import { FeatureCollectionPBuffer } from "./EsriPbf.ts";

/** What the query operation takes as `f`. */
export const arcgisFeatureFormats = { json: "json", pbf: "pbf" } as const;
export type ArcGisFeatureFormat = (typeof arcgisFeatureFormats)[keyof typeof arcgisFeatureFormats];

/** In metres of EPSG:3857. */
export interface ArcGisExtent {
  readonly xmin: number;
  readonly ymin: number;
  readonly xmax: number;
  readonly ymax: number;
}

export type ArcGisResponseData = (
  | { readonly format: "pbf"; readonly data: FeatureCollectionPBuffer }
  | { readonly format: "json"; readonly data: Readonly<Record<string, unknown>> }
) & {
  /** Whether there are more features than one answer may have. */
  readonly exceedTransferLimit?: boolean;
};

/** The answer to a query of features, which may still be on its way. */
export class ArcGisFeatureResponse {
  readonly format: ArcGisFeatureFormat;
  /** What was asked for. */
  readonly envelope: ArcGisExtent | undefined;
  private readonly response: Promise<Response | undefined>;

  constructor(format: ArcGisFeatureFormat, response: Promise<Response | undefined>, envelope?: ArcGisExtent) {
    this.format = format;
    this.response = response;
    this.envelope = envelope;
    // It may fail before anybody reads it.
    response.catch(() => {});
  }

  /** Returns why there are no data. */
  async getFailure(): Promise<Error> {
    try {
      const response = await this.response;
      return response?.ok ? new Error("The answer has no features") : new HttpResponseError(response?.status ?? 0, "");
    } catch (error) {
      return error instanceof Error ? error : new Error(String(error));
    }
  }

  /** Resolves to `undefined` for all but a good answer. */
  async getResponseData(): Promise<ArcGisResponseData | undefined> {
    try {
      const response = await this.response;
      if (response?.status !== 200) return undefined;
      if (this.format === arcgisFeatureFormats.pbf) {
        const bytes = new Uint8Array(await response.arrayBuffer());
        if (bytes.length === 0) return undefined;
        const data = FeatureCollectionPBuffer.deserialize(bytes);
        // A page, say, of a proxy.
        if (!data.queryResult) return undefined;
        return { format: "pbf", data, ...readLimit(data.queryResult?.featureResult?.exceededTransferLimit) };
      }
      const data: unknown = await response.json();
      if (!isRecord(data) || isRecord(data.error)) return undefined;
      return { format: "json", data, ...readLimit(data.exceededTransferLimit) };
    } catch {
      return undefined;
    }
  }
}

function readLimit(exceeded: unknown): { exceedTransferLimit?: boolean } {
  return typeof exceeded === "boolean" ? { exceedTransferLimit: exceeded } : {};
}
