// What apps import of this folder, in the page from "@lumaro/frontend" and in the backend from "@lumaro/backend".
export { ClusterableArray } from "./arrays/clustering/ClusterableArray.ts";
export { type BlockComparison, GrowableBlockedArray } from "./arrays/clustering/GrowableBlockedArray.ts";
export {
  PackedNumbersWithIndex,
  PackedPoint2dsWithIndex,
  PackedPointsWithIndex,
} from "./arrays/clustering/PackedPointsWithIndex.ts";
export { GrowableXYArray, type XYDataVariant } from "./arrays/GrowableXYArray.ts";
export { GrowableXYZArray } from "./arrays/GrowableXYZArray.ts";
export { GrowableXYZArrayCache } from "./arrays/GrowableXYZArrayCache.ts";
export { IndexedReadWriteXYZCollection } from "./arrays/IndexedReadWriteXYZCollection.ts";
export { IndexedXYZCollection } from "./arrays/IndexedXYZCollection.ts";
export { type NestedNumbers, NumberArray } from "./arrays/NumberArray.ts";
export { Point3dArray } from "./arrays/Point3dArray.ts";
export { Point3dArrayCarrier } from "./arrays/Point3dArrayCarrier.ts";
export { Point4dArray } from "./arrays/Point4dArray.ts";
export { PointsIterator } from "./arrays/PointsIterator.ts";
export { compareRange1dLexicalLowHigh, Range1dArray } from "./arrays/Range1dArray.ts";
export { PointStreamGrowableXYZArrayCollector } from "./arrays/streaming/PointStreamGrowableXYZArrayCollector.ts";
export { PointStreamRangeCollector } from "./arrays/streaming/PointStreamRangeCollector.ts";
export { PointStreamXYZHandlerBase } from "./arrays/streaming/PointStreamXYZHandlerBase.ts";
export { PointStreamXYZXYZHandlerBase } from "./arrays/streaming/PointStreamXYZXYZHandlerBase.ts";
export {
  type DeepArray,
  PointStringDeepXYZArrayCollector,
} from "./arrays/streaming/PointStringDeepXYZArrayCollector.ts";
export { VariantPointDataStream } from "./arrays/streaming/VariantPointDataStream.ts";
export { AkimaCurve3d, AkimaCurve3dOptions } from "./bspline/AkimaCurve3d.ts";
export { Bezier1dNd } from "./bspline/Bezier1dNd.ts";
export { BezierCurve3d } from "./bspline/BezierCurve3d.ts";
export { BezierCurve3dH } from "./bspline/BezierCurve3dH.ts";
export { BezierCurveBase } from "./bspline/BezierCurveBase.ts";
export { BSpline1dNd } from "./bspline/BSpline1dNd.ts";
export { BSpline2dNd, UVSelect } from "./bspline/BSpline2dNd.ts";
export { BSplineCurve3d } from "./bspline/BSplineCurve3d.ts";
export { BSplineCurve3dBase, type PoleSource } from "./bspline/BSplineCurve3dBase.ts";
export { BSplineCurve3dH, type WeightedPoleSource, type WeightedPoles } from "./bspline/BSplineCurve3dH.ts";
export { BSplineSurface3d, type PoleGrid } from "./bspline/BSplineSurface3d.ts";
export { BSplineSurface3dH } from "./bspline/BSplineSurface3dH.ts";
export { C2CubicFit } from "./bspline/C2CubicFit.ts";
export { InterpolationCurve3d } from "./bspline/InterpolationCurve3d.ts";
export { InterpolationCurve3dOptions, type InterpolationCurve3dProps } from "./bspline/InterpolationCurve3dOptions.ts";
export { BSplineWrapMode, KnotVector } from "./bspline/KnotVector.ts";
export {
  AlternatingCCTreeBuilder,
  AlternatingCCTreeNode,
  AlternatingCCTreeNodeCurveClipper,
} from "./clip/AlternatingCCTreeNode.ts";
export { BooleanClipFactory } from "./clip/BooleanClipFactory.ts";
export {
  type BooleanClipChild,
  BooleanClipNode,
  BooleanClipNodeIntersection,
  BooleanClipNodeParity,
  BooleanClipNodeUnion,
} from "./clip/BooleanClipNode.ts";
export { ClipPlane } from "./clip/ClipPlane.ts";
export { ClipMaskXYZRangePlanes, ClipPrimitive, ClipShape } from "./clip/ClipPrimitive.ts";
export type {
  ClipPlaneProps,
  ClipPrimitivePlanesProps,
  ClipPrimitiveProps,
  ClipPrimitiveShapeProps,
  ClipVectorProps,
  ConvexClipPlaneSetProps,
  UnionOfConvexClipPlaneSetsProps,
} from "./clip/ClipProps.ts";
export { ClipUtilities } from "./clip/ClipUtilities.ts";
export { ClipVector } from "./clip/ClipVector.ts";
export { ConvexClipPlaneSet } from "./clip/ConvexClipPlaneSet.ts";
export type { AnyRegion } from "./clip/clipRegion.ts";
export { LineStringOffsetClipperContext } from "./clip/LineStringOffsetClipperContext.ts";
export { PolyEdge } from "./clip/PolyEdge.ts";
export { ClipPlaneContainment, type PolygonClipper } from "./clip/PolygonClipper.ts";
export { ClipStepAction } from "./clip/polygonFragments.ts";
export { UnionOfConvexClipPlaneSets } from "./clip/UnionOfConvexClipPlaneSets.ts";
export { type CircleOrLineMarkup, ConstrainedCurve2d } from "./constructions/ConstrainedCurve2d.ts";
export {
  ConstrainedImplicitCurve2d,
  type ImplicitGeometryMarkup,
  type Point2dImplicitCurve2d,
} from "./constructions/ConstrainedImplicitCurve2d.ts";
export { type AnnounceFoot, ImplicitCurve2d } from "./constructions/ImplicitCurve2d.ts";
export { ImplicitCurve2dConverter } from "./constructions/ImplicitCurve2dConverter.ts";
export { UnboundedCircle2dByCenterAndRadius } from "./constructions/UnboundedCircle2dByCenterAndRadius.ts";
export { UnboundedLine2dByPointAndNormal } from "./constructions/UnboundedLine2dByPointAndNormal.ts";
export { UnboundedEllipse2d, UnboundedHyperbola2d, UnboundedParabola2d } from "./constructions/unboundedConics.ts";
export { Arc3d, type Arc3dProps } from "./curves/Arc3d.ts";
export { accumulateGoodUnitPerpendicular } from "./curves/accumulateGoodUnitPerpendicular.ts";
export type { AnnounceCurveInterval, AnnounceInterval, Clipper } from "./curves/Clipper.ts";
export { ConstructCurveBetweenCurves } from "./curves/ConstructCurveBetweenCurves.ts";
export { CurveExtendMode, CurveExtendOptions, type VariantCurveExtendParameter } from "./curves/CurveExtendOptions.ts";
export { CurveIntervalRole, CurveLocationDetail, CurveSearchStatus } from "./curves/CurveLocationDetail.ts";
export { CurveLocationDetailPair } from "./curves/CurveLocationDetailPair.ts";
export { CurveOps, type PlanarityOptions } from "./curves/CurveOps.ts";
export { CurvePrimitive, type CurvePrimitiveType } from "./curves/CurvePrimitive.ts";
export { BagOfCurves } from "./curves/chains/BagOfCurves.ts";
export { ChainCollectorContext } from "./curves/chains/ChainCollectorContext.ts";
export { CurveChain } from "./curves/chains/CurveChain.ts";
export {
  type ClosestPointTestCounts,
  CurveChainWithDistanceIndex,
} from "./curves/chains/CurveChainWithDistanceIndex.ts";
export { type AnyCurve, CurveCollection, type CurveCollectionType } from "./curves/chains/CurveCollection.ts";
export { Loop } from "./curves/chains/Loop.ts";
export { LoopCurveLoopCurve } from "./curves/chains/LoopCurveLoopCurve.ts";
export { MultiChainCollector } from "./curves/chains/MultiChainCollector.ts";
export { ParityRegion } from "./curves/chains/ParityRegion.ts";
export { Path } from "./curves/chains/Path.ts";
export { PathFragment } from "./curves/chains/PathFragment.ts";
export { UnionRegion } from "./curves/chains/UnionRegion.ts";
export {
  EllipticalArcApproximationContext,
  type QuadrantFractions,
  type QuadrantFractionsProcessor,
} from "./curves/EllipticalArcApproximationContext.ts";
export {
  EllipticalArcApproximationOptions,
  EllipticalArcSampleMethod,
  type FractionMapper,
} from "./curves/EllipticalArcApproximationOptions.ts";
export { GeometryHandler } from "./curves/GeometryHandler.ts";
export { type GeometryCategory, GeometryQuery } from "./curves/GeometryQuery.ts";
export { Joint } from "./curves/Joint.ts";
export { LineSegment3d, type LineSegment3dProps } from "./curves/LineSegment3d.ts";
export { LineString3d, type SegmentFraction } from "./curves/LineString3d.ts";
export { type JointOptions, OffsetOptions } from "./curves/OffsetOptions.ts";
export { PointString3d } from "./curves/PointString3d.ts";
export { ProxyCurve } from "./curves/ProxyCurve.ts";
export { AnnounceTangentStrokeHandler, type TangentOptions } from "./curves/queries/AnnounceTangentStrokeHandler.ts";
export { CloneCurvesContext } from "./curves/queries/CloneCurvesContext.ts";
export { CloneWithExpandedLineStrings } from "./curves/queries/CloneWithExpandedLineStrings.ts";
export { ClosestPointStrokeHandler } from "./curves/queries/ClosestPointStrokeHandler.ts";
export { CountLinearPartsSearchContext } from "./curves/queries/CountLinearPartsSearchContext.ts";
export { CurveLengthContext } from "./curves/queries/CurveLengthContext.ts";
export { CurveOffsetXYHandler } from "./curves/queries/CurveOffsetXYHandler.ts";
export type { CurvesOrPoints } from "./curves/queries/computeLocalRange.ts";
export { GapSearchContext } from "./curves/queries/GapSearchContext.ts";
export { PlaneAltitudeRangeContext } from "./curves/queries/PlaneAltitudeRangeContext.ts";
export { RecursiveCurveProcessor, RecursiveCurveProcessorWithStack } from "./curves/queries/RecursiveCurveProcessor.ts";
export { SumLengthsContext } from "./curves/queries/SumLengthsContext.ts";
export { TransferWithSplitArcs } from "./curves/queries/TransferWithSplitArcs.ts";
export { TransformInPlaceContext } from "./curves/queries/TransformInPlaceContext.ts";
export type { IStrokeHandler } from "./curves/strokes/IStrokeHandler.ts";
export { StrokeCountChain } from "./curves/strokes/StrokeCountChain.ts";
export { StrokeCountMap } from "./curves/strokes/StrokeCountMap.ts";
export {
  StrokeCountMapMultipassVisitor,
  StrokeCountMapVisitorApplyMaxCount,
  StrokeCountMapVisitorApplyMaxCurveLength,
} from "./curves/strokes/StrokeCountMapMultipassVisitor.ts";
export { StrokeCountSection } from "./curves/strokes/StrokeCountSection.ts";
export { StrokeOptions } from "./curves/strokes/StrokeOptions.ts";
export { Ellipsoid } from "./ellipsoid/Ellipsoid.ts";
export { EllipsoidPatch } from "./ellipsoid/EllipsoidPatch.ts";
export { GeodesicPathPoint } from "./ellipsoid/GeodesicPathPoint.ts";
export { GeodesicPathSolver } from "./ellipsoid/GeodesicPathSolver.ts";
export { type LongitudeAndLatitude, LongitudeLatitudeNumber } from "./ellipsoid/LongitudeLatitudeNumber.ts";
export {
  CurveFactory,
  type PointAndRadius,
  type RailAlignmentOptions,
  type RailData,
  type StrokedRail,
  type SweptSections,
} from "./faceting/CurveFactory.ts";
export { PolyfaceBuilder } from "./faceting/PolyfaceBuilder.ts";
export { Angle } from "./foundation/Angle.ts";
export { AngleSweep, type NumberList } from "./foundation/AngleSweep.ts";
export { BoundingSphere } from "./foundation/BoundingSphere.ts";
export { Constant } from "./foundation/Constant.ts";
export { AxisIndex, AxisOrder, Geometry, type NumberSource, PolygonLocation } from "./foundation/Geometry.ts";
export type { MultiLineStringDataVariant } from "./foundation/MultiLineStringDataVariant.ts";
export { Point2d, Vector2d, XY } from "./foundation/Point2d.ts";
export { Point3d, Vector3d, XYZ } from "./foundation/Point3d.ts";
export { Point4d, type WeightedPointSource } from "./foundation/Point4d.ts";
export { Range1d } from "./foundation/Range1d.ts";
export { Range2d } from "./foundation/Range2d.ts";
export { type IndexedPoints, Range3d } from "./foundation/Range3d.ts";
export { RangeBase } from "./foundation/RangeBase.ts";
export { Segment1d } from "./foundation/Segment1d.ts";
export {
  correctSmallFraction,
  interpolate,
  isSameCoordinate,
  smallAngleRadians,
  smallAngleRadiansSquared,
  smallFloatingPoint,
  smallFraction,
  smallMetricDistance,
  smallMetricDistanceSquared,
} from "./foundation/tolerances.ts";
export {
  type AngleProps,
  type AngleSweepProps,
  type LowAndHighXY,
  type LowAndHighXYZ,
  type PerpParallelOptions,
  type Range1dProps,
  type Range2dProps,
  type Range3dProps,
  type WritableXAndY,
  type WritableXYAndZ,
  XAndY,
  XYAndZ,
  type XYProps,
  type XYZProps,
} from "./foundation/XYZProps.ts";
export { FrameBuilder, type FrameSource } from "./frames/FrameBuilder.ts";
export { MomentData } from "./frames/MomentData.ts";
export { SmoothTransformBetweenFrusta } from "./frames/SmoothTransformBetweenFrusta.ts";
export { CoincidentGeometryQuery } from "./intersections/CoincidentGeometryQuery.ts";
export { CurveCurve } from "./intersections/CurveCurve.ts";
export { CurveCurveCloseApproachXY } from "./intersections/CurveCurveCloseApproachXY.ts";
export { CurveCurveCloseApproachXYRRtoRRD } from "./intersections/CurveCurveCloseApproachXYRRtoRRD.ts";
export { CurveCurveIntersectionXYRRToRRD } from "./intersections/CurveCurveIntersectionXYRRToRRD.ts";
export { CurveCurveIntersectXY } from "./intersections/CurveCurveIntersectXY.ts";
export { CurveCurveIntersectXYZ } from "./intersections/CurveCurveIntersectXYZ.ts";
export {
  xyPlusMatrixTimesXY,
  xyzMinusMatrixTimesXYZ,
  xyzPlusMatrixTimesCoordinates,
  xyzPlusMatrixTimesCoordinatesToFloat64Array,
  xyzPlusMatrixTimesWeightedCoordinates,
  xyzPlusMatrixTimesWeightedCoordinatesToFloat64Array,
  xyzPlusMatrixTimesXYZ,
  xyzPlusMatrixTimesXYZInPlace,
} from "./matrices/affineProducts.ts";
export { Map4d } from "./matrices/Map4d.ts";
export { Matrix3d, type Matrix3dProps, type RigidAxesAndScale } from "./matrices/Matrix3d.ts";
export { InverseMatrixState } from "./matrices/Matrix3dBase.ts";
export { Matrix4d } from "./matrices/Matrix4d.ts";
export { type AxisAndAngle, computeQuatTerm } from "./matrices/matrix3dQuaternions.ts";
export { PackedMatrix3dOps } from "./matrices/PackedMatrix3dOps.ts";
export { StandardViewIndex } from "./matrices/StandardViewIndex.ts";
export { Transform, type TransformProps } from "./matrices/Transform.ts";
export { YawPitchRollAngles, type YawPitchRollProps } from "./matrices/YawPitchRollAngles.ts";
export { AuxChannel, AuxChannelData, AuxChannelDataType } from "./mesh/AuxChannel.ts";
export { ClippedPolyfaceBuilders } from "./mesh/ClippedPolyfaceBuilders.ts";
export {
  type AnnounceDrapePanel,
  type LineStringPoints,
  SweepLineStringToFacetContext,
  SweepLineStringToFacetsOptions,
} from "./mesh/drapeLineString.ts";
export { FacetFaceData } from "./mesh/FacetFaceData.ts";
export {
  type FacetIntersectOptions,
  FacetLocationDetail,
  FacetLocationDetailPair,
} from "./mesh/FacetLocationDetail.ts";
export { FacetOrientationFixup } from "./mesh/FacetOrientationFixup.ts";
export {
  GreedyTriangulationBetweenLineStrings,
  IndexedCollectionInterval,
  resolveToNoDuplicates,
} from "./mesh/GreedyTriangulationBetweenLineStrings.ts";
export {
  GriddedRaggedRange2dSet,
  LinearSearchRange2dArray,
  type Range2dSearchHandler,
} from "./mesh/GriddedRaggedRange2dSet.ts";
export { IndexedEdgeMatcher, SortableEdge } from "./mesh/IndexedEdgeMatcher.ts";
export { IndexedPolyface, Polyface, type PolyfaceEdgeMates } from "./mesh/IndexedPolyface.ts";
export { IndexedPolyfaceSubsetVisitor, IndexedPolyfaceVisitor } from "./mesh/IndexedPolyfaceVisitor.ts";
export { IndexedPolyfaceWalker } from "./mesh/IndexedPolyfaceWalker.ts";
export { OffsetMeshContext } from "./mesh/OffsetMeshContext.ts";
export { OffsetMeshOptions } from "./mesh/OffsetMeshOptions.ts";
export { PolyfaceAuxData } from "./mesh/PolyfaceAuxData.ts";
export { type FacetedContour, type MeshClipper, PolyfaceClip } from "./mesh/PolyfaceClip.ts";
export { PolyfaceData } from "./mesh/PolyfaceData.ts";
export { PolyfaceQuery } from "./mesh/PolyfaceQuery.ts";
export type { PolyfaceVisitor } from "./mesh/PolyfaceVisitor.ts";
export type { AnnounceBoundaryEdge } from "./mesh/polyfaceEdges.ts";
export type { PolyfaceSource } from "./mesh/polyfaceMeasures.ts";
export { RangeLengthData } from "./mesh/RangeLengthData.ts";
export {
  type FlexData,
  RangeTreeNode,
  type SingleTreeSearchHandler,
  TwoTreeDistanceMinimizationSearchHandler,
  TwoTreeSearchHandler,
} from "./mesh/RangeTreeNode.ts";
export { TaggedNumericConstants, TaggedNumericData } from "./mesh/TaggedNumericData.ts";
export { BandedSystem } from "./numerics/BandedSystem.ts";
export { BezierPolynomialAlgebra } from "./numerics/bezier/BezierPolynomialAlgebra.ts";
export { Order2Bezier } from "./numerics/bezier/Order2Bezier.ts";
export { Order3Bezier } from "./numerics/bezier/Order3Bezier.ts";
export { Order5Bezier } from "./numerics/bezier/Order5Bezier.ts";
export { PascalCoefficients } from "./numerics/bezier/PascalCoefficients.ts";
export { UnivariateBezier } from "./numerics/bezier/UnivariateBezier.ts";
export { GaussMapper } from "./numerics/GaussMapper.ts";
export { GrowableFloat64Array } from "./numerics/GrowableFloat64Array.ts";
export { Newton1dUnboundedApproximateDerivative } from "./numerics/newton/Newton1dUnboundedApproximateDerivative.ts";
export { Newton2dUnboundedWithDerivative } from "./numerics/newton/Newton2dUnboundedWithDerivative.ts";
export { NewtonEvaluatorRRtoRRD } from "./numerics/newton/NewtonEvaluatorRRtoRRD.ts";
export { NewtonEvaluatorRtoR } from "./numerics/newton/NewtonEvaluatorRtoR.ts";
export { NewtonRtoRStrokeHandler } from "./numerics/newton/NewtonRtoRStrokeHandler.ts";
export { Quadrature } from "./numerics/Quadrature.ts";
export { AnalyticRoots } from "./numerics/roots/AnalyticRoots.ts";
export { Degree2PowerPolynomial } from "./numerics/roots/Degree2PowerPolynomial.ts";
export { Degree4PowerPolynomial } from "./numerics/roots/Degree4PowerPolynomial.ts";
export { PowerPolynomial } from "./numerics/roots/PowerPolynomial.ts";
export { SineCosinePolynomial } from "./numerics/roots/SineCosinePolynomial.ts";
export { TrigPolynomial } from "./numerics/roots/TrigPolynomial.ts";
export { type LineIntersectionFractions, SmallSystem } from "./numerics/SmallSystem.ts";
export { SphereImplicit } from "./numerics/SphereImplicit.ts";
export { DataState, TriDiagonalSystem } from "./numerics/TriDiagonalSystem.ts";
export { UsageSums } from "./numerics/UsageSums.ts";
export { BarycentricTriangle, TriangleLocationDetail } from "./planes/BarycentricTriangle.ts";
export { BilinearPatch } from "./planes/BilinearPatch.ts";
export type { Plane3d, PlaneSource } from "./planes/Plane3d.ts";
export { Plane3dByOriginAndUnitNormal } from "./planes/Plane3dByOriginAndUnitNormal.ts";
export { Plane3dByOriginAndVectors, type Plane3dByOriginAndVectorsProps } from "./planes/Plane3dByOriginAndVectors.ts";
export { Ray2d, type RayLineIntersection } from "./planes/Ray2d.ts";
export { Ray3d } from "./planes/Ray3d.ts";
export { ConvexPolygon2d } from "./polygons/ConvexPolygon2d.ts";
export { IndexedXYZCollectionPolygonOps } from "./polygons/IndexedXYZCollectionPolygonOps.ts";
export { PlaneCutLoop, PlaneCutLoopSet } from "./polygons/PlaneCutLoopSet.ts";
export { PolygonCarrier } from "./polygons/PolygonCarrier.ts";
export { PolygonLocationDetail } from "./polygons/PolygonLocationDetail.ts";
export { PolygonLocationDetailPair } from "./polygons/PolygonLocationDetailPair.ts";
export { type PointInPolygon, PolygonOps } from "./polygons/PolygonOps.ts";
export { PolylineCompressionContext } from "./polygons/PolylineCompressionContext.ts";
export { type NestedPolylines, PolylineOps } from "./polygons/PolylineOps.ts";
export { SimpleRegionCarrier } from "./polygons/SimpleRegionCarrier.ts";
export { XYParitySearchContext } from "./polygons/XYParitySearchContext.ts";
export {
  ConsolidateAdjacentCurvePrimitivesOptions,
  type ConsolidateAdjacentPrimitivesOptions,
} from "./regions/consolidateAdjacentPrimitives.ts";
export type { DiametricRelation, EdgeGeometryRelation } from "./regions/healEdges.ts";
export { LoopCarrier } from "./regions/LoopCarrier.ts";
export {
  type EdgeCurve,
  type LoopInFaceOptions,
  PlanarSubdivision,
  type SignedLoops,
} from "./regions/PlanarSubdivision.ts";
export { RegionBooleanContext, type RegionMember } from "./regions/RegionBooleanContext.ts";
export { RegionGroup, RegionGroupMember } from "./regions/RegionGroup.ts";
export { RegionMomentsXY } from "./regions/RegionMomentsXY.ts";
export { type CurvesAndPoints, RegionOps } from "./regions/RegionOps.ts";
export { type RegionInput, RegionOpsFaceToFaceSearch } from "./regions/RegionOpsFaceToFaceSearch.ts";
export { RegionBinaryOpType, RegionGroupOpType } from "./regions/RegionOpTypes.ts";
export { SortablePolygon } from "./regions/SortablePolygon.ts";
export { CutFractionDescriptor } from "./regions/splitCurves.ts";
export type {
  BSplineCurveData,
  BSplineDataOptions,
  BSplineParams,
  BSplineSurfaceData,
} from "./serialization/bsplineData.ts";
export { CorvaneGeometryFlatBuffer } from "./serialization/CorvaneGeometryFlatBuffer.ts";
export { DeepCompare } from "./serialization/DeepCompare.ts";
export type {
  AkimaCurveProps,
  ArcProps,
  AuxDataProps,
  BcurveProps,
  BoxProps,
  BsurfProps,
  ConeProps,
  CylinderProps,
  GeometryProps,
  IndexedMeshProps,
  LinearSweepProps,
  OrientationProps,
  RotationalSweepProps,
  RuledSweepProps,
  SphereProps,
  TaggedNumericProps,
  TorusPipeProps,
  TransitionSpiralProps,
} from "./serialization/GeometryProps.ts";
export { SerializationHelpers } from "./serialization/SerializationHelpers.ts";
export { VarnixJson } from "./serialization/VarnixJson.ts";
export { Box } from "./solids/Box.ts";
export { Cone } from "./solids/Cone.ts";
export { LinearSweep } from "./solids/LinearSweep.ts";
export { RotationalSweep, type RotationalSweepConstructiveFrameOptions } from "./solids/RotationalSweep.ts";
export { RuledSweep } from "./solids/RuledSweep.ts";
export {
  SolidPrimitive,
  type SolidPrimitiveConstructiveFrameOptions,
  type SolidPrimitiveType,
} from "./solids/SolidPrimitive.ts";
export { Sphere } from "./solids/Sphere.ts";
export { SweepContour } from "./solids/SweepContour.ts";
export { TorusPipe } from "./solids/TorusPipe.ts";
export type { IsoParametricSurface, UVSurface } from "./solids/UVSurface.ts";
export { DirectSpiral3d, type DirectSpiralType } from "./spirals/DirectSpiral3d.ts";
export {
  ClothoidSeriesRLEvaluator,
  CubicEvaluator,
  type DirectSpiralEvaluator,
  MXCubicAlongArcEvaluator,
} from "./spirals/DirectSpiralEvaluator.ts";
export { IntegratedSpiral3d } from "./spirals/IntegratedSpiral3d.ts";
export {
  NormalizedBiQuadraticTransition,
  NormalizedBlossTransition,
  NormalizedClothoidTransition,
  NormalizedCosineTransition,
  NormalizedSineTransition,
  NormalizedTransition,
} from "./spirals/NormalizedTransition.ts";
export { TransitionConditionalProperties } from "./spirals/TransitionConditionalProperties.ts";
export { TransitionSpiral3d } from "./spirals/TransitionSpiral3d.ts";
export { ChainMergeContext, type ChainMergeOptions } from "./topology/ChainMergeContext.ts";
export { HalfEdge, type NodeFunction } from "./topology/HalfEdge.ts";
export { type GraphNodeFunction, HalfEdgeGraph } from "./topology/HalfEdgeGraph.ts";
export {
  type AnnounceVertexNeighborhood,
  HalfEdgeGraphMerge,
  type VertexNeighborhoodSortData,
} from "./topology/HalfEdgeGraphMerge.ts";
export { HalfEdgeGraphOps } from "./topology/HalfEdgeGraphOps.ts";
export { type FaceSource, HalfEdgeGraphSearch } from "./topology/HalfEdgeGraphSearch.ts";
export { HalfEdgeMask } from "./topology/HalfEdgeMask.ts";
export { HalfEdgeMaskTester } from "./topology/HalfEdgeMaskTester.ts";
export { HalfEdgePositionDetail, HalfEdgeTopo } from "./topology/HalfEdgePositionDetail.ts";
export { HalfEdgePriorityQueueWithPartnerArray } from "./topology/HalfEdgePriorityQueueWithPartnerArray.ts";
export { InsertAndRetriangulateContext } from "./topology/InsertAndRetriangulateContext.ts";
export { InsertedVertexZOptions } from "./topology/InsertedVertexZOptions.ts";
export type { LoopData, LoopPoint } from "./topology/loopsFromCoordinates.ts";
export { IterableHalfEdgeMarkSetIterator, MarkedEdgeSet } from "./topology/MarkedEdgeSet.ts";
export { PointSearchContext } from "./topology/PointSearchContext.ts";
export { type AnnounceRegularizedEdge, RegularizationContext } from "./topology/RegularizationContext.ts";
export { SignedDataSummary } from "./topology/SignedDataSummary.ts";
export { Triangulator } from "./topology/Triangulator.ts";
export { type PointToIndex, Voronoi, type VoronoiSuperFace } from "./topology/Voronoi.ts";
export { VoronoiBoundary } from "./topology/VoronoiBoundary.ts";
