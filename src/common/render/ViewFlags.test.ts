/*
 * Checks that view flags survive JSON, that copying and overriding treat missing values
 * differently, and that each render mode adjusts the flags for edges and transparency.
 */
import { describe, expect, test } from "vitest";
import { RenderMode, ViewFlags } from "./ViewFlags.ts";

describe("ViewFlags", () => {
  test("every flag goes through JSON and back, defaults are left out", () => {
    expect(new ViewFlags().toJSON()).toEqual({});
    const { renderMode, ...flags } = new ViewFlags();
    // With every value unlike its default, `toJSON` can leave nothing out, and a key with a wrong
    // sign or name would show.
    const opposite = new ViewFlags({
      renderMode: RenderMode.Wireframe,
      ...Object.fromEntries(Object.entries(flags).map(([name, value]) => [name, !value])),
    });
    expect(ViewFlags.fromJSON(opposite.toJSON())).toEqual(opposite);
    expect(opposite.toFullyDefinedJSON()).toEqual(opposite.toJSON());
    expect(ViewFlags.fromJSON(new ViewFlags({ renderMode }).toFullyDefinedJSON())).toEqual(new ViewFlags());
  });

  test("lighting is on while one kind of light is", () => {
    // The missing `noSolarLight` counts as a light that is on, and one is enough.
    expect(ViewFlags.fromJSON({ noCameraLights: true, noSourceLights: true }).lighting).toBe(true);
    expect(ViewFlags.fromJSON({ noSolarLight: true }).lighting).toBe(true);
    expect(ViewFlags.fromJSON({ noCameraLights: true, noSourceLights: true, noSolarLight: true }).lighting).toBe(false);
    expect(new ViewFlags({ lighting: false }).toFullyDefinedJSON()).toMatchObject({ noSolarLight: true });
  });

  test("missing values reset in a copy, and change nothing in an override", () => {
    const flags = new ViewFlags({ grid: true, fill: false });
    const changes = { grid: undefined, fill: false };
    // `grid` is present but `undefined`, so it replaces true in the copy and then falls back to
    // its default, false.
    expect(flags.copy(changes)).toEqual(new ViewFlags({ fill: false }));
    // Neither member counts as a change, so the same object comes back, not an equal one.
    expect(flags.override(changes)).toBe(flags);
    expect(Object.keys(changes)).toEqual(["grid", "fill"]);
  });

  // The last column holds what `normalize` changes in the given flags; an empty one means that
  // they stay as they are.
  test.each([
    [RenderMode.Wireframe, { visibleEdges: false, hiddenEdges: true }, { hiddenEdges: false }],
    [RenderMode.SmoothShade, { visibleEdges: false, hiddenEdges: true }, { hiddenEdges: false }],
    [RenderMode.SmoothShade, { visibleEdges: true, hiddenEdges: true }, {}],
    [RenderMode.HiddenLine, { transparency: true }, { visibleEdges: true, transparency: false }],
    [RenderMode.SolidFill, { visibleEdges: true, transparency: false }, {}],
  ])("normalizes mode %i with %o", (renderMode, given, changes) => {
    const flags = new ViewFlags({ renderMode, ...given });
    expect(flags.normalize()).toEqual(flags.copy(changes));
  });
});
