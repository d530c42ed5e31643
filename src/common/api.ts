// What apps import from "@lumaro/frontend" and "@lumaro/backend" alike: the records of models, and their values.
export { DisplayStyle3dSettings } from "#common/display/DisplayStyle3dSettings.ts";
export { DisplayStyleSettings } from "#common/display/DisplayStyleSettings.ts";
export { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
export { type ChangesetProps, ChangesetType } from "#common/element/ChangesetProps.ts";
export { Code, type CodeProps } from "#common/element/Code.ts";
export { CodeSpec } from "#common/element/CodeSpec.ts";
export { ConflictingLocksError } from "#common/element/ConflictingLocksError.ts";
export type { ChannelRootAspectProps } from "#common/element/ElementAspectProps.ts";
export { ElementGeometryChange } from "#common/element/ElementGeometryChange.ts";
export type {
  ElementProps,
  GeometricElement2dProps,
  GeometricElement3dProps,
  GeometricElementProps,
} from "#common/element/ElementProps.ts";
export { EntityChanges, type EntityChangesProps } from "#common/element/EntityChanges.ts";
export type { EntityMetaDataProps, PropertyMetaDataProps } from "#common/element/EntityMetaDataProps.ts";
export type { EntityProps } from "#common/element/EntityProps.ts";
export { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
export type {
  BRepDataProps,
  ElementGeometryDataEntry,
  GeometryStreamProps,
  ImageGraphicProps,
  TextStringProps,
} from "#common/element/GeometryStreamProps.ts";
export { GeometrySummaryVerbosity } from "#common/element/GeometrySummaryProps.ts";
export { LockState } from "#common/element/LockState.ts";
export type { GeometricModel2dProps, GeometricModelProps, ModelProps } from "#common/element/ModelProps.ts";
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
  SpatialViewDefinitionProps,
  ViewDefinitionProps,
  ViewStateProps,
} from "#common/element/ViewStateProps.ts";
export { Cartographic } from "#common/geo/Cartographic.ts";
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
export { mapToGeoServiceStatus } from "#common/geo/mapToGeoServiceStatus.ts";
export { AffineTransform, Projection } from "#common/geo/Projection.ts";
export { DbQueryError } from "#common/query/DbQueryError.ts";
export { DbRequestKind, DbValueFormat } from "#common/query/DbRequest.ts";
export { DbResponseKind, DbResponseStatus } from "#common/query/DbResponse.ts";
export { EntoJsNames } from "#common/query/EntoJsNames.ts";
export { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
export { EntoSqlReaderBase } from "#common/query/EntoSqlReaderBase.ts";
export { EntoSqlValueType } from "#common/query/EntoSqlValueType.ts";
export { type PropertyMetaData, PropertyMetaDataMap } from "#common/query/PropertyMetaDataMap.ts";
export { QueryBinder } from "#common/query/QueryBinder.ts";
export { QueryOptionsBuilder } from "#common/query/QueryOptionsBuilder.ts";
export { QueryParamType } from "#common/query/QueryParamType.ts";
export { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
export { BatchType } from "#common/render/BatchType.ts";
export { RenderMode, ViewFlags } from "#common/render/ViewFlags.ts";
export type { ElementMeshesRequest } from "#common/rpc/model/ElementMeshesRequest.ts";
export { RenderSchedule } from "#common/schedule/RenderSchedule.ts";
export type { RenderScheduleScriptProps } from "#common/schedule/RenderScheduleProps.ts";
export { ElementGeometry } from "#common/stream/ElementGeometry.ts";
export { ElementGeometryOpcode } from "#common/stream/ElementGeometryOpcode.ts";
export { GeometryStreamBuilder, type TextBlockGeometryProps } from "#common/stream/GeometryStreamBuilder.ts";
export { GeometryStreamFlags } from "#common/stream/GeometryStreamFlags.ts";
export {
  GeometryStreamIterator,
  type GeometryStreamPrimitive,
  type IteratorEntry,
} from "#common/stream/GeometryStreamIterator.ts";
export { ImageGraphicCorners } from "#common/stream/ImageGraphicCorners.ts";
export { TextString } from "#common/stream/TextString.ts";
export { AreaPattern } from "#common/symbology/AreaPattern.ts";
export { ColorDef } from "#common/symbology/ColorDef.ts";
export { FillDisplay, GeometryParams } from "#common/symbology/GeometryParams.ts";
export { Gradient } from "#common/symbology/Gradient.ts";
export { LinePixels } from "#common/symbology/LinePixels.ts";
export { RgbColor } from "#common/symbology/RgbColor.ts";
export { type FieldPropertyHost, FieldRun } from "#common/text/FieldRun.ts";
export { FontMap, type FontMapProps, type FontProps, FontType } from "#common/text/FontMap.ts";
export { getMarkerText, type ListMarker, ListMarkerEnumerator } from "#common/text/ListMarker.ts";
export { List, Paragraph } from "#common/text/Paragraph.ts";
export { FractionRun, LineBreakRun, Run, TabRun, TextRun } from "#common/text/Run.ts";
export {
  TextAnnotation,
  type TextAnnotationAnchor,
  type TextAnnotationLeader,
  type TextAnnotationProps,
} from "#common/text/TextAnnotation.ts";
export { TextBlock, type TextBlockProps, traverseTextBlockComponent } from "#common/text/TextBlock.ts";
export type { TextBlockComponent, TextBlockStringifyOptions } from "#common/text/TextBlockComponent.ts";
export {
  type TextLeaderStyleProps,
  TextStyleSettings,
  type TextStyleSettingsProps,
} from "#common/text/TextStyleSettings.ts";
export { readElementMeshes } from "#common/tile/readElementMeshes.ts";
export { VarnixError } from "#common/VarnixError.ts";
