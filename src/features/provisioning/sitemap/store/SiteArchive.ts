import type { SiteClient } from "#clients/site/SiteClient.ts";
import type {
  FeatureCollection,
  GisLayerOptions,
  LayerDescription,
  PhotoRecord,
  PinRecord,
  ProjectBoundaryDto,
} from "#clients/site/siteRecords.ts";
import { type RequestTransformer, transformRequest } from "#features/provisioning/sitemap/model/RequestTransformer.ts";

export interface SiteArchiveProps {
  readonly site: SiteClient;
  /** Returns the address of a picture of the map service, by its id. */
  readonly getImageUrl: (imageId: string) => string;
  /** Under this name the answers are kept in the browser: another one for each user. */
  readonly name: string;
  readonly isOnline: () => boolean;
  /** Counts for pictures. */
  readonly transformer?: RequestTransformer;
}

/** Reads from the map service, and keeps each answer for times without a network. */
export class SiteArchive {
  private readonly props: SiteArchiveProps;

  constructor(props: SiteArchiveProps) {
    this.props = props;
  }

  getBoundary(daxelId: string, signal: AbortSignal): Promise<ProjectBoundaryDto | undefined> {
    return this.read(`${daxelId}/boundary`, () => this.props.site.getProjectBoundary(daxelId, signal));
  }

  /** Returns the boundary as it is saved. */
  async saveBoundary(daxelId: string, boundary: ProjectBoundaryDto): Promise<ProjectBoundaryDto> {
    const saved = await this.props.site.setProjectBoundary(daxelId, boundary);
    void this.keep(toAddress(`${daxelId}/boundary`), Response.json({ value: saved }));
    return saved;
  }

  getLayers(daxelId: string, signal: AbortSignal): Promise<readonly LayerDescription[]> {
    return this.read(`${daxelId}/layers`, () => this.props.site.getLayers(daxelId, signal));
  }

  getPins(daxelId: string, layerId: string, signal: AbortSignal): Promise<readonly PinRecord[]> {
    return this.read(`${daxelId}/pins/${layerId}`, () => this.props.site.getPins(daxelId, layerId, signal));
  }

  getPhotos(daxelId: string, signal: AbortSignal): Promise<readonly PhotoRecord[]> {
    return this.read(`${daxelId}/photos`, () => this.props.site.getPhotos(daxelId, signal));
  }

  /** The project's data in GeoJSON; `undefined` when it has none. */
  getGeoJson(daxelId: string, signal: AbortSignal): Promise<FeatureCollection | undefined> {
    return this.read(`${daxelId}/gis`, async () => {
      const layers = await this.props.site.getGisLayers(daxelId, signal);
      const layer = layers.find(({ type }) => type === "geojson");
      return layer && layer.gisInfo.length > 0 ? this.props.site.getGisLayerData(daxelId, signal) : undefined;
    });
  }

  /** How those data are drawn. */
  getGeoJsonOptions(daxelId: string, signal: AbortSignal): Promise<GisLayerOptions> {
    return this.read(`${daxelId}/gis-options`, () => this.props.site.getGisLayerOptions(daxelId, signal));
  }

  /** The address of a picture: of one anywhere, of the text of an SVG, or of an id of the map service. */
  getPictureAddress(picture: string): string {
    return toPictureAddress(picture) ?? this.props.getImageUrl(picture);
  }

  /** The picture is an address, the text of an SVG, or an id of the map service. No token is sent unless the app has one for it. */
  async getPicture(picture: string): Promise<Blob> {
    const address = this.getPictureAddress(picture);
    if (!this.props.isOnline()) {
      const kept = await this.find(address);
      if (kept) return kept.blob();
    }
    const { url, headers } = transformRequest(this.props.transformer, address, "Image") ?? { url: address };
    const answer = await fetch(url, { headers });
    if (!answer.ok) throw new Error(`The picture "${address}" can't be loaded: ${answer.status}`);
    void this.keep(address, answer.clone());
    return answer.blob();
  }

  private async read<T>(path: string, load: () => Promise<T>): Promise<T> {
    const address = toAddress(path);
    if (!this.props.isOnline()) {
      const kept = await this.find(address);
      if (kept) return (await kept.json()).value;
    }
    try {
      const value = await load();
      void this.keep(address, Response.json({ value }));
      return value;
    } catch (error) {
      // The network may be gone before anybody has noticed. What the service refuses is refused.
      const kept = error instanceof TypeError ? await this.find(address) : undefined;
      if (!kept) throw error;
      return (await kept.json()).value;
    }
  }

  private async find(address: string): Promise<Response | undefined> {
    return (await caches.open(this.props.name)).match(address);
  }

  /** Nobody waits for this. Where there is no room, the answer still counts: it is only missing without a network. */
  private async keep(address: string, answer: Response): Promise<void> {
    try {
      await (await caches.open(this.props.name)).put(address, answer);
    } catch {}
  }
}

/** Returns `undefined` for an id of the map service. */
export function toPictureAddress(picture: string): string | undefined {
  if (/^(https?:|data:|blob:|\/)/i.test(picture)) return picture;
  return picture.includes("<svg") ? `data:image/svg+xml,${encodeURIComponent(picture)}` : undefined;
}

/** The browser keeps answers by addresses. Nothing is ever asked there. */
function toAddress(path: string): string {
  return `/site-map/${path.split("/").map(encodeURIComponent).join("/")}`;
}
