import {
  bytes,
  FlatRecordType,
  flag,
  float64,
  float64s,
  id64,
  int32,
  int32s,
  record,
  records,
  string,
  struct,
  structs,
  uint32,
  uint32Pairs,
} from "./FlatRecordType.ts";

const Face = new FlatRecordType({ color: uint32, transparency: float64, materialId: id64 });
const ThematicSettings = new FlatRecordType({
  mode: int32,
  stepCount: int32,
  marginColor: uint32,
  colorScheme: int32,
  colorMix: float64,
  transparencyMode: int32,
  customColors: int32s,
  customValues: float64s,
});
/** Dashes are lengths, and gaps negative ones. */
const DefLine = new FlatRecordType({ angle: float64, through: struct(2), offset: struct(2), dashes: float64s });
const TextStyle = new FlatRecordType({
  fontId: uint32,
  height: float64,
  widthFactor: float64,
  isBold: flag,
  isItalic: flag,
  isUnderlined: flag,
});

/**
 * The tables that entries of element geometry consist of. Lengths are in metres, angles in degrees, transparencies go from
 * 0, opaque, to 1, and colours are numbers of a `ColorDef`.
 */
export const EGFBAccessors = {
  // The numbers are stored in models.
  FillDisplay: { None: 0, ByView: 1, Always: 2, Blanking: 3 },
  GradientMode: { None: 0, Linear: 1, Curved: 2, Cylindrical: 3, Spherical: 4, Hemispherical: 5, Thematic: 6 },
  BoundaryType: { None: 0, Open: 1, Closed: 2 },
  BRepType: { Solid: 0, Sheet: 1, Wire: 2 },

  /** A body in the form of a solid modeller. The transform has the rows of a 3 by 4 matrix. */
  BRepData: new FlatRecordType({
    entityTransform: struct(12),
    brepType: int32,
    entityData: bytes,
    symbology: records(Face),
    /** Pairs of a face and its place in `symbology`. */
    symbologyIndex: uint32Pairs,
  }),
  Image: new FlatRecordType({
    drawBorder: flag,
    useFillTint: flag,
    tileCorner0: struct(3),
    tileCorner1: struct(3),
    tileCorner2: struct(3),
    tileCorner3: struct(3),
    width: uint32,
    height: uint32,
    format: int32,
    byteData: bytes,
    textureId: id64,
  }),
  BasicSymbology: new FlatRecordType({
    subCategoryId: id64,
    color: uint32,
    weight: uint32,
    lineStyleId: id64,
    transparency: float64,
    displayPriority: int32,
    geomClass: int32,
    useColor: flag,
    useWeight: flag,
    useStyle: flag,
  }),
  /** Bit n of `modifiers` says that the value in slot n + 1 is in force. */
  LineStyleModifiers: new FlatRecordType({
    modifiers: uint32,
    scale: float64,
    dashScale: float64,
    gapScale: float64,
    startWidth: float64,
    endWidth: float64,
    distPhase: float64,
    fractPhase: float64,
    normal: struct(3),
    yaw: float64,
    pitch: float64,
    roll: float64,
  }),
  AreaFill: new FlatRecordType({
    fill: int32,
    color: uint32,
    useColor: flag,
    backgroundFill: int32,
    transparency: float64,
    mode: int32,
    flags: uint32,
    angle: float64,
    tint: float64,
    shift: float64,
    colors: int32s,
    values: float64s,
    thematicSettings: record(ThematicSettings),
  }),
  /** The rotation is yaw, pitch and roll. */
  AreaPattern: new FlatRecordType({
    origin: struct(3),
    rotation: struct(3),
    space1: float64,
    space2: float64,
    angle1: float64,
    angle2: float64,
    scale: float64,
    color: uint32,
    weight: uint32,
    useColor: flag,
    useWeight: flag,
    invisibleBoundary: flag,
    snappable: flag,
    symbolId: id64,
    defLine: records(DefLine),
  }),
  Material: new FlatRecordType({ materialId: id64 }),
  TextStyle,
  /** The transform has the rows of a 3 by 4 matrix, the range low x and y and high x and y. */
  TextString: new FlatRecordType({
    majorVersion: int32,
    minorVersion: int32,
    text: string,
    style: record(TextStyle),
    transform: struct(12),
    range: struct(4),
    glyphIds: int32s,
    glyphOrigins: structs(2),
  }),
  GeometryPart: new FlatRecordType({
    geomPartId: id64,
    origin: struct(3),
    yaw: float64,
    pitch: float64,
    roll: float64,
    scale: float64,
  }),
  PointPrimitive: new FlatRecordType({ coords: structs(3), boundary: int32 }),
  PointPrimitive2d: new FlatRecordType({ coords: structs(2), boundary: int32 }),
  /** The center, the vectors to 0 and 90 degrees, and start and sweep. */
  ArcPrimitive: new FlatRecordType({ numbers: float64s, boundary: int32 }),
} as const;
