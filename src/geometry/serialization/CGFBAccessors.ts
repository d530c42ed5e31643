/**
 * The layout of geometry as bytes: a FlatBuffers buffer whose root is a `VariantGeometry`. Each record lists the fields of
 * a table in the order of their declaration. What is stored must stay readable, so fields and tags are only ever added, at
 * the end.
 *
 * Coordinates are vectors of doubles with x, y and z of each point in turn. Vectors of indices count from 1 and end each
 * facet with 0; a negative one hides the edge that begins there.
 */
export const CGFBAccessors = {
  /** What the member of a `VariantGeometry` is, and so which table. */
  VariantGeometryUnion: {
    NONE: 0,
    tagLineSegment: 1,
    tagEllipticArc: 2,
    tagBsplineCurve: 3,
    tagLineString: 4,
    tagCurveVector: 5,
    tagBox: 6,
    tagCone: 7,
    tagSphere: 8,
    tagTorusPipe: 9,
    tagLinearSweep: 10,
    tagRotationalSweep: 11,
    tagRuledSweep: 12,
    tagPolyface: 13,
    tagBsplineSurface: 14,
    tagVectorOfVariantGeometry: 15,
    tagPointString: 16,
    tagTransitionSpiral: 17,
    tagInterpolationCurve: 18,
    tagAkimaCurve: 19,
    tagCurveChainWithDistanceIndex: 20,
  },

  /** `tag` is always 0. */
  VariantGeometry: { geometryType: 0, geometry: 1, tag: 2 },
  VectorOfVariantGeometry: { members: 0 },
  /** For the type see `qvfBoundaryType` of collections. */
  CurveVector: { type: 0, curves: 1 },
  PointString: { points: 0 },

  // Curves

  /** Also that of a segment. */
  LineString: { points: 0 },
  /** The center, the vectors to 0 and 90 degrees, and start and end in radians. */
  EllipticArc: { numbers: 0 },
  /** The poles are multiplied by their weights, if there are any. */
  BsplineCurve: { order: 0, closed: 1, poles: 2, weights: 3, knots: 4 },
  InterpolationCurve: {
    order: 0,
    closed: 1,
    isChordLenKnots: 2,
    isColinearTangents: 3,
    isChordLenTangents: 4,
    isNaturalTangents: 5,
    startTangent: 6,
    endTangent: 7,
    fitPoints: 8,
    knots: 9,
  },
  AkimaCurve: { points: 0 },
  /**
   * The numbers are the origin and the x and y axes of the frame, the fractions between which the design is shown, the
   * radii at start and end, the bearing at the start in radians, the length, and the numbers of terms of a series.
   */
  TransitionSpiral: { spiralType: 0, numbers: 1 },

  // Surfaces and solids

  /** Poles in rows along v, with u going on fastest. There are no holes: the last fields of that are never written. */
  BsplineSurface: {
    poles: 0,
    weights: 1,
    knotsU: 2,
    knotsV: 3,
    numPolesU: 4,
    numPolesV: 5,
    orderU: 6,
    orderV: 7,
    numRulesU: 8,
    numRulesV: 9,
    holeOrigin: 10,
    boundaries: 11,
    closedU: 12,
    closedV: 13,
  },
  /** Boxes, cones, spheres and torus pipes: the frame by its origin and columns, and then the sizes of that kind. */
  FrameSolid: { numbers: 0, capped: 1 },
  /** The numbers are the vector, or the center, the axis and the angle in radians. */
  Sweep: { contours: 0, numbers: 1, capped: 2 },

  // Meshes

  Polyface: {
    points: 0,
    pointIndex: 1,
    normals: 2,
    normalIndex: 3,
    params: 4,
    paramIndex: 5,
    colors: 6,
    colorIndex: 7,
    /** The number of facets up to the end of each face. */
    faceEnds: 8,
    edgeMateIndex: 9,
    expectedClosure: 10,
    twoSided: 11,
    auxData: 12,
    taggedNumericData: 13,
  },
  PolyfaceAuxData: { indices: 0, channels: 1 },
  PolyfaceAuxChannel: { dataType: 0, name: 1, inputName: 2, data: 3 },
  PolyfaceAuxChannelData: { input: 0, values: 1 },
  TaggedNumericData: { tagA: 0, tagB: 1, intData: 2, doubleData: 3 },
} as const;

/** "cg0001fb", which may stand before the buffer. */
export const signatureBytes: Uint8Array = Uint8Array.of(99, 103, 48, 48, 48, 49, 102, 98);
