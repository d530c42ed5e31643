/*
 * Draws one and the same element twice, first without and then within a selection context, and
 * checks what a click does to the storage.
 */
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { Selectables } from "#features/presentation/selection/Selectables.ts";
import { createStorage } from "#features/presentation/selection/SelectionStorage.ts";
import { UnifiedSelectionStorageContext } from "#features/presentation/selection/UnifiedSelectionContext.tsx";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { InstanceKeyValueRenderer } from "./InstanceKeyValueRenderer.tsx";

test("the name of an instance is a link that selects it, where there is a selection", async () => {
  const key = { className: "Plant.Wall", id: "0x1" };
  const record = new PropertyRecord(
    { valueFormat: PropertyValueFormat.Primitive, value: key, displayValue: "Wall 1" },
    { name: "Parent", displayLabel: "Parent", typename: "navigation" },
  );
  // The storage keeps selections by this key. Without it the renderer would draw plain text even
  // where there is a storage.
  record.varnixKey = "Plant";
  const storage = createStorage();
  // The highlighter puts the text in a mark, which gives the click a role to find.
  const link = new InstanceKeyValueRenderer().render(record, { textHighlighter: (text) => <mark>{text}</mark> });
  const screen = await render(link);
  await expect.element(screen.getByText("Wall 1")).toBeVisible();
  // Nothing around the element offers a selection yet, so the name is plain text.
  expect(document.querySelector("a")).toBeNull();
  await screen.rerender(<UnifiedSelectionStorageContext value={{ storage }}>{link}</UnifiedSelectionStorageContext>);
  await screen.getByRole("mark").click();
  expect(Selectables.has(storage.getSelection({ varnixKey: "Plant" }), key)).toBe(true);
});
