/*
 * Ties a property to the struct class that gives its value a shape, for a single value or an
 * array. The struct class is fixed at construction, so JSON props can only confirm it, and both
 * written forms take the type name from it.
 */
import { PropertyFlags, PropertyTypeUtils } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { PropertyProps } from "#schema/json/SchemaProps.ts";
import type { EntoClass } from "#schema/model/classes/EntoClass.ts";
import type { StructClass } from "#schema/model/classes/StructClass.ts";
import { createXmlTypedName } from "#schema/xml/XmlSerializationUtils.ts";
import { Property } from "./Property.ts";

/** A property whose value is a record with the properties of a struct class. */
export class StructProperty extends Property {
  readonly structClass: StructClass;

  constructor(entoClass: EntoClass, name: string, structClass: StructClass, isArray = false) {
    super(entoClass, name, isArray ? PropertyTypeUtils.asArray(PropertyFlags.Struct) : PropertyFlags.Struct);
    this.structClass = structClass;
  }

  override fromJSONSync(props: PropertyProps): void {
    super.fromJSONSync(props);
    const { typeName } = props;
    // Comparing names first spares a lookup. A name that does not match as text is resolved, and
    // has to lead to this very object.
    if (typeName === undefined || this.structClass.key.matchesFullName(typeName)) return;
    if (this.schema.lookupItemSync(typeName) !== this.structClass)
      throw new EntoSchemaError(EntoSchemaStatus.InvalidEntoJson, "");
  }

  protected override get jsonTypeName(): string {
    return this.structClass.fullName;
  }

  protected override get xmlTypeName(): string {
    // The struct class may belong to another schema than the property, so both are passed.
    return createXmlTypedName(this.schema, this.structClass.schema, this.structClass.name);
  }
}

export class StructArrayProperty extends StructProperty {
  constructor(entoClass: EntoClass, name: string, structClass: StructClass) {
    super(entoClass, name, structClass, true);
  }
}
