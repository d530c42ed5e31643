/*
 * Turns the surfaces and bodies of one element into bytes: a generator walks the element's
 * primitives, places each in the world, makes facets of it and hands the meshes to
 * `writeElementMeshes`.
 */
import type { ElementMeshesRequest } from "#common/rpc/model/ElementMeshesRequest.ts";
import { writeElementMeshes } from "#common/tile/writeElementMeshes.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { facetGeometry } from "./facetGeometry.ts";
import { readWholePrimitives, walkElement } from "./walkElement.ts";

/** The facets of an element's surfaces and bodies in the world's coordinates, as `readElementMeshes` reads them. */
export function meshElement(connection: SqliteConnection, request: ElementMeshesRequest): Uint8Array {
  return writeElementMeshes(createMeshes(connection, request));
}

/**
 * Runs only as its meshes are asked for, so the connection must stay open until the last one is
 * taken.
 */
function* createMeshes(
  connection: SqliteConnection,
  { element, angleTolerance = 10 }: ElementMeshesRequest,
): Generator<IndexedPolyface> {
  for (const { primitive, toWorld } of walkElement(connection, element, (id) => readWholePrimitives(connection, id))) {
    // Primitives of other types become `undefined` here and give no mesh.
    const geometry = primitive.type === "geometryQuery" ? primitive.geometry.cloneTransformed(toWorld) : undefined;
    // Curves that bound a region still get facets; single curves and open chains have no surface
    // to cover.
    const isLine =
      geometry instanceof CurvePrimitive || (geometry instanceof CurveCollection && !geometry.isAnyRegion());
    const mesh = geometry && !isLine ? facetGeometry(geometry, angleTolerance) : undefined;
    if (mesh && mesh.facetCount > 0) yield mesh;
  }
}
