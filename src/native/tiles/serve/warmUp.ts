import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { ModelFonts } from "#native/fonts/ModelFonts.ts";
import { packGeometry } from "#native/geometry/geometryStream.ts";
import { readLargeStream } from "#native/tiles/bodies/LargeMesh.ts";
import { MeshMemory } from "#native/tiles/bodies/MeshMemory.ts";
import { readGeometry } from "#native/tiles/bodies/readGeometry.ts";
import { Appearances } from "#native/tiles/build/Appearances.ts";
import { makeTile } from "#native/tiles/build/makeTile.ts";
import { measureContent } from "#native/tiles/build/measureContent.ts";
import type { TableEncoder } from "#native/tiles/build/TableEncoder.ts";
import { createPlacementMatrix, type TileElement } from "#native/tiles/build/TileElement.ts";

const elementsPerTile = 400;
const tileCount = 6;
/** How many points the large mesh has along each side. */
const groundSize = 75;

/**
 * Makes tiles of made-up elements, one a step. The engine compiles well what has run often: without this, the first tiles
 * of a model take several times as long as the later ones.
 */
export function* warmUp(encoder: TableEncoder): Generator<void> {
  const contents = geometries.map((geometry) => readGeometry([geometry], new ModelFonts()));
  const appearances = new Appearances();
  for (let tile = 0; tile < tileCount; tile++) {
    const elements = Array.from({ length: elementsPerTile }, (_, i): TileElement => {
      const matrix = createPlacementMatrix(i % 20, Math.floor(i / 20), tile % 3, 90 * (i % 2), 0, 45 * (i % 3));
      const placed = { matrix, content: contents[i % contents.length] };
      const id = { lower: i + 1, upper: 0 };
      return { ...placed, id, category: id, range: measureContent(placed, 0.01, () => undefined) };
    });
    makeTile({
      // Smaller than what it shows, so that some elements are cut.
      range: new Range3d(0, 0, 0, 18, 18, 4),
      elements,
      appearances,
      findPart: () => undefined,
      edges: tile % 2 === 0 ? false : { type: "compact", smooth: false },
      is2d: false,
      multiplier: 1,
      leftOutSize: 0,
      emptySubRangeMask: 0,
      coarseness: 1 + (tile % 4) * 4,
      encoder,
    });
    yield;
  }
  readLargeStream({ owner: "", version: 0, store: new MeshMemory(), readBytes: createGround });
}

/** A stream with hilly ground as its only mesh. */
function createGround(): Uint8Array {
  const point: [x: number, y: number, z: number][] = [];
  const pointIndex: number[] = [];
  for (let x = 0; x < groundSize; x++)
    for (let y = 0; y < groundSize; y++) {
      point.push([x, y, Math.sin(x / 9) * Math.cos(y / 7)]);
      if (x === 0 || y === 0) continue;
      const here = point.length;
      const before = here - groundSize;
      pointIndex.push(before - 1, before, here - 1, 0, before, here, here - 1, 0);
    }
  return packGeometry({ geom: [{ indexedMesh: { point, pointIndex } }] }) ?? new Uint8Array();
}

const geometries: GeometryStreamProps = [
  { box: { origin: [0, 0, 0], baseX: 1, baseY: 0.2, topOrigin: [0, 0, 2], capped: true } },
  { cylinder: { start: [0, 0, 0], end: [0, 0, 2], radius: 0.2, capped: true } },
  { torusPipe: { center: [0, 0, 0], majorRadius: 0.5, minorRadius: 0.1, sweepAngle: 90, capped: true } },
  {
    linearSweep: {
      contour: {
        loop: [
          {
            lineString: [
              [0, 0],
              [2, 0],
              [2, 1],
              [1, 1],
              [1, 2],
              [0, 2],
              [0, 0],
            ],
          },
        ],
      },
      capped: true,
      vector: [0, 0, 0.3],
    },
  },
];
