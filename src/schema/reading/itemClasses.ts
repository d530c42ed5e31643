import { Constant } from "#schema/model/Constant.ts";
import { CustomAttributeClass } from "#schema/model/CustomAttributeClass.ts";
import { EntityClass } from "#schema/model/EntityClass.ts";
import { Enumeration } from "#schema/model/Enumeration.ts";
import { Format } from "#schema/model/Format.ts";
import { InvertedUnit } from "#schema/model/InvertedUnit.ts";
import { KindOfQuantity } from "#schema/model/KindOfQuantity.ts";
import { Mixin } from "#schema/model/Mixin.ts";
import { Phenomenon } from "#schema/model/Phenomenon.ts";
import { PropertyCategory } from "#schema/model/PropertyCategory.ts";
import { RelationshipClass } from "#schema/model/RelationshipClass.ts";
import { StructClass } from "#schema/model/StructClass.ts";
import { Unit } from "#schema/model/Unit.ts";
import { UnitSystem } from "#schema/model/UnitSystem.ts";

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
