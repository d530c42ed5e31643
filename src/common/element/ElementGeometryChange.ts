import { DbOpcode } from "#core/database/DbOpcode.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { ElementGeometryChangesProps } from "./ModelGeometryChangesProps.ts";

/** An element whose geometry has changed, with its new box; without one when it was deleted. */
export interface ElementGeometryChange {
  readonly type: DbOpcode;
  readonly id: Id64String;
  readonly range?: Range3d;
}

export const ElementGeometryChange = {
  /** Inserted elements first, then updated and deleted ones. */
  *iterator({ inserted, updated, deleted }: ElementGeometryChangesProps): Generator<ElementGeometryChange> {
    for (const [type, changes] of [
      [DbOpcode.Insert, inserted],
      [DbOpcode.Update, updated],
    ] as const) {
      let position = 0;
      for (const id of CompressedId64Set.iterable(changes?.ids ?? ""))
        yield { type, id, range: Range3d.fromJSON(changes?.ranges.at(position++)) };
    }
    for (const id of CompressedId64Set.iterable(deleted ?? "")) yield { type: DbOpcode.Delete, id };
  },

  /** The changes as an iterable that can be read more than once. */
  iterable: (changes: ElementGeometryChangesProps): Iterable<ElementGeometryChange> => ({
    [Symbol.iterator]: () => ElementGeometryChange.iterator(changes),
  }),
} as const;
