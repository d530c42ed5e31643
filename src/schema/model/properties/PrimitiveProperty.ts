/*
 * Models properties whose values are primitives or enumerators, single or in arrays. The shared
 * base stores the optional limits and the narrower type name and copies them between the props,
 * JSON and XML, while its subclasses say which primitive type lies beneath. A free property
 * derives that type from its `propertyType`, an enumeration property from the enumeration it was
 * built with. Either way the type is fixed at construction, and reading JSON only checks that a
 * `typeName` agrees with it.
 */
import {
  PrimitiveType,
  PropertyFlags,
  PropertyTypeUtils,
  parsePrimitiveType,
  primitiveTypeToString,
} from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { PrimitivePropertyProps } from "#schema/json/SchemaProps.ts";
import type { EntoClass } from "#schema/model/classes/EntoClass.ts";
import { type DelayedPromiseWithProps, referTo } from "#schema/model/DelayedPromiseWithProps.ts";
import type { Enumeration } from "#schema/model/Enumeration.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createXmlTypedName } from "#schema/xml/XmlSerializationUtils.ts";
import { Property } from "./Property.ts";

/**
 * Each name is at once a key of the property, a key of the JSON props and an XML attribute, so
 * both writers can loop over this list. Reading does not use it: `fromJSONSync` has a line for
 * each limit.
 */
const limits = ["minLength", "maxLength", "minValue", "maxValue"] as const;

/** What properties with single values share, be they free or from an enumeration: limits and a narrower type. */
export abstract class PrimitiveOrEnumPropertyBase extends Property {
  declare extendedTypeName?: string;
  declare minLength?: number;
  declare maxLength?: number;
  declare minValue?: number;
  declare maxValue?: number;

  /** The type of the values; for an enumeration, that of its enumerators. */
  abstract get primitiveType(): PrimitiveType;

  override fromJSONSync(props: PrimitivePropertyProps): void {
    super.fromJSONSync(props);
    // Props that are left out keep the present values, so a second reading merges and does not
    // reset.
    if (props.extendedTypeName !== undefined) this.extendedTypeName = props.extendedTypeName;
    if (props.minLength !== undefined) this.minLength = props.minLength;
    if (props.maxLength !== undefined) this.maxLength = props.maxLength;
    if (props.minValue !== undefined) this.minValue = props.minValue;
    if (props.maxValue !== undefined) this.maxValue = props.maxValue;
  }

  override toJSON(): PrimitivePropertyProps {
    const props: PrimitivePropertyProps = super.toJSON();
    if (this.extendedTypeName !== undefined) props.extendedTypeName = this.extendedTypeName;
    // Compares with `undefined` and not for truth, so a limit of 0 is still written.
    for (const limit of limits) if (this[limit] !== undefined) props[limit] = this[limit];
    return props;
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    if (this.extendedTypeName !== undefined) element.setAttribute("extendedTypeName", this.extendedTypeName);
    for (const limit of limits) if (this[limit] !== undefined) element.setAttribute(limit, String(this[limit]));
    return element;
  }
}

export class PrimitiveProperty extends PrimitiveOrEnumPropertyBase {
  constructor(
    entoClass: EntoClass,
    name: string,
    primitiveType: PrimitiveType = PrimitiveType.Integer,
    isArray = false,
  ) {
    // The array marker becomes part of the type, and the base constructor sets the occurrence
    // bounds from it.
    super(entoClass, name, isArray ? PropertyTypeUtils.asArray(primitiveType) : primitiveType);
  }

  override get primitiveType(): PrimitiveType {
    // Taken back out of `propertyType`, so that the `typeName` check and the JSON name work on the
    // type of the values for arrays too.
    return PropertyTypeUtils.getPrimitiveType(this.propertyType) as PrimitiveType;
  }

  override fromJSONSync(props: PrimitivePropertyProps): void {
    super.fromJSONSync(props);
    // A `typeName` can only confirm the type given to the constructor, since `propertyType` is
    // read-only. The other props have been taken over by the time this throws.
    if (props.typeName !== undefined && parsePrimitiveType(props.typeName) !== this.primitiveType)
      throw new EntoSchemaError(EntoSchemaStatus.InvalidEntoJson, "");
  }

  protected override get jsonTypeName(): string {
    return primitiveTypeToString(this.primitiveType);
  }
}

export class PrimitiveArrayProperty extends PrimitiveProperty {
  constructor(entoClass: EntoClass, name: string, primitiveType?: PrimitiveType) {
    super(entoClass, name, primitiveType, true);
  }
}

export class EnumerationProperty extends PrimitiveOrEnumPropertyBase {
  readonly enumeration: DelayedPromiseWithProps<Enumeration>;
  /**
   * The same enumeration that `enumeration` refers to, kept directly so that the synchronous
   * getters need not await it.
   */
  private readonly knownEnumeration: Enumeration;

  constructor(entoClass: EntoClass, name: string, enumeration: Enumeration, isArray = false) {
    // The primitive flag stands beside the enumeration flag so that `isPrimitive()` accepts these
    // properties as well.
    const type = PropertyFlags.Primitive | PropertyFlags.Enumeration;
    super(entoClass, name, isArray ? PropertyTypeUtils.asArray(type) : type);
    this.enumeration = referTo(enumeration);
    this.knownEnumeration = enumeration;
  }

  override get primitiveType(): PrimitiveType {
    return this.knownEnumeration.type;
  }

  override fromJSONSync(props: PrimitivePropertyProps): void {
    super.fromJSONSync(props);
    const { typeName } = props;
    if (typeName === undefined || this.enumeration.matchesFullName(typeName)) return;
    // A name that does not match as text may still lead to the same enumeration, so it is resolved
    // and compared by identity. Only a different or missing item goes on to the error.
    if (this.schema.lookupItemSync(typeName) === this.knownEnumeration) return;
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidEntoJson,
      `The EntoProperty ${this.fullName} has the type ${this.knownEnumeration.fullName}, not "${typeName}".`,
    );
  }

  protected override get jsonTypeName(): string {
    return this.knownEnumeration.fullName;
  }

  protected override get xmlTypeName(): string {
    // Both schemas are passed because the enumeration may belong to another schema than the
    // property.
    return createXmlTypedName(this.schema, this.knownEnumeration.schema, this.knownEnumeration.name);
  }
}

export class EnumerationArrayProperty extends EnumerationProperty {
  constructor(entoClass: EntoClass, name: string, enumeration: Enumeration) {
    super(entoClass, name, enumeration, true);
  }
}
