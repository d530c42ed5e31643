// What apps in the page import from "@lumaro/frontend": open models, views, tools, and the records that they work with.

export { type AmbientOcclusionProps, AmbientOcclusionSettings } from "#common/display/AmbientOcclusionSettings.ts";
export {
  AnalysisStyle,
  AnalysisStyleDisplacement,
  type AnalysisStyleDisplacementProps,
  type AnalysisStyleProps,
  AnalysisStyleThematic,
  type AnalysisStyleThematicProps,
} from "#common/display/AnalysisStyle.ts";
export {
  Atmosphere,
  type AtmosphereProps,
  AtmosphereSettings,
  Wavelengths,
  type WavelengthsProps,
} from "#common/display/Atmosphere.ts";
export {
  BackgroundMapProvider,
  type BackgroundMapProviderProps,
  BackgroundMapType,
} from "#common/display/BackgroundMapProvider.ts";
export {
  type BackgroundMapProps,
  BackgroundMapSettings,
  GlobeMode,
  type PersistentBackgroundMapProps,
} from "#common/display/BackgroundMapSettings.ts";
export {
  ClipIntersectionStyle,
  type ClipIntersectionStyleProps,
  ClipStyle,
  type ClipStyleProps,
  CutStyle,
  type CutStyleProps,
} from "#common/display/ClipStyle.ts";
export {
  ContextRealityModel,
  ContextRealityModelProps,
  ContextRealityModels,
  type ContextRealityModelsArgs,
  type ContextRealityModelsContainer,
  type CreateContextRealityModel,
} from "#common/display/ContextRealityModels.ts";
export {
  Contour,
  ContourDisplay,
  type ContourDisplayProps,
  ContourGroup,
  type ContourGroupProps,
  type ContourProps,
  ContourStyle,
  type ContourStyleProps,
} from "#common/display/ContourDisplay.ts";
export {
  calculateSolarAngles,
  calculateSolarDirection,
  calculateSolarDirectionFromAngles,
  calculateSunriseOrSunset,
  type SolarAngles,
} from "#common/display/calculateSolarDirection.ts";
export { DisplayStyle3dSettings } from "#common/display/DisplayStyle3dSettings.ts";
export { DisplayStyleSettings, type DisplayStyleSettingsOptions } from "#common/display/DisplayStyleSettings.ts";
export type {
  DisplayStyle3dSettingsProps,
  DisplayStyleJsonProperties,
  DisplayStyleModelAppearanceProps,
  DisplayStyleOverridesOptions,
  DisplayStylePlanarClipMaskProps,
  DisplayStyleSettingsProps,
  DisplayStyleSubCategoryProps,
} from "#common/display/DisplayStyleSettingsProps.ts";
export {
  Environment,
  type EnvironmentProperties,
  type EnvironmentProps,
  GroundPlane,
  type GroundPlaneProps,
} from "#common/display/Environment.ts";
export { ExcludedElements, type ExcludedElementsContainer } from "#common/display/ExcludedElements.ts";
export {
  HiddenLine,
  HiddenLineSettings,
  type HiddenLineSettingsProps,
  HiddenLineStyle,
  type HiddenLineStyleProps,
} from "#common/display/HiddenLine.ts";
export {
  AmbientLight,
  type AmbientLightProps,
  HemisphereLights,
  type HemisphereLightsProps,
  LightSettings,
  type LightSettingsProps,
  SolarLight,
  type SolarLightProps,
} from "#common/display/LightSettings.ts";
export {
  type BaseLayerSettings,
  type MapImageryProps,
  MapImagerySettings,
} from "#common/display/MapImagerySettings.ts";
export {
  type BaseMapLayerProps,
  BaseMapLayerSettings,
  type CommonMapLayerProps,
  type ImageMapLayerProps,
  ImageMapLayerSettings,
  type MapLayerKey,
  type MapLayerProps,
  type MapLayerProviderProperties,
  MapLayerSettings,
  ModelMapLayerDrapeTarget,
  type ModelMapLayerProps,
  ModelMapLayerSettings,
} from "#common/display/MapLayerSettings.ts";
export { type MapSubLayerProps, MapSubLayerSettings, type SubLayerId } from "#common/display/MapSubLayerSettings.ts";
export {
  type CreatePlanarClipMaskArgs,
  PlanarClipMaskMode,
  PlanarClipMaskPriority,
  type PlanarClipMaskProps,
  PlanarClipMaskSettings,
} from "#common/display/PlanarClipMaskSettings.ts";
export { PlanProjectionSettings, type PlanProjectionSettingsProps } from "#common/display/PlanProjectionSettings.ts";
export {
  compareSourceKeys,
  DefaultSupportedTypes,
  RealityDataFormat,
  RealityDataProvider,
  RealityDataSourceKey,
} from "#common/display/RealityDataSourceKey.ts";
export {
  type PointCloudDisplayProps,
  PointCloudDisplaySettings,
  type PointCloudDisplayValues,
  type PointCloudEDLMode,
  type PointCloudShape,
  type PointCloudSizeMode,
  type RealityModelDisplayProps,
  RealityModelDisplaySettings,
} from "#common/display/RealityModelDisplaySettings.ts";
export {
  SkyBox,
  type SkyBoxImageProps,
  SkyBoxImageType,
  type SkyBoxProps,
  SkyCube,
  type SkyCubeProps,
  SkyGradient,
  type SkyGradientProps,
  SkySphere,
  type TextureImageSpec,
} from "#common/display/SkyBox.ts";
export { SolarShadowSettings, type SolarShadowSettingsProps } from "#common/display/SolarShadowSettings.ts";
export {
  insideDisplay,
  outsideDisplay,
  SpatialClassifier,
  type SpatialClassifierFlagsProps,
  SpatialClassifierInsideDisplay,
  SpatialClassifierOutsideDisplay,
  type SpatialClassifierProps,
  SpatialClassifiers,
  type SpatialClassifiersContainer,
} from "#common/display/SpatialClassifiers.ts";
export { type OverridesStorage, StoredOverrides } from "#common/display/StoredOverrides.ts";
export { TerrainHeightOriginMode, type TerrainProps, TerrainSettings } from "#common/display/TerrainSettings.ts";
export {
  ThematicDisplay,
  ThematicDisplayMode,
  type ThematicDisplayProps,
  ThematicDisplaySensor,
  type ThematicDisplaySensorProps,
  ThematicDisplaySensorSettings,
  type ThematicDisplaySensorSettingsProps,
} from "#common/display/ThematicDisplay.ts";
export {
  type WhiteOnWhiteReversalProps,
  WhiteOnWhiteReversalSettings,
} from "#common/display/WhiteOnWhiteReversalSettings.ts";
export { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
export {
  type ChangesetFileProps,
  type ChangesetIdWithIndex,
  type ChangesetProps,
  ChangesetType,
} from "#common/element/ChangesetProps.ts";
export { Code, type CodeProps } from "#common/element/Code.ts";
export { CodeSpec } from "#common/element/CodeSpec.ts";
export { type ConflictingLock, ConflictingLocksError } from "#common/element/ConflictingLocksError.ts";
export type { ChannelRootAspectProps, ElementAspectProps } from "#common/element/ElementAspectProps.ts";
export { ElementGeometryChange } from "#common/element/ElementGeometryChange.ts";
export type {
  ElementLoadProps,
  ElementProps,
  GeometricElement2dProps,
  GeometricElement3dProps,
  GeometricElementProps,
} from "#common/element/ElementProps.ts";
export {
  type ChangedEntityClass,
  type EntityChange,
  type EntityChangeFilter,
  EntityChanges,
  type EntityChangesProps,
  type EntityChangeType,
} from "#common/element/EntityChanges.ts";
export type { EntityMetaDataProps, PropertyMetaDataProps } from "#common/element/EntityMetaDataProps.ts";
export type { EntityProps } from "#common/element/EntityProps.ts";
export { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
export type {
  ElementGeometryBuilderParams,
  ElementGeometryDataEntry,
  GeometryStreamEntryProps,
  GeometryStreamProps,
  ImageGraphicProps,
  TextStringProps,
} from "#common/element/GeometryStreamProps.ts";
export {
  type GeometrySummaryOptions,
  type GeometrySummaryRequestProps,
  GeometrySummaryVerbosity,
} from "#common/element/GeometrySummaryProps.ts";
export { LockState } from "#common/element/LockState.ts";
export type {
  ElementGeometryChangesProps,
  ElementIdsAndRangesProps,
  ModelGeometryChangesProps,
} from "#common/element/ModelGeometryChangesProps.ts";
export type {
  GeometricModel2dProps,
  GeometricModel3dProps,
  GeometricModelProps,
  ModelProps,
} from "#common/element/ModelProps.ts";
export { Placement2d, type Placement2dProps } from "#common/element/Placement2d.ts";
export { Placement3d, type Placement3dProps } from "#common/element/Placement3d.ts";
export { RelatedElement, type RelatedElementProps } from "#common/element/RelatedElement.ts";
export type { ElementGroupsMembersProps, RelationshipProps } from "#common/element/RelationshipProps.ts";
export { resolveNavProp, resolveNavPropId } from "#common/element/resolveNavProp.ts";
export { SchemaState } from "#common/element/SchemaState.ts";
export type { ThumbnailProps } from "#common/element/ThumbnailProps.ts";
export { TypeDefinition } from "#common/element/TypeDefinition.ts";
export { TypeOfChange } from "#common/element/TypeOfChange.ts";
export { DomainOptions, ProfileOptions, type UpgradeOptions } from "#common/element/upgradeOptions.ts";
export { Varnix, type VarnixConnectionProps } from "#common/element/Varnix.ts";
export type { RootSubjectProps, VarnixProps } from "#common/element/VarnixProps.ts";
export type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
export type {
  CategorySelectorProps,
  ModelSelectorProps,
  SpatialViewDefinitionProps,
  ViewDefinition2dProps,
  ViewDefinition3dProps,
  ViewDefinitionProps,
  ViewStateProps,
} from "#common/element/ViewStateProps.ts";
export { Camera, type CameraProps } from "#common/frustum/Camera.ts";
export { Frustum } from "#common/frustum/Frustum.ts";
export { FrustumContainment, FrustumPlanes } from "#common/frustum/FrustumPlanes.ts";
export { Npc } from "#common/frustum/Npc.ts";
export { DbQueryError } from "#common/query/DbQueryError.ts";
export {
  type DbBlobRequest,
  type DbQueryRequest,
  DbRequestKind,
  DbValueFormat,
  type QueryLimit,
  type QueryOptions,
} from "#common/query/DbRequest.ts";
export {
  type DbBlobResponse,
  type DbQueryResponse,
  type DbResponse,
  DbResponseKind,
  DbResponseStatus,
  type DbRuntimeStats,
} from "#common/query/DbResponse.ts";
export { EntoJsNames } from "#common/query/EntoJsNames.ts";
export { EntoSqlReader, type QueryExecutor } from "#common/query/EntoSqlReader.ts";
export { EntoSqlReaderBase } from "#common/query/EntoSqlReaderBase.ts";
export type { EntoSqlRow, RowNaming } from "#common/query/EntoSqlRow.ts";
export { EntoSqlValueType } from "#common/query/EntoSqlValueType.ts";
export { type PropertyMetaData, PropertyMetaDataMap } from "#common/query/PropertyMetaDataMap.ts";
export {
  type ParameterKey,
  QueryBinder,
  type QueryParam,
  type SerializedQueryArgs,
} from "#common/query/QueryBinder.ts";
export { QueryOptionsBuilder } from "#common/query/QueryOptionsBuilder.ts";
export { QueryParamType } from "#common/query/QueryParamType.ts";
export { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
export {
  AreaPattern,
  AreaPatternParams,
  type AreaPatternProps,
  HatchDefLine,
  type HatchDefLineProps,
} from "#common/symbology/AreaPattern.ts";
export { ColorByName } from "#common/symbology/ColorByName.ts";
export {
  type ColorComponents,
  ColorDef,
  type ColorDefProps,
  HSLColor,
  HSVColor,
  HSVConstants,
} from "#common/symbology/ColorDef.ts";
export { GeometryClass } from "#common/symbology/GeometryClass.ts";
export { BackgroundFill, FillDisplay, GeometryParams } from "#common/symbology/GeometryParams.ts";
export {
  Gradient,
  GradientFlags,
  GradientMode,
  GradientSymb,
  type GradientSymbProps,
} from "#common/symbology/Gradient.ts";
export { ImageBuffer, ImageBufferFormat } from "#common/symbology/ImageBuffer.ts";
export { KeyColor, type KeyColorProps } from "#common/symbology/KeyColor.ts";
export { LinePixels } from "#common/symbology/LinePixels.ts";
export {
  LineStyle,
  LineStyleInfo,
  LineStyleModifier,
  type LineStyleModifierProps,
} from "#common/symbology/LineStyle.ts";
export {
  type CompoundProps,
  type LineStyleComponent,
  LineStyleComponentType,
  LineStyleFlags,
  type LineStyleProps,
  type PointSymbolProps,
  type RasterImageProps,
  type StrokePatternProps,
  type StrokePointProps,
  type StrokeProps,
} from "#common/symbology/LineStyleDefinitionProps.ts";
export { RgbColor, type RgbColorProps } from "#common/symbology/RgbColor.ts";
export { SubCategoryAppearance, type SubCategoryAppearanceProps } from "#common/symbology/SubCategoryAppearance.ts";
export { SubCategoryOverride } from "#common/symbology/SubCategoryOverride.ts";
export { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
export {
  ThematicGradientColorScheme,
  ThematicGradientMode,
  ThematicGradientSettings,
  type ThematicGradientSettingsProps,
  ThematicGradientTransparencyMode,
} from "#common/symbology/ThematicGradientSettings.ts";
export { VarnixError } from "#common/VarnixError.ts";
export { CorvaneError, type ErrorProps, type StatusError } from "#core/errors/CorvaneError.ts";
export { AsyncQoEvent } from "#core/events/AsyncQoEvent.ts";
export { type Listener, QoEvent } from "#core/events/QoEvent.ts";
export { QoEventList } from "#core/events/QoEventList.ts";
export { QoUiEvent } from "#core/events/QoUiEvent.ts";
export { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
export { Guid, type GuidString } from "#core/ids/Guid.ts";
export { Id64, type Id64Arg, type Id64Array, type Id64Set, type Uint32Pair } from "#core/ids/Id64.ts";
export {
  fromLocalAndBriefcaseIds,
  fromString,
  fromUint32Pair,
  getLowerUint32,
  getUpperUint32,
  type Id64String,
  isId64,
  isValidId64,
} from "#core/ids/id64Text.ts";
export { MutableCompressedId64Set } from "#core/ids/MutableCompressedId64Set.ts";
export { OrderedId64Array } from "#core/ids/OrderedId64Array.ts";
export { OrderedId64Iterable } from "#core/ids/OrderedId64Iterable.ts";
export { Uint32Map } from "#core/ids/Uint32Map.ts";
export { Uint32Set } from "#core/ids/Uint32Set.ts";
export { type LogFunction, Logger, type LoggerLevelsConfig } from "#core/logging/Logger.ts";
export { type AuthorizationClient, VarnixApp, type VarnixAppOptions } from "#frontend/app/VarnixApp.ts";
export { BlankConnection, type BlankConnectionProps } from "#frontend/connection/BlankConnection.ts";
export {
  BriefcaseConnection,
  type LockServiceFactory,
  type PullChangesOptions,
  type PushChangesOptions,
} from "#frontend/connection/BriefcaseConnection.ts";
export {
  BriefcaseTxns,
  type ChangesetStep,
  type ModelIdAndGeometryGuid,
  type UnkeptChangeProps,
} from "#frontend/connection/BriefcaseTxns.ts";
export { CatalogConnection, EditableCatalogConnection } from "#frontend/connection/CatalogConnection.ts";
export { ConnectionCodeSpecs } from "#frontend/connection/ConnectionCodeSpecs.ts";
export {
  ConnectionElements,
  type ElementPlacement,
  type GetPlacementsOptions,
} from "#frontend/connection/ConnectionElements.ts";
export { ConnectionModels, type ModelQueryOptions } from "#frontend/connection/ConnectionModels.ts";
export { ConnectionSchemas } from "#frontend/connection/ConnectionSchemas.ts";
export {
  ConnectionViews,
  type ViewQueryParams,
  type ViewSpec,
  type ViewStateClass,
} from "#frontend/connection/ConnectionViews.ts";
export { ElementState, EntityState } from "#frontend/connection/EntityState.ts";
export {
  type EntityStateClass,
  lookupEntityClass,
  type ModelStateClass,
  registerEntityState,
} from "#frontend/connection/entityClasses.ts";
export { type CachedPoints, GeoConverter, GeoServices } from "#frontend/connection/GeoServices.ts";
export { GraphicalEditingScope, type ModelGeometryChanges } from "#frontend/connection/GraphicalEditingScope.ts";
export { HilitedIds, HiliteSet, type ModelSubCategoryHiliteMode } from "#frontend/connection/HiliteSet.ts";
export {
  DrawingModelState,
  GeometricModel2dState,
  GeometricModel3dState,
  GeometricModelState,
  ModelState,
  PhysicalModelState,
  SectionDrawingModelState,
  SheetModelState,
  SpatialLocationModelState,
  SpatialModelState,
} from "#frontend/connection/ModelState.ts";
export { type ElevationProvider, type GeoidProvider, ProjectHeights } from "#frontend/connection/ProjectHeights.ts";
export {
  type SelectAddEvent,
  type SelectableIds,
  type Selectables,
  SelectionSet,
  type SelectionSetEvent,
  SelectionSetEventType,
  type SelectRemoveEvent,
  type SelectReplaceEvent,
} from "#frontend/connection/SelectionSet.ts";
export {
  type DynamicSpatialClassifier,
  SpatialClassifiersState,
} from "#frontend/connection/SpatialClassifiersState.ts";
export {
  type CategoryInfo,
  SubCategoriesCache,
  SubCategoriesQueue,
  type SubCategoriesRequest,
  type SubCategoryInfo,
} from "#frontend/connection/SubCategoriesCache.ts";
export {
  type RegisteredTree,
  TileTreeLoadStatus,
  TileTreeOwner,
  TileTreeRegistry,
  type TileTreeSupplier,
} from "#frontend/connection/TileTreeRegistry.ts";
export { TransientIds } from "#frontend/connection/TransientIds.ts";
export { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
export { DecorateContext, type DecoratedViewport, type Decorator } from "#frontend/decorations/DecorateContext.ts";
export { type CachedDecoration, DecorationsCache } from "#frontend/decorations/DecorationsCache.ts";
export { ACSDisplayOptions, type DrawnCoordSystem, getAdjustedColor } from "#frontend/decorations/drawCoordSystem.ts";
export { EnvironmentDecorations } from "#frontend/decorations/EnvironmentDecorations.ts";
export {
  getMinScaleViewW,
  type MarkedViewport,
  Marker,
  type MarkerEvent,
  type MarkerImage,
  type PlacedMarker,
} from "#frontend/decorations/Marker.ts";
export { Cluster, MarkerSet } from "#frontend/decorations/MarkerSet.ts";
export { IconSprites, Sprite } from "#frontend/decorations/Sprite.ts";
export { adjustPoint, type Location } from "#frontend/measure/adjustPoint.ts";
export { ClearMeasurementsTool } from "#frontend/measure/ClearMeasurementsTool.ts";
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
export type { Measurement } from "#frontend/measure/Measurement.ts";
export type { MeasureColors } from "#frontend/measure/measureColors.ts";
export { getFormatterSpecByQuantityType } from "#frontend/measure/measureFormats.ts";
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
  type ButtonGroupEditorParams,
  type ColorEditorParams,
  type CustomFormattedNumberParams,
  type EnumerationChoice,
  type EnumerationChoicesInfo,
  type IconEditorParams,
  type InputEditorSizeParams,
  type ParseResults,
  type PropertyConstraints,
  type PropertyDescription,
  type PropertyEditorParams,
  PropertyEditorParamTypes,
  type RangeEditorParams,
  type SliderEditorParams,
  StandardEditorNames,
  StandardTypeNames,
  type SuppressLabelEditorParams,
} from "#frontend/property/PropertyDescription.ts";
export { type LinkElementsInfo, type LinkRange, PropertyRecord } from "#frontend/property/PropertyRecord.ts";
export {
  type ArrayValue,
  type CompositeValue,
  type InstanceKeyValue,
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
  type CreateQuantityDescriptionArgs,
  createQuantityDescription,
  EngineeringLengthDescription,
  FormattedQuantityDescription,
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
export { FormatSpecRegistry, type FormattingSpecEntry } from "#frontend/quantity/FormatSpecRegistry.ts";
export { FormatsProviderManager } from "#frontend/quantity/FormatsProviderManager.ts";
export {
  type CreateSpecArgs,
  type FormatQuantityArgs,
  type FormatSpecHandle,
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
export { GeometryAccumulator, type MeshOptions } from "#frontend/render/builder/GeometryAccumulator.ts";
export { GraphicAssembler } from "#frontend/render/builder/GraphicAssembler.ts";
export {
  type Instance,
  InstancePropsBuilder,
  type InstanceSymbology,
} from "#frontend/render/builder/InstancePropsBuilder.ts";
export {
  ParticleCollectionBuilder,
  type ParticleCollectionBuilderParams,
  type ParticleProps,
  type ParticleViewport,
} from "#frontend/render/builder/ParticleCollectionBuilder.ts";
export {
  type PolyfacePrimitive,
  PrimitiveGeometry,
  PrimitiveLineStringGeometry,
  PrimitiveLoopGeometry,
  PrimitivePathGeometry,
  PrimitivePolyfaceGeometry,
  SolidPrimitiveGeometry,
  type StrokesPrimitive,
} from "#frontend/render/builder/primitiveGeometry.ts";
export { RenderInstancesParamsBuilder } from "#frontend/render/builder/RenderInstancesParamsBuilder.ts";
export {
  PrimitiveVisibility,
  type RenderSystemDebugControl,
  type RenderTargetDebugControl,
} from "#frontend/render/DebugControls.ts";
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
export {
  type CreateGraphicTemplateArgs,
  GraphicTemplate,
  type GraphicTemplateNode,
} from "#frontend/render/GraphicTemplate.ts";
export { HiliteSettings, type HiliteSettingsProps, HiliteSilhouette } from "#frontend/render/HiliteSettings.ts";
export { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
export { NullTarget } from "#frontend/render/NullTarget.ts";
export { type GpuTimerResult, PerformanceMetrics } from "#frontend/render/PerformanceMetrics.ts";
export {
  Pixel,
  type PixelBuffer,
  type PixelData,
  type PixelFeature,
  PixelGeometryType,
  type PixelReceiver,
  PixelSelector,
  type ReadPixelsArgs,
} from "#frontend/render/Pixel.ts";
export { RealityMeshParams } from "#frontend/render/RealityMeshParams.ts";
export type {
  ClipPlaneLike,
  ClipUnionLike,
  ClipVectorLike,
  RenderClipVolume,
} from "#frontend/render/RenderClipVolume.ts";
export { type GraphicList, RenderGraphic } from "#frontend/render/RenderGraphic.ts";
export { RenderGraphicOwner } from "#frontend/render/RenderGraphicOwner.ts";
export {
  Buffers,
  type BufferType,
  Consumers,
  type ConsumerType,
  RenderMemoryStatistics,
} from "#frontend/render/RenderMemoryStatistics.ts";
export {
  type AmbientOcclusionDisplay,
  type ClipDisplay,
  createEmptyRenderPlan,
  type EdgeDisplay,
  type EdgeStyle,
  type LightDisplay,
  type RenderPlan,
  RenderPlanEllipsoid,
  type RgbProps,
} from "#frontend/render/RenderPlan.ts";
export {
  type BatchOptions,
  type CreateRenderMaterialArgs,
  type CreateTextureArgs,
  type DrapedPicture,
  type InstancedGraphicParams,
  type PixelImage,
  type PlanarGridArgs,
  PlanarGridTransparency,
  type PointCloudArgs,
  type RealityMeshGraphicArgs,
  type RenderGeometry,
  type RenderInstancesParams,
  RenderSystem,
  type RenderSystemOptions,
  type SkyBoxArgs,
  type TextureOwnership,
} from "#frontend/render/RenderSystem.ts";
export {
  type AnimationBranchState,
  type AnimationBranchStates,
  type ReadImageArgs,
  RenderTarget,
  type SceneFeature,
  type TargetImage,
} from "#frontend/render/RenderTarget.ts";
export {
  type PlanarClassifierContent,
  type RenderPlanarClassifier,
  type RenderTextureDrape,
  Scene,
} from "#frontend/render/Scene.ts";
export type {
  EffectUniform,
  EffectUniformType,
  ScreenSpaceEffectBuilder,
  ScreenSpaceEffectContext,
  ScreenSpaceEffectParams,
  ScreenSpaceEffectSource,
} from "#frontend/render/ScreenSpaceEffectBuilder.ts";
export {
  createTextureFromSource,
  imageElementFromImageSource,
  loadTexture,
  loadTextureImage,
  type TextureImage,
} from "#frontend/render/TextureLoader.ts";
export {
  getAreaOrVolumeSelectionCandidates,
  getAreaSelectionCandidates,
  getVolumeSelectionCandidates,
  type IdFilter,
  SelectionMethod,
} from "#frontend/select/areaSearch.ts";
export { ElementAgenda, ModifyElementSource } from "#frontend/select/ElementAgenda.ts";
export { ElementSetTool } from "#frontend/select/ElementSetTool.ts";
export { SelectionMode, SelectionProcessing, SelectionTool } from "#frontend/select/SelectionTool.ts";
export { IpcApp } from "#frontend/services/IpcApp.ts";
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
export {
  ToolAssistance,
  ToolAssistanceImage,
  ToolAssistanceInputMethod,
  type ToolAssistanceInstruction,
  type ToolAssistanceInstructions,
  type ToolAssistanceSection,
} from "#frontend/services/ToolAssistance.ts";
export { type MessagePresenter, UiAdmin } from "#frontend/services/UiAdmin.ts";
export { CurrentInputState } from "#frontend/tools/CurrentInputState.ts";
export { drawLocateCursor } from "#frontend/tools/drawLocateCursor.ts";
export { EditManipulator } from "#frontend/tools/EditManipulator.ts";
export { EventController } from "#frontend/tools/EventController.ts";
export { type FuzzyMatch, FuzzySearchResult, FuzzySearchResults } from "#frontend/tools/FuzzySearch.ts";
export { CoreTools } from "#frontend/tools/input/CoreTools.ts";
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
export { SettingsTool, type ToolSettingProperty } from "#frontend/tools/input/SettingsTool.ts";
export { IntersectDetail, SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
export { Tool, type ToolType } from "#frontend/tools/input/Tool.ts";
export { ToolServices } from "#frontend/tools/input/ToolServices.ts";
export { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
export { getDefaultTargetPointWorld, getFocusPlaneNpc } from "#frontend/tools/input/targetPoints.ts";
export { ViewTool } from "#frontend/tools/input/ViewTool.ts";
export { KeyboardInput } from "#frontend/tools/KeyboardInput.ts";
export { linePlaneIntersect } from "#frontend/tools/linePlaneIntersect.ts";
export { ElementLocateManager } from "#frontend/tools/locate/ElementLocateManager.ts";
export { ElementPicker } from "#frontend/tools/locate/ElementPicker.ts";
export { Ferrix, FerrixSettings, FerrixToolState } from "#frontend/tools/locate/Ferrix.ts";
export { HitList } from "#frontend/tools/locate/HitList.ts";
export { intersectXY } from "#frontend/tools/locate/intersectXY.ts";
export { LocateOptions } from "#frontend/tools/locate/LocateOptions.ts";
export { requestSnap } from "#frontend/tools/locate/requestSnap.ts";
export { SpriteLocation } from "#frontend/tools/locate/SpriteLocation.ts";
export { TentativeOrFerrix } from "#frontend/tools/locate/TentativeOrFerrix.ts";
export { TentativePoint } from "#frontend/tools/locate/TentativePoint.ts";
export { TouchCursor } from "#frontend/tools/locate/TouchCursor.ts";
export { PointAdjuster } from "#frontend/tools/PointAdjuster.ts";
export { SuspendedToolState } from "#frontend/tools/SuspendedToolState.ts";
export { ToolAdmin } from "#frontend/tools/ToolAdmin.ts";
export {
  KeyinParseError,
  ParseAndRunResult,
  type ParseKeyinResult,
  ToolRegistry,
} from "#frontend/tools/ToolRegistry.ts";
export { ToolSettingsState } from "#frontend/tools/ToolSettingsState.ts";
export {
  type EditCommandHandler,
  ManipulatorToolEvent,
  StartOrResume,
  ToolStack,
  ToolState,
} from "#frontend/tools/ToolStack.ts";
export { TouchInput } from "#frontend/tools/TouchInput.ts";
export { Trivec } from "#frontend/tools/trivec/Trivec.ts";
export { ContextRotationId, TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
export {
  AuxCoordSystem2dState,
  AuxCoordSystem3dState,
  AuxCoordSystemSpatialState,
  AuxCoordSystemState,
} from "#frontend/view/AuxCoordSystemState.ts";
export { CameraViewState, type LookAtArgs } from "#frontend/view/CameraViewState.ts";
export { ContextRealityModelState } from "#frontend/view/ContextRealityModelState.ts";
export { collectTimelineEntryTimes } from "#frontend/view/collectTimelineEntryTimes.ts";
export { DisplayStyle2dState, DisplayStyle3dState, DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";
export { MapDisplayState, type MapLayerIndex } from "#frontend/view/MapDisplayState.ts";
export { MarginPercent } from "#frontend/view/MarginPercent.ts";
export {
  type BackgroundMapGeometry,
  type MapFeatureInfo,
  type MapFeatureInfoOptions,
  type MapHit,
  type MapLayerFeatureInfo,
  type MapLayerInfoFromTileTree,
  type MapTiledGraphicsProvider,
  MapTileTreeScaleRangeVisibility,
  type MapTreeReference,
  type RealityModelReference,
  type RealityModelReferenceProps,
} from "#frontend/view/mapServices.ts";
export { ObservableIdSet } from "#frontend/view/ObservableIdSet.ts";
export { OrthographicViewState } from "#frontend/view/OrthographicViewState.ts";
export { SpatialViewState, type TileTreeReferenceKind } from "#frontend/view/SpatialViewState.ts";
export { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
export { CategorySelectorState, ModelSelectorState } from "#frontend/view/selectors.ts";
export {
  GridOrientationType,
  type ModelClipGroupProps,
  ViewDetails,
  type ViewDetailsProps,
} from "#frontend/view/ViewDetails.ts";
export { ViewPose, ViewPose2d, ViewPose3d } from "#frontend/view/ViewPose.ts";
export {
  type AttachedTileUser,
  type AttachedViewport,
  type ComputeDisplayTransformArgs,
  type ExtentLimits,
  type GridViewport,
  type LookAtOptions,
  type LookAtTarget,
  type ModelDisplayTransformProvider,
  type OnViewExtentsError,
  type RealityModelInView,
  type ViewClip,
  ViewState,
} from "#frontend/view/ViewState.ts";
export { ViewState2d } from "#frontend/view/ViewState2d.ts";
export {
  areaToEyeHeightFromGcs,
  type CartographicArea,
  type GlobalLocation,
  ViewState3d,
} from "#frontend/view/ViewState3d.ts";
export { ViewStatus } from "#frontend/view/ViewStatus.ts";
export type { ViewMargin, ViewVolume } from "#frontend/view/ViewVolume.ts";
export { type AnimatedViewport, type Animator, FrustumAnimator } from "#frontend/viewport/Animator.ts";
export { makeVarnixJsLogoCard } from "#frontend/viewport/aboutBox.ts";
export { ChangeFlag, ChangeFlags, MutableChangeFlags } from "#frontend/viewport/ChangeFlags.ts";
export { CoordSystem } from "#frontend/viewport/CoordSystem.ts";
export {
  connectViewports,
  type SynchronizeViewport,
  TwoWayViewportFrustumSync,
  TwoWayViewportSync,
} from "#frontend/viewport/connectViewports.ts";
export type { RenderPlanSource } from "#frontend/viewport/createRenderPlan.ts";
export {
  EmphasizeElements,
  FeatureOverrideType,
  type OverrideKey,
  updateIdSet,
} from "#frontend/viewport/EmphasizeElements.ts";
export { Flash, type OnFlashedIdChangedArgs } from "#frontend/viewport/Flash.ts";
export { OffScreenViewport, type OffScreenViewportOptions } from "#frontend/viewport/OffScreenViewport.ts";
export {
  type PerModelCategoryOverride,
  PerModelCategoryVisibility,
} from "#frontend/viewport/PerModelCategoryVisibility.ts";
export {
  getPixelDataNpcPoint,
  getPixelDataWorldPoint,
  type PixelWorldPointArgs,
} from "#frontend/viewport/pixelPoints.ts";
export {
  type QueryScreenFeaturesOptions,
  type QueryTileFeaturesOptions,
  type QueryVisibleFeaturesCallback,
  queryVisibleFeatures,
  type VisibleFeature,
} from "#frontend/viewport/queryVisibleFeatures.ts";
export { ScreenViewport, ViewUndoEvent } from "#frontend/viewport/ScreenViewport.ts";
export type { ViewChangeOptions } from "#frontend/viewport/ViewChangeOptions.ts";
export {
  type ToolTip,
  type ToolTipProvider,
  type ViewDecorator,
  ViewDecorators,
  type ViewHit,
} from "#frontend/viewport/ViewDecorators.ts";
export { ViewHistory } from "#frontend/viewport/ViewHistory.ts";
export { ViewingSpace } from "#frontend/viewport/ViewingSpace.ts";
export { type SelectedViewportChangedArgs, ViewManager } from "#frontend/viewport/ViewManager.ts";
export { Viewport } from "#frontend/viewport/Viewport.ts";
export { type FeatureOverrideProvider, ViewportAppearance } from "#frontend/viewport/ViewportAppearance.ts";
export { ViewportContents } from "#frontend/viewport/ViewportContents.ts";
export { ViewportMaps } from "#frontend/viewport/ViewportMaps.ts";
export { ViewportNavigation, type ZoomToOptions } from "#frontend/viewport/ViewportNavigation.ts";
export { ViewportSpace } from "#frontend/viewport/ViewportSpace.ts";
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
export { Arc3d, type Arc3dProps } from "#geometry/curves/Arc3d.ts";
export { Arc3dBase } from "#geometry/curves/Arc3dBase.ts";
export type { ArcAxes, ArcVectors } from "#geometry/curves/ArcVectors.ts";
export { accumulateGoodUnitPerpendicular } from "#geometry/curves/accumulateGoodUnitPerpendicular.ts";
export type { AnnounceCurveInterval, AnnounceInterval, Clipper } from "#geometry/curves/Clipper.ts";
export { ConstructCurveBetweenCurves } from "#geometry/curves/ConstructCurveBetweenCurves.ts";
export { CoordinateXYZ } from "#geometry/curves/CoordinateXYZ.ts";
export {
  CurveExtendMode,
  CurveExtendOptions,
  type VariantCurveExtendParameter,
} from "#geometry/curves/CurveExtendOptions.ts";
export { CurveIntervalRole, CurveLocationDetail, CurveSearchStatus } from "#geometry/curves/CurveLocationDetail.ts";
export { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
export { CurveOps, type PlanarityOptions } from "#geometry/curves/CurveOps.ts";
export { CurvePrimitive, type CurvePrimitiveType } from "#geometry/curves/CurvePrimitive.ts";
export {
  EllipticalArcApproximationContext,
  processQuadrantFractions,
  type QuadrantFractions,
  type QuadrantFractionsProcessor,
} from "#geometry/curves/EllipticalArcApproximationContext.ts";
export {
  EllipticalArcApproximationOptions,
  EllipticalArcSampleMethod,
  type FractionMapper,
} from "#geometry/curves/EllipticalArcApproximationOptions.ts";
export { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
export { type GeometryCategory, GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
export { Joint } from "#geometry/curves/Joint.ts";
export { LineSegment3d, type LineSegment3dProps } from "#geometry/curves/LineSegment3d.ts";
export { LineString3d, type SegmentFraction } from "#geometry/curves/LineString3d.ts";
export { LineString3dBase } from "#geometry/curves/LineString3dBase.ts";
export { type JointOptions, OffsetOptions } from "#geometry/curves/OffsetOptions.ts";
export { PointString3d } from "#geometry/curves/PointString3d.ts";
export { ProxyCurve } from "#geometry/curves/ProxyCurve.ts";
export { Angle, type TrigValues } from "#geometry/foundation/Angle.ts";
export { AngleSweep, type NumberList } from "#geometry/foundation/AngleSweep.ts";
export { BoundingSphere } from "#geometry/foundation/BoundingSphere.ts";
export { Constant } from "#geometry/foundation/Constant.ts";
export { AxisIndex, AxisOrder, Geometry, type NumberSource, PolygonLocation } from "#geometry/foundation/Geometry.ts";
export type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
export { Point2d, Vector2d, XY } from "#geometry/foundation/Point2d.ts";
export { Point3d, Vector3d, XYZ } from "#geometry/foundation/Point3d.ts";
export { Point4d, type WeightedPointSource } from "#geometry/foundation/Point4d.ts";
export { Range1d } from "#geometry/foundation/Range1d.ts";
export { Range2d } from "#geometry/foundation/Range2d.ts";
export { type IndexedPoints, Range3d } from "#geometry/foundation/Range3d.ts";
export { RangeBase } from "#geometry/foundation/RangeBase.ts";
export { Segment1d } from "#geometry/foundation/Segment1d.ts";
export {
  correctSmallFraction,
  interpolate,
  isSameCoordinate,
  smallAngleRadians,
  smallAngleRadiansSquared,
  smallFloatingPoint,
  smallFraction,
  smallMetricDistance,
  smallMetricDistanceSquared,
} from "#geometry/foundation/tolerances.ts";
export {
  type AngleProps,
  type AngleSweepProps,
  type LowAndHighXY,
  type LowAndHighXYZ,
  type PerpParallelOptions,
  type Range1dProps,
  type Range2dProps,
  type Range3dProps,
  type WritableXAndY,
  type WritableXYAndZ,
  XAndY,
  XYAndZ,
  type XYZProps,
} from "#geometry/foundation/XYZProps.ts";
export { FrameBuilder, type FrameSource } from "#geometry/frames/FrameBuilder.ts";
export { MomentData } from "#geometry/frames/MomentData.ts";
export { SmoothTransformBetweenFrusta } from "#geometry/frames/SmoothTransformBetweenFrusta.ts";
export {
  xyPlusMatrixTimesXY,
  xyzMinusMatrixTimesXYZ,
  xyzPlusMatrixTimesCoordinates,
  xyzPlusMatrixTimesCoordinatesToFloat64Array,
  xyzPlusMatrixTimesWeightedCoordinates,
  xyzPlusMatrixTimesWeightedCoordinatesToFloat64Array,
  xyzPlusMatrixTimesXYZ,
  xyzPlusMatrixTimesXYZInPlace,
} from "#geometry/matrices/affineProducts.ts";
export { Map4d } from "#geometry/matrices/Map4d.ts";
export { Matrix3d, type Matrix3dProps, type RigidAxesAndScale } from "#geometry/matrices/Matrix3d.ts";
export { InverseMatrixState, Matrix3dBase } from "#geometry/matrices/Matrix3dBase.ts";
export { Matrix3dInPlace } from "#geometry/matrices/Matrix3dInPlace.ts";
export { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
export type { MatrixEntries } from "#geometry/matrices/MatrixEntries.ts";
export { type AxisAndAngle, computeQuatTerm } from "#geometry/matrices/matrix3dQuaternions.ts";
export { PackedMatrix3dOps, type PackedMatrix3dProduct } from "#geometry/matrices/PackedMatrix3dOps.ts";
export { PackedMatrix4dOps } from "#geometry/matrices/PackedMatrix4dOps.ts";
export { StandardViewIndex } from "#geometry/matrices/StandardViewIndex.ts";
export { Transform, type TransformProps } from "#geometry/matrices/Transform.ts";
export { YawPitchRollAngles, type YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";
export { BaseFormat } from "#quantity/format/BaseFormat.ts";
export type { DirectionSpec } from "#quantity/format/directions.ts";
export { type CloneOptions, Format } from "#quantity/format/Format.ts";
export {
  type CustomFormatProps,
  type FormatCompositeProps,
  type FormatProps,
  type FormatUnitProps,
  isCustomFormatProps,
  type ResolvedFormatCompositeProps,
  type ResolvedFormatProps,
  type ResolvedFormatUnitProps,
} from "#quantity/format/FormatProps.ts";
export type {
  FormatDefinition,
  FormatSet,
  FormatsChangedArgs,
  FormatsProvider,
  SyncFormatsProvider,
  UnitSystemKey,
} from "#quantity/format/FormatsProvider.ts";
export { FormatTraits, getTraitString, parseFormatTrait } from "#quantity/format/FormatTraits.ts";
export { FormatType, formatTypeToString, parseFormatType } from "#quantity/format/FormatType.ts";
export { Formatter, type RatioResult, type SignDecoration } from "#quantity/format/Formatter.ts";
export {
  buildFormatterSpec,
  buildUnitConversions,
  type ConversionRequest,
  type ConversionSteps,
  FormatterSpec,
  requestConversion,
} from "#quantity/format/FormatterSpec.ts";
export { FormattingReadyCollector } from "#quantity/format/FormattingReadyCollector.ts";
export { NumberWriter, trimTrailingZeroes } from "#quantity/format/NumberWriter.ts";
export {
  DecimalPrecision,
  FractionalPrecision,
  type Precision,
  parseDecimalPrecision,
  parseFractionalPrecision,
  parsePrecision,
} from "#quantity/format/Precision.ts";
export {
  getItemNamesFromFormatString,
  type PresentationFormat,
  parseFormatString,
} from "#quantity/format/parseFormatString.ts";
export { parseRatioFormatType, parseRatioType, RatioFormatType, RatioType } from "#quantity/format/RatioType.ts";
export { resolveFormatProps, resolveFormatPropsSync } from "#quantity/format/resolveFormatProps.ts";
export { parseScientificType, ScientificType } from "#quantity/format/ScientificType.ts";
export { parseShowSignOption, ShowSignOption, showSignOptionToString } from "#quantity/format/ShowSignOption.ts";
