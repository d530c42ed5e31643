/*
 * Checks the conversions between the present items and their older form by identity as well as by
 * content. Going back must yield the very object that a conversion started from: `toBe` tests the
 * memory of the converter, and `toMatchObject` the fields. The last two tests cover panel tabs and
 * panel places, which are converted without such a memory.
 */
import { createElement } from "react";
import { expect, test } from "vitest";
import { BadgeType } from "#ui/kit/icons/Badge.tsx";
import { StagePanelLocation } from "#ui/stage/StagePanelLocation.ts";
import {
  AbstractStagePanelLocation,
  type AbstractToolbarItem,
  fromAbstractStagePanelLocation,
  fromAbstractToolbarItem,
  fromAbstractWidget,
  IconHelper,
  toAbstractStagePanelLocation,
  toAbstractToolbarItem,
} from "./abstractItems.ts";
import { isToolbarGroupItem, type ToolbarGroupItem, ToolbarItemUtilities } from "./ToolbarItem.ts";

const lamp = createElement("svg");
const execute = () => {};

test("a group of tools becomes one in the older form, and is the same one when it comes back", () => {
  const child = { id: "lamp", itemPriority: 1, label: "Lamp", icon: lamp, badgeKind: "new", execute } as const;
  const group: ToolbarGroupItem = { id: "lights", itemPriority: 2, label: "Lights", icon: "icon-sun", items: [child] };
  const older = toAbstractToolbarItem(group);
  expect(older).toMatchObject({
    icon: "icon-sun",
    items: [{ id: "lamp", icon: IconHelper.reactIconKey, badgeType: BadgeType.New, execute }],
  });
  expect(fromAbstractToolbarItem(older)).toBe(group);
  // The memory serves the way back. An item that didn't come from the older form is converted anew
  // on each call, so this is a second object.
  expect(toAbstractToolbarItem(group)).not.toBe(older);
});

test("a group in the older form brings its icons, and its tools the groups that they want to stand in", () => {
  // The group and its tool both look up their icon in this one map.
  const internalData = new Map([[IconHelper.reactIconKey, lamp]]);
  const common = { itemPriority: 1, label: "Lamp", icon: IconHelper.reactIconKey, internalData };
  const older: AbstractToolbarItem = {
    ...common,
    id: "lights",
    items: [{ ...common, id: "lamp", execute, parentToolGroupId: "lights" }],
  };
  const item = fromAbstractToolbarItem(older);
  expect(item.icon).toBe(lamp);
  expect(isToolbarGroupItem(item) && item.items[0]).toMatchObject({ icon: lamp, parentGroupItemId: "lights" });
  expect(toAbstractToolbarItem(item)).toBe(older);
});

test("a panel in the older form brings its content", () => {
  const older: AbstractToolbarItem = {
    id: "notes",
    itemPriority: 1,
    isCustom: true,
    panelContentNode: "Due on Monday",
  };
  const item = fromAbstractToolbarItem(older);
  expect(item).toMatchObject({ panelContent: "Due on Monday" });
  expect(ToolbarItemUtilities.isCustomDefinition(older)).toBe(true);
  // The copy is an object that the converter has never seen, so it is really converted instead of
  // being swapped for `older`.
  expect(toAbstractToolbarItem({ ...item })).toMatchObject({ isCustom: true, panelContentNode: "Due on Monday" });
});

test.each([
  ["may float unless it says otherwise", {}, undefined],
  ["doesn't float", { isFloatingStateSupported: false }, false],
  ["floats at its place", { isFloatingStateSupported: true, floatingContainerId: "box" }, { containerId: "box" }],
])("a panel in the older form %s", (_, floating, canFloat) => {
  const getWidgetContent = () => "Due on Monday";
  const widget = fromAbstractWidget({ ...floating, getWidgetContent, allowedPanelTargets: ["right", "top"] });
  const { Right, Top } = StagePanelLocation;
  expect(widget).toMatchObject({ id: "", content: "Due on Monday", allowedPanels: [Right, Top] });
  // `toEqual` passes over properties that are `undefined`, so the last row matches although the
  // position, the size and the two flags are there as keys without a value.
  expect(widget.canFloat).toEqual(canFloat);
});

test("each older place of a panel belongs to one side", () => {
  for (const location of Object.values(StagePanelLocation))
    for (const older of toAbstractStagePanelLocation(location))
      expect(fromAbstractStagePanelLocation(older)).toBe(location);
  // A place that is missing, or listed for two sides, makes the sorted lists differ.
  expect(Object.values(StagePanelLocation).flatMap(toAbstractStagePanelLocation).toSorted()).toEqual(
    Object.values(AbstractStagePanelLocation).toSorted(),
  );
});
