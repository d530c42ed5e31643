import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { MapLayerSourceStatus } from "#frontend/maps/imagery/MapLayerSource.ts";
import { MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import { NotificationManager, type NotifyMessageDetails } from "#frontend/services/NotificationManager.ts";
import { ParseAndRunResult } from "#frontend/tools/ToolRegistry.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { inspectTools } from "./inspect/inspectTools.ts";
import { layerTools } from "./layers/layerTools.ts";

const model = "0x1c";
const tools = [...layerTools, ...inspectTools];
let messages: string[] = [];
let copied = "";
let viewport: ScreenViewport;
let close: () => Promise<void>;

class Notifications extends NotificationManager {
  override outputMessage({ briefMessage, detailedMessage }: NotifyMessageDetails): void {
    messages.push([briefMessage, detailedMessage].filter(Boolean).join(" "));
  }

  override async openMessageBox(_type: unknown, message: HTMLElement | string): Promise<MessageBoxValue> {
    messages.push(typeof message === "string" ? message : message.textContent);
    return MessageBoxValue.Ok;
  }
}

beforeAll(async () => {
  const notifications = new Notifications(new EmptyLocalization());
  ({ viewport, close } = await showBoxes({ "0x21": [0, 0, 0], "0x22": [20, 0, 0] }, { notifications }));
  for (const tool of tools) VarnixApp.tools.register(tool, "FrontendDevTools");
  vi.spyOn(navigator.clipboard, "writeText").mockImplementation(async (text) => {
    copied = text;
  });
  const answer = { status: MapLayerSourceStatus.Valid, subLayers: [{ name: "roads", id: 1, visible: true }] };
  vi.spyOn(VarnixApp.mapLayerFormatRegistry, "validateSource").mockResolvedValue(answer);
});
afterAll(() => close());
beforeEach(() => {
  messages = [];
});

async function run(keyin: string): Promise<boolean> {
  return (await VarnixApp.tools.parseAndRun(keyin)) === ParseAndRunResult.Success;
}

describe("toggled twice, the picture is the same", () => {
  test.each([
    ["ToggleFrustumSnapshot", true],
    ["ToggleSelectedViewFrustum", false],
    ["ToggleShadowFrustum", false],
    ["ToggleProjectExtents", true],
    ["ToggleTileRequestDecoration", false],
    ["ToggleTileTreeBoundsDecoration", true],
    ["ViewDefinitionDecorationTool", false],
    ["ToggleToolTips", false],
    ["ToggleDPIForLOD", false],
    ["ToggleReadPixels", true],
    ["ToggleNormalMaps", false],
    ["ToggleTerrain", false],
    ["SetBuildingDisplay", false],
  ])("%s", async (toolId, isSeen) => {
    const read = async () => {
      await viewport.waitForSceneCompletion();
      return viewport.readImageToCanvas().toDataURL();
    };
    const before = await read();
    expect(await run(toolId)).toBe(true);
    expect((await read()) !== before).toBe(isSeen);
    await run(toolId);
    expect((await read()) === before).toBe(true);
  });
});

describe("models", () => {
  const getAppearance = () => viewport.displayStyle.settings.getModelAppearanceOverride(model)?.toJSON();

  test.each([
    ["SetModelTransparencyTool 0.5", { transparency: 0.5 }],
    ["SetModelTransparencyTool 0.7 Roofs", undefined],
    ["SetModelTransparencyTool much", undefined],
    ["SetModelLineWeightTool 3", { transparency: 0.5, weight: 3 }],
    ["SetModelLineCodeTool 8", undefined],
    ["SetModelLineCodeTool 7", { transparency: 0.5, weight: 3, linePixels: LinePixels.Code7 }],
    ["SetModelLineCodeTool -1", undefined],
    ["ClearModelAppearanceOverrides", "cleared"],
    ["SetModelLocateTool off", { nonLocatable: true }],
    ["SetModelLocateTool perhaps", undefined],
    ["SetModelEmphasizedTool 1", { nonLocatable: true, emphasized: true }],
    ["SetModelLocateTool on", { emphasized: true }],
    ["SetModelColorTool 255 0 9", { emphasized: true, rgb: { r: 255, g: 0, b: 9 } }],
  ])("%s", async (keyin, expected) => {
    const before = getAppearance();
    expect(await run(keyin)).toBe(expected !== undefined);
    expect(getAppearance()).toEqual(expected === "cleared" ? undefined : (expected ?? before));
    expect(messages).toHaveLength(typeof expected === "object" ? 1 : 0);
  });
});

test("reality models are attached, changed, copied and detached by their places", async () => {
  const { contextRealityModels } = viewport.displayStyle.settings;
  const getTransparencies = () => contextRealityModels.models.map((one) => one.appearanceOverrides?.transparency);
  expect(await run('AttachRealityModelTool "{""name"":""a""}"')).toBe(false);
  await expect(run("AttachRealityModelTool {")).rejects.toThrow("JSON");
  for (const name of ["a", "b"]) await run(`AttachRealityModelTool "{""name"":""${name}"",""tilesetUrl"":""u""}"`);
  await run(`AttachRealityModelTool "{""tilesetUrl"":""https://me:secret@a.test/t.json?sig=secret""}"`);
  expect(messages.at(-1)).toBe("Reality Model https://a.test/t.json attached");
  await run("ViewportDetachRealityModel 2");
  expect(await run("AttachOrreryAssetTool x")).toBe(false);
  await run("SetRealityModelTransparencyTool 0.5");
  await run("SetRealityModelTransparencyTool 0.25 1");
  await run("SetRealityModelTransparencyTool 0.75 2");
  expect(getTransparencies()).toEqual([0.5, 0.25]);
  expect(await run("ClearRealityModelAppearanceOverrides 2")).toBe(false);
  await run("ClearRealityModelAppearanceOverrides 0");
  expect(getTransparencies()).toEqual([undefined, 0.25]);
  await run("SaveRealityModelTool");
  expect(JSON.parse(copied)).toMatchObject({ name: "b", appearanceOverrides: { transparency: 0.25 } });
  expect(await run("ViewportDetachRealityModel 2")).toBe(false);
  await run("ViewportDetachRealityModel 0");
  expect(contextRealityModels.models.map(({ name }) => name)).toEqual(["b"]);
  await run("ViewportDetachRealityModel");
  expect(contextRealityModels.models).toEqual([]);
});

test("map layers are attached with their passwords, changed, and detached", async () => {
  const { displayStyle } = viewport;
  const getLayers = () => displayStyle.getMapLayers(false) as readonly ImageMapLayerSettings[];
  const getNames = () => getLayers().map(({ name }) => name);
  await run("AttachWmsMapLayerTool https://a.test/wms?request=GetMap");
  await vi.waitUntil(() => getLayers().length === 1);
  await run("AttachWmtsMapLayerTool https://b.test Roads me secret");
  await vi.waitUntil(() => getLayers().length === 2);
  expect(getNames()).toEqual(["https://a.test/wms", "Roads"]);
  expect(getLayers()[1]).toMatchObject({ formatId: "WMTS", userName: "me", password: "secret" });
  expect(JSON.stringify([messages, displayStyle.toJSON()])).not.toContain("secret");

  const top = () => getLayers()[1];
  for (const keyin of ["SetMapLayerTransparency 0.5 1", "SetMapLayerTransparency 1.5 1"]) await run(keyin);
  for (const keyin of ["SetMapLayerVisibility toggle 1", "SetMapSubLayerVisibility Off 1"]) await run(keyin);
  expect([top().transparency, top().visible, top().subLayers[0].visible]).toEqual([0.5, false, false]);
  await run("ReorderMapLayers");
  expect(getNames()).toEqual(["Roads", "https://a.test/wms"]);
  expect(await run("SetMapBaseTransparencyTool 1.5")).toBe(false);
  expect(await run("DetachMapLayersTool")).toBe(true);
  expect(getLayers()).toEqual([]);
});

test("priorities of sub-categories come and go, and leave the rest of an override", async () => {
  const { displayStyle } = viewport;
  const getOverrides = () => ["0x11", "0x12"].map((id) => displayStyle.getSubCategoryOverride(id)?.toJSON());
  await run("OverrideSubCategoryPriority 0x11,0x12");
  expect(getOverrides()).toEqual([undefined, undefined]);
  displayStyle.setSubCategoryVisible("0x11", false);
  await run("OverrideSubCategoryPriority 0x11,0x12 5");
  expect(getOverrides()).toEqual([{ invisible: true, priority: 5 }, { priority: 5 }]);
  await run("OverrideSubCategoryPriority 0x11,0x12");
  expect(getOverrides()).toEqual([{ invisible: true }, undefined]);
  displayStyle.dropSubCategoryOverride("0x11");
});

test("a copied view comes back", async () => {
  await run("SaveView q=1");
  const [quoted, { view }] = [copied, viewport];
  await run("SaveView");
  expect(quoted).toBe(`"${copied.replaceAll('"', '""')}"`);
  expect(await run(`ApplyView ${quoted}`)).toBe(true);
  expect(viewport.view).not.toBe(view);
  expect(viewport.view.toProps()).toEqual(JSON.parse(copied));
  messages = [];
  await run('ApplyView "{""viewDefinitionProps"":{""classFullName"":""A:B""}}"');
  expect(messages).toEqual(["Class not found"]);
});

test("a frozen view frustum goes with the view", async () => {
  const { decorators } = VarnixApp.viewManager;
  const before = decorators.length;
  await run("ToggleFrustumSnapshot preload background");
  await run("ToggleFrustumSnapshot on");
  expect(decorators.length).toBe(before + 1);
  viewport.changeView(viewport.view.clone());
  expect(decorators.length).toBe(before);
});

test("the time that tiles take is told once", async () => {
  await run("MeasureTileLoadTime");
  await vi.waitUntil(() => messages.length > 1, { timeout: 60_000 });
  await viewport.waitForSceneCompletion();
  expect(messages).toEqual(["Tile loading timer started.", expect.stringMatching(/^Tiles loaded in \d+\.\d{4} sec/)]);
});

test("no key-in throws without a view, nor with one", async () => {
  const usualArgs: Readonly<Record<string, string>> = {
    AttachRealityModelTool: '"{""tilesetUrl"":""u""}"',
    SetModelColorTool: "1 2 3",
    SetRealityModelColorTool: "1 2 3",
    SelectElementsById: "0x21",
  };
  const { Success, FailedToRun } = ParseAndRunResult;
  for (const view of [undefined, viewport]) {
    if (view) await VarnixApp.viewManager.setSelectedView(view);
    else VarnixApp.viewManager.clearSelectedView();
    for (const { toolId, minArgs } of tools) {
      const result = VarnixApp.tools.parseAndRun(`${toolId} ${minArgs > 0 ? (usualArgs[toolId] ?? "1") : ""}`);
      expect([Success, FailedToRun], toolId).toContain(await result);
    }
  }
});
