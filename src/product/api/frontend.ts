// What apps in the page import from "@lumaro/frontend": open models, views, tools, and the records that they work with.

export * from "#common/api.ts";
export {
  type CatalogContainerProps,
  type CatalogFunctions,
  type CatalogInfo,
  type CatalogManifest,
  type CatalogVersion,
  catalogChannel,
  type NewCatalogContainerArgs,
  type NewCatalogVersionArgs,
  type OpenCatalogArgs,
} from "#common/ipc/CatalogFunctions.ts";
export type { DbBlobRequest } from "#common/query/DbRequest.ts";
export { ColorIndex, NonUniformColor } from "#common/render/ColorIndex.ts";
export { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
export type { GraphicParams } from "#common/render/mesh/DisplayParams.ts";
export { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
export {
  FeatureTable,
  ModelFeature,
  PackedFeature,
  PackedFeatureTable,
  type PackedFeatureWithIndex,
  populateAnimationNodeIds,
} from "#common/render/PackedFeatureTable.ts";
export { createMeshParams, type MeshArgs } from "#common/render/table/createMeshParams.ts";
export {
  createPointStringParams,
  createPolylineParams,
  type PolylineArgs,
} from "#common/render/table/createPolylineParams.ts";
export { type PointStringParams, type PolylineParams, PolylineTypeFlags } from "#common/render/table/PolylineParams.ts";
export * from "#common/rpc/api.ts";
export {
  type QueryBindings,
  type StoredSelectorProps,
  type StoredViewInfo,
  type ViewGroupInfo,
  type ViewStoreReads,
  ViewStoreRpc,
  type ViewStoreWrites,
} from "#common/rpc/model/ViewStoreRpc.ts";
export { LineStyle } from "#common/symbology/LineStyle.ts";
export { computeChildTileRanges, computeTileChordTolerance } from "#common/tile/childTiles.ts";
export { TileMetadataReader } from "#common/tile/TileMetadataReader.ts";
export { defaultTileOptions, TileOptions } from "#common/tile/TileOptions.ts";
export type { ElementGraphicsRequestProps } from "#common/tile/TileProps.ts";
export { TileReadError, TileReadStatus } from "#common/tile/TileReadStatus.ts";
export * from "#core/api.ts";
export {
  ArcGisAccessClient,
  type ArcGisAccessClientOptions,
  type ArcGisEnterpriseClientId,
} from "#features/maps/access/ArcGisAccessClient.ts";
export {
  createGoogleMapsMapLayerFormat,
  type GoogleMapsOptions,
} from "#features/maps/formats/google/GoogleMapsMapLayerFormat.ts";
export {
  BaseGoogleMapsSession,
  type GoogleMapsMapType,
  type GoogleMapsRequest,
  GoogleMapsSessionManager,
  type GoogleMapsSessionOptions,
} from "#features/maps/formats/google/GoogleMapsSession.ts";
export { MapFeatureInfoTool, type MapFeatureInfoToolData } from "#features/maps/info/MapFeatureInfoTool.ts";
export type { MapLayerFeature, MapSubLayerFeatureInfo } from "#features/maps/readers/toFeatureInfo.ts";
export {
  type ExtensionManifest,
  LocalExtensionProvider,
  RemoteExtensionProvider,
} from "#frontend/app/ExtensionAdmin.ts";
export type { ExtensionHost } from "#frontend/app/ExtensionHost.ts";
export { LocalhostIpcApp } from "#frontend/app/LocalhostIpcApp.ts";
export { NoRenderApp } from "#frontend/app/NoRenderApp.ts";
export type { SecurityOptions } from "#frontend/app/requestContext.ts";
export { type AuthorizationClient, VarnixApp, type VarnixAppOptions } from "#frontend/app/VarnixApp.ts";
export { ViewClipByElementTool } from "#frontend/clip/ViewClipByElementTool.ts";
export { ViewClipByPlaneTool } from "#frontend/clip/ViewClipByPlaneTool.ts";
export { ViewClipByRangeTool } from "#frontend/clip/ViewClipByRangeTool.ts";
export { ViewClipByShapeTool } from "#frontend/clip/ViewClipByShapeTool.ts";
export { ViewClipClearTool } from "#frontend/clip/ViewClipClearTool.ts";
export { ViewClipControlArrow } from "#frontend/clip/ViewClipControlArrow.ts";
export { ViewClipDecoration } from "#frontend/clip/ViewClipDecoration.ts";
export { ViewClipPlanesModifyTool, ViewClipShapeModifyTool } from "#frontend/clip/ViewClipModifyTool.ts";
export { type ViewClipEventHandler, ViewClipTool } from "#frontend/clip/ViewClipTool.ts";
export { BlankConnection, type BlankConnectionProps } from "#frontend/connection/BlankConnection.ts";
export {
  BriefcaseConnection,
  type PullChangesOptions,
  type PushChangesOptions,
} from "#frontend/connection/BriefcaseConnection.ts";
export { BriefcaseTxns } from "#frontend/connection/BriefcaseTxns.ts";
export { CatalogConnection, EditableCatalogConnection } from "#frontend/connection/CatalogConnection.ts";
export type { ViewQueryParams, ViewSpec } from "#frontend/connection/ConnectionViews.ts";
export { ElementState, EntityState } from "#frontend/connection/EntityState.ts";
export { lookupEntityClass, registerEntityState } from "#frontend/connection/entityClasses.ts";
export { GraphicalEditingScope } from "#frontend/connection/GraphicalEditingScope.ts";
export { HilitedIds, HiliteSet } from "#frontend/connection/HiliteSet.ts";
export {
  GeometricModel2dState,
  GeometricModel3dState,
  GeometricModelState,
  ModelState,
  SpatialModelState,
} from "#frontend/connection/ModelState.ts";
export type { ElevationProvider, GeoidProvider } from "#frontend/connection/ProjectHeights.ts";
export {
  type Selectables,
  SelectionSet,
  type SelectionSetEvent,
  SelectionSetEventType,
} from "#frontend/connection/SelectionSet.ts";
export { SpatialClassifiersState } from "#frontend/connection/SpatialClassifiersState.ts";
export { SubCategoriesCache } from "#frontend/connection/SubCategoriesCache.ts";
export { TileTreeLoadStatus, TileTreeOwner, type TileTreeSupplier } from "#frontend/connection/TileTreeRegistry.ts";
export { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
export { ACSDisplayOptions, getAdjustedColor } from "#frontend/decorations/drawCoordSystem.ts";
export { EnvironmentDecorations } from "#frontend/decorations/EnvironmentDecorations.ts";
export {
  getMinScaleViewW,
  type MarkedViewport,
  Marker,
  type MarkerEvent,
  type MarkerImage,
} from "#frontend/decorations/Marker.ts";
export { Cluster, MarkerSet } from "#frontend/decorations/MarkerSet.ts";
export { IconSprites, Sprite } from "#frontend/decorations/Sprite.ts";
export { computeChordToleranceFromPointAndRadius } from "#frontend/geolocation/computeChordToleranceFromPointAndRadius.ts";
export {
  ProjectExtentsClipDecoration,
  ProjectLocationChanged,
} from "#frontend/geolocation/ProjectExtentsClipDecoration.ts";
export { ProjectGeolocationNorthTool } from "#frontend/geolocation/ProjectGeolocationNorthTool.ts";
export { LabelDecoration, ProjectGeolocationPointTool } from "#frontend/geolocation/ProjectGeolocationPointTool.ts";
export { UndoAllTool } from "#frontend/geolocation/UndoAllTool.ts";
export { pointFromTarsi, transformFromTarsi } from "#frontend/maps/clouds/fromTarsi.ts";
export { getHeightAverage, getHeightRange } from "#frontend/maps/ground/getHeightRange.ts";
export {
  getNationalMapSources,
  getServiceDirectorySources,
  getSourcesFromQuery,
} from "#frontend/maps/imagery/arcgis/findArcGisSources.ts";
export {
  createMapLayerFormat,
  type ImageryMapLayerFormat,
  type MapLayerFormatProps,
  type ValidateSourceArgs,
} from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
export type { ImageryFeatureInfoOptions, ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
export type {
  MapLayerAccessClient,
  MapLayerAccessToken,
  MapLayerAccessTokenParams,
  MapLayerFormatRegistry,
  MapLayerOptions,
} from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
export {
  MapLayerImageryProvider,
  MapLayerImageryProviderStatus,
} from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
export {
  MapLayerSource,
  MapLayerSourceStatus,
  type MapLayerSourceValidation,
} from "#frontend/maps/imagery/MapLayerSource.ts";
export { MapLayerSources } from "#frontend/maps/imagery/MapLayerSources.ts";
export type { TileExtent4326 } from "#frontend/maps/imagery/tileExtents.ts";
export { getCopyrights } from "#frontend/maps/reality/getCopyrights.ts";
export { isValidSASToken } from "#frontend/maps/reality/isValidSASToken.ts";
export { getOrreryAssetUrl, OrreryIonAssetProvider } from "#frontend/maps/reality/OrreryIonAssetProvider.ts";
export type { RealityDataAccess, RealityDataRecord } from "#frontend/maps/reality/RealityDataAccess.ts";
export {
  type PublisherProductInfo,
  RealityDataSource,
  type SpatialLocationAndExtents,
} from "#frontend/maps/reality/RealityDataSource.ts";
export type {
  RealityDataSourceProvider,
  RealityDataSourceProviderRegistry,
} from "#frontend/maps/reality/RealityDataSourceProviderRegistry.ts";
export { ThreeDTileFormatInterpreter } from "#frontend/maps/reality/ThreeDTileFormatInterpreter.ts";
export { TPCFormatInterpreter } from "#frontend/maps/reality/TPCFormatInterpreter.ts";
export type {
  TerrainMeshProviderOptions,
  TerrainProvider,
  TerrainProviderRegistry,
} from "#frontend/maps/terrain/TerrainProviderRegistry.ts";
export type { TerrainMesh, TerrainSource } from "#frontend/maps/terrain/TerrainSource.ts";
export { MarkupHandles } from "#frontend/markup/edit/MarkupHandles.ts";
export { MarkupSelection } from "#frontend/markup/edit/MarkupSelection.ts";
export { MarkupUndoManager } from "#frontend/markup/edit/MarkupUndoManager.ts";
export { ModifyHandle } from "#frontend/markup/edit/ModifyHandle.ts";
export { RotateHandle } from "#frontend/markup/edit/RotateHandle.ts";
export {
  AddAction,
  DeleteAction,
  ModifyAction,
  RepositionAction,
  UndoAction,
} from "#frontend/markup/edit/undoActions.ts";
export { VertexHandle } from "#frontend/markup/edit/VertexHandle.ts";
export { Markup, type MarkupData } from "#frontend/markup/Markup.ts";
export { MarkupApp } from "#frontend/markup/MarkupApp.ts";
export type { MarkupProps } from "#frontend/markup/markupProps.ts";
export type { MarkupElement, SvgAttributes } from "#frontend/markup/svgElements.ts";
export { EditTextTool } from "#frontend/markup/tools/EditTextTool.ts";
export { MarkupTool } from "#frontend/markup/tools/MarkupTool.ts";
export { PlaceTextTool } from "#frontend/markup/tools/PlaceTextTool.ts";
export { RedlineTool } from "#frontend/markup/tools/RedlineTool.ts";
export { SelectTool } from "#frontend/markup/tools/SelectTool.ts";
export { CircleTool, EllipseTool, LineTool, RectangleTool } from "#frontend/markup/tools/shapeTools.ts";
export { adjustPoint } from "#frontend/measure/adjustPoint.ts";
export { MeasureAreaByPointsTool } from "#frontend/measure/MeasureAreaByPointsTool.ts";
export { MeasureDistanceTool } from "#frontend/measure/MeasureDistanceTool.ts";
export {
  MeasureAreaTool,
  MeasureElementTool,
  MeasureLengthTool,
  MeasureVolumeTool,
} from "#frontend/measure/MeasureElementTool.ts";
export { MeasureLabel } from "#frontend/measure/MeasureLabel.ts";
export { MeasureLocationTool } from "#frontend/measure/MeasureLocationTool.ts";
export { MeasureMarker } from "#frontend/measure/MeasureMarker.ts";
export {
  getFormatterSpecByKoQAndPersistenceUnit,
  getFormatterSpecByQuantityType,
} from "#frontend/measure/measureFormats.ts";
export { type DialogButtonDef, DialogButtonType } from "#frontend/property/DialogButtonDef.ts";
export {
  type BaseDialogItem,
  type DialogItem,
  type DialogItemValue,
  DialogProperty,
  type DialogPropertySyncItem,
  type EditorPosition,
} from "#frontend/property/DialogItem.ts";
export {
  type EnumerationChoicesInfo,
  type ParseResults,
  type PropertyConstraints,
  type PropertyDescription,
  type PropertyEditorParams,
  PropertyEditorParamTypes,
  type SliderEditorParams,
  StandardEditorNames,
  StandardTypeNames,
} from "#frontend/property/PropertyDescription.ts";
export { type LinkElementsInfo, PropertyRecord } from "#frontend/property/PropertyRecord.ts";
export {
  type ArrayValue,
  isPrimitiveValue,
  type PointValue,
  type PrimitiveValue,
  type PropertyValue,
  PropertyValueFormat,
  type RawValue,
  type StructValue,
} from "#frontend/property/PropertyValue.ts";
export {
  AngleDescription,
  BaseQuantityDescription,
  createQuantityDescription,
  EngineeringLengthDescription,
  LengthDescription,
  SurveyLengthDescription,
} from "#frontend/property/QuantityDescription.ts";
export {
  DialogLayoutDataProvider,
  type DialogRow,
  findDialogItem,
  UiLayoutDataProvider,
} from "#frontend/property/UiLayoutDataProvider.ts";
export {
  AlternateUnitLabelsRegistry,
  getDefaultAlternateUnitLabels,
} from "#frontend/quantity/AlternateUnitLabelsRegistry.ts";
export type { FormattingSpecEntry } from "#frontend/quantity/FormatSpecRegistry.ts";
export { FormatsProviderManager } from "#frontend/quantity/FormatsProviderManager.ts";
export {
  type CreateSpecArgs,
  type FormatQuantityArgs,
  type OverrideFormatEntry,
  type QuantityFormatsChangedArgs,
  QuantityFormatter,
  type UnitFormattingSettingsProvider,
} from "#frontend/quantity/QuantityFormatter.ts";
export {
  getQuantityTypeKey,
  QuantityType,
  type QuantityTypeArg,
  type QuantityTypeKey,
} from "#frontend/quantity/QuantityType.ts";
export {
  type CustomQuantityTypeDefinition,
  isCustomQuantityTypeDefinition,
  type QuantityTypeDefinition,
} from "#frontend/quantity/QuantityTypeDefinition.ts";
export { QuantityTypeFormatsProvider } from "#frontend/quantity/QuantityTypeFormatsProvider.ts";
export type { MeshOptions } from "#frontend/render/builder/GeometryAccumulator.ts";
export { GraphicAssembler } from "#frontend/render/builder/GraphicAssembler.ts";
export type { Instance, InstanceSymbology } from "#frontend/render/builder/InstancePropsBuilder.ts";
export {
  ParticleCollectionBuilder,
  type ParticleCollectionBuilderParams,
  type ParticleProps,
} from "#frontend/render/builder/ParticleCollectionBuilder.ts";
export {
  type PolyfacePrimitive,
  PrimitiveLineStringGeometry,
  PrimitiveLoopGeometry,
  PrimitivePolyfaceGeometry,
  SolidPrimitiveGeometry,
  type StrokesPrimitive,
} from "#frontend/render/builder/primitiveGeometry.ts";
export { RenderInstancesParamsBuilder } from "#frontend/render/builder/RenderInstancesParamsBuilder.ts";
export { PrimitiveVisibility } from "#frontend/render/DebugControls.ts";
export { type CanvasDecoration, Decorations } from "#frontend/render/Decorations.ts";
export { FlashMode, FlashSettings, type FlashSettingsProps } from "#frontend/render/FlashSettings.ts";
export { GraphicBranch, type GraphicBranchOptions } from "#frontend/render/GraphicBranch.ts";
export {
  GraphicBuilder,
  type GraphicBuilderOptions,
  GraphicType,
  type PickableGraphicOptions,
} from "#frontend/render/GraphicBuilder.ts";
export type { GraphicPrimitive } from "#frontend/render/GraphicPrimitive.ts";
export type { CreateGraphicTemplateArgs, GraphicTemplate } from "#frontend/render/GraphicTemplate.ts";
export { HiliteSettings, type HiliteSettingsProps, HiliteSilhouette } from "#frontend/render/HiliteSettings.ts";
export { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
export { NullTarget } from "#frontend/render/NullTarget.ts";
export { PerformanceMetrics } from "#frontend/render/PerformanceMetrics.ts";
export {
  Pixel,
  type PixelBuffer,
  type PixelData,
  type PixelFeature,
  type PixelReceiver,
  type PixelSelector,
  type ReadPixelsArgs,
} from "#frontend/render/Pixel.ts";
export { RealityMeshParams } from "#frontend/render/RealityMeshParams.ts";
export type { RenderClipVolume } from "#frontend/render/RenderClipVolume.ts";
export { type GraphicList, RenderGraphic } from "#frontend/render/RenderGraphic.ts";
export { RenderGraphicOwner } from "#frontend/render/RenderGraphicOwner.ts";
export { Buffers, Consumers, RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
export {
  createEmptyRenderPlan,
  type EdgeDisplay,
  type RenderPlan,
  RenderPlanEllipsoid,
  type RgbProps,
} from "#frontend/render/RenderPlan.ts";
export {
  type BatchOptions,
  type CreateRenderMaterialArgs,
  type CreateTextureArgs,
  type InstancedGraphicParams,
  type PlanarGridArgs,
  PlanarGridTransparency,
  type PointCloudArgs,
  type RealityMeshGraphicArgs,
  type RenderGeometry,
  type RenderInstancesParams,
  RenderSystem,
  type RenderSystemOptions,
  type SkyBoxArgs,
} from "#frontend/render/RenderSystem.ts";
export { type ReadImageArgs, RenderTarget, type TargetImage } from "#frontend/render/RenderTarget.ts";
export {
  type PlanarClassifierContent,
  type RenderPlanarClassifier,
  type RenderTextureDrape,
  Scene,
} from "#frontend/render/Scene.ts";
export type {
  ScreenSpaceEffectBuilder,
  ScreenSpaceEffectParams,
  ScreenSpaceEffectSource,
} from "#frontend/render/ScreenSpaceEffectBuilder.ts";
export {
  createTextureFromSource,
  imageElementFromImageSource,
  loadTexture,
  loadTextureImage,
} from "#frontend/render/TextureLoader.ts";
export {
  getAreaOrVolumeSelectionCandidates,
  getAreaSelectionCandidates,
  getVolumeSelectionCandidates,
  SelectionMethod,
} from "#frontend/select/areaSearch.ts";
export { ElementAgenda, ModifyElementSource } from "#frontend/select/ElementAgenda.ts";
export { ElementSetTool } from "#frontend/select/ElementSetTool.ts";
export { SelectionMode, SelectionProcessing, SelectionTool } from "#frontend/select/SelectionTool.ts";
export { ActivityMessageDetails } from "#frontend/services/ActivityMessageDetails.ts";
export { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
export { IpcApp } from "#frontend/services/IpcApp.ts";
export { IpcHandler } from "#frontend/services/IpcHandler.ts";
export {
  canvasToResizedCanvasWithBars,
  getCenteredViewRect,
  getCompressedJpegFromCanvas,
  getImageSourceFormatForMimeType,
  imageBufferToCanvas,
  imageElementFromUrl,
} from "#frontend/services/images.ts";
export { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";
export { NativeApp, Storage } from "#frontend/services/NativeApp.ts";
export { NotificationHandler } from "#frontend/services/NotificationHandler.ts";
export {
  convertMessageType,
  convertSeverityToPriority,
  DisplayMessageType,
  NotificationManager,
  NotifyMessageDetails,
  OutputMessageAlert,
  OutputMessagePriority,
  OutputMessageType,
  type ToolTipOptions,
} from "#frontend/services/NotificationManager.ts";
export { normalizeHostname } from "#frontend/services/normalizeHostname.ts";
export { HttpResponseError, request } from "#frontend/services/request.ts";
export {
  ToolAssistance,
  ToolAssistanceImage,
  ToolAssistanceInputMethod,
  type ToolAssistanceInstruction,
  type ToolAssistanceInstructions,
  type ToolAssistanceSection,
} from "#frontend/services/ToolAssistance.ts";
export { UiAdmin } from "#frontend/services/UiAdmin.ts";
export { VarnixRoutingContext } from "#frontend/services/VarnixRoutingContext.ts";
export { ViewRect } from "#frontend/services/ViewRect.ts";
export { DrawingViewState } from "#frontend/sheets/DrawingViewState.ts";
export { SheetViewState } from "#frontend/sheets/SheetViewState.ts";
export { ViewCreator2d } from "#frontend/sheets/ViewCreator2d.ts";
export { ViewCreator3d, type ViewCreator3dOptions } from "#frontend/sheets/ViewCreator3d.ts";
export type { ViewCreatorOptions } from "#frontend/sheets/viewCreation.ts";
export { DisclosedTileTreeSet, type TileTreeDiscloser } from "#frontend/tiles/DisclosedTileTreeSet.ts";
export {
  type GltfTemplate,
  type ReadGltfTemplateArgs,
  readGltfGraphics,
  readGltfTemplate,
} from "#frontend/tiles/gltf/readGltfTemplate.ts";
export { GraphicRef, type GraphicRefOptions, type GraphicTreeArgs } from "#frontend/tiles/model/GraphicTree.ts";
export type { SceneContext } from "#frontend/tiles/SceneContext.ts";
export {
  Tile,
  TileBoundingBoxes,
  type TileContent,
  TileLoadStatus,
  type TileParams,
  type TileResponse,
  TileVisibility,
} from "#frontend/tiles/Tile.ts";
export type { TileAdmin, TileAdminOptions } from "#frontend/tiles/TileAdmin.ts";
export { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
export { TileGeometryCollector, type TileGeometryCollectorOptions } from "#frontend/tiles/TileGeometryCollector.ts";
export type { TileRequest } from "#frontend/tiles/TileRequest.ts";
export { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
export {
  type CloudStorage,
  type CloudTransferInput,
  FetchCloudStorage,
  type GetTransferConfig,
  TileStorage,
} from "#frontend/tiles/TileStorage.ts";
export { TileLoadPriority, TileTree, type TileTreeParams } from "#frontend/tiles/TileTree.ts";
export { TiledGraphicsProvider, type TileHit, TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
export type { TileClip, TileUser } from "#frontend/tiles/TileUser.ts";
export {
  createGraphicTemplateFromDescription,
  type GraphicDescription,
  GraphicDescriptionContext,
} from "#frontend/tiles/vxtl/createGraphicTemplateFromDescription.ts";
export { edgeParamsToVxtl } from "#frontend/tiles/vxtl/edgeParams.ts";
export { type ElementGraphicsOptions, readElementGraphics } from "#frontend/tiles/vxtl/readElementGraphics.ts";
export type { VxtlFeatureTable, VxtlGeometryPrimitive } from "#frontend/tiles/vxtl/VxtlDocument.ts";
export { CurrentInputState } from "#frontend/tools/CurrentInputState.ts";
export { drawLocateCursor } from "#frontend/tools/drawLocateCursor.ts";
export { EditManipulator } from "#frontend/tools/EditManipulator.ts";
export { EventController } from "#frontend/tools/EventController.ts";
export { FuzzySearchResults } from "#frontend/tools/FuzzySearch.ts";
export { coreToolTexts as CoreTools } from "#frontend/tools/input/coreToolTexts.ts";
export type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
export {
  HitDetail,
  type HitDetailProps,
  HitDetailType,
  HitPriority,
  HitSource,
} from "#frontend/tools/input/HitDetail.ts";
export { InputCollector } from "#frontend/tools/input/InputCollector.ts";
export type { InteractiveDecoration } from "#frontend/tools/input/InteractiveDecoration.ts";
export { CoordinateLockOverrides, InteractiveTool } from "#frontend/tools/input/InteractiveTool.ts";
export { LocateAction, LocateFilterStatus, LocateResponse, SnapStatus } from "#frontend/tools/input/LocateResponse.ts";
export { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
export {
  CoordSource,
  EventHandled,
  InputSource,
  QoButton,
  QoButtonEvent,
  type QoButtonEventProps,
  QoButtonState,
  QoModifierKeys,
  QoTouchEvent,
  type QoTouchEventProps,
  QoWheelEvent,
  type QoWheelEventProps,
} from "#frontend/tools/input/QoButtonEvent.ts";
export type { ToolSettingProperty } from "#frontend/tools/input/SettingsTool.ts";
export { IntersectDetail, SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
export { Tool, type ToolType } from "#frontend/tools/input/Tool.ts";
export { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
export { getDefaultTargetPointWorld, getFocusPlaneNpc } from "#frontend/tools/input/targetPoints.ts";
export { ViewTool } from "#frontend/tools/input/ViewTool.ts";
export { linePlaneIntersect } from "#frontend/tools/linePlaneIntersect.ts";
export { ElementLocateManager } from "#frontend/tools/locate/ElementLocateManager.ts";
export { Ferrix } from "#frontend/tools/locate/Ferrix.ts";
export type { HitList } from "#frontend/tools/locate/HitList.ts";
export { intersectXY } from "#frontend/tools/locate/intersectXY.ts";
export { requestSnap } from "#frontend/tools/locate/requestSnap.ts";
export { TentativeOrFerrix } from "#frontend/tools/locate/TentativeOrFerrix.ts";
export { TentativePoint } from "#frontend/tools/locate/TentativePoint.ts";
export { DefaultViewTouchTool } from "#frontend/tools/navigate/DefaultViewTouchTool.ts";
export { IdleTool } from "#frontend/tools/navigate/IdleTool.ts";
export {
  FitViewTool,
  StandardViewTool,
  ViewRedoTool,
  ViewToggleCameraTool,
  ViewUndoTool,
} from "#frontend/tools/navigate/immediateViewTools.ts";
export { SetupCameraTool } from "#frontend/tools/navigate/SetupCameraTool.ts";
export { SetupWalkCameraTool } from "#frontend/tools/navigate/SetupWalkCameraTool.ts";
export { ViewHandleType, ViewManipHandle } from "#frontend/tools/navigate/ViewHandle.ts";
export { ViewManip } from "#frontend/tools/navigate/ViewManip.ts";
export {
  FlyViewTool,
  LookAndMoveViewTool,
  LookViewTool,
  PanViewTool,
  RotateViewTool,
  ScrollViewTool,
  WalkViewTool,
  ZoomViewTool,
} from "#frontend/tools/navigate/viewTools.ts";
export { WindowAreaTool } from "#frontend/tools/navigate/WindowAreaTool.ts";
export { SuspendedToolState } from "#frontend/tools/SuspendedToolState.ts";
export { ToolAdmin } from "#frontend/tools/ToolAdmin.ts";
export { KeyinParseError, ParseAndRunResult, ToolRegistry } from "#frontend/tools/ToolRegistry.ts";
export { ManipulatorToolEvent, StartOrResume } from "#frontend/tools/ToolStack.ts";
export { Trivec } from "#frontend/tools/trivec/Trivec.ts";
export { ContextRotationId, TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
export { TrivecShortcuts } from "#frontend/tools/trivec/TrivecShortcuts.ts";
export { TrivecShortcutImplementation, TrivecShortcutTool } from "#frontend/tools/trivec/TrivecShortcutTools.ts";
export {
  CompassMode,
  CurrentState,
  ItemField,
  KeyinStatus,
  LockedStates,
  RotationMode,
  TrivecFlags,
} from "#frontend/tools/trivec/TrivecState.ts";
export { TrivecViewportUI } from "#frontend/tools/trivec/TrivecViewportUI.ts";
export {
  AuxCoordSystem2dState,
  AuxCoordSystem3dState,
  AuxCoordSystemSpatialState,
  AuxCoordSystemState,
} from "#frontend/view/AuxCoordSystemState.ts";
export type { LookAtArgs } from "#frontend/view/CameraViewState.ts";
export { ContextRealityModelState } from "#frontend/view/ContextRealityModelState.ts";
export { collectTimelineEntryTimes } from "#frontend/view/collectTimelineEntryTimes.ts";
export {
  DisplayStyle2dState,
  DisplayStyle3dState,
  DisplayStyleState,
  type OsmBuildingDisplayOptions,
} from "#frontend/view/DisplayStyleState.ts";
export type { MapLayerIndex } from "#frontend/view/MapDisplayState.ts";
export { MarginPercent } from "#frontend/view/MarginPercent.ts";
export {
  type BackgroundMapGeometry,
  type MapFeatureInfo,
  type MapFeatureInfoOptions,
  type MapHit,
  type MapLayerFeatureInfo,
  type MapTiledGraphicsProvider,
  MapTileTreeScaleRangeVisibility,
} from "#frontend/view/mapServices.ts";
export { OrthographicViewState } from "#frontend/view/OrthographicViewState.ts";
export { SpatialViewState, type TileTreeReferenceKind } from "#frontend/view/SpatialViewState.ts";
export { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
export { CategorySelectorState, ModelSelectorState } from "#frontend/view/selectors.ts";
export { GridOrientationType } from "#frontend/view/ViewDetails.ts";
export { ViewPose } from "#frontend/view/ViewPose.ts";
export {
  type ComputeDisplayTransformArgs,
  type ExtentLimits,
  type LookAtOptions,
  type LookAtTarget,
  type OnViewExtentsError,
  type ViewClip,
  ViewState,
} from "#frontend/view/ViewState.ts";
export { ViewState2d } from "#frontend/view/ViewState2d.ts";
export {
  areaToEyeHeight,
  areaToEyeHeightFromGcs,
  type CartographicArea,
  type GlobalLocation,
  ViewState3d,
} from "#frontend/view/ViewState3d.ts";
export { ViewStatus } from "#frontend/view/ViewStatus.ts";
export type { ViewMargin, ViewVolume } from "#frontend/view/ViewVolume.ts";
export type { Animator } from "#frontend/viewport/Animator.ts";
export { makeVarnixJsLogoCard } from "#frontend/viewport/aboutBox.ts";
export { ChangeFlag, ChangeFlags, MutableChangeFlags } from "#frontend/viewport/ChangeFlags.ts";
export { CoordSystem } from "#frontend/viewport/CoordSystem.ts";
export {
  connectViewports,
  type SynchronizeViewport,
  TwoWayViewportFrustumSync,
  TwoWayViewportSync,
} from "#frontend/viewport/connectViewports.ts";
export { EmphasizeElements, type OverrideKey, updateIdSet } from "#frontend/viewport/EmphasizeElements.ts";
export type { PlacementProps, ZoomToOptions } from "#frontend/viewport/navigation.ts";
export { OffScreenViewport, type OffScreenViewportOptions } from "#frontend/viewport/OffScreenViewport.ts";
export { PerModelCategoryVisibility } from "#frontend/viewport/PerModelCategoryVisibility.ts";
export {
  getPixelDataNpcPoint,
  getPixelDataWorldPoint,
  type PixelWorldPointArgs,
} from "#frontend/viewport/pixelPoints.ts";
export { queryVisibleFeatures, type VisibleFeature } from "#frontend/viewport/queryVisibleFeatures.ts";
export { ScreenViewport, ViewUndoEvent } from "#frontend/viewport/ScreenViewport.ts";
export type { ViewChangeOptions } from "#frontend/viewport/ViewChangeOptions.ts";
export type {
  ToolTip,
  ToolTipProvider,
  ViewDecorator as Decorator,
  ViewHit,
} from "#frontend/viewport/ViewDecorators.ts";
export { ViewingSpace } from "#frontend/viewport/ViewingSpace.ts";
export { type SelectedViewportChangedArgs, ViewManager } from "#frontend/viewport/ViewManager.ts";
export { Viewport } from "#frontend/viewport/Viewport.ts";
export type { FeatureOverrideProvider } from "#frontend/viewport/ViewportFeatures.ts";
export {
  eyeToCartographicOnGlobe,
  eyeToCartographicOnGlobeFromGcs,
  GlobeAnimator,
  interpolateSwingingEye,
  metersToRange,
  queryTerrainElevationOffset,
  rangeToCartographicArea,
  ViewGlobalLocationConstants,
  viewGlobalLocation,
} from "#frontend/viewport/viewGlobalLocation.ts";
export { WebGLRenderCompatibilityStatus } from "#frontend/webgl/gl/Capabilities.ts";
export type { WebGLRenderCompatibilityInfo } from "#frontend/webgl/queryRenderCompatibility.ts";
export * from "#geometry/api.ts";
export { DaxelLocalization, type LocalizationOptions } from "#localization/DaxelLocalization.ts";
export { EmptyLocalization } from "#localization/EmptyLocalization.ts";
export type { Localization, TranslationOptions } from "#localization/Localization.ts";
export type { LanguageDetectorOptions } from "#localization/PageLanguageDetector.ts";
export { CRS } from "#pointcloud/crs/CRS.ts";
export { TarsiCrsTransform } from "#pointcloud/crs/TarsiCrsTransform.ts";
export { WellKnownText } from "#pointcloud/crs/WellKnownText.ts";
export type { PointDataRaw } from "#pointcloud/file/PointDataRaw.ts";
export type { TPCReader } from "#pointcloud/file/TPCReader.ts";
export { CloudPoint } from "#pointcloud/points/CloudPoint.ts";
export { ReadRequest } from "#pointcloud/points/ReadRequest.ts";
export { Bounds } from "#pointcloud/space/Bounds.ts";
export { Coordinate } from "#pointcloud/space/Coordinate.ts";
export { Line } from "#pointcloud/space/Line.ts";
export { TarsiTransform } from "#pointcloud/space/TarsiTransform.ts";
export * from "#quantity/api.ts";
