import { FillFlags } from "#common/render/FillFlags.ts";
import { cutFaceFlag } from "#common/symbology/GeometryClass.ts";
import type { GradientSymbProps } from "#common/symbology/Gradient.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { cloneOffset } from "#geometry/mesh/polyfacePartitions.ts";
import { type Body, completeLook, type StreamContent } from "#native/tiles/bodies/Body.ts";
import { flatCurveFineness } from "#native/tiles/bodies/flatBodies.ts";
import { findSquare } from "#native/tiles/bodies/pictureBodies.ts";
import { drawBody } from "#native/tiles/bodies/secureBody.ts";
import { changeShape } from "#native/tiles/shapes/changeShape.ts";
import { coverPost, isUpright } from "#native/tiles/shapes/coverPost.ts";
import { tileSideSlack } from "#native/tiles/shapes/cutShape.ts";
import { findOutlines } from "#native/tiles/shapes/findOutlines.ts";
import { applyLineStyle } from "#native/tiles/shapes/lineStyles.ts";
import type { SectionCut } from "#native/tiles/shapes/SectionCut.ts";
import {
  identityMatrix,
  type LineShape,
  type Matrix3x4,
  multiplyMatrices,
  type Shape,
  toTransform,
} from "#native/tiles/shapes/Shape.ts";
import { thinOutLines } from "#native/tiles/shapes/thinOutLines.ts";
import { Appearances } from "./Appearances.ts";
import { listReferences } from "./listReferences.ts";
import { mergeOverlays, narrowOverlays, type PlacedBody } from "./mergeOverlays.ts";
import type { ElementPlace, PieceRecorder } from "./PieceRecorder.ts";
import { choosePlace, coverOf, openPlace, placeBodies } from "./placeBodies.ts";
import type { RecordedElement } from "./RecordedPieces.ts";
import type { IdPair, PieceTarget, Symbology, TileBuilder } from "./TileBuilder.ts";
import type { TileContents } from "./TileContents.ts";
import type { TileElement } from "./TileElement.ts";

/** Curves that are off by less aren't made finer, in metres. */
export const finestTolerance3d = 0.5e-3;
export const finestTolerance2d = 0.02e-3;
/** Parts of elements that cover at most as many pixels of a tile may be left out: on the screen, those are smaller. */
const maxUnseenPixels = 4;
/** More than coordinates lose when they are transformed, in metres. */
const rangeSlack = 1e-3;
/** Bodies that are less broad have edges only for views where nothing else is seen of them, in pixels. */
const minEdgePixels = 6;
/** Bodies that are less broad count as thin, as bars do, in pixels: see `LittleBodies`. */
const thinPixels = 1;
/** So do those that are no broader than bars of reinforcement, in metres. */
const thinBreadth = 0.05;
/** Posts that are at least as broad have ends, in parts of the tolerance. */
const postPixels = 6;
/** Bodies that cover fewer square pixels aren't compared with other elements in their plane. */
const minPanePixels = 50;

/** Parts that are placed in nearly the size in which they are drawn stay as they are. */
const scaleSlack = 0.1;

/** What a tile shows of a stream, wherever the element stands. */
interface ShownContent {
  /** The bodies that are seen, with their matrices to the stream's coordinates unless they have those. */
  readonly bodies: readonly { readonly body: Body; readonly matrix?: Matrix3x4 }[];
  /** Whether some bodies are too small to be seen. */
  readonly isCoarse: boolean;
  /** Whether some of it can't be read. */
  readonly isIncomplete: boolean;
}

/** What the pieces of a body come from. */
interface PieceSource {
  readonly body: Body;
  readonly element: TileElement;
  readonly toTree: Matrix3x4;
  readonly subCategory: IdPair;
  readonly feature: number;
  /** Around the element, when it reaches out of the tile and has to be cut. */
  readonly reach: Range3d | undefined;
}

/** Adds elements to a tile, body by body. */
export class ElementAdder {
  elementCount = 0;
  /** Whether a smaller tolerance would show more. */
  isCoarse = false;
  /** Whether a finer tile of the same size might have too many triangles. */
  hasLargeMesh = false;
  /** The ids of those of which something can't be shown. */
  readonly incompleteElements = new Set<Id64String>();
  private readonly contents: TileContents;
  private readonly builder: PieceTarget;
  private readonly tolerance: number;
  private readonly contentRange = new Range3d();
  private readonly wholeRange = new Range3d();
  /** Elements that look alike share their streams. */
  private readonly shownContents = new Map<StreamContent, ShownContent>();

  constructor(contents: TileContents, builder: PieceTarget, tolerance: number) {
    this.contents = contents;
    this.builder = builder;
    this.tolerance = tolerance;
  }

  /** Around what the tile shows; `undefined` when it shows nothing. */
  get shownRange(): Range3d | undefined {
    const shown = this.contentRange.intersect(this.contents.range).union(this.wholeRange);
    return shown.isNull ? undefined : shown;
  }

  /** @param isWhole whether it isn't cut at the sides of the tile */
  add(stored: TileElement, isWhole: boolean): void {
    const { range, sectionCut } = this.contents;
    const place = sectionCut?.classify(stored.range) ?? "inside";
    if (place === "outside") return;
    const pivot = findPivot(stored, this.contents.is2d);
    const element = pivot ? faceViewer(stored, pivot) : stored;
    this.elementCount++;
    // From close by, it is seen in its own size.
    this.isCoarse ||= element.isStandIn === true;
    this.builder.beginElement(element.id, pivot);
    (isWhole ? this.wholeRange : this.contentRange).extendRange(element.range);
    // Only what reaches out of the tile has to be cut.
    const reach = isWhole || isWithin(element.range, range) ? undefined : element.range;
    const cut = place === "cut" && !pivot ? sectionCut : undefined;
    const bodies = this.findSeenBodies(element, cut);
    const places = bodies.length > 1 ? placeBodies(bodies.map(({ body }) => body)) : undefined;
    for (let i = 0; i < bodies.length; i++) {
      const { body, toTree } = bodies[i];
      const cover = coverOf(body);
      let place = places ? places[i] : openPlace;
      // Nobody misses a pane of what is hardly seen.
      if (place === openPlace && cover < minPanePixels * this.tolerance ** 2) place = choosePlace(element.id);
      this.builder.rankBody(element.id, cover, place, element.range);
      this.tryAddBody(body, element, toTree, reach, cut);
    }
  }

  /** Adds an element whose pieces were recorded. */
  addRecorded(element: RecordedElement, builder: TileBuilder): void {
    this.elementCount++;
    this.isCoarse ||= element.isCoarse;
    this.hasLargeMesh ||= element.hasLargeMesh;
    if (element.isIncomplete) this.incompleteElements.add(Id64.fromUint32PairObject(element.id));
    (element.place === "whole" ? this.wholeRange : this.contentRange).extendRange(element.range);
    element.addTo(builder);
  }

  /** Adds an element to a recorder, with what there is to know of it alone. */
  record(element: TileElement, place: ElementPlace, recorder: PieceRecorder): void {
    const countBefore = this.elementCount;
    this.isCoarse = false;
    this.hasLargeMesh = false;
    this.incompleteElements.clear();
    recorder.beginElement(element.id);
    if (place) this.add(element, place === "whole");
    recorder.endElement({
      id: element.id,
      range: element.range,
      place: this.elementCount > countBefore ? place : undefined,
      isCoarse: this.isCoarse,
      hasLargeMesh: this.hasLargeMesh,
      isIncomplete: this.incompleteElements.size > 0,
    });
  }

  private findSeenBodies({ id, matrix, content }: TileElement, cut?: SectionCut): readonly PlacedBody[] {
    // What refers to parts is repeated more often than what has bodies of its own.
    const isShared = content.parts.length > 0;
    let shown = isShared ? this.shownContents.get(content) : undefined;
    if (!shown) {
      shown = this.findShown(content);
      if (isShared) this.shownContents.set(content, shown);
    }
    if (shown.isIncomplete) this.incompleteElements.add(Id64.fromUint32PairObject(id));
    this.isCoarse ||= shown.isCoarse;
    const seen: PlacedBody[] = [];
    for (const { body, matrix: own } of shown.bodies)
      seen.push({ body, toTree: own ? multiplyMatrices(matrix, own) : matrix });
    if (seen.length < 2 || cut || this.contents.is2d) return seen;
    const merged = mergeOverlays(seen, this.tolerance);
    this.isCoarse ||= merged !== seen;
    return this.contents.edges === false ? merged : narrowOverlays(merged, minEdgePixels);
  }

  private findShown({ bodies, parts, unreadable }: StreamContent): ShownContent {
    const all: ShownContent["bodies"][number][] = bodies.map((body) => ({ body }));
    let isIncomplete = unreadable.length > 0;
    for (const { part, matrix: placement, look } of listReferences(parts, (part) => this.contents.findPart(part))) {
      const content = this.contents.findPart(part);
      isIncomplete ||= content !== undefined && content.unreadable.length > 0;
      const scale = scaleOf(placement);
      const isScaled = Math.abs(scale - 1) > scaleSlack && scale > 0;
      const matrix = isIdentity(placement) ? undefined : isScaled ? scaleAxes(placement, 1 / scale) : placement;
      for (const drawn of content?.bodies ?? []) {
        const body = isScaled ? scaleBody(drawn, scale) : drawn;
        const shownLook = completeLook(body.look, look);
        all.push({ body: shownLook === body.look ? body : { ...body, look: shownLook }, matrix });
      }
    }
    const isUnseen = this.createBodyFilter(all);
    const seen = all.length < 2 ? all : all.filter(({ body }) => !isUnseen(body));
    return { bodies: seen, isCoarse: seen.length < all.length, isIncomplete };
  }

  /** What covers only some pixels isn't missed in an element, as long as all of that is little compared with the rest. */
  private createBodyFilter(bodies: ShownContent["bodies"]): (body: Body) => boolean {
    let room = 0;
    for (const { body } of bodies) room += (body.cover ?? 0) / 8;
    return ({ cover }) => {
      if (cover === undefined || cover > maxUnseenPixels * this.tolerance ** 2 || cover > room) return false;
      room -= cover;
      return true;
    };
  }

  /** A body that can't be drawn is left out, and doesn't keep the rest of the tile from being seen. */
  private tryAddBody(body: Body, element: TileElement, toTree: Matrix3x4, reach?: Range3d, cut?: SectionCut): void {
    try {
      this.addBody(body, element, toTree, reach, cut);
    } catch (error) {
      const id = Id64.fromUint32PairObject(element.id);
      this.incompleteElements.add(id);
      Logger.logWarning("VarnixNative.Tiles", `Some geometry of ${id} isn't shown`, { error: String(error) });
    }
  }

  /** Returns the dashes of lines that have a style, and adds what stands on them. */
  private drawLineStyle(
    shape: Shape | LineShape,
    body: Body,
    element: TileElement,
    toTree: Matrix3x4,
    cut?: SectionCut,
  ): Shape | LineShape {
    const { appearances } = this.contents;
    if (!isLineShape(shape) || shape.isPoints || body.isOnLine) return shape;
    const layers = appearances.findLineStyle(body.look, Appearances.subCategoryOf(body.look, element.category));
    if (!layers) return shape;
    const { dashes, areas, symbols, isCoarse } = applyLineStyle(shape, layers, body.look.styleMod, this.tolerance);
    this.isCoarse ||= isCoarse;
    const onLine = multiplyMatrices(toTree, body.matrix);
    for (const { part, matrix } of symbols) {
      const symbolToTree = multiplyMatrices(onLine, matrix);
      const bodies = this.contents.findPart(part)?.bodies ?? [];
      const places = placeBodies(bodies);
      for (const [i, own] of bodies.entries()) {
        this.builder.rankBody(element.id, coverOf(own), places[i], element.range);
        const look = completeLook(own.look, body.look);
        // A symbol may reach out of the box of its element.
        this.addBody({ ...own, look, isOnLine: true }, element, symbolToTree, element.range, cut);
      }
    }
    const area = {
      ...body,
      isOnLine: true,
      isOptional: true,
      isUnlit: true,
      getOutline: undefined,
      getFullShape: undefined,
    };
    if (areas) this.addBody({ ...area, getShape: () => areas }, element, toTree, element.range, cut);
    return dashes;
  }

  private addBody(body: Body, element: TileElement, toTree: Matrix3x4, reach?: Range3d, cut?: SectionCut): void {
    const { tolerance } = this;
    const { is2d, appearances, disablePolyfaceDecimation, expansion } = this.contents;
    this.isCoarse ||= body.isCurved || (body.exactTolerance !== undefined && tolerance > body.exactTolerance);
    const { look } = body;
    const subCategory = Appearances.subCategoryOf(look, element.category);
    const feature = this.builder.addFeature(element.id, subCategory, look.geometryClass);
    const symbology = body.overlays
      ? appearances.getMixedSymbology(look, subCategory, body.overlays)
      : appearances.getSymbology(look, subCategory, body.isUnlit);
    const source: PieceSource = { body, element, toTree, subCategory, feature, reach };
    if (body.getOutline) {
      const fill = appearances.getFill(look, subCategory);
      const gradient = look.fill?.gradient?.mode && fill ? look.fill.gradient : undefined;
      if (fill || !is2d) this.addPiece(source, drawBody(body, tolerance), fill ?? symbology, cut, gradient);
      if (is2d) this.addPiece(source, body.getOutline(tolerance), symbology, cut);
      return;
    }
    const isFull = disablePolyfaceDecimation && body.getFullShape;
    // What is closed has to be closed again where it is opened, which takes all of it.
    if (body.getNearShapes && !(cut && body.isClosed)) {
      // Only what is cut afterwards may lack some of its triangles.
      const isPruned = reach !== undefined && !element.bulk && !expansion;
      for (const { shape, isCut } of this.findNearShapes(body, toTree, isFull ? 0 : tolerance, isPruned, cut))
        this.addPiece(source, shape, symbology, isCut ? cut : undefined);
      return;
    }
    const shape = isFull ? body.getFullShape?.() : drawBody(body, this.findPostTolerance(body, toTree));
    if (shape && !isLineShape(shape)) this.noteDetail(shape);
    this.addPiece(source, shape, symbology, cut);
  }

  /**
   * Adds a shape of a body, as the tile shows it.
   * @param gradient of the colours that it is filled with, unless there is only one
   */
  private addPiece(
    source: PieceSource,
    wanted: Shape | LineShape | undefined,
    symbology: Symbology,
    cut?: SectionCut,
    gradient?: GradientSymbProps,
  ): void {
    if (!wanted) return;
    const { body, element, toTree, feature, reach } = source;
    const { is2d, expansion } = this.contents;
    let matrix = body.matrix === identityMatrix ? toTree : multiplyMatrices(toTree, body.matrix);
    if (element.bulk && !isLineShape(wanted)) matrix = multiplyMatrices(element.bulk, matrix);
    // In drawings, what has a higher priority lies on top.
    if (is2d) matrix = matrix.with(11, Math.min(Math.max(symbology.priority / 32768, -1), 1));
    let shape: Shape | LineShape | undefined = this.drawLineStyle(wanted, body, element, toTree, cut);
    // Patterns go by the length of the line, and curves are as coarse as they may be.
    if (shape === wanted && isLineShape(wanted) && symbology.linePixels === 0 && !body.isCurved)
      shape = this.thinOutLines(wanted, scaleOf(matrix));
    if (expansion && !isLineShape(shape)) {
      shape = expandShape(shape, matrix, expansion);
      matrix = identityMatrix;
    }
    if (shape && cut) {
      shape = cutOpen(shape, matrix, cut);
      matrix = identityMatrix;
    }
    if (!shape) return;
    if (isLineShape(shape)) {
      // The lines of stand-ins are as broad as a pixel anyway.
      if (!element.isStandIn || shape.isPoints || element.keepsLines)
        this.builder.addLines(shape, matrix, symbology, feature, reach);
      return;
    }
    if (shape.isBar && !is2d) shape = coverPost(shape, matrix);
    if (cut?.marksFaces) shape = this.addCutFaces(source, shape, matrix, symbology, cut);
    if (body.picture || gradient) {
      const square = gradient ? findSquare(wanted.points, body.matrix) : body.matrix;
      const picture = body.picture ?? { gradient };
      const placement = multiplyMatrices(toTree, square);
      this.builder.addPicture(shape, matrix, symbology, feature, { picture, placement, elementRange: reach });
    } else this.addSurface(source, shape, matrix, symbology);
  }

  /** @param scale from the coordinates of the lines to the tree's: symbols are often drawn in another size */
  private thinOutLines(lines: LineShape, scale: number): LineShape {
    const thinned = thinOutLines(lines, this.tolerance / flatCurveFineness / scale);
    const finestTolerance = (this.contents.is2d ? finestTolerance2d : finestTolerance3d) / scale;
    this.isCoarse ||= thinned !== lines && thinned.lines.length < thinOutLines(lines, finestTolerance).lines.length;
    return thinned;
  }

  /** Adds the faces that a section has made, which look different, and returns the others. */
  private addCutFaces(
    { body, element, subCategory, reach }: PieceSource,
    shape: Shape,
    matrix: Matrix3x4,
    symbology: Symbology,
    cut: SectionCut,
  ): Shape {
    const { faces, others } = cut.separateFaces(shape);
    if (faces.triangles.length > 0) {
      const feature = this.builder.addFeature(element.id, subCategory, body.look.geometryClass | cutFaceFlag);
      const edges = body.breadth >= minEdgePixels * this.tolerance && body.breadth;
      this.builder.addShape(faces, matrix, symbology, feature, edges, reach);
    }
    return others;
  }

  private addSurface(
    { body, feature, reach }: PieceSource,
    shape: Shape,
    matrix: Matrix3x4,
    symbology: Symbology,
  ): void {
    const { tolerance } = this;
    // Areas that only cover what lies behind have none.
    const wantsEdges = this.contents.edges !== false && (symbology.fillFlags & FillFlags.Blanking) === 0;
    const hasEdges = wantsEdges && body.breadth >= minEdgePixels * tolerance;
    this.isCoarse ||= wantsEdges && !hasEdges;
    const hasGaps = !shape.isClosed && (shape.deviation ?? 0) > 0;
    // The outlines of hills would take as much as the ground itself.
    const isThin = shape.isBar || body.breadth < Math.max(thinPixels * tolerance, thinBreadth);
    const edges = hasEdges ? body.breadth : wantsEdges && (isThin ? "thin" : "little");
    const isOutlined = edges !== false && !body.getNearShapes && !shape.analysis;
    const outlined = isOutlined ? findOutlines(shape, body.hasNet) : shape;
    this.builder.addShape(outlined, matrix, symbology, feature, edges, reach, hasGaps ? tolerance : 0);
  }

  /** Bodies along a z axis lose their ends before their thickness. Those that stand upright keep them: plans show them from above. */
  private findPostTolerance(body: Body, toTree: Matrix3x4): number {
    const { tolerance } = this;
    // The breadth of a mesh takes long to find out.
    if (body.surface) return tolerance;
    const { matrix, breadth } = body;
    const [x, y, z] = [matrix[2], matrix[6], matrix[10]];
    const isPost = breadth > 2 * tolerance && Math.hypot(x, y, z) > 2 * breadth && isUpright(toTree, x, y, z);
    return isPost ? Math.min(tolerance, breadth / postPixels) : tolerance;
  }

  /** The parts of a large mesh that the tile meets, and whether the section still has to cut them. */
  private *findNearShapes(
    body: Body,
    toTree: Matrix3x4,
    tolerance: number,
    isPruned: boolean,
    sectionCut: SectionCut | undefined,
  ): Generator<{ readonly shape: Shape; readonly isCut: boolean }> {
    this.hasLargeMesh = true;
    const matrix = multiplyMatrices(toTree, body.matrix);
    const range = isPruned ? findLocalRange(this.contents.range, matrix) : undefined;
    for (const place of sectionCut ? (["inside", "cut"] as const) : (["inside"] as const)) {
      const isNear = (box: readonly number[]) =>
        meetsBox(this.contents, box, matrix) && (!sectionCut || sectionCut.classify(placeBox(box, matrix)) === place);
      for (const shape of body.getNearShapes?.(tolerance, isNear, range) ?? []) {
        this.noteDetail(shape);
        yield { shape, isCut: place === "cut" };
      }
    }
  }

  private noteDetail({ deviation = 0, isPlain = false }: Shape): void {
    this.isCoarse ||= isPlain || deviation > finestTolerance3d;
  }
}

/** What a tile covers in the coordinates of a body, and a little more. */
function findLocalRange(tile: Range3d, matrix: Matrix3x4): Float64Array | undefined {
  const range = tile.clone();
  range.expandInPlace(rangeSlack);
  const local = toTransform(matrix).inverse()?.multiplyRange(range);
  return local && Range3d.toFloat64Array(local);
}

/** @param box low and high x, low and high y, low and high z */
function placeBox([lowX, highX, lowY, highY, lowZ, highZ]: readonly number[], matrix: Matrix3x4): Range3d {
  return toTransform(matrix).multiplyRange(new Range3d(lowX, lowY, lowZ, highX, highY, highZ));
}

/** The point about which an element turns that always faces the viewer. Drawings do so anyway. */
export function findPivot({ content, matrix }: TileElement, is2d: boolean): Point3d | undefined {
  return content.facesViewer && !is2d ? Point3d.create(matrix[3], matrix[7], matrix[11]) : undefined;
}

/** Lays an element out for pages that turn the axes of the tree to those of the screen: they become its own. */
function faceViewer(element: TileElement, pivot: Point3d): TileElement {
  const { matrix: m } = element;
  const scale = scaleOf(m);
  const reach = Math.max(...element.range.corners().map((corner) => corner.distance(pivot)));
  const range = Range3d.create(pivot);
  range.expandInPlace(reach);
  const matrix = [scale, 0, 0, pivot.x, 0, scale, 0, pivot.y, 0, 0, scale, pivot.z];
  return { ...element, matrix, range, bulk: undefined };
}

/** How many times larger a matrix makes what it places. */
function scaleOf(m: Matrix3x4): number {
  return Math.hypot(m[0], m[4], m[8]);
}

/** Makes what a matrix places larger, and leaves it where it is. */
function scaleAxes(matrix: Matrix3x4, scale: number): Matrix3x4 {
  return matrix.map((value, i) => (i % 4 === 3 ? value : value * scale));
}

/** A body of a part in the size in which an element shows it, in metres: it has to be finer where it is larger. */
function scaleBody(body: Body, scale: number): Body {
  const { breadth, cover, exactTolerance, matrix, getOutline, getNearShapes } = body;
  return {
    ...body,
    breadth: breadth * scale,
    cover: cover && cover * scale ** 2,
    exactTolerance: exactTolerance && exactTolerance * scale,
    matrix: matrix.map((value) => value * scale),
    getShape: (tolerance) => body.getShape(tolerance / scale),
    getOutline: getOutline && ((tolerance) => getOutline(tolerance / scale)),
    getNearShapes: getNearShapes && ((tolerance, isNear, range) => getNearShapes(tolerance / scale, isNear, range)),
  };
}

/** Moves facets outwards, and closes the gaps between them. The result is in the tree's coordinates. */
function expandShape(shape: Shape, matrix: Matrix3x4, distance: number): Shape | undefined {
  return changeShape(shape, matrix, (polyface) => cloneOffset(polyface, distance));
}

function cutOpen(shape: Shape | LineShape, matrix: Matrix3x4, cut: SectionCut): Shape | LineShape | undefined {
  return isLineShape(shape) ? cut.cutLines(shape, matrix) : cut.cutShape(shape, matrix);
}

function isIdentity(matrix: Matrix3x4): boolean {
  for (let i = 0; i < 12; i++) if (matrix[i] !== identityMatrix[i]) return false;
  return true;
}

function isLineShape(shape: Shape | LineShape): shape is LineShape {
  return "lines" in shape;
}

/**
 * Whether a box reaches into a tile.
 * @param box low and high x, low and high y, low and high z
 * @param matrix from its coordinates to the tree's
 */
function meetsBox({ range, expansion = 0 }: TileContents, box: readonly number[], matrix: Matrix3x4): boolean {
  const { low, high } = range;
  const ends = [low.x, high.x, low.y, high.y, low.z, high.z];
  const slack = tileSideSlack + expansion;
  for (let row = 0; row < 3; row++) {
    let [least, most] = [matrix[4 * row + 3], matrix[4 * row + 3]];
    for (let axis = 0; axis < 3; axis++) {
      const [a, b] = [matrix[4 * row + axis] * box[2 * axis], matrix[4 * row + axis] * box[2 * axis + 1]];
      least += Math.min(a, b);
      most += Math.max(a, b);
    }
    if (most < ends[2 * row] - slack || least > ends[2 * row + 1] + slack) return false;
  }
  return true;
}

/** Whether nothing of the element has to be cut off. */
function isWithin({ low, high }: Range3d, tile: Range3d): boolean {
  return (
    low.x >= tile.low.x - tileSideSlack &&
    low.y >= tile.low.y - tileSideSlack &&
    low.z >= tile.low.z - tileSideSlack &&
    high.x <= tile.high.x + tileSideSlack &&
    high.y <= tile.high.y + tileSideSlack &&
    high.z <= tile.high.z + tileSideSlack
  );
}
