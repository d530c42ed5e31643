/*
 * Grows one box over the wanted elements while a search hands it stored boxes one by one. The box
 * found so far also serves as a filter: whatever lies within it can't change the result and is
 * turned away before its id is looked up.
 */
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { Uint32Set } from "#core/ids/Uint32Set.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { CancelToken } from "#native/threads/CancelToken.ts";
import { searchBoxes } from "./searchBoxes.ts";

/** Returns the box around elements in space; a null range if there are none. */
export function findRange(connection: SqliteConnection, ids: CompressedId64Set, token: CancelToken): Range3dProps {
  const range = Range3d.createNull();
  // Both are the range's own points, which extendXYZ changes in place, so the check below sees the
  // latest bounds. In a null range low exceeds high, so the first box counts as larger.
  const { low, high } = range;
  const wanted = new Uint32Set(new CompactIdSet(ids));
  searchBoxes(
    connection,
    (x0, y0, z0, x1, y1, z1, idLower, idUpper) => {
      // Most lie within what was found before.
      const isLarger = x0 < low.x || y0 < low.y || z0 < low.z || x1 > high.x || y1 > high.y || z1 > high.z;
      if (!isLarger) return "outside";
      if (idLower === 0 && idUpper === 0) return "crossing";
      if (wanted.has(idLower, idUpper)) {
        range.extendXYZ(x0, y0, z0);
        range.extendXYZ(x1, y1, z1);
      }
      return "outside";
    },
    () => token.isCanceled,
  );
  return range.toJSON();
}
