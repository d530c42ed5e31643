import type { ElementGeometryDataEntry, GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { ElementGeometry } from "#common/stream/ElementGeometry.ts";
import { ElementGeometryOpcode } from "#common/stream/ElementGeometryOpcode.ts";
import { GeometryStreamBuilder } from "#common/stream/GeometryStreamBuilder.ts";
import { GeometryParams } from "#common/symbology/GeometryParams.ts";
import { Id64 } from "#core/ids/Id64.ts";
import type { StoredFacets } from "#geometry/serialization/CGFBReader.ts";
import { CorvaneGeometryFlatBuffer } from "#geometry/serialization/CorvaneGeometryFlatBuffer.ts";

/**
 * Takes large meshes out of geometry that is stored as entries, as `takeLargeMeshes` does; the others become a stream.
 * @param minSize the bytes that a mesh has at least to be taken
 * @returns `undefined` for entries without such meshes, or with more next to them than geometry and how it looks
 */
export function divideEntries(
  entries: readonly ElementGeometryDataEntry[],
  minSize: number,
): { readonly stream: GeometryStreamProps; readonly meshes: readonly StoredFacets[] } | undefined {
  const isLarge = ({ opcode, data }: ElementGeometryDataEntry) =>
    opcode === ElementGeometryOpcode.Polyface && data.length >= minSize;
  if (!entries.some(isLarge)) return undefined;
  const builder = new GeometryStreamBuilder();
  const meshes: StoredFacets[] = [];
  const params = new GeometryParams(Id64.invalid);
  let hasNewParams = false;
  for (const entry of entries) {
    if (entry.opcode === ElementGeometryOpcode.SubGraphicRange) continue;
    if (ElementGeometry.isAppearanceEntry(entry)) {
      ElementGeometry.updateGeometryParams(entry, params);
      hasNewParams = true;
      continue;
    }
    if (hasNewParams) builder.appendGeometryParamsChange(params);
    hasNewParams = false;
    const mesh = isLarge(entry) ? CorvaneGeometryFlatBuffer.bytesToFacets(entry.data) : undefined;
    if (mesh) {
      builder.geometryStream.push({ largeMesh: meshes.push(mesh) - 1 });
      continue;
    }
    const geometry = ElementGeometry.toGeometryQuery(entry);
    if (!geometry || !builder.appendGeometry(geometry)) return undefined;
  }
  return { stream: builder.geometryStream, meshes };
}
