import { Feature } from "#common/render/Feature.ts";
import { FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { FillFlags } from "#common/render/FillFlags.ts";
import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { TextureMapping, TextureMappingParams } from "#common/render/TextureMapping.ts";
import type { EdgeTable } from "#common/render/table/EdgeParams.ts";
import { buildEdgeTable } from "#common/render/table/edgeTable.ts";
import { SurfaceType } from "#common/render/table/MeshParams.ts";
import { PolylineTypeFlags } from "#common/render/table/PolylineParams.ts";
import { tessellatePolylines } from "#common/render/table/tessellatePolylines.ts";
import { VertexIndices } from "#common/render/table/VertexIndices.ts";
import type { VertexTable } from "#common/render/table/VertexTable.ts";
import { RenderMode, ViewFlags } from "#common/render/ViewFlags.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { createEmptyRenderPlan } from "#frontend/render/RenderPlan.ts";
import { Scene } from "#frontend/render/Scene.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { SceneCompositor } from "./frame/SceneCompositor.ts";
import { FrameBuffer } from "./gl/FrameBuffer.ts";
import { AttachmentTexture, ImageArray, texelFormats } from "./gl/TextureHandle.ts";
import { Texture } from "./graphics/Texture.ts";
import { OffScreenTarget } from "./OffScreenTarget.ts";
import type { System } from "./System.ts";

const whitePixel = { data: new Uint8Array(4).fill(255), width: 1, height: 1 };
const elementId: Id64String = "0x1";

/** "wall": a surface with the picture of its material; "sign": one that is nothing but a picture; "edges": a body with them. */
export type RehearsedThing = "surface" | "body" | "line" | "wall" | "sign" | "edges";
/** "pick": people point at it, and it is found; "flash": it stands out. */
export type RehearsedUse = "see" | "pick" | "flash";

/**
 * Draws a frame with some of the things that most models consist of, too small to be seen. Drivers finish a program only when
 * it first draws, which takes some 30 ms without a graphics card: better while nobody waits for a picture.
 */
export function rehearseFrame(system: System, things: readonly RehearsedThing[], use: RehearsedUse = "see"): void {
  const { gl } = system.context;
  const target = new RehearsalTarget(system);
  const scene = new Scene();
  const graphics = things.map((thing) => {
    const graphic = createThing(system, thing);
    return graphic && use !== "see" ? createElement(system, graphic) : graphic;
  });
  scene.foreground.push(...graphics.filter((graphic) => graphic !== undefined));
  target.changeScene(scene);
  const visibleEdges = things.includes("edges");
  const viewFlags = new ViewFlags({ renderMode: RenderMode.SmoothShade, lighting: true, visibleEdges });
  target.changeRenderPlan({ ...createEmptyRenderPlan(), viewFlags });
  // As the first frame of a view does.
  if (system.isSoftware) target.antialiasSamples = 1;
  target.drawFrame();
  if (use === "pick") target.pick();
  if (use === "flash") target.flash(elementId);
  // Drivers wait for more to draw, unless somebody asks when all is done.
  gl.deleteSync(gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0));
  gl.flush();
  target.dispose();
  for (const graphic of scene.foreground) graphic.dispose();
}

/** Also copies its picture as views do. Not to the canvas: where that is shown next, the page would wait for it. */
class RehearsalTarget extends OffScreenTarget {
  private readonly texture: AttachmentTexture;
  private readonly copy: FrameBuffer;

  constructor(system: System) {
    super(system, new ViewRect(0, 0, 1, 1));
    this.texture = new AttachmentTexture(system.context, 1, 1, texelFormats.rgba8);
    this.copy = new FrameBuffer(system.context, [this.texture]);
    // Now, as the page would wait for all that is drawn before.
    this.copy.bind();
  }

  pick(): void {
    this.preparePicks();
  }

  flash(id: Id64String): void {
    this.setFlashed(id, 1);
    this.drawFrame();
  }

  protected override present(compositor: SceneCompositor): void {
    compositor.drawToCanvas(this.copy);
  }

  override dispose(): void {
    super.dispose();
    this.copy.dispose();
    this.texture.dispose();
  }
}

function createThing(system: System, thing: RehearsedThing): RenderGraphic | undefined {
  if (thing === "line") return createLine(system);
  if (thing === "wall") return createWall(system);
  if (thing === "sign") return createSign(system);
  const edges = thing === "edges" ? buildEdgeTable({ segments: [0, 1] }, system.maxTextureSize) : undefined;
  return createTriangle(system, thing !== "surface", edges);
}

function createElement(system: System, graphic: RenderGraphic): RenderGraphic {
  const features = new FeatureTable(1);
  features.insert(new Feature(elementId));
  return system.createBatch(graphic, PackedFeatureTable.pack(features), Range3d.createNull());
}

function createTriangle(system: System, isClosed: boolean, edgeTable?: EdgeTable): RenderGraphic | undefined {
  const indices = VertexIndices.fromArray([0, 1, 2]);
  const surface = { type: SurfaceType.Lit, indices, isClosed, fillFlags: FillFlags.None, hasBakedLighting: false };
  const edges = edgeTable && { weight: 1, linePixels: LinePixels.Solid, indexed: edgeTable };
  return system.createMesh({ vertices: createVertices(), surface, edges, isPlanar: false });
}

function createWall(system: System): RenderGraphic | undefined {
  const params = new TextureMappingParams({ worldMapping: true });
  const material = system.createRenderMaterial({ textureMapping: new TextureMapping(createPicture(system), params) });
  const indices = VertexIndices.fromArray([0, 1, 2]);
  const surface = { type: SurfaceType.Lit, indices, material, fillFlags: FillFlags.None, hasBakedLighting: false };
  return system.createMesh({ vertices: createVertices(), surface, isPlanar: false });
}

function createSign(system: System): RenderGraphic | undefined {
  const image = new ImageArray(system.context, 1, 1, true, 1);
  image.add(whitePixel);
  const texture = new Texture(image, { transparency: TextureTransparency.Opaque, hasOwner: false });
  const indices = VertexIndices.fromArray([0, 1, 2]);
  const surface = {
    type: SurfaceType.Textured,
    indices,
    textureMapping: { texture, alwaysDisplayed: true },
    fillFlags: FillFlags.Always,
    hasBakedLighting: false,
  };
  const zero = { x: 0, y: 0 };
  const uvParams = { origin: zero, scale: zero };
  // The same texels, with a layer in place of a colour.
  const vertices = { ...createVertices(), numRgbaPerVertex: 5, width: 15, data: new Uint8Array(60) };
  const looks = { uvParams, hasLayers: true, uniformColor: ColorDef.white };
  return system.createMesh({ vertices: { ...vertices, ...looks }, surface, isPlanar: false });
}

function createPicture(system: System): RenderTexture {
  return system.createTexture({ image: { source: whitePixel, transparency: TextureTransparency.Opaque } });
}

function createLine(system: System): RenderGraphic | undefined {
  const polyline = tessellatePolylines([[0, 1]], 1);
  const look = { type: PolylineTypeFlags.Normal, weight: 1, linePixels: LinePixels.Solid };
  return polyline && system.createPolyline({ vertices: createVertices(), polyline, isPlanar: false, ...look });
}

/** Three in one place, in the form that tiles have. */
function createVertices(): VertexTable {
  const origin = { x: 0, y: 0, z: 0 };
  const [numVertices, numRgbaPerVertex] = [3, 4];
  // One colour lies behind them.
  const width = numVertices * numRgbaPerVertex + 1;
  return {
    data: new Uint8Array(4 * width),
    width,
    height: 1,
    numVertices,
    numRgbaPerVertex,
    qParams: { origin, scale: origin },
    hasTranslucency: false,
    featureIndexType: FeatureIndexType.Empty,
  };
}
