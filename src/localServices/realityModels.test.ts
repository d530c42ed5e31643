/*
 * Attaches point clouds, tilesets and buildings to the view of a running host, and checks what is
 * drawn by reading pixels back as points in the world. The code in `tools` runs in the page, and
 * `run` puts it before the code of a test. All tests share one host and one view, so what one
 * attaches is still there for the next, until the third test detaches it. The last one needs a
 * host in which nobody has signed in yet, so a test that signs in must not come before it.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { HostFolder } from "#testing/HostFolder.ts";
import { HostUnderTest } from "#testing/HostUnderTest.ts";
import { signInAsLocalUser } from "#testing/PersonalBrowser.ts";
import { neighbours } from "./maps/createTilesetRoutes.ts";

// Runs in the page: the view looks along the axes of the world, without a camera.
const tools = `
  const { viewManager } = _exposedForE2eTest.VarnixApp;
  const viewport = viewManager.selectedView;
  const { view } = viewport;
  const models = [...view.modelSelector.models];
  const look = async (rows, { low, high }) => {
    const range = view.varnix.projectExtents.clone();
    Object.assign(range.low, low);
    Object.assign(range.high, high);
    const rotation = view.getRotation().constructor.createRowValues(...rows);
    if (view.isCameraOn) view.turnCameraOff();
    view.setRotation(rotation);
    viewport.synchWithView();
    viewport.zoomToVolume(range, { animateFrustumChange: false });
    await viewport.waitForSceneCompletion();
  };
  const readAll = (read) => {
    const found = [];
    viewport.readPixels({ receiver: (pixels) => {
      const { width, height } = viewport.viewRect;
      for (let y = 20; y < height - 20; y += 7) for (let x = 20; x < width - 20; x += 7) found.push(read(pixels, x, y));
    } });
    return found;
  };
`;

const folder = new HostFolder();
let host: HostUnderTest;
beforeAll(async () => {
  // Built first, since the host that starts next is to run the current code.
  HostUnderTest.build();
  host = await HostUnderTest.start({ folder, env: { BROWSER: "true", LUMARO_E2E_SERVICES: "1" } });
  await host.openSample();
  // `tools` reads the selected view in its first lines, so `run` would fail before there is one.
  await vi.waitUntil(() => host.page.evaluate("!!_exposedForE2eTest.VarnixApp.viewManager.selectedView"));
});
afterAll(async () => {
  // The folder goes last, after the host has exited, because a running host may still use files in
  // it.
  host[Symbol.dispose]();
  await host.exited;
  folder[Symbol.dispose]();
});

/**
 * `tools` is evaluated anew for each call, so `view` and `models` belong to the view that is
 * selected at that moment. The code stands in an async function: it can await, and what it returns
 * comes back to the test.
 */
const run = (code: string) => host.page.evaluate(`(async () => { ${tools} ${code} })()`);
/**
 * The address of the services is known only in the page, so the id is put together there. An
 * attached model comes last among the states of the display style, where the tests find it with
 * `at(-1)`.
 */
const attach = (path: string, provider: string, format: string) =>
  run(`const id = _rootProcess.initOptions.services.api + "${path}";
    viewport.displayStyle.attachRealityModel({ tilesetUrl: id, name: id,
      rdSourceKey: { provider: "${provider}", format: "${format}", id } });`);

// What the axes of the view are in the world, to look along an axis.
const sides = { z: [1, 0, 0, 0, 1, 0, 0, 0, 1], y: [-1, 0, 0, 0, 0, 1, 0, 1, 0], x: [0, -1, 0, 0, 0, 1, -1, 0, 0] };

// Only heights are compared for the cloud above the sea, but all three axes for the one in feet.
test.each([
  ["in feet", "building-feet.tpc", ["x", "y", "z"]],
  ["with heights above the sea", "building-sea.tpc", ["z"]],
] as const)("a point cloud %s lies on the surfaces that it was measured from", async (_, file, axes) => {
  const path = `/maps/clouds/${file}`;
  // The services make it for the first request. On a busy machine, that takes longer than views wait.
  await run(`await fetch(_rootProcess.initOptions.services.api + "${path}", { method: "HEAD" });`);
  await attach(path, "TarsiBlob", "TPC");
  // The view looks along the axis that is compared, so that a difference in it is one of depth.
  // For "x", the rows in `sides` put the world's -y to the right and z upwards, and `readAll`
  // collects the x of what each sampled pixel shows.
  for (const axis of axes) {
    // Reads the same pixels twice from the same place, first with only the design models and then
    // with only the cloud. Equal indexes therefore mean equal pixels, and a pixel where either
    // shows nothing is dropped. If the design lies at 10.00 and the cloud at 10.03, the difference
    // is 0.03: the same surface by the limit of 0.1, but not near by that of 0.01.
    const differences = (await run(`
      const states = viewport.displayStyle.contextRealityModelStates;
      for (const state of states) state.invisible = true;
      const cloud = states.at(-1);
      const measure = async (showsModels) => {
        viewport.changeModelDisplay(models, showsModels);
        cloud.invisible = showsModels;
        await look(${JSON.stringify(sides[axis])}, { low: { x: 8, y: 2, z: 2 }, high: { x: 30, y: 16, z: 14 } });
        return readAll((pixels, x, y) => viewport.getPixelDataWorldPoint({ pixels, x, y })?.${axis});
      };
      const [design, measured] = [await measure(true), await measure(false)];
      viewport.changeModelDisplay(models, true);
      return measured.flatMap((value, i) => (value === undefined || design[i] === undefined ? [] : [value - design[i]]));
    `)) as number[];
    // Others lie on what wasn't measured, such as pipes, or are seen through gaps between points.
    const onSameSurface = differences.filter((difference) => Math.abs(difference) < 0.1);
    // Keeps the share below from resting on a few pixels that happen to fit.
    expect(onSameSurface.length, axis).toBeGreaterThan(1000);
    // With 1200 points on the same surface and 700 of them near, the share is 0.58, which is
    // enough.
    const near = onSameSurface.filter((difference) => Math.abs(difference) < 0.01);
    // Points at the frames of windows are wider than what they lie on.
    expect(near.length / onSameSurface.length, axis).toBeGreaterThan(0.5);
  }
});

test("the houses of a tileset are picked one by one, also those of a nested one that is turned and moved", async () => {
  // Comes after the clouds of the earlier tests, which are still attached. The code below
  // therefore hides all states but the last.
  await attach("/maps/tileset/tileset.json", "TilesetUrl", "ThreeDTile");
  // Looks down from above and sorts the points of all sampled pixels by the name in the tooltip of
  // their house. For each name it returns the least and greatest x, the least and greatest y, and
  // the greatest z. It also returns a pixel of the school, moved by the corner of the canvas,
  // because a click counts from the corner of the page while pixels count from that of the view.
  // The design models are shown again before it returns.
  const found = await run(`
    viewport.changeModelDisplay(models, false);
    const states = viewport.displayStyle.contextRealityModelStates;
    const houses = states.at(-1);
    for (const state of states) state.invisible = state !== houses;
    await look([1, 0, 0, 0, 1, 0, 0, 0, 1], { low: { x: -50, y: -10, z: 0 }, high: { x: 80, y: 50, z: 20 } });
    const names = {};
    let school;
    const hits = readAll((pixels, x, y) => ({ x, y, id: pixels.getPixel(x, y).feature?.elementId,
      point: viewport.getPixelDataWorldPoint({ pixels, x, y }) }));
    for (const { id, point, x, y } of hits) {
      if (!id || !point) continue;
      const tip = await houses.treeRef.getToolTip({ varnix: view.varnix, sourceId: id });
      const name = tip?.firstChild?.textContent.replace("name: ", "") ?? "";
      if (name === "School") school = { x, y };
      const box = (names[name] ??= { x: [], y: [], z: [] });
      for (const axis of ["x", "y", "z"]) box[axis].push(point[axis]);
    }
    // Tools that measure find them too.
    const { picker, options: known } = _exposedForE2eTest.VarnixApp.locateManager;
    const options = Object.assign(known.clone(), { allowDecorations: false });
    const { point: place } = hits.find(({ id, point }) => id && point);
    const [hit] = picker.doPick(viewport, place, 3, options) > 0 ? picker.getHitList(true).hits : [];
    if (!hit?.modelId) throw new Error("No house can be measured");
    viewport.changeModelDisplay(models, true);
    const { left, top } = viewport.canvas.getBoundingClientRect();
    return { school: [left + school.x, top + school.y],
      boxes: Object.fromEntries(Object.entries(names).map(([name, { x, y, z }]) => [name,
        [Math.min(...x), Math.max(...x), Math.min(...y), Math.max(...y), Math.max(...z)]])) };
  `);
  const { boxes, school } = found as { boxes: Record<string, number[]>; school: [x: number, y: number] };
  // In the order of the boxes from the page: least x, greatest x, least y, greatest y, greatest z.
  const expected: Record<string, number[]> = {
    // The annex touches the east wall, at 37.75 m.
    "Annex south": [37.75, 45.75, 0, 6, 4],
    "Annex north": [37.75, 45.75, 6, 12, 4],
  };
  // The other houses are expected where the data behind the tileset route puts them.
  for (const { low, high, properties } of neighbours)
    expected[String(properties.name)] = [low[0], high[0], low[1], high[1], high[2]];
  // More names than these may be found, but none of these may be missing. Features whose tooltip
  // gives no name are gathered under the empty one.
  expect(Object.keys(boxes).filter((name) => name !== "")).toEqual(expect.arrayContaining(Object.keys(expected)));
  for (const [name, box] of Object.entries(expected)) {
    // Every seventh pixel was read.
    for (const [i, value] of box.entries()) expect(Math.abs(boxes[name][i] - value), `${name} ${i}`).toBeLessThan(2);
    // Stricter than for the edges, with less than 0.05 of difference. The outermost pixel of a
    // house may be skipped, but any pixel on a flat roof gives its height.
    expect(boxes[name][4], name).toBeCloseTo(box[4], 1);
  }
  // What is known of a selected house stands where it does for elements.
  await host.page.clickAt(...school);
  const readPage = async () => String(await host.page.evaluate("document.body.innerText"));
  // Name, year and the count of selected elements may stand on different lines, which the `s` flag
  // allows for. The panel fills some time after the click, so the text is read again until it
  // fits.
  await vi.waitFor(async () => expect(await readPage()).toMatch(/School.*year\s+1958.*1 selected/s), 10_000);
});

test("the buildings of the earth are shown with the key of their service, and taken away again", async () => {
  // Detaches what earlier tests left, then counts the ready tiles whose tree belongs to the
  // service, once with the buildings on and once after they are off. Both counts wait for the
  // scene, as tiles load in the background.
  const numTiles = await run(`
    _exposedForE2eTest.VarnixApp.tileAdmin.orreryIonKey = "key";
    const { displayStyle } = viewport;
    for (const state of displayStyle.contextRealityModelStates) displayStyle.detachRealityModel(state);
    const count = () => [..._exposedForE2eTest.VarnixApp.tileAdmin.getTilesForUser(viewport).ready]
      .filter(({ tree }) => tree.id.startsWith("OrreryIonAsset")).length;
    displayStyle.setOSMBuildingDisplay({ onOff: true });
    await viewport.waitForSceneCompletion();
    const shown = count();
    displayStyle.setOSMBuildingDisplay({ onOff: false });
    await viewport.waitForSceneCompletion();
    return [shown > 0, count()];
  `);
  // How many tiles are shown doesn't matter, only that there are some, and none afterwards.
  expect(numTiles).toEqual([true, 0]);
});

test("a view gets the reality data of the cloud once somebody signs in", async () => {
  // Gives one boolean per reality model of the view, which tells whether its tile tree has loaded.
  const getStates = () =>
    run(`return viewManager.selectedView.displayStyle.contextRealityModelStates.map(({ treeRef }) =>
      treeRef.treeOwner.tileTree !== undefined)`);
  // Changes to a view saved in the sample, found by the value of its code.
  await run(`const views = await view.varnix.views.queryProps({ from: "FundoCore.SpatialViewDefinition" });
    const { id } = views.find(({ code }) => code.value === "On the map");
    viewport.changeView(await view.varnix.views.load(id));
    await viewport.waitForSceneCompletion();`);
  // Two models are attached and neither has loaded, though the scene is complete.
  expect(await getStates()).toEqual([false, false]);
  // The panel says why, where people look for them.
  const askForText = (text: string) => host.page.evaluate(`document.body.innerText.includes("${text}")`);
  await host.page.evaluate(
    `[...document.querySelectorAll("[role=tab]")].find((tab) => tab.textContent === "Map").click()`,
  );
  // The text has to be seen once before signing in. Otherwise the wait for it to vanish would
  // succeed at once, even if it had never been there.
  await vi.waitUntil(() => askForText("Sign in to see them"));
  await signInAsLocalUser(host);
  await vi.waitUntil(async () => !(await askForText("Sign in to see them")));
  // The trees load only after the sign-in has reached the view, so the states are asked for again
  // for up to a minute.
  await vi.waitFor(async () => expect(await getStates()).toEqual([true, true]), { timeout: 60_000 });
});
