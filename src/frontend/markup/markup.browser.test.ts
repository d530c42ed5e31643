/*
 * Tests markup in a real browser: mouse and key events go to the page, and what is then drawn,
 * selected, saved or loaded is compared. The tests share one viewport of 400 by 200 pixels, so
 * each ends the markup it starts or checks that it has ended. The helpers build on `send`, which
 * waits for the tool admin after each event. The points are both page and drawing coordinates as
 * long as the view lies at the page's corner and isn't scaled.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Markup } from "./Markup.ts";
import { MarkupApp } from "./MarkupApp.ts";
import { createMarkupFile, loadDrawing, readMarkupFile } from "./markupFile.ts";

type Point = readonly [number, number];

let viewport: ScreenViewport;
let close: () => Promise<void>;
let markup: Markup;

beforeAll(async () => {
  ({ viewport, close } = await showBoxes({ "0x21": [0, 0, 0] }));
  // The default tool becomes active some time after the view opens, and later tests expect to come
  // back to it.
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select", { timeout: 20_000 });
});
afterAll(() => close());

const getMarkup = (): Markup => {
  if (MarkupApp.markup) return MarkupApp.markup;
  throw new Error("No view is being marked up");
};

/**
 * Sends an event to whatever lies on top at the point, as a browser does, so a handle or text
 * field there gets it instead of the shape below. Waiting for `processEvent` keeps the steps of a
 * test in order.
 */
async function send(type: string, [clientX, clientY]: Point, init: MouseEventInit = {}): Promise<void> {
  const target = document.elementFromPoint(clientX, clientY);
  const event = { bubbles: true, cancelable: true, clientX, clientY, ...init };
  // Handles use events of the pointer itself.
  const pointerTypes: Record<string, string> = { mousedown: "pointerdown", mousemove: "pointermove" };
  if (type in pointerTypes) target?.dispatchEvent(new PointerEvent(pointerTypes[type], event));
  target?.dispatchEvent(new MouseEvent(type, event));
  await VarnixApp.toolAdmin.processEvent();
}

/**
 * Moves there first, as a real mouse would. `buttons: 1` means that the main button is down, so
 * the release goes without it.
 */
async function click(point: Point, init?: MouseEventInit): Promise<void> {
  await send("mousemove", point, init);
  await send("mousedown", point, { ...init, buttons: 1 });
  await send("mouseup", point, init);
}

async function drag([x, y]: Point, end: Point, init?: MouseEventInit): Promise<void> {
  await send("mousemove", [x, y], init);
  await send("mousedown", [x, y], { ...init, buttons: 1 });
  // Shorter presses are clicks.
  await new Promise((resolve) => setTimeout(resolve, 80));
  // Goes by way of the middle: from 40, 60 to 60, 70 the moves are to 50, 65 and 60, 70.
  for (const part of [0.5, 1])
    await send("mousemove", [x + part * (end[0] - x), y + part * (end[1] - y)], { ...init, buttons: 1 });
  await send("mouseup", end, init);
}

async function draw(toolId: string, ...points: Point[]): Promise<void> {
  await VarnixApp.tools.run(toolId);
  for (const point of points) await click(point);
}

const press = async (key: string, init: KeyboardEventInit = {}) => {
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...init }));
  await VarnixApp.toolAdmin.processEvent();
};

/** What is drawn, each element with the middle of its box, as people see it. */
const getDrawing = () =>
  [...getMarkup().svgMarkup.children].map((element) => {
    // The box on the page includes transforms, so a shape that was moved counts where people see
    // it, whatever its attributes say. Rounding keeps fractions of a pixel out of the comparison.
    const { left, right, top, bottom } = element.getBoundingClientRect();
    return `${element.localName} ${Math.round((left + right) / 2)} ${Math.round((top + bottom) / 2)}`;
  });

describe("with a view that is marked up", () => {
  beforeEach(async () => {
    await MarkupApp.start(viewport);
    markup = getMarkup();
  });
  afterEach(() => MarkupApp.stop());

  // Each row has a tool, the points to click and the attributes to expect; `undefined` stands for
  // no shape at all. The circle's second point is 3 to the right and 4 down, which makes the
  // radius 5. The second rectangle has no width, so neither a shape nor a step to undo may remain.
  test.each<[string, Point[], Record<string, string> | undefined]>([
    [
      "Line",
      [
        [10, 10],
        [40, 30],
      ],
      { x1: "10", y1: "10", x2: "40", y2: "30", fill: "none" },
    ],
    [
      "Rectangle",
      [
        [50, 50],
        [44, 70],
      ],
      { x: "44", y: "50", width: "6", height: "20" },
    ],
    [
      "Rectangle",
      [
        [50, 50],
        [50, 90],
      ],
      undefined,
    ],
    [
      "Circle",
      [
        [50, 50],
        [53, 54],
      ],
      { cx: "50", cy: "50", r: "5" },
    ],
    [
      "Ellipse",
      [
        [50, 50],
        [70, 90],
      ],
      { cx: "60", cy: "70", rx: "10", ry: "20" },
    ],
  ])("%s from %j", async (tool, points, expected) => {
    await draw(`Markup.${tool}`, ...points);
    const [shape] = markup.svgMarkup.children;
    // Reads just the attributes that the row names, so the shape may have others.
    const attributes = Object.keys(expected ?? {}).map((name) => [name, shape?.getAttribute(name)]);
    expect(shape && Object.fromEntries(attributes)).toEqual(expected);
    expect(markup.undo.isUndoPossible).toBe(expected !== undefined);
  });

  test("elements are moved, copied, selected, grouped and deleted, and each step comes back", async () => {
    // Begins with the empty drawing and gets one entry per step. Undo and redo are checked against
    // these entries below, so whatever makes a history step has to go through `step`.
    const states: string[][] = [getDrawing()];
    const step = async (act: () => Promise<void>) => {
      await act();
      states.push(getDrawing());
    };
    await step(() => draw("Markup.Rectangle", [40, 40], [80, 80]));
    await step(() => draw("Markup.Line", [100, 40], [140, 80]));
    await VarnixApp.toolAdmin.startDefaultTool();
    // Shapes have no fill, so the press is on the left edge. The middle moves from 60, 60 to 80,
    // 70, and the edge to x 60, where the next drag takes hold. With Shift that one leaves the
    // rectangle and puts a copy 50 lower, directly after it in the drawing.
    await step(() => drag([40, 60], [60, 70]));
    await step(() => drag([60, 70], [60, 120], { shiftKey: true }));
    expect(states.at(-1)).toEqual(["rect 80 70", "rect 80 120", "line 120 60"]);
    // To the right only what lies inside.
    await drag([20, 20], [200, 110]);
    // The rectangle reaches down to 90 and the line to 80. The copy spans 100 to 140 and crosses
    // the frame's lower edge at 110, so it isn't selected.
    expect(markup.selected.elements.size).toBe(2);
    // Ctrl takes a selected element out of the selection, and the same click puts it back, so that
    // the group gets both.
    await click([60, 70], { ctrlKey: true });
    expect([...markup.selected.elements].map(({ localName }) => localName)).toEqual(["line"]);
    await click([60, 70], { ctrlKey: true });
    await step(() => press("g", { ctrlKey: true }));
    expect(states.at(-1)?.map((text) => text.split(" ")[0])).toEqual(["rect", "g"]);
    await step(() => press("B", { altKey: true, shiftKey: true }));
    await step(() => press("u", { ctrlKey: true }));
    // What was in the group is still selected after it is dissolved, so both parts go and only the
    // copy stays.
    await step(() => press("Delete"));
    expect(states.at(-1)).toEqual(["rect 80 120"]);
    // Compares before it undoes, from the last state back to the empty drawing. The last press
    // finds nothing to undo and must change nothing, which the next loop's first comparison shows.
    for (const state of states.toReversed()) {
      expect(getDrawing()).toEqual(state);
      await press("z", { ctrlKey: true });
    }
    // Goes forward again, with both shortcuts for redo in turn: Ctrl+Shift+Z at even positions,
    // Ctrl+Y at odd ones.
    for (const [index, state] of states.entries()) {
      expect(getDrawing()).toEqual(state);
      await (index % 2 ? press("y", { ctrlKey: true }) : press("Z", { ctrlKey: true, shiftKey: true }));
    }
    // Leaves one step that could be done again. Without it the check below would prove nothing.
    await press("z", { ctrlKey: true });
    await draw("Markup.Line", [200, 40], [240, 80]);
    expect(markup.undo.isRedoPossible, "a new step ends what could be done again").toBe(false);
  });

  // The ellipse has its middle at 120, 100. The handle starts above it, so a drag to the right of
  // the middle is a quarter turn clockwise, which is positive because y points down; to the left
  // it is negative.
  test.each([
    ["right", 200, 90],
    ["left", 40, -90],
  ])("a handle turns an ellipse to the %s", async (_, x, degrees) => {
    await draw("Markup.Ellipse", [100, 80], [140, 120]);
    await VarnixApp.toolAdmin.startDefaultTool();
    // The leftmost point of the outline. Selecting the ellipse brings up its handles.
    await click([100, 100]);
    // Three times the size of a handle above the top edge.
    await drag([120, 80 - 3 * MarkupApp.props.handles.size], [x, 100]);
    // The first column of the matrix shows where the x axis points: for a quarter turn `a` is 0
    // and `b` is 1, which gives 90.
    const { a, b } = new DOMMatrix(markup.svgMarkup.children[0].getAttribute("transform") ?? "");
    expect((Math.atan2(b, a) * 180) / Math.PI).toBeCloseTo(degrees);
  });

  test("a handle moves the end of a line that was moved", async () => {
    await draw("Markup.Line", [40, 40], [80, 80]);
    await VarnixApp.toolAdmin.startDefaultTool();
    // The line now runs from 60, 40 to 100, 80. Its end then goes to 160, 40, so the middle is at
    // 110, 40. A handle that ignored the earlier move would put it elsewhere.
    await drag([60, 60], [80, 60]);
    await drag([100, 80], [160, 40]);
    expect(getDrawing()).toEqual(["line 110 40"]);
  });

  test("a text is typed where it stands", async () => {
    await draw("Markup.Text.Place", [50, 50]);
    const field = markup.markupDiv.querySelector("textarea");
    expect(field).toBe(document.activeElement);
    if (field) field.value = "Two\nlines";
    // A click beside the field ends the typing, and each typed line becomes a `tspan`.
    await click([300, 150]);
    expect([...markup.svgMarkup.querySelectorAll("tspan")].map(({ textContent }) => textContent)).toEqual([
      "Two",
      "lines",
    ]);
    expect(VarnixApp.toolAdmin.activeTool?.toolId).toBe(MarkupApp.markupSelectToolId);
  });

  test("a long text stays in the picture, and the view in its place", async () => {
    const long = "This wall is too thin for its height, see the letter of the structural engineer";
    // Close to the lower right corner, so the text has to break into lines and move to fit.
    await draw("Markup.Text.Place", [300, 180]);
    // Replaces the selected text as typing does and fires `input`, on which the field moves back
    // into the picture. Setting `value` would fire nothing.
    document.execCommand("insertText", false, long);
    await click([10, 10]);
    const text = markup.svgMarkup.querySelector("text");
    const lines = Array.from(text?.children ?? [], ({ textContent }) => textContent);
    // Joined by spaces the lines give the whole text again, so they break between words and lose
    // none.
    expect([lines.length > 1, lines.join(" ")]).toEqual([true, long]);
    const [box, view] = [text, viewport.vpDiv].map((element) => element?.getBoundingClientRect() ?? new DOMRect());
    // Browsers scroll to show a focused field, which must not shift the view.
    expect([view.left, view.top]).toEqual([0, 0]);
    expect(box.right).toBeLessThanOrEqual(view.right);
    expect(box.bottom).toBeLessThanOrEqual(view.bottom);

    // It is typed on as one line.
    await VarnixApp.tools.run("Markup.Text.Edit", text);
    expect(markup.markupDiv.querySelector("textarea")?.value).toBe(long);
  });
});

test("a view stands still until markup ends, and the result goes on elsewhere", async () => {
  // Two starts at once must end in a single markup layer.
  await Promise.all([MarkupApp.start(viewport), MarkupApp.start(viewport)]);
  expect(viewport.vpDiv.querySelectorAll(".markup")).toHaveLength(1);
  // The width is fixed in pixels while markup lasts, and goes back to 100% when it stops.
  expect(viewport.vpDiv.style.width).toBe("400px");
  await VarnixApp.tools.run("View.Pan", viewport);
  expect(VarnixApp.toolAdmin.viewTool).toBeUndefined();
  await draw("Markup.Line", [10, 10], [40, 30]);
  await send("mousemove", [50, 50]);
  const data = await MarkupApp.stop();
  expect(viewport.vpDiv.style.width).toBe("100%");
  expect(VarnixApp.toolAdmin.activeTool?.toolId).toBe("Select");
  // Asks for some length after the prefix, so that an empty picture doesn't pass.
  expect(data.image).toMatch(/^data:image\/png;base64,.{100}/);

  const text = await createMarkupFile(data);
  expect(text, "where Inkscape finds the picture").toContain(' xlink:href="data:');
  const file = readMarkupFile(text);
  expect(file).toMatchObject({ rect: { width: 400, height: 200 }, image: data.image });
  // The largest size with these proportions.
  await MarkupApp.start(viewport, { ...file, rect: { width: 400, height: 400 } });
  const { left, width, height } = viewport.vpDiv.getBoundingClientRect();
  expect([left, width, height]).toEqual([100, 200, 200]);
  expect(getMarkup().svgMarkup.querySelector("line")?.getAttribute("x2")).toBe("40");
  await MarkupApp.stop();
});

test("nothing of a file runs or loads anything", async () => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20" onload="alert(1)">
    <script>alert(1)</script><foreignObject><img src="x" onerror="alert(1)"/></foreignObject>
    <image href="https://example.com/a.png"/><a href="javascript:alert(1)"><rect width="9" height="9"/></a>
    <line x2="9" fill="url(https://example.com/b.svg#c)" onclick="alert(1)" style="fill:red"/></svg>`;
  await MarkupApp.start(viewport, readMarkupFile(svg));
  const { svgMarkup, image } = getMarkup();
  // The address on the web isn't a picture within the file, so it doesn't count as one.
  expect(image).toBeUndefined();
  expect(svgMarkup.innerHTML).not.toMatch(/alert|example|script|style/);
  // The line itself stays: only the attributes that don't belong are taken from it.
  expect(svgMarkup.querySelector("line")?.getAttribute("x2")).toBe("9");
  await MarkupApp.stop();
  expect(() => readMarkupFile("a text")).toThrow("no drawing");
});

test("a drawing that another program has changed keeps its picture, lines and colours, and what was added", () => {
  // `loadDrawing` tests just how the address begins, so very short data will do.
  const image = "data:image/png;base64,iVBORw0KGgo=";
  const drawing = loadDrawing(`<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">
    <image xlink:href="${image}"/>
    <g class="markup-drawing" id="g1"><path style="fill:none;stroke:#ff0000;stroke-width:2" d="M 1,2 9,9"/></g>
    <text id="text1" style="text-anchor:middle"><tspan>new</tspan></text></svg>`);
  expect(drawing.image).toBe(image);
  // The layer has no transform, so its path is lifted out of it, and the text beside it follows in
  // document order.
  const [path, text] = drawing.elements;
  expect([text.textContent, text.getAttribute("text-anchor")]).toEqual(["new", "middle"]);
  const looks = ["d", "fill", "stroke", "stroke-width"].map((name) => path.getAttribute(name));
  // Styles become attributes in the form in which the browser returns them, so the colour reads
  // `rgb(255, 0, 0)`. `d` was an attribute already and stays as written.
  expect(looks).toEqual(["M 1,2 9,9", "none", "rgb(255, 0, 0)", "2"]);
});

test("a view that closes takes its drawing along", async () => {
  const { viewManager, toolAdmin } = VarnixApp;
  const failures: unknown[] = [];
  // Collects errors reported while the view closes and returns, for the check at the end.
  const stopListening = UnexpectedErrors.addTelemetry((error) => failures.push(error));
  await MarkupApp.start(viewport);
  viewManager.dropViewport(viewport, false);
  // Dropping the viewport isn't awaited, so the test waits until no tool is active before it looks
  // at what is left.
  await vi.waitUntil(() => toolAdmin.activeTool === undefined, { timeout: 10_000 });
  expect([MarkupApp.markup, toolAdmin.markupView, toolAdmin.defaultToolId]).toEqual([undefined, undefined, "Select"]);
  // The next test needs the shared viewport again.
  viewManager.addViewport(viewport);
  await vi.waitUntil(() => toolAdmin.activeTool?.toolId === "Select", { timeout: 10_000 });
  stopListening();
  expect(failures).toEqual([]);
});

test("the view is free again when its drawing can't be opened, and when its result can't be read", async () => {
  // Without an `svg` element the drawing can't be loaded. The failed start must leave no markup
  // behind, or the start below wouldn't begin afresh.
  await expect(MarkupApp.start(viewport, { rect: { width: 4, height: 2 }, svg: "<p>" })).rejects.toThrow("no drawing");
  expect(MarkupApp.markup).toBeUndefined();
  await MarkupApp.start(viewport);
  const reading = vi.spyOn(viewport, "readImageToCanvas").mockImplementation(() => {
    throw new Error("The graphics card is gone");
  });
  // The error reaches the caller, yet the view gets its width back and the tool admin lets go of
  // it.
  await expect(MarkupApp.stop()).rejects.toThrow("gone");
  reading.mockRestore();
  expect(viewport.vpDiv.style.width).toBe("100%");
  expect(VarnixApp.toolAdmin.markupView).toBeUndefined();
});
