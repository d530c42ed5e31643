import type { SchemaItemProps, SchemaProps } from "#schema/json/SchemaProps.ts";

/** A few units. */
export const units: SchemaProps = {
  $schema: "https://corvane.com/json_schemas/ento/32/entoschema",
  name: "Units",
  version: "01.00.07",
  alias: "u",
  items: {
    SI: { schemaItemType: "UnitSystem" },
    LENGTH: { schemaItemType: "Phenomenon", definition: "LENGTH" },
    M: { schemaItemType: "Unit", label: "m", phenomenon: "Units.LENGTH", unitSystem: "Units.SI", definition: "M" },
    MM: {
      schemaItemType: "Unit",
      phenomenon: "Units.LENGTH",
      unitSystem: "Units.SI",
      definition: "M",
      numerator: 1,
      denominator: 1000,
      offset: 0,
    },
    ANGLE: { schemaItemType: "Phenomenon", definition: "ANGLE" },
    TURN: { schemaItemType: "Unit", phenomenon: "Units.ANGLE", unitSystem: "Units.SI", definition: "TURN" },
    PER_M: { schemaItemType: "InvertedUnit", invertsUnit: "Units.M", unitSystem: "Units.SI" },
    HALF: { schemaItemType: "Constant", phenomenon: "", definition: "ONE", denominator: 2 },
  } as Record<string, SchemaItemProps>,
};

/** An item of each kind and whatever items can have, each after those that it names. */
export const road: SchemaProps = {
  $schema: "https://corvane.com/json_schemas/ento/32/entoschema",
  name: "Road",
  version: "02.00.01",
  alias: "r",
  label: 'Roads & "more"',
  description: "Lanes and signs",
  references: [{ name: "Units", version: "1.0.7" }],
  customAttributes: [{ className: "Road.Origin", year: 2024, where: { x: 1.5, y: -2 }, tags: ["a", "<b>"] }],
  items: {
    Origin: {
      schemaItemType: "CustomAttributeClass",
      properties: [
        { name: "where", type: "PrimitiveProperty", typeName: "point2d" },
        { name: "year", type: "PrimitiveProperty", typeName: "int" },
        { name: "tags", type: "PrimitiveArrayProperty", typeName: "string", minOccurs: 0, maxOccurs: 2147483647 },
      ],
      appliesTo: "Any",
    },
    Surveyed: {
      schemaItemType: "CustomAttributeClass",
      properties: [
        { name: "on", type: "PrimitiveProperty", typeName: "dateTime" },
        { name: "isFinal", type: "PrimitiveProperty", typeName: "boolean" },
        { name: "first", type: "StructProperty", typeName: "Road.Station" },
        {
          name: "stations",
          type: "StructArrayProperty",
          typeName: "Road.Station",
          minOccurs: 0,
          maxOccurs: 2147483647,
        },
      ],
      appliesTo: "AnyClass, AnyProperty, AnyRelationshipConstraint",
    },
    Station: {
      schemaItemType: "StructClass",
      properties: [
        { name: "at", type: "PrimitiveProperty", typeName: "point3d" },
        { name: "chainage", type: "PrimitiveProperty", typeName: "double" },
      ],
    },
    Shown: { schemaItemType: "PropertyCategory", priority: 3 },
    Decimal: {
      schemaItemType: "Format",
      type: "Decimal",
      precision: 4,
      formatTraits: ["keepSingleZero", "showUnitLabel"],
      composite: { spacer: "", includeZero: false, units: [{ name: "Units.M", label: "m" }] },
    },
    Heading: {
      schemaItemType: "Format",
      type: "Azimuth",
      minWidth: 3,
      azimuthCounterClockwise: true,
      revolutionUnit: "Units.TURN",
    },
    LENGTH: {
      schemaItemType: "KindOfQuantity",
      relativeError: 1e-7,
      persistenceUnit: "Units.M",
      presentationUnits: [
        "Road.Decimal",
        "Road.Decimal(0)",
        "Road.Decimal(2)[Units.MM|mm]",
        "Road.Decimal[Units.M|a;b]",
      ],
    },
    RATIO: { schemaItemType: "KindOfQuantity", relativeError: 0, persistenceUnit: "" },
    Surface: {
      schemaItemType: "Enumeration",
      type: "int",
      isStrict: false,
      enumerators: [
        { name: "None", value: 0 },
        { name: "Tar", value: 1, label: "Tarmac\t\ufffd", description: "Black" },
      ],
    },
    Side: {
      schemaItemType: "Enumeration",
      type: "string",
      isStrict: true,
      enumerators: [{ name: "Left", value: "1" }],
    },
    Size: {
      schemaItemType: "StructClass",
      properties: [
        {
          name: "width",
          type: "PrimitiveProperty",
          kindOfQuantity: "Road.LENGTH",
          typeName: "double",
          minValue: 0,
          maxValue: 9.5,
        },
      ],
    },
    Thing: { schemaItemType: "EntityClass", description: "Any", modifier: "Abstract" },
    Named: { schemaItemType: "Mixin", appliesTo: "Road.Thing" },
    Lane: {
      schemaItemType: "EntityClass",
      properties: [
        {
          name: "size",
          type: "StructProperty",
          label: "Size",
          isReadOnly: true,
          category: "Road.Shown",
          customAttributes: [{ className: "Road.Surveyed", isFinal: false }],
          typeName: "Road.Size",
        },
        { name: "surfaces", type: "PrimitiveArrayProperty", typeName: "Road.Surface", minOccurs: 1, maxOccurs: 3 },
        {
          name: "text",
          type: "PrimitiveProperty",
          description: "What it says",
          priority: 2,
          typeName: "string",
          extendedTypeName: "Json",
          minLength: 1,
          maxLength: 80,
        },
      ],
      customAttributes: [
        {
          className: "Road.Surveyed",
          on: "2024-05-17T08:30:00.000Z",
          first: { chainage: 2.5 },
          stations: [{ at: { x: 1, y: 2.5, z: -3 }, chainage: 1e-7 }, {}],
        },
      ],
      mixins: ["Road.Named"],
    },
    LaneFollowsLane: {
      schemaItemType: "RelationshipClass",
      modifier: "None",
      strength: "Holding",
      strengthDirection: "Backward",
      source: { multiplicity: "(0..1)", roleLabel: "before", polymorphic: true, constraintClasses: ["Road.Lane"] },
      target: {
        multiplicity: "(0..*)",
        polymorphic: false,
        abstractConstraint: "Road.Thing",
        constraintClasses: ["Road.Lane", "Road.Sign"],
        customAttributes: [{ className: "Road.Surveyed", isFinal: true }],
      },
    },
    Sign: {
      schemaItemType: "EntityClass",
      baseClass: "Road.Thing",
      properties: [
        {
          name: "lane",
          type: "NavigationProperty",
          relationshipName: "Road.LaneFollowsLane",
          direction: "Forward",
        },
      ],
    },
  } as Record<string, SchemaItemProps>,
};
