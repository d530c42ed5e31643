/*
 * Checks markers, marker sets and sprites in a real page, mostly by reading pixels of the canvas
 * or picking at a place. The tests share one viewport that looks down on a small blank model; each
 * one takes away the decorators, views and elements that it has added, since they would show up in
 * the next test. Frames are drawn by the view manager in its own time, so results are waited for.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { DecorateContext } from "./DecorateContext.ts";
import { Marker, type PlacedMarker } from "./Marker.ts";
import { type Cluster, MarkerSet } from "./MarkerSet.ts";
import { IconSprites } from "./Sprite.ts";

const parent = document.createElement("div");
let viewport: ScreenViewport;

beforeAll(async () => {
  await VarnixApp.startup();
  // The parent has the proportions of the extents, 400 by 200 for 40 by 20, so one unit of the
  // model is about 10 pixels wide.
  Object.assign(parent.style, { width: "400px", height: "200px", position: "relative" });
  // It has to be in the document, as an element outside it has no size on the page.
  document.body.append(parent);
  const extents = Range3d.create({ x: 0, y: 0, z: 0 }, { x: 40, y: 20, z: 10 });
  const model = BlankConnection.create({ name: "test", projectExtents: extents.toJSON() });
  const rotation = StandardView.getStandardRotation(StandardViewId.Top);
  const view = SpatialViewState.createBlank(model, extents.low, extents.diagonal(), rotation);
  viewport = ScreenViewport.create(parent, view);
  VarnixApp.viewManager.addViewport(viewport);
});
afterAll(async () => {
  await VarnixApp.shutdown();
  parent.remove();
});

/** Draws frames until the canvas has these reds at the places. */
async function expectReds(places: readonly XYAndZ[], reds: readonly number[]): Promise<void> {
  // Reads the red byte, 0 to 255, of the pixel at each place. Places are converted at each look,
  // so they stay right after a zoom.
  const look = () =>
    places.map((place) => {
      const { x, y } = viewport.worldToView(place);
      return viewport.canvas.getContext("2d")?.getImageData(x, y, 1, 1).data[0];
    });
  viewport.invalidateDecorations();
  await vi.waitFor(() => expect(look()).toEqual(reds), { timeout: 20_000 });
}

/** Markers of 20 pixels: red ones, and a darker one for each cluster. */
class Dots extends MarkerSet<Marker> {
  clusters: Cluster<Marker>[] = [];

  add(x: number): Marker {
    const marker = new Marker({ x, y: 10, z: 0 }, { x: 20, y: 20 });
    marker.drawFunc = (context) => fillSquare(context, "#ff0000");
    this.markers.add(marker);
    return marker;
  }

  protected override getClusterMarker(cluster: Cluster<Marker>): Marker {
    // Recorded so that a test can see which markers were put together.
    this.clusters.push(cluster);
    const marker = new Marker(cluster.getClusterLocation(), { x: 20, y: 20 });
    // Half as red as a single marker, 128 instead of 255, so one pixel tells a cluster from a
    // marker.
    marker.drawFunc = (context) => fillSquare(context, "#800000");
    return marker;
  }
}

function fillSquare(context: CanvasRenderingContext2D, color: string): void {
  context.fillStyle = color;
  // The canvas has its origin at the middle of the marker, so the square reaches 10 pixels to each
  // side.
  context.fillRect(-10, -10, 20, 20);
}

test("markers that lie over each other become one, which parts again when the view comes near", async () => {
  const dots = new Dots();
  // At about 10 pixels per unit, the markers at 10 and 11 are 10 pixels apart and overlap, being
  // 20 wide. The one at 30 is far from both.
  const [first] = [10, 11, 30].map((x) => dots.add(x));
  const decorator = { decorate: (context: DecorateContext<ScreenViewport>) => dots.addDecoration(context) };
  VarnixApp.viewManager.addDecorator(decorator);
  const [between, alone] = [10.5, 30].map((x) => ({ x, y: 10, z: 0 }));
  await expectReds([between, alone], [128, 255]);
  expect(dots.clusters[0].markers).toHaveLength(2);

  const point = viewport.worldToView({ x: 30, y: 10, z: 0 });
  const picked = viewport.target.pickOverlayDecoration(point);
  // A set keeps the order in which markers were added, so index 2 is the third one, at 30.
  expect([...dots.markers].indexOf((picked as PlacedMarker).marker)).toBe(2);

  // Added and deleted after the set has been drawn: a set that held on to its first result would
  // miss both. Where no marker is drawn, the red is 0.
  const last = dots.add(20);
  await expectReds([{ x: 20, y: 10, z: 0 }], [255]);
  dots.markers.delete(last);
  await expectReds([{ x: 20, y: 10, z: 0 }], [0]);

  // A unit is now ten times as wide, about 100 pixels. The two markers no longer touch, and the
  // place between them is some 50 pixels from each, so it is empty.
  viewport.zoom(first.worldLocation, 0.1);
  await expectReds([{ x: 10, y: 10, z: 0 }, between, { x: 11, y: 10, z: 0 }], [255, 0, 255]);
  VarnixApp.viewManager.dropDecorator(decorator);
});

test.each(["alone", "in a set"])("a marker lies where each of two views shows it: %s", async (kind) => {
  const other = document.createElement("div");
  Object.assign(other.style, { width: "300px", height: "200px", position: "relative" });
  document.body.append(other);
  // This view is 100 pixels narrower than the first, so the same point of the model lies at
  // another pixel in each. The view state is cloned so that the viewports don't share one.
  const second = ScreenViewport.create(other, viewport.view.clone());
  VarnixApp.viewManager.addViewport(second);
  // Only 6 pixels wide: a position taken from the other view would be some 50 pixels off, and the
  // pick would miss.
  const marker = new Marker(viewport.view.getCenter(), { x: 6, y: 6 });
  const dots = new Dots();
  dots.markers.add(marker);
  const shown = kind === "alone" ? marker : dots;
  const decorator = { decorate: (context: DecorateContext<ScreenViewport>) => shown.addDecoration(context) };
  VarnixApp.viewManager.addDecorator(decorator);
  const views = [viewport, second];
  // Picks in each view at the place where that view itself shows the marker.
  const pick = () => views.map((view) => view.target.pickOverlayDecoration(view.worldToView(marker.worldLocation)));
  await vi.waitFor(() => expect(pick()).toMatchObject([{ marker }, { marker }]), { timeout: 20_000 });
  // One view is drawn again and again, while the mouse is over the other one.
  for (let i = 0; i < 2; i++) {
    viewport.target.pickOverlayDecoration({ x: 0, y: 0 });
    // Listens before the frame is asked for, so that it can't be missed.
    const isDrawn = new Promise((resolve) => second.onRender.addOnce(resolve));
    second.invalidateDecorations();
    await isDrawn;
    expect(pick()).toMatchObject([{ marker }, { marker }]);
  }
  VarnixApp.viewManager.dropDecorator(decorator);
  VarnixApp.viewManager.dropViewport(second);
  other.remove();
});

test("an element of the page has its middle at its marker", () => {
  const marker = new Marker({ x: 0, y: 0, z: 0 }, { x: 1, y: 1 });
  const element = document.createElement("div");
  Object.assign(element.style, { width: "40px", height: "20px" });
  // Its size can be measured only while it is on the page.
  parent.append(element);
  marker.htmlElement = element;
  marker.position.set(100, 50);
  marker.positionHtml();
  // Half the element's size is taken off the position: 100 - 40 / 2 = 80 and 50 - 20 / 2 = 40. The
  // marker's own size of 1 by 1 plays no part.
  expect([element.style.left, element.style.top]).toEqual(["80px", "40px"]);
  element.remove();
});

test("sprites are loaded once; what can't be loaded stays without a picture", async () => {
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [6, 4];
  const url = canvas.toDataURL();
  const sprite = IconSprites.getSpriteFromUrl(url);
  const broken = IconSprites.getSpriteFromUrl("data:image/png;base64,AAAA");
  expect(IconSprites.getSpriteFromUrl(url)).toBe(sprite);
  // Both promises must resolve, the broken one too; a rejection would fail the test here.
  // `isLoaded` is what tells them apart.
  await Promise.all([sprite.loadPromise, broken.loadPromise]);
  // The offset is the middle of the picture: 6 by 4 pixels give 3 and 2.
  expect([sprite.isLoaded, sprite.offset.toJSON(), broken.isLoaded]).toEqual([true, [3, 2], false]);
  // After this, the same address must give a new sprite instead of the one from before.
  IconSprites.emptyAll();
  expect(IconSprites.getSpriteFromUrl(url)).not.toBe(sprite);
});
