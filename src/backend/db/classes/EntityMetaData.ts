import type { EntityMetaDataProps, PropertyMetaDataProps } from "#common/element/EntityMetaDataProps.ts";
import { RelatedElement } from "#common/element/RelatedElement.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYProps, XYZProps } from "#geometry/foundation/XYZProps.ts";
import { PrimitiveType } from "#schema/EntoObjects.ts";
import type { ConcreteEntityType } from "./EntityReferences.ts";

/** What instances have under one name. */
export class PropertyMetaData {
  /** As the schema writes it. */
  readonly name: string;
  /** As records write it. */
  readonly propertyName: string;
  readonly props: PropertyMetaDataProps;
  /** The kind of entity that a navigation property points at; `undefined` for others. */
  readonly concreteEntityType: ConcreteEntityType | undefined;

  constructor(name: string, props: PropertyMetaDataProps, concreteEntityType?: ConcreteEntityType) {
    this.name = name;
    this.propertyName = name.charAt(0).toLowerCase() + name.slice(1);
    this.props = props;
    this.concreteEntityType = concreteEntityType;
  }

  /** Whether behaviour classes read and write the property by code of their own. */
  get isCustomHandled(): boolean {
    return this.props.isCustomHandled === true;
  }

  get isNavigation(): boolean {
    return this.props.relationshipClass !== undefined;
  }

  /** The value as entities have it, from a record's: points and related elements become objects. */
  createProperty(value: unknown): unknown {
    if (value === undefined || value === null) return undefined;
    if (this.props.isArray) return Array.isArray(value) ? value.map((element) => this.createValue(element)) : undefined;
    return this.createValue(value);
  }

  private createValue(value: unknown): unknown {
    if (this.isNavigation)
      return new RelatedElement(typeof value === "object" && value ? { id: "0", ...value } : { id: String(value) });
    if (this.props.primitiveType === PrimitiveType.Point2d) return Point2d.fromJSON(value as XYProps);
    if (this.props.primitiveType === PrimitiveType.Point3d) return Point3d.fromJSON(value as XYZProps);
    return value;
  }
}

/** What a model file knows about an entity class. */
export class EntityMetaData {
  readonly props: EntityMetaDataProps;
  /** Own and inherited properties by their names in the schema. */
  readonly properties: ReadonlyMap<string, PropertyMetaData>;

  constructor(props: EntityMetaDataProps, typeOf: (targetClass: string) => ConcreteEntityType | undefined) {
    this.props = props;
    this.properties = new Map(
      Object.entries(props.properties).map(([name, property]) => {
        const type = property.targetClass === undefined ? undefined : typeOf(property.targetClass);
        return [name, new PropertyMetaData(name, property, type)];
      }),
    );
  }

  get classId(): Id64String {
    return this.props.classId;
  }

  /** "Schema:Class". */
  get entoclass(): string {
    return this.props.entoclass;
  }

  get description(): string | undefined {
    return this.props.description;
  }

  get modifier(): string | undefined {
    return this.props.modifier;
  }

  get displayLabel(): string | undefined {
    return this.props.displayLabel;
  }

  get customAttributes(): readonly object[] | undefined {
    return this.props.customAttributes;
  }

  /** The base class proper, then the mixins. */
  get baseClasses(): readonly string[] {
    return this.props.baseClasses;
  }
}
