import { CustomAttributeClass } from "#schema/model/classes/CustomAttributeClass.ts";
import { EntityClass } from "#schema/model/classes/EntityClass.ts";
import { Mixin } from "#schema/model/classes/Mixin.ts";
import { RelationshipClass } from "#schema/model/classes/RelationshipClass.ts";
import { StructClass } from "#schema/model/classes/StructClass.ts";
import { Enumeration } from "#schema/model/Enumeration.ts";
import { PropertyCategory } from "#schema/model/properties/PropertyCategory.ts";
import { Constant } from "#schema/model/quantities/Constant.ts";
import { Format } from "#schema/model/quantities/Format.ts";
import { InvertedUnit } from "#schema/model/quantities/InvertedUnit.ts";
import { KindOfQuantity } from "#schema/model/quantities/KindOfQuantity.ts";
import { Phenomenon } from "#schema/model/quantities/Phenomenon.ts";
import { Unit } from "#schema/model/quantities/Unit.ts";
import { UnitSystem } from "#schema/model/quantities/UnitSystem.ts";

/** The class of each kind of item, by `SchemaItemType`. */
export const itemClasses = {
  EntityClass,
  Mixin,
  StructClass,
  CustomAttributeClass,
  RelationshipClass,
  Enumeration,
  KindOfQuantity,
  PropertyCategory,
  Unit,
  InvertedUnit,
  Constant,
  Phenomenon,
  UnitSystem,
  Format,
};

/** An item of the kind that a `SchemaItemType` names. */
export type ItemOfType<T extends keyof typeof itemClasses> = InstanceType<(typeof itemClasses)[T]>;
