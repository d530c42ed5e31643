import type {
  ClassRecord,
  ConstraintRecord,
  PropertyRecord,
  SchemaRecord,
  SchemaViewFragment,
} from "#common/element/SchemaViewFragment.ts";
import { CorvaneError } from "#core/CorvaneError.ts";
import { VarnixStatus } from "#core/VarnixStatus.ts";
import { idFromInteger } from "#native/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import {
  parseClassModifier,
  parseStrength,
  parseStrengthDirection,
  SchemaItemType,
  StrengthDirection,
  StrengthType,
} from "#schema/EntoObjects.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type {
  ClassProps,
  CustomAttribute,
  EntityClassProps,
  EnumerationProps,
  KindOfQuantityProps,
  NavigationPropertyProps,
  PrimitivePropertyProps,
  PropertyCategoryProps,
  RelationshipClassProps,
  RelationshipConstraintProps,
  SchemaItemProps,
  SchemaProps,
} from "#schema/json/SchemaProps.ts";
import type { FileSchemas } from "./FileSchemas.ts";
import { orderByReferences } from "./importSchemas.ts";
import { primitiveTypeOf, propertyKindOf } from "./propertyColumns.ts";
import { readAllSchemaProps } from "./readSchemaProps.ts";
import { type CatalogClass, type CatalogItem, isClass, SchemaCatalog } from "./SchemaCatalog.ts";

/**
 * Writes the schemas that are named, or all, as the bytes of a `SchemaViewFragment`. The token stays the same as long
 * as the schemas do.
 */
export function readSchemaView(
  connection: SqliteConnection,
  schemas: FileSchemas,
  schemaNames?: readonly string[],
): { data: Uint8Array; schemaToken: string } {
  const fragment = new FragmentWriter(connection).write(schemaNames);
  return { data: new TextEncoder().encode(JSON.stringify(fragment)), schemaToken: schemas.token };
}

class FragmentWriter {
  private readonly catalog = new SchemaCatalog();
  private readonly schemaIds = new Map<string, string>();
  /** The ids of classes and other items by full name in lower case. */
  private readonly itemIds = new Map<string, string>();

  constructor(connection: SqliteConnection) {
    for (const schema of readAllSchemaProps(connection)) this.catalog.add(schema);
    for (const [id, name] of connection.readRows("SELECT Id,Name FROM ento_Schema"))
      this.schemaIds.set(String(name), idFromInteger(id as bigint));
    const items = connection.readRows(`SELECT i.Id,s.Name||'.'||i.Name FROM ento_Schema s
      JOIN (SELECT Id,SchemaId,Name FROM ento_Class UNION ALL SELECT Id,SchemaId,Name FROM ento_Item) i ON i.SchemaId=s.Id`);
    for (const [id, name] of items) this.itemIds.set(String(name).toLowerCase(), idFromInteger(id as bigint));
  }

  write(schemaNames: readonly string[] | undefined): SchemaViewFragment {
    const { catalog } = this;
    const wanted = schemaNames?.map((name) => {
      const schema = catalog.findSchema(name);
      if (!schema) throw new CorvaneError(VarnixStatus.NotFound, `There is no schema ${name}`);
      return schema;
    });
    const ordered = orderByReferences(wanted ?? [...catalog.allSchemas()], catalog);
    const items = ordered.flatMap(({ name }) => [...catalog.itemsOf(name)]);
    const ofType = <T extends SchemaItemProps>(type: SchemaItemType) =>
      items.filter((item) => item.type === type) as CatalogItem<T>[];
    return {
      schemas: ordered.map((schema) => this.schemaRecord(schema)),
      enumerations: ofType<EnumerationProps>(SchemaItemType.Enumeration).map((item) => {
        const { type, isStrict, enumerators } = item.props;
        return { ...this.itemRecord(item), type: type === "int" ? type : "string", isStrict, enumerators };
      }),
      kindsOfQuantity: ofType<KindOfQuantityProps>(SchemaItemType.KindOfQuantity).map((item) => {
        const { persistenceUnit, presentationUnits, relativeError } = item.props;
        return { ...this.itemRecord(item), persistenceUnit, presentationUnits, relativeError };
      }),
      propertyCategories: ofType<PropertyCategoryProps>(SchemaItemType.PropertyCategory).map((item) => ({
        ...this.itemRecord(item),
        priority: item.props.priority,
      })),
      classes: items.filter(isClass).map((item) => this.classRecord(item)),
    };
  }

  private schemaRecord({ name, alias, label, description, version }: SchemaProps): SchemaRecord {
    const { read, write, minor } = EntoVersion.fromString(version);
    return { id: this.schemaIds.get(name) ?? "0", name, label, description, alias, version: [read, write, minor] };
  }

  private itemRecord({ schema, name, fullName, props }: CatalogItem) {
    return {
      id: this.itemIds.get(fullName.toLowerCase()) ?? "0",
      schema: this.schemaIds.get(schema.name) ?? "0",
      name,
      label: props.label,
      description: props.description,
    };
  }

  private classRecord(item: CatalogClass): ClassRecord {
    const { modifier, baseClass, properties, customAttributes } = item.props;
    const { mixins } = item.props as EntityClassProps;
    return {
      ...this.itemRecord(item),
      type: item.type,
      modifier: parseClassModifier(modifier ?? "None") ?? 0,
      baseClass: baseClass === undefined ? undefined : splitName(baseClass),
      mixins: mixins?.map(splitName),
      isHidden: isHidden(customAttributes, "HiddenClass"),
      properties: (properties ?? []).map((property) => this.propertyRecord(property as AnyProperty)),
      relationship: item.type === SchemaItemType.RelationshipClass ? relationshipRecord(item.props) : undefined,
    };
  }

  private propertyRecord(property: AnyProperty): PropertyRecord {
    const { name, label, description, priority, isReadOnly, minOccurs, maxOccurs, customAttributes } = property;
    const type = this.catalog.find(property.typeName ?? "");
    const idOf = (fullName: string | undefined) => this.itemIds.get(fullName?.replace(":", ".").toLowerCase() ?? "");
    return {
      name,
      kind: propertyKindOf(property),
      label,
      description,
      priority,
      primitiveType: primitiveTypeOf(property, this.catalog),
      extendedType: property.extendedTypeName,
      enumeration: type?.type === SchemaItemType.Enumeration ? idOf(type.fullName) : undefined,
      structClass: type?.type === SchemaItemType.StructClass ? idOf(type.fullName) : undefined,
      kindOfQuantity: idOf(property.kindOfQuantity),
      category: idOf(property.category),
      isReadOnly,
      isHidden: isHidden(customAttributes, "HiddenProperty"),
      minOccurs,
      maxOccurs,
      relationship: idOf(property.relationshipName),
      direction: property.direction === undefined ? undefined : parseStrengthDirection(property.direction),
    };
  }
}

type AnyProperty = PrimitivePropertyProps & Partial<NavigationPropertyProps>;

function relationshipRecord(props: ClassProps): ClassRecord["relationship"] {
  const { strength, strengthDirection, source, target } = props as RelationshipClassProps;
  return {
    strength: parseStrength(strength ?? "") ?? StrengthType.Referencing,
    direction: parseStrengthDirection(strengthDirection ?? "") ?? StrengthDirection.Forward,
    source: constraintRecord(source),
    target: constraintRecord(target),
  };
}

function constraintRecord(props: RelationshipConstraintProps): ConstraintRecord {
  return {
    multiplicity: props.multiplicity ?? "(0..1)",
    polymorphic: props.polymorphic ?? false,
    roleLabel: props.roleLabel,
    abstractConstraint: props.abstractConstraint === undefined ? undefined : splitName(props.abstractConstraint),
    classes: (props.constraintClasses ?? []).map(splitName),
  };
}

/** Hidden unless the mark says to show; nothing without the mark. */
function isHidden(customAttributes: readonly CustomAttribute[] | undefined, mark: string): boolean | undefined {
  const attribute = customAttributes?.find(({ className }) => className === `CoreCustomAttributes.${mark}`);
  return attribute && attribute.Show !== true;
}

function splitName(fullName: string): [schema: string, name: string] {
  const [schema, name] = fullName.split(/[.:]/);
  return [schema, name];
}
