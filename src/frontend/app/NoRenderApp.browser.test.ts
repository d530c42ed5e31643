/*
 * Runs the app in a real page without WebGL, either by choice through `NoRenderApp` or because a
 * mocked `getContext` returns null. The tests follow what still has to work then: frames, tools,
 * message boxes and the report of a failure. They share the one `VarnixApp` of the module, so each
 * must leave it stopped for the next `startup`, which throws while an app is running.
 */
import { afterEach, expect, test, vi } from "vitest";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { NullTarget } from "#frontend/render/NullTarget.ts";
import { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { NoRenderApp } from "./NoRenderApp.ts";
import { VarnixApp } from "./VarnixApp.ts";

afterEach(() => {
  vi.restoreAllMocks();
  // Returned so that the runner waits for it. It does nothing after a test that never started the
  // app.
  return VarnixApp.shutdown();
});

test("an app without pictures has viewports and tools, but never asks for WebGL", async () => {
  // Both spies come before `startup`, so that they also see what happens while the app starts.
  const getContext = vi.spyOn(HTMLCanvasElement.prototype, "getContext");
  const failures = vi.spyOn(UnexpectedErrors, "handle");
  await NoRenderApp.startup();
  const parent = document.createElement("div");
  Object.assign(parent.style, { width: "40px", height: "20px" });
  document.body.append(parent);
  const model = BlankConnection.create({ name: "test", projectExtents: { low: [0, 0, 0], high: [9, 9, 9] } });
  const view = SpatialViewState.createBlank(model, { x: 0, y: 0, z: 0 }, { x: 9, y: 9, z: 9 }, Matrix3d.identity);
  const viewport = ScreenViewport.create(parent, view);
  let frames = 0;
  viewport.onRender.addListener(() => frames++);
  VarnixApp.viewManager.addViewport(viewport);
  // The second round shows that a view can be invalidated again after it has had its first frame.
  for (const wanted of [1, 2]) {
    viewport.invalidateScene();
    await vi.waitUntil(() => frames >= wanted);
  }
  expect(viewport.target).toBeInstanceOf(NullTarget);
  const { viewManager, toolAdmin } = VarnixApp;
  viewManager.clearSelectedView();
  await viewManager.setSelectedView();
  expect(toolAdmin.activeTool).toBeDefined();
  // Contexts of type "2d" are left out, as they need no WebGL.
  expect(getContext.mock.calls.filter(([type]) => type !== "2d")).toEqual([]);
  expect(failures).not.toHaveBeenCalled();
  VarnixApp.viewManager.dropViewport(viewport);
  parent.remove();
});

test("a pass that fails is told to people, and no other one runs until the app is started again", async () => {
  await NoRenderApp.startup();
  const { viewManager } = VarnixApp;
  // Works although the app has started, because each pass looks up `renderLoop` on the view
  // manager when it calls it. The error then goes through the event loop's `onFailure` to
  // `ToolAdmin.exceptionHandler`, which opens the dialog.
  const failing = vi.spyOn(viewManager, "renderLoop").mockImplementation(() => {
    throw new Error("The view is <b>broken</b>");
  });
  VarnixApp.startEventLoop();
  await vi.waitUntil(() => document.querySelector("dialog"));
  // The tags show up in the text only if the message was inserted as text and not parsed as
  // markup.
  expect(document.querySelector("dialog")?.textContent).toContain("The view is <b>broken</b>");
  VarnixApp.requestNextAnimation();
  await new Promise(requestAnimationFrame);
  expect(failing).toHaveBeenCalledTimes(1);
  document.querySelector<HTMLElement>("dialog button")?.click();
  await vi.waitUntil(() => !document.querySelector("dialog"));
  // This is the same spy, and it keeps its one earlier call, so a count above 1 means that a new
  // pass has run.
  const running = failing.mockImplementation(() => {});
  VarnixApp.startEventLoop();
  await vi.waitUntil(() => running.mock.calls.length > 1);
});

test("people answer a question with a button, or leave things as they are", async () => {
  await NoRenderApp.startup();
  const ask = () =>
    VarnixApp.notifications.openMessageBox(MessageBoxType.YesNoCancel, "Really?", MessageBoxIconType.Question);
  // The promise is kept and not awaited here, since it settles only once the dialog is answered
  // below.
  const answers = [ask()];
  document.querySelector<HTMLElement>("dialog button:last-of-type")?.click();
  answers.push(ask());
  document.querySelector<HTMLDialogElement>("dialog:last-of-type")?.close();
  expect(await Promise.all(answers)).toEqual([MessageBoxValue.Yes, MessageBoxValue.Cancel]);
});

test("the app says how well a machine can draw, also one that can't", () => {
  const report = VarnixApp.queryRenderCompatibility();
  // Tests draw with a program in place of a graphics card: a major performance caveat.
  expect(report).toMatchObject({ status: 2, missingRequiredFeatures: [], renderer: expect.stringMatching(/./) });
  // No app runs in this test, so the report is made without the options of a render system.
  vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockReturnValue(null);
  expect(VarnixApp.queryRenderCompatibility().status).toBe(4);
});

test("without WebGL the app starts all the same, and tells people in a few words what is missing", async () => {
  vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockReturnValue(null);
  // Not `NoRenderApp`, which passes a `NullRenderSystem` and so never tries WebGL. Here
  // `System.create` throws, and `startup` keeps the message and goes on with a `NullRenderSystem`.
  await VarnixApp.startup();
  expect(VarnixApp.renderSystemFailure).toBe("Failed to obtain WebGL context");
});
