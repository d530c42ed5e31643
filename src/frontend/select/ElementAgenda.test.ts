/*
 * Checks how an agenda's groups, their sources and the hilited elements change together, on a
 * blank connection made anew for each test so that no selection carries over.
 */
import { beforeEach, expect, test } from "vitest";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { ElementAgenda, ModifyElementSource } from "./ElementAgenda.ts";

let varnix: VarnixConnection;
let agenda: ElementAgenda;
beforeEach(() => {
  varnix = BlankConnection.create({ name: "agenda", projectExtents: { low: [0, 0, 0], high: [1, 1, 1] } });
  agenda = new ElementAgenda(varnix);
});

const getHilited = () => varnix.hilited.elements.toId64Array().toSorted();

test("groups stay right when elements go, and what is selected keeps standing out", () => {
  varnix.selectionSet.add("0x2");
  expect(agenda.add(["0x1", "0x2"])).toBe(true);
  agenda.setSource(ModifyElementSource.Selected);
  expect(agenda.add(["0x2"]), "nothing new").toBe(false);
  agenda.add(["0x3", "0x4"]);
  expect(agenda.invert(["0x1", "0x2", "0x5"])).toBe(true);
  expect(agenda.elements).toEqual(["0x3", "0x4", "0x5"]);
  // The first group lost both its elements and is gone. The second slid from 2 to 0, and "0x5"
  // forms a new one at 2.
  expect(agenda.groupMarks.map(({ start }) => start)).toEqual([0, 2]);
  expect(getHilited()).toEqual(["0x2", "0x3", "0x4", "0x5"]);
  agenda.popGroup();
  // `Selected` went with the first group; the one left never had a source set.
  expect(agenda.getSource()).toBe(ModifyElementSource.Unknown);
  expect(getHilited()).toEqual(["0x2", "0x3", "0x4"]);
  expect(agenda.invert([])).toBe(false);
});
