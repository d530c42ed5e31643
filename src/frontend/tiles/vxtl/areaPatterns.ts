/*
 * Draws area patterns by instancing. The geometry of each symbol is made once and kept by name;
 * each pattern then looks up its symbol and repeats that geometry with one set of instances built
 * from its offsets. The map must therefore be filled before a pattern is drawn, and a name it
 * lacks yields no graphic.
 */
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { InstancedGraphicParams, RenderGeometry } from "#frontend/render/RenderSystem.ts";
import type { VxtlGraphicsContext } from "./decodeVxtlGraphics.ts";
import type { VxtlGeometryPrimitive, VxtlPatternParams } from "./VxtlDocument.ts";

/** Makes the geometry of each pattern symbol, which all patterns of the tile share. */
export function createPatternGeometries(
  patterns: ReadonlyMap<string, readonly VxtlGeometryPrimitive[]>,
  createGeometry: (primitive: VxtlGeometryPrimitive) => RenderGeometry | undefined,
): Map<string, RenderGeometry[]> {
  const geometries = new Map<string, RenderGeometry[]>();
  for (const [name, primitives] of patterns) {
    // Primitives for which no geometry comes back are dropped, so a symbol may end up with an
    // empty list.
    const ofSymbol = primitives.map(createGeometry).filter((geometry) => geometry !== undefined);
    geometries.set(name, ofSymbol);
  }
  return geometries;
}

/** Draws the symbol of an area pattern at each of its offsets. */
export function createPatternGraphic(
  params: VxtlPatternParams,
  { system, patterns }: VxtlGraphicsContext,
): RenderGraphic | undefined {
  const instances = createInstances(params);
  const graphics: RenderGraphic[] = [];
  for (const geometry of patterns.get(params.symbolName) ?? []) {
    const graphic = geometry.isInstanceable ? system.createRenderGraphic(geometry, instances) : undefined;
    if (graphic) graphics.push(graphic);
  }
  return graphics.length > 1 ? system.createGraphicList(graphics) : graphics[0];
}

/**
 * An offset runs in the symbol's own plane, so it goes through the matrix before the origin is
 * added. With the row [2, 0, 0, 5], the offset (3, 4) gives 5 + 2 * 3 + 0 * 4 = 11.
 */
function createInstances({ xyOffsets, transform, featureIndex }: VxtlPatternParams): InstancedGraphicParams {
  const count = xyOffsets.length >> 1;
  const transforms = new Float32Array(count * 12);
  const rows = transform ?? identityRows;
  for (let i = 0, to = 0; i < count; i++) {
    const x = xyOffsets[2 * i];
    const y = xyOffsets[2 * i + 1];
    for (const [a, b, c, origin] of rows) {
      transforms[to++] = a;
      transforms[to++] = b;
      transforms[to++] = c;
      transforms[to++] = origin + a * x + b * y;
    }
  }
  const featureIds = new Uint8Array(count * 3);
  const feature = featureIndex ?? 0;
  // Three bytes an instance, lowest first; the array keeps only the low 8 bits of what is stored.
  // Feature 300 becomes 44, 1, 0.
  for (let i = 0; i < featureIds.length; i += 3) {
    featureIds[i] = feature;
    featureIds[i + 1] = feature >> 8;
    featureIds[i + 2] = feature >> 16;
  }
  return { count, transforms, transformCenter: { x: 0, y: 0, z: 0 }, featureIds };
}

const identityRows = [
  [1, 0, 0, 0],
  [0, 1, 0, 0],
  [0, 0, 1, 0],
];
