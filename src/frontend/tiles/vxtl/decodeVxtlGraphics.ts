/*
 * Turns a parsed tile into one graphic. Named textures are awaited first; everything after that
 * runs synchronously in one go, from nodes to primitives to geometries, and the results are joined
 * on the way back up. A context passed down all the way carries the options, the textures and a
 * store of materials that fills as meshes need them. Steps that yield nothing return an empty list
 * or undefined, so no empty branches, layers or lists are made. The geometry functions need only
 * the smaller geometry context and so also work without a tile.
 */
import { BatchType } from "#common/render/BatchType.ts";
import type { RenderMaterial } from "#common/render/RenderMaterial.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { SurfaceType } from "#common/render/table/MeshParams.ts";
import { PolylineTypeFlags } from "#common/render/table/PolylineParams.ts";
import { VertexIndices } from "#common/render/table/VertexIndices.ts";
import type { VertexTable } from "#common/render/table/VertexTable.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import type { VxtlDisplayParamsProps } from "#common/tile/VxtlDocumentProps.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { InstancedGraphicParams, RenderGeometry, RenderSystem } from "#frontend/render/RenderSystem.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { formatAnimationBranchId } from "./animationBranchId.ts";
import { createPatternGeometries, createPatternGraphic } from "./areaPatterns.ts";
import { dividePictures } from "./dividePictures.ts";
import { edgeParamsFromVxtl, polylineFromVxtl } from "./edgeParams.ts";
import { loadNamedTextures } from "./loadNamedTextures.ts";
import { toMaterialParams } from "./materialParams.ts";
import type {
  VxtlDocument,
  VxtlGeometryPrimitive,
  VxtlMeshPrimitive,
  VxtlNode,
  VxtlPrimitive,
  VxtlPrimitivesNode,
  VxtlVertexTable,
} from "./VxtlDocument.ts";

export interface VxtlGraphicsOptions {
  readonly document: VxtlDocument;
  readonly system: RenderSystem;
  readonly varnix: VarnixConnection;
  /** The model that the tile shows. */
  readonly modelId: string;
  readonly isCanceled?: () => boolean;
  /** What the tile belongs to; primary graphics when absent. */
  readonly type?: BatchType;
  /** Handed on to the render system with each mesh. */
  readonly tileData?: unknown;
  /** Whether the graphics are made again after the graphics card has lost them. */
  readonly isReloaded?: boolean;
  /** Runs the making of graphics when the page has time for it. At once when absent. */
  readonly schedule?: <T>(makeGraphics: () => T) => Promise<T>;
}

/** What geometries that are made together share. */
export interface VxtlGeometryContext extends Pick<VxtlGraphicsOptions, "system" | "type" | "tileData" | "isReloaded"> {
  readonly textures: ReadonlyMap<string, RenderTexture>;
  /**
   * Filled by `getMaterial` as meshes are made, so it has to be a fresh map for each set of
   * textures.
   */
  readonly materials: Map<VxtlDisplayParamsProps, RenderMaterial | undefined>;
}

/** What the graphics of one tile share. */
export interface VxtlGraphicsContext extends VxtlGraphicsOptions, VxtlGeometryContext {
  /** The geometries of each pattern symbol. */
  readonly patterns: ReadonlyMap<string, readonly RenderGeometry[]>;
}

/** Makes one graphic of all that a tile holds; `undefined` if that is nothing, or the tile is no longer wanted. */
export async function decodeVxtlGraphics(options: VxtlGraphicsOptions): Promise<RenderGraphic | undefined> {
  const textures = await loadNamedTextures(options);
  const makeGraphics = () => {
    // Asked here rather than before loading, because the tile may have been dropped while its
    // textures loaded or while the work waited for its turn.
    if (options.isCanceled?.()) return undefined;
    const context: VxtlGraphicsContext = {
      ...options,
      textures,
      materials: new Map(),
      patterns: createPatternGeometries(options.document.patterns, (primitive) => createGeometry(primitive, context)),
    };
    const graphics = options.document.nodes.flatMap((node) => createNodeGraphics(node, context));
    return joinGraphics(graphics, options.system);
  };
  return options.schedule ? options.schedule(makeGraphics) : makeGraphics();
}

/** Makes the graphics of a node. A group becomes one graphic. */
export function createNodeGraphics(node: VxtlNode, context: VxtlGraphicsContext): RenderGraphic[] {
  // Nodes have no type field; the presence of `groupId` tells a group apart. Groups hold only
  // primitives nodes, so there is no deeper nesting to follow.
  if (!("groupId" in node)) return createPrimitivesNodeGraphics(node, context);
  const graphics = node.nodes.flatMap((child) => createPrimitivesNodeGraphics(child, context));
  if (graphics.length === 0) return [];
  const branch = new GraphicBranch(true);
  branch.groupNodeId = node.groupId;
  return toBranch(branch, graphics, context.system);
}

export function createPrimitivesNodeGraphics(node: VxtlPrimitivesNode, context: VxtlGraphicsContext): RenderGraphic[] {
  const { system } = context;
  const graphics = node.primitives.flatMap((primitive) => createPrimitiveGraphics(primitive, context));
  if (graphics.length === 0) return [];
  // A layer takes precedence: a node with both a layer and an animation node gets no branch.
  if (node.layerId !== undefined) {
    const graphic = joinGraphics(graphics, system);
    return graphic ? [system.createGraphicLayer(graphic, node.layerId)] : [];
  }
  if (node.animationNodeId === undefined) return graphics;
  const branch = new GraphicBranch(true);
  // Without an id of its own, the animation is named after the model and node: model "0x1c" and
  // node 3 give "0x1c_Node_3", while a negative node gives just "0x1c".
  branch.animationId = node.animationId ?? formatAnimationBranchId(context.modelId, node.animationNodeId);
  branch.animationNodeId = node.animationNodeId;
  return toBranch(branch, graphics, system);
}

function createPrimitiveGraphics(
  primitive: VxtlPrimitive,
  context: VxtlGraphicsContext,
): RenderGraphic | readonly RenderGraphic[] {
  const { system } = context;
  if (primitive.type === "pattern") return createPatternGraphic(primitive.params, context) ?? [];
  // Each part that comes out of the division has one texture of its own, which is passed directly
  // because it isn't among the named ones. Each part also keeps its own modifier.
  if (primitive.type === "mesh" && primitive.displayParams.pictures)
    return dividePictures(primitive, context).flatMap(({ primitive: part, texture }) => {
      const create = (origin?: Point3d) =>
        createMeshGeometry(part, toVertexTable(part.vertices), context, origin, texture);
      return system.createGraphicFromGeometry(create, getModifier(part)) ?? [];
    });
  // The render system gets a function instead of a finished geometry, so that the origin about
  // which a primitive turns can be passed in when the geometry is made.
  const create = (origin?: Point3d) => createGeometry(primitive, context, origin);
  return system.createGraphicFromGeometry(create, getModifier(primitive)) ?? [];
}

/** Returns what a primitive has in addition to its geometry, for the render system. */
export function getModifier({ modifier }: VxtlGeometryPrimitive): InstancedGraphicParams | Point3d | undefined {
  // Instances already have the shape that the render system takes and pass through unchanged, as
  // does undefined. Callers can tell a point from instances by its `x`.
  if (modifier?.type !== "viewIndependentOrigin") return modifier;
  const { x, y, z } = modifier.origin;
  return Point3d.create(x, y, z);
}

/** Makes the geometry of a primitive for the graphics card. */
export function createGeometry(
  primitive: VxtlGeometryPrimitive,
  context: VxtlGeometryContext,
  viewIndependentOrigin?: Point3d,
): RenderGeometry | undefined {
  const { system } = context;
  const vertices = toVertexTable(primitive.vertices);
  // Only lines and points use this weight, and only lines the pixel pattern; the edges of a mesh
  // bring their own.
  const { width: weight = 1, linePixels = LinePixels.Solid } = primitive.displayParams;
  switch (primitive.type) {
    case "mesh":
      // Unlike lines and points, a mesh gets its vertices without a copy.
      return createMeshGeometry(primitive, vertices, context, viewIndependentOrigin);
    case "polyline":
      return system.createPolylineGeometry(
        {
          vertices: copyVertices(vertices),
          polyline: polylineFromVxtl(primitive.polyline),
          isPlanar: primitive.isPlanar,
          type: PolylineTypeFlags.Normal,
          weight,
          linePixels: linePixels as LinePixels,
          cumulativeDistances: primitive.cumulativeDistances,
          isReloaded: context.isReloaded,
        },
        viewIndependentOrigin,
      );
    // Only points are left here.
    default:
      return system.createPointStringGeometry(
        { vertices: copyVertices(vertices), indices: new VertexIndices(primitive.indices), weight },
        viewIndependentOrigin,
      );
  }
}

function createMeshGeometry(
  primitive: VxtlMeshPrimitive,
  vertices: VertexTable,
  context: VxtlGeometryContext,
  viewIndependentOrigin?: Point3d,
  pictures?: RenderTexture,
): RenderGeometry | undefined {
  const { displayParams, edges } = primitive;
  const { textureMapping } = displayParams;
  // Pictures win over the mapped texture. A name that isn't in the map leaves the mesh untextured
  // instead of failing.
  const texture = pictures ?? (textureMapping && context.textures.get(textureMapping.name));
  // In a volume classifier every mesh becomes a classifier surface, whatever surface type its
  // primitive states.
  const isVolume = context.type === BatchType.VolumeClassifier;
  return context.system.createMeshGeometry(
    {
      vertices,
      surface: {
        type: isVolume ? SurfaceType.VolumeClassifier : primitive.surfaceType,
        indices: primitive.indices instanceof Uint8Array ? new VertexIndices(primitive.indices) : primitive.indices,
        cells: primitive.cells,
        isClosed: primitive.isClosed,
        fillFlags: displayParams.fillFlags ?? 0,
        hasBakedLighting: displayParams.ignoreLighting === true,
        textureMapping: texture && {
          texture,
          alwaysDisplayed: pictures !== undefined || textureMapping?.alwaysDisplayed === true,
        },
        material: getMaterial(displayParams, context),
      },
      edges: edges && edgeParamsFromVxtl(edges),
      isPlanar: primitive.isPlanar,
      auxChannels: primitive.auxChannels,
      tileData: context.tileData,
      isReloaded: context.isReloaded,
    },
    viewIndependentOrigin,
  );
}

function getMaterial(displayParams: VxtlDisplayParamsProps, context: VxtlGeometryContext): RenderMaterial | undefined {
  const { material } = displayParams;
  if (!material) return undefined;
  // The key is the record itself, not its content: primitives that refer to the same display
  // params share a material, while equal but separate records each get one.
  let known = context.materials.get(displayParams);
  if (!known) {
    known = context.system.createRenderMaterial(toMaterialParams(material, context.textures));
    context.materials.set(displayParams, known);
  }
  return known;
}

function toVertexTable(vertices: VxtlVertexTable): VertexTable {
  const { uniformColor } = vertices;
  // Compared with undefined because 0 is a colour too and must not be lost. The spread copies only
  // the record; the vertex data stays shared.
  return { ...vertices, uniformColor: uniformColor === undefined ? undefined : ColorDef.fromJSON(uniformColor) };
}

/** Lines and points keep their vertices, which lie among the bytes of the whole tile: a copy lets go of those. */
function copyVertices(vertices: VertexTable): VertexTable {
  // `slice` copies just the stretch that the view covers: 400 bytes out of a tile of 2 MB end up
  // in a buffer of 400 bytes, and the large one can be freed once nothing else refers to it.
  return { ...vertices, data: vertices.data.slice() };
}

/**
 * A single graphic is returned as it is, without a list around it; an empty array gives undefined.
 */
function joinGraphics(graphics: RenderGraphic[], system: RenderSystem): RenderGraphic | undefined {
  return graphics.length > 1 ? system.createGraphicList(graphics) : graphics[0];
}

function toBranch(branch: GraphicBranch, graphics: readonly RenderGraphic[], system: RenderSystem): RenderGraphic[] {
  for (const graphic of graphics) branch.add(graphic);
  // The identity leaves the graphics where they are; the branch is there for the ids that the
  // caller has set on it beforehand.
  const graphic = system.createBranch(branch, Transform.createIdentity());
  return graphic ? [graphic] : [];
}
