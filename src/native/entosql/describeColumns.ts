/*
 * Tells the caller of a query what each selected column is: its name, its JSON name, its position
 * and the type of its values. The type follows from the shape of the column's value, corrected
 * where the options turn class ids into names or the property tells more than the shape. Columns
 * that come from no property carry neither className nor extendedType.
 */
import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import { EntoSqlValueType } from "#common/query/EntoSqlValueType.ts";
import type { PropertyMetaData } from "#common/query/PropertyMetaDataMap.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import type { RowOptions } from "./RowReader.ts";
import { hasClassNames } from "./RowReader.ts";
import type { SelectedColumn } from "./SelectTranslator.ts";
import type { Shape, ValueType } from "./Value.ts";

/** The columns of a query as its caller sees them with the given options. */
export function describeColumns(columns: readonly SelectedColumn[], options: RowOptions): PropertyMetaData[] {
  return columns.map((column, index) => {
    const { type } = column.value;
    const isClassName = type.shape === "classId" && hasClassNames(column, options);
    const { property } = type;
    return {
      name: column.name,
      jsonName: EntoJsNames.toJsName(column.name),
      index,
      type: isClassName ? EntoSqlValueType.String : valueTypeOf(type),
      ...(property?.extendedTypeName !== undefined && { extendedType: property.extendedTypeName }),
      ...(property && { className: `${property.definedBy.schema.name}.${property.definedBy.name}` }),
    };
  });
}

/**
 * The Record over Shape makes the compiler ask for an entry here when a shape is added.
 */
const valueTypes: Readonly<Record<Shape, EntoSqlValueType>> = {
  // A number, as far as the text of the query tells.
  computed: EntoSqlValueType.Double,
  id: EntoSqlValueType.Id,
  classId: EntoSqlValueType.Id,
  integer: EntoSqlValueType.Int,
  double: EntoSqlValueType.Double,
  boolean: EntoSqlValueType.Boolean,
  string: EntoSqlValueType.String,
  binary: EntoSqlValueType.Blob,
  guid: EntoSqlValueType.Guid,
  dateTime: EntoSqlValueType.DateTime,
  geometry: EntoSqlValueType.Geometry,
  json: EntoSqlValueType.PrimitiveArray,
  point2d: EntoSqlValueType.Point2d,
  point3d: EntoSqlValueType.Point3d,
  navigation: EntoSqlValueType.Navigation,
  struct: EntoSqlValueType.Struct,
  instance: EntoSqlValueType.Struct,
};

function valueTypeOf({ shape, property }: ValueType): EntoSqlValueType {
  // In valueTypes "json" stands for an array of primitives, so an array of structs has to be told
  // apart by its property first.
  if (shape === "json" && property?.kind === PropertyKind.StructArray) return EntoSqlValueType.StructArray;
  // A "long" becomes Int64, while an integer without a property stays Int.
  return shape === "integer" && property?.typeName === "long" ? EntoSqlValueType.Int64 : valueTypes[shape];
}
