// What apps in the page import from "@lumaro/host" to read and change projects, and to reckon with places on the earth.
export { ProjectsClient } from "#clients/provisioning/ProjectsClient.ts";
export { ProvisioningClient, type TemplateQuery } from "#clients/provisioning/ProvisioningClient.ts";
export {
  type CopyConfiguration,
  CopyMode,
  type CopyStatus,
  type CreateDaxelRequest,
  daxelSubClass,
  isProvisionComplete,
  type Owner,
  type ProjectRecord,
  type ProjectUpdate,
  type ProvisionStarted,
  type ProvisionStatus,
  type ReprovisionRequest,
  type SelectedCrs,
  type Template,
} from "#clients/provisioning/provisioningRecords.ts";
export { SiteClient } from "#clients/site/SiteClient.ts";
export type { PhotoRecord, PinRecord, ProjectBoundaryDto, SheetRecord } from "#clients/site/siteRecords.ts";
export {
  BoundingBox,
  calculateCoordinateBoundingBox,
  getCoordinateCenter,
  getShapeCenterCoordinate,
} from "./geo/BoundingBox.ts";
export { Coordinate } from "./geo/Coordinate.ts";
export {
  type CameraBounds,
  calculateViewportBoundingBoxDistances,
  focusBoundingBoxOnPosition,
  type InitialView,
  isInViewport,
  normalizeViewportBoundingBox,
} from "./geo/camera.ts";
export { calculateCoordinateAngle, calculateCoordinateDistance, metersToDegrees } from "./geo/distances.ts";
export { getLongitudeRange } from "./geo/longitudes.ts";
export { ProjectBoundary } from "./geo/ProjectBoundary.ts";
export { parseLatLong } from "./geo/parseLatLong.ts";
export type { AdditionalStep, NewProjectOptions } from "./projects/NewProjectDialog.tsx";
export * from "./queries/useChanges.ts";
export * from "./queries/useQueries.ts";
export type { SiteMapCommands } from "./sitemap/GeoIndexingServiceMap.tsx";
export type { CustomMapEvents, PinLayerEventArgs, PopupEventArgs } from "./sitemap/model/CustomMapEvents.ts";
export {
  GeoJsonLayerProvider,
  type LayerProvider,
  LayerProviderType,
  type PhotoPopupOptions,
  PolygonLayerProvider,
  ProjectBoundaryLayerProvider,
  SheetLayerProvider,
  SymbolLayerProvider,
  ThumbnailLayerProvider,
  TileLayerProvider,
  WeatherLayerProvider,
} from "./sitemap/model/LayerProvider.ts";
export type { RequestTransformer, TransformedRequest } from "./sitemap/model/RequestTransformer.ts";
export { ThumbnailPinData } from "./sitemap/model/ThumbnailPinData.ts";
export { PinType } from "./sitemap/pins/MapPin.ts";
