import type { ElementProps } from "#common/element/ElementProps.ts";
import type { ModelProps } from "#common/element/ModelProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { QvfDb } from "#native/QvfDb.ts";

/** An element as a row, as the classes above the file hand it down. */
export function elementRow(
  classFullName: string,
  codeValue: string | undefined,
  members: Readonly<Record<string, unknown>> = {},
): ElementProps {
  const code = { codeSpec: { id: "0x1" }, codeScope: { id: "0x1" }, codeValue };
  return { classFullName, model: "0x1", ...code, ...members } as unknown as ElementProps;
}

/** A physical model and a category for what goes into it. */
export function insertBuilding(db: QvfDb): { readonly model: Id64String; readonly category: Id64String } {
  const partition = db.elements.insert(
    elementRow("FundoCore:PhysicalPartition", "Building", { parent: { id: "0x1" } }),
  );
  const modeledElement = { id: partition };
  const model = db.models.insert({ classFullName: "FundoCore:PhysicalModel", modeledElement } satisfies ModelProps);
  return { model, category: db.elements.insert(elementRow("FundoCore:SpatialCategory", "Walls")) };
}
