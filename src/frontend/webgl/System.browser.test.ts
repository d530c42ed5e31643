import { describe, expect, test } from "vitest";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { TestScene } from "./TestScene.ts";

const red = { id: "0x21", low: [0, 0, 0], high: [4, 1, 4], color: ColorDef.red } as const;

describe("System", () => {
  test("compiles every variant of every program", () => {
    using scene = new TestScene();
    expect(scene.system.compileAllShaders()).toBe(true);
  });

  test("draws a box, and frees all that it made for it", () => {
    const scene = new TestScene();
    scene.showPlainColors();
    scene.lookFromFront({ x: -1, y: -1, z: -1 }, { x: 9, y: 5, z: 7 });
    scene.show(scene.createBoxes([red]));
    expect(scene.getColor(30, 50)).toEqual([255, 0, 0, 255]);
    expect(scene.getColor(80, 50)).toEqual([255, 255, 255, 255]);
    expect(scene.getPixel(30, 50)).toMatchObject({ feature: { elementId: "0x21" }, modelId: "0x1" });
    expect(scene.disposeAndCount()).toBe(0);
  });
});
