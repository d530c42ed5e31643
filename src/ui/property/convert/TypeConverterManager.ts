/*
 * Registers the standard converters as soon as it is loaded, and gives other code the way to find
 * and replace them. The map behind both is in converters.ts, which knows none of the special
 * converters. That lets the point converters look up others there without importing this module,
 * which would close a circle. Code that needs the standard converters has to come through here, or
 * they may not be registered yet.
 */
import type { StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import { BooleanTypeConverter } from "./BooleanTypeConverter.ts";
import { CompositeTypeConverter } from "./CompositeTypeConverter.ts";
import { addConverter, findConverter } from "./converters.ts";
import { DateTimeTypeConverter } from "./DateTypeConverters.ts";
import { EnumTypeConverter } from "./EnumTypeConverter.ts";
import { HexadecimalTypeConverter, NavigationPropertyTypeConverter } from "./idTypeConverters.ts";
import { FloatTypeConverter, IntTypeConverter } from "./NumericTypeConverters.ts";
import { Point2dTypeConverter, Point3dTypeConverter } from "./PointTypeConverters.ts";
import { TypeConverter } from "./TypeConverter.ts";

/** The converters of all types, by the names of the types. */
export const TypeConverterManager = {
  /** Returns a converter also for a type that none is registered for. */
  getConverter: findConverter,
  /** An app's converter takes the place of the one before. */
  registerConverter: (typeName: string, Converter: new () => TypeConverter) => addConverter(typeName, new Converter()),
};

/**
 * The names in a row share one instance, so a converter must not keep anything about a value it
 * has converted.
 */
const standardConverters: readonly [TypeConverter, ...StandardTypeNames[]][] = [
  [new TypeConverter(), "string", "text", "url"],
  [new BooleanTypeConverter(), "bool", "boolean"],
  [new FloatTypeConverter(), "number", "double", "float"],
  [new IntTypeConverter(), "int", "integer"],
  [new HexadecimalTypeConverter(), "hex", "hexadecimal"],
  [new EnumTypeConverter(), "enum"],
  [new NavigationPropertyTypeConverter(), "navigation"],
  [new Point2dTypeConverter(), "point2d"],
  [new Point3dTypeConverter(), "point3d"],
  [new CompositeTypeConverter(), "composite"],
  [new DateTimeTypeConverter(), "datetime"],
  [new DateTimeTypeConverter(false), "shortdate"],
];
// Runs while the module loads, so an app that calls registerConverter afterwards replaces the
// standard converter.
for (const [converter, ...typeNames] of standardConverters)
  for (const typeName of typeNames) addConverter(typeName, converter);
