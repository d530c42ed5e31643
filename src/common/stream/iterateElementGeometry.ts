import type { ElementGeometryDataEntry } from "#common/element/GeometryStreamProps.ts";
import { GeometryParams } from "#common/symbology/GeometryParams.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { ElementGeometry } from "./ElementGeometry.ts";
import { IteratorEntry } from "./GeometryStreamIterator.ts";
import { TextString } from "./TextString.ts";

/**
 * Walks over geometry that is stored as entries, as `GeometryStreamIterator` does over a JSON stream. Bodies of solid
 * modellers are left out, and pictures that no texture element has.
 * @param onDamaged called for entries that can't be read, which are left out then; without it, the first of them throws
 */
export function* iterateElementGeometry(
  entries: readonly ElementGeometryDataEntry[],
  appearance: GeometryParams | Id64String,
  localToWorld?: Transform,
  onDamaged?: (error: unknown) => void,
): Generator<IteratorEntry> {
  let params = typeof appearance === "string" ? new GeometryParams(appearance) : appearance;
  let localRange: Range3d | undefined;
  const readEntry = (entry: ElementGeometryDataEntry): IteratorEntry | undefined => {
    if (ElementGeometry.isAppearanceEntry(entry)) {
      // Pieces that were handed out keep how they look.
      params = params.clone();
      ElementGeometry.updateGeometryParams(entry, params);
      return undefined;
    }
    const range = ElementGeometry.toSubGraphicRange(entry);
    if (range) {
      localRange = range;
      return undefined;
    }
    const piece = new IteratorEntry(params, localToWorld);
    if (localRange) piece.localRange = localRange;
    localRange = undefined;
    return readPrimitive(entry, piece) ? piece : undefined;
  };
  for (const entry of entries) {
    let piece: IteratorEntry | undefined;
    try {
      piece = readEntry(entry);
    } catch (error) {
      if (!onDamaged) throw error;
      onDamaged(error);
    }
    if (piece) yield piece;
  }
}

function readPrimitive(entry: ElementGeometryDataEntry, piece: IteratorEntry): boolean {
  const toLocal = Transform.createIdentity();
  const part = ElementGeometry.toGeometryPart(entry, toLocal);
  const text = ElementGeometry.toTextString(entry);
  const image = ElementGeometry.toImage(entry);
  const geometry = ElementGeometry.toGeometryQuery(entry);
  if (part !== undefined) piece.setPartReference(part, toLocal.isIdentity ? undefined : toLocal);
  else if (text) piece.setTextString(new TextString(text));
  else if (image) piece.setImage(image);
  else if (geometry) piece.setGeometryQuery(geometry);
  return part !== undefined || text !== undefined || image !== undefined || geometry !== undefined;
}
