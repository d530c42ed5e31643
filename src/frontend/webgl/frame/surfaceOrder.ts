import { RenderMode } from "#common/render/ViewFlags.ts";
import { compareStrings } from "#core/collections/compare.ts";
import type { Camera } from "#frontend/webgl/draw/Camera.ts";
import type { FrameParams } from "#frontend/webgl/draw/DrawParams.ts";
import { RenderPass } from "#frontend/webgl/draw/RenderPass.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { EdgeGeometry } from "#frontend/webgl/graphics/EdgeGeometry.ts";
import type { DrawCommand, RenderCommands } from "#frontend/webgl/graphics/RenderCommands.ts";
import { getWeight } from "#frontend/webgl/shaders/lines.ts";

/** So many models give way to the one before, others as the last of them: surfaces must not sink below what lies behind. */
const maxModelSteps = 4;
/** Surfaces give way to edges by so much of what their depth changes from one pixel to the next. */
const edgeSlope = 0.25;
/** Where edges are wider than so many CSS pixels, each counts as several. */
const maxEdgeWeight = 8;

/**
 * Draws opaque surfaces so that always the same one is seen where some lie in one plane: of two models always that of the
 * same one. Picks have to agree with the picture.
 * @param isGivingWay whether surfaces give way a little to the edges that lie on them, see `hasLinesOnSurfaces`
 * @param draw called for some of the commands at a time
 */
export function drawInPlaneOrder(
  { gl, capabilities }: GlContext,
  opaque: readonly DrawCommand[],
  { camera, plan }: Pick<FrameParams, "camera" | "plan">,
  isGivingWay: boolean,
  draw: (commands: readonly DrawCommand[]) => void,
): void {
  const commands = plan.is3d ? opaque : drawFlatSurfaces(opaque, draw);
  if (commands.length === 0) return;
  gl.enable(gl.POLYGON_OFFSET_FILL);
  // Depths are finest at the rear: there a thousand steps are a ten-thousandth of the distance. Without that
  // extension they are coarse, and surfaces give way by their slope.
  const [slope, steps] = capabilities.clipControl ? [-edgeSlope, -countOffsetSteps(camera)] : [-1, -1];
  const fills = commands.filter(isBackgroundFill);
  if (fills.length > 0) {
    gl.polygonOffset(2 * slope, 4 * steps);
    draw(fills);
  }
  const surfaces = fills.length > 0 ? commands.filter((command) => !isBackgroundFill(command)) : commands;
  const byModel = [...Map.groupBy(surfaces, ({ batch }) => batch?.features.batchModelId ?? "")];
  byModel.sort(([a], [b]) => compareStrings(a, b));
  for (const [rank, [, ofModel]] of byModel.entries()) {
    const steepness = Number(isGivingWay) + Math.min(rank, maxModelSteps) / 2;
    gl.polygonOffset(steepness * slope, steepness * steps);
    draw(ofModel);
  }
  gl.disable(gl.POLYGON_OFFSET_FILL);
}

/** Draws decorations among the scene. Those that lie in the plane of a surface are seen on it. */
export function drawOnSurfaces({ gl }: GlContext, draw: () => void): void {
  gl.enable(gl.POLYGON_OFFSET_FILL);
  // Corners are off by a part of a pixel, see `settleCorner` in `surface.ts`.
  gl.polygonOffset(0.1, 8);
  draw();
  gl.disable(gl.POLYGON_OFFSET_FILL);
}

/**
 * Draws the surfaces of drawings right at their depths, which are their priorities: of those with the same one, the last is
 * seen. Returns the other commands: sheets show views of space, too.
 */
function drawFlatSurfaces(
  commands: readonly DrawCommand[],
  draw: (commands: readonly DrawCommand[]) => void,
): readonly DrawCommand[] {
  const flat = commands.filter(({ primitive }) => primitive.geometry.isPlanar);
  if (flat.length === 0) return commands;
  draw(flat.filter(isBackgroundFill));
  draw(flat.filter((command) => !isBackgroundFill(command)));
  return commands.filter(({ primitive }) => !primitive.geometry.isPlanar);
}

/**
 * Returns how far behind their place surfaces may be drawn, unless they are very steep: in world units, at distance 1 in
 * perspective views.
 */
export function getDeepestOffset(camera: Camera): number {
  const { isPerspective, pixelSize, near, far } = camera;
  const step = isPerspective ? 2 ** -23 : (far - near) / 2 ** 24;
  // For a slope of two pixels a pixel, by a fourth of it.
  return (1 + maxModelSteps / 2) * (countOffsetSteps(camera) * step + 0.5 * pixelSize);
}

/**
 * Returns how far behind their place triangles that reach up to the front of a perspective view may be drawn, in parts of
 * the square of their distance: there, steps are coarse, and all of a triangle is offset by the same.
 */
export function getFrontOffset(camera: Camera): number {
  const { isPerspective, near, far } = camera;
  return isPerspective ? (countOffsetSteps(camera) * 2 ** -24 * (far - near)) / (near * far) : 0;
}

/** Whether free lines are held against the surfaces that they lie on. Without that extension, depths are too coarse. */
export function areLinesHeld({ capabilities }: GlContext, { plan }: Pick<FrameParams, "plan">): boolean {
  return plan.is3d && capabilities.clipControl !== undefined;
}

/**
 * Whether edges are held likewise. Otherwise surfaces give way to them: thin plates show the edges behind them, and edges on
 * steep surfaces have gaps. In haste that is faster.
 */
export function areEdgesHeld(context: GlContext, frame: Pick<FrameParams, "plan" | "areEdgesFree">): boolean {
  return areLinesHeld(context, frame) && !frame.areEdgesFree;
}

/**
 * Whether lines are drawn that surfaces have to give way to. Without them, bodies that stand side by side would each show a
 * bit of the next one's side.
 */
export function hasLinesOnSurfaces(context: GlContext, scene: RenderCommands, frame: FrameParams): boolean {
  return !areLinesHeld(context, frame) || (!areEdgesHeld(context, frame) && hasEdges(scene));
}

/** Whether edges are drawn that lie on surfaces. */
export function hasEdges(scene: RenderCommands): boolean {
  return scene.hasCommands(RenderPass.Wiremesh) || scene.getCommands(RenderPass.Linear).some(isEdge);
}

export interface LinesOfScene {
  /** Free lines. They are held against surfaces, if lines are held at all. */
  readonly lines: readonly DrawCommand[];
  /** Edges that are held like free lines. */
  readonly heldEdges: readonly DrawCommand[];
  /** The edges that surfaces give way to. */
  readonly edges: readonly DrawCommand[];
  /**
   * How far surfaces give way: in parts of what their depth changes from one pixel to the next, and in parts of the depth
   * itself.
   */
  readonly surfaceOffset: readonly [slope: number, steps: number];
}

/** Returns the lines of a scene in the order in which they are drawn. */
export function findLines(context: GlContext, scene: RenderCommands, frame: FrameParams): LinesOfScene {
  const linear = scene.getCommands(RenderPass.Linear);
  const edges = [...linear.filter(isEdge), ...scene.getCommands(RenderPass.Wiremesh)];
  const isHeld = (command: DrawCommand) =>
    areEdgesHeld(context, frame) || (areLinesHeld(context, frame) && isThinEdge(command));
  return {
    lines: linear.filter((command) => !isEdge(command)),
    heldEdges: edges.filter(isHeld),
    edges: edges.filter((command) => !isHeld(command)),
    surfaceOffset: hasLinesOnSurfaces(context, scene, frame)
      ? [edgeSlope, countOffsetSteps(frame.camera) / 2 ** 24]
      : [0, 0],
  };
}

/** The greatest width of edges, in CSS pixels, except for features that the view gives another one. */
export function findEdgeWeight(scene: RenderCommands, frame: FrameParams): number {
  let weight = 1;
  for (const command of scene.getCommands(RenderPass.Linear))
    if (isEdge(command)) weight = Math.max(weight, getWeight({ frame, command }));
  return Math.min(weight, maxEdgeWeight);
}

/** Edges of reinforcement would shine through its concrete from afar. */
function isThinEdge({ primitive: { geometry }, branch }: DrawCommand): boolean {
  const hasSurfaces = branch.viewFlags.renderMode !== RenderMode.Wireframe;
  return hasSurfaces && geometry instanceof EdgeGeometry && geometry.edges.bodies === "thin";
}

function isEdge({ primitive }: DrawCommand): boolean {
  return primitive.geometry.isEdge;
}

function isBackgroundFill({ primitive, branch }: DrawCommand): boolean {
  return primitive.geometry.getPass(branch.viewFlags) === "background-fill";
}

/**
 * Returns by how many steps of the depth buffer surfaces give way. In parallel views that are very deep, because something
 * lies far away, few steps are a pixel already, and more would show the edges behind a body.
 */
function countOffsetSteps({ isPerspective, pixelSize, near, far }: Camera): number {
  if (isPerspective) return 1024;
  return Math.min(Math.max((2 ** 24 * pixelSize) / (far - near), 8), 1024);
}
