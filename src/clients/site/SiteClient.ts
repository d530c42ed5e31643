import { request, requestJson } from "#clients/request/requestJson.ts";
import type { Send } from "#clients/request/Send.ts";
import { Guid } from "#core/ids/Guid.ts";
import type {
  CoordinateDto,
  FeatureCollection,
  GisLayerOptions,
  GisLayerRecord,
  LayerDescription,
  PhotoRecord,
  PinRecord,
  PlaceRecord,
  ProjectBoundaryDto,
  SnapshotOptions,
  WeatherOptions,
} from "./siteRecords.ts";

/** What the map service knows of the sites of projects, and of places on the earth. */
export class SiteClient {
  private readonly send: Send;

  constructor(send: Send) {
    this.send = send;
  }

  /** `undefined` when the project has none. */
  getProjectBoundary(daxelId: string, signal?: AbortSignal): Promise<ProjectBoundaryDto | undefined> {
    return this.get(`${toRoot(daxelId)}/boundary`, signal);
  }

  /** Returns the boundary as it is saved. */
  setProjectBoundary(daxelId: string, boundary: ProjectBoundaryDto, signal?: AbortSignal): Promise<ProjectBoundaryDto> {
    const options = { method: "POST", json: boundary, signal } as const;
    return requestJson(this.send, "mapService", `${toRoot(daxelId)}/boundary`, options);
  }

  deleteProjectBoundary(daxelId: string): Promise<void> {
    return requestJson(this.send, "mapService", `${toRoot(daxelId)}/boundary`, { method: "DELETE" });
  }

  async getLayers(daxelId: string, signal?: AbortSignal): Promise<readonly LayerDescription[]> {
    return (await this.get<{ layers: LayerDescription[] }>(`${toRoot(daxelId)}/layers`, signal)).layers;
  }

  async getPins(daxelId: string, layerId: string, signal?: AbortSignal): Promise<readonly PinRecord[]> {
    const path = `${toRoot(daxelId)}/layers/${encodeURIComponent(layerId)}/pins`;
    return (await this.get<{ pins: PinRecord[] }>(path, signal)).pins;
  }

  async getPhotos(daxelId: string, signal?: AbortSignal): Promise<readonly PhotoRecord[]> {
    return (await this.get<{ photos: PhotoRecord[] }>(`${toRoot(daxelId)}/photos`, signal)).photos;
  }

  /** `name` says what kind of weather, such as "radar". */
  getWeather(daxelId: string, name: string, signal?: AbortSignal): Promise<WeatherOptions> {
    return this.get(`${toRoot(daxelId)}/weather/${encodeURIComponent(name)}`, signal);
  }

  async getGisLayers(daxelId: string, signal?: AbortSignal): Promise<readonly GisLayerRecord[]> {
    return (await this.get<{ layers: GisLayerRecord[] }>(`${toRoot(daxelId)}/gis`, signal)).layers;
  }

  /** `undefined` when the project has none. */
  getGisLayerData(daxelId: string, signal?: AbortSignal): Promise<FeatureCollection | undefined> {
    return this.get(`${toRoot(daxelId)}/gis/data`, signal);
  }

  /** How the geographic data are drawn. */
  getGisLayerOptions(daxelId: string, signal?: AbortSignal): Promise<GisLayerOptions> {
    return this.get(`${toRoot(daxelId)}/gis/options`, signal);
  }

  /** The name of the place nearest to a point; "" where there is none. */
  async getAddress({ longitude, latitude }: CoordinateDto, signal?: AbortSignal): Promise<string> {
    const query = new URLSearchParams({ longitude: String(longitude), latitude: String(latitude) });
    const path = `${toRoot(Guid.empty)}/address?${query}`;
    return (await this.get<{ localName: string }>(path, signal)).localName;
  }

  /** Returns a still picture of the map around a place. */
  async getLocationSnapshot(
    { longitude, latitude }: CoordinateDto,
    options: SnapshotOptions,
    signal?: AbortSignal,
  ): Promise<Blob> {
    const query = new URLSearchParams();
    for (const [name, value] of Object.entries({ longitude, latitude, ...options })) query.set(name, String(value));
    const path = `${toRoot(Guid.empty)}/snapshot?${query}`;
    return (await request(this.send, "mapService", path, { accept: "image/*", signal })).blob();
  }

  /** Places whose name begins with a text. */
  async searchPlaces(text: string, signal?: AbortSignal): Promise<readonly PlaceRecord[]> {
    const path = `/places?${new URLSearchParams({ $search: text })}`;
    return (await this.get<{ places: PlaceRecord[] }>(path, signal)).places;
  }

  private get<T>(path: string, signal?: AbortSignal): Promise<T> {
    return requestJson(this.send, "mapService", path, { signal });
  }
}

/** The address of a picture of the map service, which anybody may read. */
export function getSiteImageUrl(mapService: string, imageId: string): string {
  return `${mapService}/images/${encodeURIComponent(imageId)}`;
}

function toRoot(daxelId: string): string {
  return `/daxels/${encodeURIComponent(daxelId)}`;
}
