// What apps import from "@lumaro/schema", in the page and in the backend: schemas and what reads and writes them.
export { EntoClassHierarchy } from "#schema/context/EntoClassHierarchy.ts";
export { SchemaContext } from "#schema/context/SchemaContext.ts";
export { SchemaGraph } from "#schema/context/SchemaGraph.ts";
export type { SchemaInfo, SchemaReferenceInfo } from "#schema/context/SchemaInfo.ts";
export type { SchemaLoadingController } from "#schema/context/SchemaLoadingController.ts";
export type { ISchemaLocater } from "#schema/context/SchemaLocater.ts";
export { EntoName } from "#schema/EntoName.ts";
export * from "#schema/EntoObjects.ts";
export { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
export { EntoVersion } from "#schema/EntoVersion.ts";
export {
  FormatSetFormatsProvider,
  type FormatSetFormatsProviderProps,
} from "#schema/formats/FormatSetFormatsProvider.ts";
export { SchemaFormatsProvider } from "#schema/formats/SchemaFormatsProvider.ts";
export type * from "#schema/json/SchemaProps.ts";
export {
  type LocalizationLoader,
  LocalizationProvider,
  type LocalizedItem,
  type LocalizedTexts,
  type SchemaLocalizationProps,
} from "#schema/localization/LocalizationProvider.ts";
export { SchemaLocalization } from "#schema/localization/SchemaLocalization.ts";
export { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
export { SchemaLoader } from "#schema/locating/SchemaLoader.ts";
export type { CustomAttributeContainer, CustomAttributeSet } from "#schema/model/CustomAttributes.ts";
export { CustomAttributeClass } from "#schema/model/classes/CustomAttributeClass.ts";
export { EntityClass } from "#schema/model/classes/EntityClass.ts";
export { EntoClass } from "#schema/model/classes/EntoClass.ts";
export { Mixin } from "#schema/model/classes/Mixin.ts";
export { RelationshipClass } from "#schema/model/classes/RelationshipClass.ts";
export { RelationshipConstraint } from "#schema/model/classes/RelationshipConstraint.ts";
export { RelationshipMultiplicity } from "#schema/model/classes/RelationshipMultiplicity.ts";
export { StructClass } from "#schema/model/classes/StructClass.ts";
export { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
export { Enumeration, type Enumerator } from "#schema/model/Enumeration.ts";
export {
  createNavigationProperty,
  createNavigationPropertySync,
  NavigationProperty,
} from "#schema/model/properties/NavigationProperty.ts";
export {
  EnumerationArrayProperty,
  EnumerationProperty,
  PrimitiveArrayProperty,
  PrimitiveProperty,
} from "#schema/model/properties/PrimitiveProperty.ts";
export { Property } from "#schema/model/properties/Property.ts";
export { PropertyCategory } from "#schema/model/properties/PropertyCategory.ts";
export { StructArrayProperty, StructProperty } from "#schema/model/properties/StructProperty.ts";
export { Constant } from "#schema/model/quantities/Constant.ts";
export { Format, type UnitAndLabel, type UnitReference } from "#schema/model/quantities/Format.ts";
export { InvertedUnit } from "#schema/model/quantities/InvertedUnit.ts";
export { KindOfQuantity, type PresentationFormatReference } from "#schema/model/quantities/KindOfQuantity.ts";
export { OverrideFormat } from "#schema/model/quantities/OverrideFormat.ts";
export { Phenomenon } from "#schema/model/quantities/Phenomenon.ts";
export { Unit } from "#schema/model/quantities/Unit.ts";
export { UnitSystem } from "#schema/model/quantities/UnitSystem.ts";
export { SchemaItem, type SchemaItemFilter } from "#schema/model/SchemaItem.ts";
export { PropertyKind } from "#schema/PropertyKind.ts";
export { JsonParser } from "#schema/reading/JsonParser.ts";
export { readSchemaXml } from "#schema/reading/readSchemaXml.ts";
export { type ISchemaPartVisitor, SchemaPartVisitorDelegate } from "#schema/reading/SchemaPartVisitorDelegate.ts";
export { SchemaReadHelper } from "#schema/reading/SchemaReadHelper.ts";
export { XmlParser } from "#schema/reading/XmlParser.ts";
export { Schema } from "#schema/Schema.ts";
export { SchemaItemKey } from "#schema/SchemaItemKey.ts";
export { SchemaKey, SchemaMatchType } from "#schema/SchemaKey.ts";
export { EntoSchemaNamespaceUris } from "#schema/SchemaNamespaces.ts";
export { SchemaUnitProvider } from "#schema/units/SchemaUnitProvider.ts";
export { SchemaView } from "#schema/view/SchemaView.ts";
export type {
  SchemaViewClass,
  SchemaViewRelationshipClass,
  SchemaViewRelConstraint,
} from "#schema/view/SchemaViewClass.ts";
export { ClassType } from "#schema/view/SchemaViewData.ts";
export type {
  SchemaViewNavigationProperty,
  SchemaViewPrimitiveArrayProperty,
  SchemaViewPrimitiveProperty,
  SchemaViewProperty,
  SchemaViewStructArrayProperty,
  SchemaViewStructProperty,
} from "#schema/view/SchemaViewProperty.ts";
export type {
  SchemaViewEnumeration,
  SchemaViewEnumerator,
  SchemaViewKindOfQuantity,
  SchemaViewPropertyCategory,
  SchemaViewSchema,
} from "#schema/view/SchemaViewSchema.ts";
export { parseXml } from "#schema/xml/parseXml.ts";
export { writeSchemaXml } from "#schema/xml/writeSchemaXml.ts";
export { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
export * from "#schema/xml/XmlSerializationUtils.ts";
