import type { ElementGeometryDataEntry } from "#common/element/GeometryStreamProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { FlatTable } from "#geometry/serialization/FlatTable.ts";
import { EGFBAccessors as tables } from "./EGFBAccessors.ts";
import { ElementGeometryOpcode as Opcode } from "./ElementGeometryOpcode.ts";

/** Finds the counterparts in another model of what geometry refers to. */
export interface GeometryReferences {
  findElement(id: Id64String): Id64String;
  findFont(id: number): number;
}

/** The slots of ids of elements, by what an entry holds. */
const idSlots: ReadonlyMap<number, readonly number[]> = new Map([
  [Opcode.PartReference, [tables.GeometryPart.slotOf("geomPartId")]],
  [Opcode.BasicSymbology, [tables.BasicSymbology.slotOf("subCategoryId"), tables.BasicSymbology.slotOf("lineStyleId")]],
  [Opcode.Pattern, [tables.AreaPattern.slotOf("symbolId")]],
  [Opcode.Material, [tables.Material.slotOf("materialId")]],
  [Opcode.Image, [tables.Image.slotOf("textureId")]],
]);

/** The entry as it has to be in another model. What else is in its bytes stays, also what only other versions know. */
export function remapEntry(entry: ElementGeometryDataEntry, references: GeometryReferences): ElementGeometryDataEntry {
  const slots = idSlots.get(entry.opcode);
  if (!slots && entry.opcode !== Opcode.TextString) return entry;
  const data = entry.data.slice();
  const view = new DataView(data.buffer);
  const root = FlatTable.getRoot(entry.data);
  for (const slot of slots ?? []) {
    const position = root.getPosition(slot);
    if (position === undefined) continue;
    const id = view.getBigUint64(position, true);
    if (id !== 0n) view.setBigUint64(position, BigInt(references.findElement(`0x${id.toString(16)}`)), true);
  }
  const style = entry.opcode === Opcode.TextString ? root.getTable(tables.TextString.slotOf("style")) : undefined;
  const position = style?.getPosition(tables.TextStyle.slotOf("fontId"));
  if (position !== undefined) view.setUint32(position, references.findFont(view.getUint32(position, true)), true);
  return { opcode: entry.opcode, data };
}
