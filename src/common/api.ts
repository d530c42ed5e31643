// What apps import from "@lumaro/frontend" and "@lumaro/backend" alike: the records of models, and their values.

export { Base64EncodedString } from "#common/Base64EncodedString.ts";
export { CommonLoggerCategory } from "#common/CommonLoggerCategory.ts";
export { type AmbientOcclusionProps, AmbientOcclusionSettings } from "#common/display/AmbientOcclusionSettings.ts";
export {
  AnalysisStyle,
  AnalysisStyleDisplacement,
  type AnalysisStyleDisplacementProps,
  type AnalysisStyleProps,
  AnalysisStyleThematic,
  type AnalysisStyleThematicProps,
} from "#common/display/AnalysisStyle.ts";
export { Atmosphere, type AtmosphereProps, Wavelengths, type WavelengthsProps } from "#common/display/Atmosphere.ts";
export {
  BackgroundMapProvider,
  type BackgroundMapProviderProps,
  BackgroundMapType,
} from "#common/display/BackgroundMapProvider.ts";
export { type BackgroundMapProps, BackgroundMapSettings, GlobeMode } from "#common/display/BackgroundMapSettings.ts";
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
} from "#common/display/calculateSolarDirection.ts";
export { DisplayStyle3dSettings } from "#common/display/DisplayStyle3dSettings.ts";
export { DisplayStyleSettings, type DisplayStyleSettingsOptions } from "#common/display/DisplayStyleSettings.ts";
export type {
  DisplayStyle3dSettingsProps,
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
export { ExcludedElements } from "#common/display/ExcludedElements.ts";
export { HiddenLine, type HiddenLineSettingsProps } from "#common/display/HiddenLine.ts";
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
  type ImageMapLayerProps,
  ImageMapLayerSettings,
  type MapLayerKey,
  type MapLayerProps,
  MapLayerSettings,
  ModelMapLayerDrapeTarget,
  type ModelMapLayerProps,
  ModelMapLayerSettings,
} from "#common/display/MapLayerSettings.ts";
export { type MapSubLayerProps, MapSubLayerSettings, type SubLayerId } from "#common/display/MapSubLayerSettings.ts";
export {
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
} from "#common/display/SpatialClassifiers.ts";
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
export { ConflictingLocksError } from "#common/element/ConflictingLocksError.ts";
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
} from "#common/element/EntityChanges.ts";
export type { EntityMetaDataProps, PropertyMetaDataProps } from "#common/element/EntityMetaDataProps.ts";
export type { EntityProps } from "#common/element/EntityProps.ts";
export { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
export type {
  BRepDataProps,
  ElementGeometryBuilderParams,
  ElementGeometryDataEntry,
  GeometryStreamEntryProps,
  GeometryStreamProps,
  ImageGraphicProps,
  TextStringProps,
} from "#common/element/GeometryStreamProps.ts";
export { GeometrySummaryVerbosity } from "#common/element/GeometrySummaryProps.ts";
export { LockState } from "#common/element/LockState.ts";
export type {
  ElementGeometryChangesProps,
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
export type { SubCategoryProps } from "#common/element/SubCategoryProps.ts";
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
export { FrustumPlanes } from "#common/frustum/FrustumPlanes.ts";
export { Npc } from "#common/frustum/Npc.ts";
export { Cartographic, type CartographicProps } from "#common/geo/Cartographic.ts";
export { CartographicRange } from "#common/geo/CartographicRange.ts";
export type { CoordinateSystemDefinition } from "#common/geo/CoordinateSystemDefinition.ts";
export type {
  GeoCoordinatesRequestProps,
  GeoCoordinatesResponseProps,
  GeoDatum,
  PointWithStatus,
  VarnixCoordinatesRequestProps,
  VarnixCoordinatesResponseProps,
} from "#common/geo/coordinateConversion.ts";
export { EcefLocation } from "#common/geo/EcefLocation.ts";
export type { EcefLocationProps } from "#common/geo/EcefLocationProps.ts";
export { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
export {
  GeocentricTransform,
  GeodeticDatum,
  GeodeticEllipsoid,
  GeodeticTransform,
  GeodeticTransformPath,
  PositionalVectorTransform,
  XyzRotation,
} from "#common/geo/GeodeticDatum.ts";
export {
  AdditionalTransform,
  Carto2DDegrees,
  GeographicCRS,
  Helmert2DWithZOffset,
  HorizontalCRS,
} from "#common/geo/GeographicCRS.ts";
export type { GeographicCRSProps } from "#common/geo/GeographicCRSProps.ts";
export { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
export { GeographicTilingScheme, MapTilingScheme, WebMercatorTilingScheme } from "#common/geo/MapTilingScheme.ts";
export { mapToGeoServiceStatus } from "#common/geo/mapToGeoServiceStatus.ts";
export { AffineTransform, Projection } from "#common/geo/Projection.ts";
export { QuadId } from "#common/geo/QuadId.ts";
export type { Setting, SettingDefinition, SettingGroup, SettingsContainer } from "#common/host/Setting.ts";
export { InternetConnectivityStatus } from "#common/ipc/InternetConnectivityStatus.ts";
export type { DownloadProgress } from "#common/ipc/IpcAppFunctions.ts";
export type { StorageValue } from "#common/ipc/NativeAppFunctions.ts";
export { MessageSeverity } from "#common/MessageSeverity.ts";
export type { NodeProps } from "#common/presentation/NodeProps.ts";
export type { PageOptions } from "#common/presentation/PresentationRequests.ts";
export { DbQueryError } from "#common/query/DbQueryError.ts";
export { DbRequestKind, DbValueFormat, type QueryLimit, type QueryOptions } from "#common/query/DbRequest.ts";
export { DbResponseKind, DbResponseStatus } from "#common/query/DbResponse.ts";
export { EntoJsNames } from "#common/query/EntoJsNames.ts";
export { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
export { EntoSqlReaderBase } from "#common/query/EntoSqlReaderBase.ts";
export { EntoSqlValueType } from "#common/query/EntoSqlValueType.ts";
export { type PropertyMetaData, PropertyMetaDataMap } from "#common/query/PropertyMetaDataMap.ts";
export { type ParameterKey, QueryBinder } from "#common/query/QueryBinder.ts";
export { QueryOptionsBuilder } from "#common/query/QueryOptionsBuilder.ts";
export { QueryParamType } from "#common/query/QueryParamType.ts";
export { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
export { BatchType } from "#common/render/BatchType.ts";
export { Feature } from "#common/render/Feature.ts";
export { FeatureAppearance, type FeatureAppearanceProps } from "#common/render/FeatureAppearance.ts";
export {
  type AppearanceSource,
  FeatureAppearanceProvider,
  type FeatureArguments,
} from "#common/render/FeatureAppearanceProvider.ts";
export {
  type AnimatedElement,
  FeatureOverrides,
  type OverrideConflict,
  type OverrideFeatureAppearanceArgs,
} from "#common/render/FeatureOverrides.ts";
export { FeatureOverrideType } from "#common/render/FeatureOverrideType.ts";
export { FillFlags } from "#common/render/FillFlags.ts";
export { ImageSource, isValidImageSourceFormat } from "#common/render/ImageSource.ts";
export { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
export { MonochromeMode } from "#common/render/MonochromeMode.ts";
export { QParams2d, QPoint2d } from "#common/render/QPoint2d.ts";
export { QParams3d, QPoint3d, QPoint3dList } from "#common/render/QPoint3d.ts";
export { Quantization } from "#common/render/Quantization.ts";
export type { RenderMaterial } from "#common/render/RenderMaterial.ts";
export { RenderTexture, RenderTextureType } from "#common/render/RenderTexture.ts";
export { type NormalMapParams, TextureMapping } from "#common/render/TextureMapping.ts";
export type { MeshParams } from "#common/render/table/MeshParams.ts";
export {
  RenderMode,
  type ViewFlagName,
  type ViewFlagOverrides,
  type ViewFlagProps,
  ViewFlags,
  type ViewFlagsProperties,
} from "#common/render/ViewFlags.ts";
export type { ElementMeshesRequest } from "#common/rpc/model/ElementMeshesRequest.ts";
export type { ElementsInAreaRequest } from "#common/rpc/model/ElementsInArea.ts";
export {
  MassPropertiesOperation,
  type MassPropertiesRequestProps,
  type MassPropertiesResponseProps,
} from "#common/rpc/model/MassProperties.ts";
export {
  HitGeomType,
  SnapHeat,
  SnapMode,
  type SnapRequestProps,
  type SnapResponseProps,
} from "#common/rpc/model/SnapRequestProps.ts";
export type { HydrateViewStateRequest, HydrateViewStateResponse } from "#common/rpc/model/VarnixReadRpcInterface.ts";
export { RenderSchedule } from "#common/schedule/RenderSchedule.ts";
export type { RenderScheduleScriptProps } from "#common/schedule/RenderScheduleProps.ts";
export { RenderScheduleScript, RenderScheduleScriptReference } from "#common/schedule/RenderScheduleScript.ts";
export { ElementGeometry } from "#common/stream/ElementGeometry.ts";
export { ElementGeometryOpcode } from "#common/stream/ElementGeometryOpcode.ts";
export {
  GeometryStreamBuilder,
  type TextBlockGeometryProps,
  type TextBlockGeometryPropsEntry,
} from "#common/stream/GeometryStreamBuilder.ts";
export { GeometryStreamFlags } from "#common/stream/GeometryStreamFlags.ts";
export {
  GeometryStreamIterator,
  type GeometryStreamPrimitive,
  type IteratorEntry,
} from "#common/stream/GeometryStreamIterator.ts";
export { ImageGraphicCorners } from "#common/stream/ImageGraphicCorners.ts";
export { TextString } from "#common/stream/TextString.ts";
export { AreaPattern, type AreaPatternProps, type HatchDefLineProps } from "#common/symbology/AreaPattern.ts";
export { ColorByName } from "#common/symbology/ColorByName.ts";
export { ColorDef, type ColorDefProps, HSLColor, HSVColor, HSVConstants } from "#common/symbology/ColorDef.ts";
export { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
export { GeometryClass } from "#common/symbology/GeometryClass.ts";
export { BackgroundFill, FillDisplay, GeometryParams } from "#common/symbology/GeometryParams.ts";
export { Gradient, GradientMode, type GradientSymb, type GradientSymbProps } from "#common/symbology/Gradient.ts";
export { ImageBuffer, ImageBufferFormat } from "#common/symbology/ImageBuffer.ts";
export { KeyColor, type KeyColorProps } from "#common/symbology/KeyColor.ts";
export { LinePixels } from "#common/symbology/LinePixels.ts";
export type { LineStyleModifierProps } from "#common/symbology/LineStyle.ts";
export type {
  CompoundProps,
  LineStyleComponentType,
  LineStyleProps,
  PointSymbolProps,
  RasterImageProps,
  StrokePatternProps,
  StrokePointProps,
  StrokeProps,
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
export { type FieldPropertyHost, type FieldPropertyPath, FieldRun, type FieldRunProps } from "#common/text/FieldRun.ts";
export { FontMap, type FontMapProps, type FontProps, FontType } from "#common/text/FontMap.ts";
export { getMarkerText, type ListMarker, ListMarkerEnumerator } from "#common/text/ListMarker.ts";
export { List, type ListProps, Paragraph, type ParagraphProps } from "#common/text/Paragraph.ts";
export {
  type BaselineShift,
  FractionRun,
  type FractionRunProps,
  LineBreakRun,
  type LineBreakRunProps,
  Run,
  type RunProps,
  TabRun,
  type TabRunProps,
  TextRun,
  type TextRunProps,
} from "#common/text/Run.ts";
export {
  type LeaderAttachment,
  TextAnnotation,
  type TextAnnotationAnchor,
  type TextAnnotationCreateArgs,
  type TextAnnotationLeader,
  type TextAnnotationLeaderProps,
  type TextAnnotationProps,
} from "#common/text/TextAnnotation.ts";
export { TextBlock, type TextBlockProps, traverseTextBlockComponent } from "#common/text/TextBlock.ts";
export type {
  ClearTextStyleOptions,
  TextBlockComponent,
  TextBlockComponentProps,
  TextBlockStringifyContext,
  TextBlockStringifyOptions,
} from "#common/text/TextBlockComponent.ts";
export {
  type TargetPointShape,
  type TerminatorShape,
  type TextAnnotationFrameShape,
  type TextFrameStyleProps,
  type TextJustification,
  type TextLeaderStyleProps,
  type TextMargins,
  type TextStyleColor,
  TextStyleSettings,
  type TextStyleSettingsProps,
} from "#common/text/TextStyleSettings.ts";
export type { EdgeOptions } from "#common/tile/EdgeOptions.ts";
export { readElementMeshes } from "#common/tile/readElementMeshes.ts";
export type { VxtlMaterialProps } from "#common/tile/VxtlDocumentProps.ts";
export { VarnixError } from "#common/VarnixError.ts";
