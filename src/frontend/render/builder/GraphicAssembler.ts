/*
 * Collects lines, shapes, curves, facets and solids with the symbology that is current when each
 * is added, and turns them into one graphic at the end. The many ways to add geometry narrow down
 * to a few that wrap it with its display params and the placement and hand it to the accumulator.
 * Finishing has the accumulator make meshes, moves their points close to the origin, and lets the
 * render system create the graphics, which a branch then moves back into place. Symbology
 * therefore has to be set before the geometry that it is meant for.
 */
import { Npc } from "#common/frustum/Npc.ts";
import { Feature } from "#common/render/Feature.ts";
import { FillFlags } from "#common/render/FillFlags.ts";
import { MeshEdgeCreationOptions, MeshEdgeType } from "#common/render/mesh/createMeshEdges.ts";
import { DisplayParams, DisplayParamsType, type GraphicParams } from "#common/render/mesh/DisplayParams.ts";
import { type Mesh, MeshPrimitiveType } from "#common/render/mesh/Mesh.ts";
import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { AuxChannelTable } from "#common/render/table/AuxChannelTable.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { GradientSymb } from "#common/symbology/Gradient.ts";
import type { LinePixels } from "#common/symbology/LinePixels.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import { GraphicBuilder, type GraphicBuilderOptions, GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import { GeometryAccumulator } from "./GeometryAccumulator.ts";
import {
  PrimitiveLineStringGeometry,
  PrimitiveLoopGeometry,
  PrimitivePathGeometry,
  PrimitivePolyfaceGeometry,
  SolidPrimitiveGeometry,
} from "./primitiveGeometry.ts";

/** Without another tolerance, curves are off by at most this part of the graphic's size. */
const defaultRelativeTolerance = 1 / 2000;

/** Makes graphics of geometry by means of any render system. */
export class GraphicAssembler extends GraphicBuilder {
  readonly type: GraphicType;
  readonly placement: Transform;
  private readonly system: RenderSystem;
  private readonly options: GraphicBuilderOptions;
  /**
   * Keyed by the gradient object itself, so two equal but separate gradients get an entry each.
   */
  private readonly gradients = new Map<GradientSymb, RenderTexture>();
  private readonly accumulator = new GeometryAccumulator();
  /**
   * Applies to what is added until other params are activated. Finishing doesn't reset it.
   */
  private params: GraphicParams = { lineColor: ColorDef.white, fillColor: ColorDef.white, rasterWidth: 1 };

  constructor(system: RenderSystem, options: GraphicBuilderOptions) {
    super();
    this.system = system;
    this.options = options;
    this.type = options.type;
    // A copy, so that the caller may change its own transform while geometry is still being added.
    this.placement = options.placement?.clone() ?? Transform.createIdentity();
  }

  override setSymbology(lineColor: ColorDef, fillColor: ColorDef, lineWidth: number, linePixels?: LinePixels): void {
    this.activateGraphicParams({ lineColor, fillColor, rasterWidth: lineWidth, linePixels });
  }

  override activateGraphicParams(params: GraphicParams): void {
    this.params = params;
  }

  /**
   * Two points count as a dot when they are equal within the tolerance of `isAlmostEqual`. Longer
   * strings stay lines even if all their points coincide, and an empty one adds nothing.
   */
  override addLineString(points: readonly Point3d[]): void {
    // A line that goes nowhere is a dot.
    const isDot = points.length === 1 || (points.length === 2 && points[0].isAlmostEqual(points[1]));
    if (isDot) this.addPointString([points[0]]);
    else if (points.length > 0) this.addLine(points, false);
  }

  override addLineString2d(points: readonly Point2d[], zDepth: number): void {
    this.addLineString(toPoints3d(points, zDepth));
  }

  override addPointString(points: readonly Point3d[]): void {
    if (points.length > 0) this.addLine(points, true);
  }

  override addPointString2d(points: readonly Point2d[], zDepth: number): void {
    this.addPointString(toPoints3d(points, zDepth));
  }

  /**
   * Fewer than three points enclose no area and are dropped without an error.
   */
  override addShape(points: readonly Point3d[]): void {
    if (points.length > 2) this.addLoop(Loop.createPolygon(points));
  }

  override addShape2d(points: readonly Point2d[], zDepth: number): void {
    this.addShape(toPoints3d(points, zDepth));
  }

  /**
   * Only an arc that is neither an ellipse nor filled stays an open path with line params. The
   * others become loops, which are drawn as surfaces.
   */
  override addArc(arc: Arc3d, isEllipse: boolean, filled: boolean): void {
    if (!isEllipse && !filled) {
      this.addPath(Path.create(arc));
      return;
    }
    const loop = Loop.create(arc);
    // A filled partial arc is closed by its chord: a half circle from (1, 0) to (-1, 0) gets a
    // segment back from (-1, 0) to (1, 0). A full circle already ends where it starts.
    if (!isEllipse && !arc.sweep.isFullCircle) loop.tryAddChild(LineSegment3d.create(arc.endPoint(), arc.startPoint()));
    this.addLoop(loop);
  }

  override addArc2d(arc: Arc3d, isEllipse: boolean, filled: boolean, zDepth: number): void {
    // The depth is added to the arc's own z, and the caller's arc stays as it is.
    const atDepth = arc.cloneTransformed(Transform.createTranslationXYZ(0, 0, zDepth));
    if (atDepth) this.addArc(atDepth, isEllipse, filled);
  }

  override addPath(path: Path): void {
    const params = this.createDisplayParams(DisplayParamsType.Linear);
    this.accumulator.add(new PrimitivePathGeometry(path, params, this.placement));
  }

  override addLoop(loop: Loop): void {
    const params = this.createDisplayParams(DisplayParamsType.Mesh);
    this.accumulator.add(new PrimitiveLoopGeometry(loop, params, this.placement));
  }

  /**
   * Line strings and segments go through `addLineString`, so that ones without length become dots
   * here too.
   */
  override addCurvePrimitive(curve: CurvePrimitive): void {
    if (curve instanceof LineString3d) this.addLineString(curve.points);
    else if (curve instanceof LineSegment3d) this.addLineString([curve.startPoint(), curve.endPoint()]);
    else if (curve instanceof Arc3d) this.addArc(curve, false, false);
    else this.addPath(Path.create(curve));
  }

  override addPolyface(polyface: IndexedPolyface, filled = true): void {
    const params = this.createDisplayParams(DisplayParamsType.Mesh, filled ? FillFlags.Always : FillFlags.None);
    this.accumulator.add(
      new PrimitivePolyfaceGeometry(polyface, params, this.placement, this.options.analysisStyle?.displacement),
    );
  }

  override addSolidPrimitive(solid: SolidPrimitive): void {
    const params = this.createDisplayParams(DisplayParamsType.Mesh);
    this.accumulator.add(new SolidPrimitiveGeometry(solid, params, this.placement));
  }

  override addRangeBox(range: Range3d): void {
    this.addRangeBoxFromCorners(range.corners());
  }

  override addRangeBoxFromCorners(corners: readonly Point3d[]): void {
    // The corners have to be in the order of `Npc`, which indexes them. The long line has ten
    // corners and so nine edges; with the three single ones that makes all twelve. Where a box is
    // flat, a single edge may have equal ends and is then added as a dot.
    for (const line of boxLines) this.addLineString(line.map((corner) => corners[corner]));
  }

  override finish(): RenderGraphic | undefined {
    const { system, accumulator, options } = this;
    const range = accumulator.computeRange();
    // The accumulator takes no geometry with a null range, so a null range here means that it
    // holds none.
    if (range.isNull) return undefined;
    // A range with a diagonal of 100 gives a tolerance of 0.05, unless the options compute another
    // one.
    const chordTolerance =
      options.computeChordTolerance?.(range) ?? range.diagonal().magnitude() * defaultRelativeTolerance;
    // For pickable graphics `feature` is 0, the index of the one feature that `createBatch` puts
    // in its table; otherwise it is `undefined`. Backgrounds and overlays keep the order of their
    // geometry unless the options say otherwise.
    const meshes = accumulator.toMeshes({
      chordTolerance,
      wantNormals: this.wantNormals,
      preserveOrder: options.preserveOrder ?? this.isOverlay,
      feature: options.pickable && 0,
    });
    // The meshes now hold all that is needed, and the range was taken before. Emptying both lets
    // the builder collect another graphic without repeating this one.
    accumulator.clear();
    this.gradients.clear();
    // 32-bit numbers are precise only near 0.
    const origin = range.center;
    const graphics: RenderGraphic[] = [];
    for (const mesh of meshes) {
      // Changes the mesh's points themselves, so it must come before `createGraphic` reads them.
      // Around x = 1,000,020, 32-bit numbers are 0.0625 apart; points from 1,000,010 to 1,000,030
      // become -10 to 10, where the steps are far finer.
      for (const point of mesh.points) (point as Point3d).subtractInPlace(origin);
      const graphic = this.createGraphic(mesh);
      if (graphic) graphics.push(graphic);
    }
    // A list is made only for several graphics. With none, `graphics[0]` is `undefined` and there
    // is no result.
    const graphic = graphics.length > 1 ? system.createGraphicList(graphics) : graphics[0];
    if (!graphic) return undefined;
    // The batch lies inside the branch, so its range has to be moved like the points were. The
    // branch's transform undoes the shift for both.
    const toOrigin = Transform.createTranslationXYZ(-origin.x, -origin.y, -origin.z);
    const branch = new GraphicBranch(true);
    branch.add(this.createBatch(graphic, toOrigin.multiplyRange(range)) ?? graphic);
    return system.createBranch(branch, Transform.createTranslation(origin));
  }

  private get isOverlay(): boolean {
    return this.type === GraphicType.ViewBackground || this.type === GraphicType.ViewOverlay;
  }

  /**
   * Read both when display params are made and when meshes are built, so the two agree on whether
   * the graphic has normals.
   */
  private get wantNormals(): boolean {
    return this.options.wantNormals ?? this.type === GraphicType.Scene;
  }

  private createGraphic(mesh: Mesh): RenderGraphic | undefined {
    const { system, options } = this;
    if (mesh.type === MeshPrimitiveType.Mesh) {
      const edgeType = options.wantEdges ? MeshEdgeType.AllEdges : MeshEdgeType.NoEdges;
      const args = mesh.toMeshArgs(new MeshEdgeCreationOptions(edgeType));
      const auxChannels = AuxChannelTable.fromChannels(mesh.auxChannels, mesh.points.length, system.maxTextureSize);
      return args && system.createTriMesh({ ...args, auxChannels });
    }
    // Points and polylines both come this way. The result is `undefined` when the mesh yields no
    // arguments, and `finish` leaves such a mesh out.
    const args = mesh.toPolylineArgs();
    return args && system.createIndexedPolylines(args);
  }

  private createBatch(graphic: RenderGraphic, range: Range3d): RenderGraphic | undefined {
    const { pickable } = this.options;
    if (!pickable) return undefined;
    // There is room for just one feature, as everything in the graphic is picked as the same
    // thing. Without a model id, the pickable id stands in for it.
    const features = new FeatureTable(1, pickable.modelId ?? pickable.id);
    features.insert(new Feature(pickable.id, pickable.subCategoryId, pickable.geometryClass));
    return this.system.createBatch(graphic, PackedFeatureTable.pack(features), range);
  }

  private addLine(points: readonly Point3d[], isDisjoint: boolean): void {
    // `isDisjoint` later decides in `toMeshes` whether the points become separate dots or a
    // connected line.
    const params = this.createDisplayParams(DisplayParamsType.Linear);
    this.accumulator.add(new PrimitiveLineStringGeometry(points, params, this.placement, isDisjoint));
  }

  /** Returns the texture of a gradient, which belongs to the graphic. */
  private readonly resolveGradient = (gradient: GradientSymb): RenderTexture | undefined => {
    // A gradient without a texture isn't remembered, so the render system is asked again the next
    // time.
    const texture = this.gradients.get(gradient) ?? this.system.getGradientTexture(gradient);
    if (texture) this.gradients.set(gradient, texture);
    return texture;
  };

  private createDisplayParams(type: DisplayParamsType, fillFlags: FillFlags = FillFlags.Always): DisplayParams {
    // The spread comes last, so fill flags in the activated params win over the argument, which is
    // just a default. Linear params don't get that default.
    const params = type === DisplayParamsType.Mesh ? { fillFlags, ...this.params } : this.params;
    return DisplayParams.createForType(type, params, this.resolveGradient, !this.wantNormals);
  }
}

const toPoints3d = (points: readonly Point2d[], z: number) => points.map(({ x, y }) => Point3d.create(x, y, z));

/** The edges of a box by its corners: all but three in one line. */
const boxLines = [
  [
    Npc.LeftBottomFront,
    Npc.LeftTopFront,
    Npc.RightTopFront,
    Npc.RightBottomFront,
    Npc.RightBottomRear,
    Npc.RightTopRear,
    Npc.LeftTopRear,
    Npc.LeftBottomRear,
    Npc.LeftBottomFront,
    Npc.RightBottomFront,
  ],
  [Npc.LeftTopFront, Npc.LeftTopRear],
  [Npc.RightTopFront, Npc.RightTopRear],
  [Npc.LeftBottomRear, Npc.RightBottomRear],
];
