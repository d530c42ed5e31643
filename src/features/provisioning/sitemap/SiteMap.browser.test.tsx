/*
 * Checks the map of a project in a real browser, mostly through the whole component and partly
 * through SiteMap or ExtentMap alone. Requests take one path: the component or SiteMap asks the
 * shared SiteClient, which calls the send function here, and that answers from one object in
 * memory. Tests steer the answers by changing that object before they render, and read from it
 * what was saved. Because this object, the local storage and the caches outlive a test, they are
 * reset before each one. Loading and drawing take time, so tests wait for a visible result before
 * they compare anything.
 */
import axe from "axe-core";
import type { GeoJSONSource } from "maplibre-gl";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { Send } from "#clients/request/Send.ts";
import { SiteClient } from "#clients/site/SiteClient.ts";
import type { PinRecord, ProjectBoundaryDto } from "#clients/site/siteRecords.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { ExtentMap } from "./ExtentMap.tsx";
import { GeoIndexingServiceMap, type GeoIndexingServiceMapProps } from "./GeoIndexingServiceMap.tsx";
import { ExtendedMap } from "./model/ExtendedMap.ts";
import {
  LayerProviderType,
  ProjectBoundaryLayerProvider,
  ThumbnailLayerProvider,
  TileLayerProvider,
} from "./model/LayerProvider.ts";
import { ThumbnailPinData } from "./model/ThumbnailPinData.ts";
import { SiteMap } from "./SiteMap.ts";

/**
 * Offsets are thousandths of a degree, which keeps the places of a test close together:
 * toPlace(50, 0) is longitude 11.63 and latitude 48.14.
 */
const toPlace = (east: number, north: number) => ({ longitude: 11.58 + east / 1000, latitude: 48.14 + north / 1000 });

/**
 * The id is also part of the title, so that a test can tell by a label on the map which project
 * and layer a pin came from.
 */
function createPin(id: string, east: number): PinRecord {
  const texts = { assignedTo: "Ada Brandt", priority: "2 - High", status: "Open", dueDate: "2026-01-01T00:00:00Z" };
  return {
    id,
    formId: id,
    title: `Title of ${id}`,
    location: toPlace(east, 0),
    isSynced: true,
    isClosed: false,
    ...texts,
  };
}

/** The map service, as it stands between two requests. */
const service = {
  boundaries: new Map<string, ProjectBoundaryDto>(),
  saved: [] as ProjectBoundaryDto[],
  /** Answers wait for it. */
  hold: Promise.resolve(),
};

/**
 * Splits the path at its slashes: the third part is the project, the fourth what is asked for, the
 * fifth a layer. The two parts before them play no role here.
 */
const send: Send = async (_service, path, { method = "GET", body = "" } = {}) => {
  // Each request waits for the promise that is in place when it is sent. A later replacement
  // doesn't free those already waiting, and a rejected promise makes the request fail as a lost
  // connection would.
  await service.hold;
  const [, , daxelId, name, layerId] = path.split("/");
  if (method === "POST") {
    const boundary = JSON.parse(String(body));
    // The list keeps each save in order for the tests to inspect, while the map below it makes
    // later requests for the boundary answer with the saved one.
    service.saved.push(boundary);
    service.boundaries.set(daxelId, boundary);
    return Response.json(boundary);
  }
  const boundary = service.boundaries.get(daxelId);
  // A project without a boundary is answered with status 204 and no body, which is a success and
  // not an error.
  if (name === "boundary") return boundary ? Response.json(boundary) : new Response(null, { status: 204 });
  // Without a layer id the whole list is wanted. It has a type that createLayer in SiteMap has no
  // case for, and a satellite layer without tiles, so tests that load it cover both as well.
  if (name === "layers" && !layerId)
    return Response.json({
      layers: [
        { type: "boundary", layerId: "projectboundary" },
        { type: "symbol", layerId: "issues", name: "Issues" },
        { type: "symbol", layerId: "inspections", name: "Inspections" },
        { type: "unheard-of", layerId: "new" },
        { type: "tile", layerId: "satellite", name: "Satellite" },
      ],
    });
  // The first two pins are a millionth of a degree apart, about 7 centimetres, and share a bubble.
  // The third is about 150 metres to the east and stands alone.
  if (layerId === "issues")
    return Response.json({ pins: [0, 0.001, 2].map((x, i) => createPin(`${daxelId}-I${i}`, x)) });
  const photos = [-0.5, 1].map((east, i) => ({
    id: `photo ${i}`,
    title: `Photo ${i}`,
    location: toPlace(east, 0),
    thumbnailId: "small",
    imageId: "large",
  }));
  // Requests not answered above end here, those for the inspections among them. This pin lies next
  // to the first two issues, which makes their bubble count 3 instead of 2.
  return Response.json({ pins: [createPin(`${daxelId}-C0`, 0.002)], photos, layers: [] });
};

const site = new SiteClient(send);
const defaults: GeoIndexingServiceMapProps = {
  site,
  getImageUrl: (id) => `/missing/${id}`,
  daxelId: "one",
  userId: "ann",
  isOnline: true,
  canEdit: true,
  canLocate: true,
};

/**
 * At 1000 by 600 pixels the box is above the compactWidth of 700 in SiteMap, below which the list
 * of layers begins folded and its switches would be out of reach.
 */
const show = (props?: Partial<GeoIndexingServiceMapProps>) => (
  <ThemeProvider theme="light">
    <div style={{ height: 600, width: 1000 }}>
      <GeoIndexingServiceMap {...defaults} {...props} />
    </div>
  </ThemeProvider>
);
const onMap = page.getByRole("list", { name: "On the map" });
/**
 * Sorting makes the result independent of the order in which the map lists things. Digits come
 * before letters, so bubbles precede single pins.
 */
const listOnMap = () =>
  onMap
    .getByRole("button")
    .elements()
    .map((button) => button.getAttribute("aria-label"))
    .sort();
/**
 * The ring repeats its first corner at the end. It encloses the pins, which lie from 0 to 2 east,
 * and the photos at -0.5 and 1, so a map that begins with the boundary has all of them in view.
 */
const square = [toPlace(-1, -1), toPlace(3, -1), toPlace(3, 1), toPlace(-1, 1), toPlace(-1, -1)];

beforeEach(async () => {
  await page.viewport(1100, 700);
  localStorage.clear();
  // Answers kept by one test could otherwise stand in for those of the service in the next.
  for (const name of await caches.keys()) await caches.delete(name);
  // A new map each time, since tests clear it and saving a boundary writes to it.
  service.boundaries = new Map([
    ["one", { coordinates: square }],
    ["two", { coordinates: square }],
  ]);
  service.saved = [];
  service.hold = Promise.resolve();
});

test("bubbles count what is visible, and a hidden layer stays hidden", async () => {
  const first = await render(show());
  await vi.waitUntil(() => listOnMap().length === 2);
  expect(listOnMap()).toEqual(["3 things here", "Issues: Title of one-I2"]);
  // Hiding this layer takes one pin out of the bubble, from 3 to 2. The single issue isn't
  // affected.
  await page.getByRole("switch", { name: "Inspections" }).click();
  await vi.waitUntil(() => listOnMap().includes("2 things here"));
  // The second map shares no component state with the first, so it can know about the hidden layer
  // just from what was stored.
  await first.unmount();
  // An app without layers of its own means those of the project.
  await render(show({ layerProviders: [] }));
  await vi.waitUntil(() => listOnMap().length === 2);
  expect(listOnMap()).toContain("2 things here");
  await expect.element(page.getByRole("switch", { name: "Inspections" })).not.toBeChecked();
});

test("the layer of satellite pictures is there when the app has some", async () => {
  const imagery = { tileSize: 256, minimumZoomLevel: 0, maximumZoomLevel: 9, loadTile: async () => undefined };
  const satellite = page.getByRole("switch", { name: "Satellite" });
  const { unmount } = await render(show({ getSatelliteImagery: () => imagery }));
  await expect.element(satellite).not.toBeChecked();
  await unmount();
  await render(show());
  // The switch is also missing while the layers are still loading. Its absence means something
  // once the pins are there, because they come from the same list.
  await vi.waitUntil(() => listOnMap().length === 2);
  await expect.element(satellite).not.toBeInTheDocument();
});

test("another project never shows what belongs to the former one", async () => {
  const { rerender } = await render(show());
  let release = () => {};
  // The executor runs at once, so release is already the real function when the loop starts. From
  // here on new requests hang until it is called.
  service.hold = new Promise((resolve) => {
    release = resolve;
  });
  // Going back to a project that was left a moment ago is the hard case: answers for both of its
  // visits and for the project in between arrive together after the release.
  for (const daxelId of ["two", "one", "two"]) {
    await rerender(show({ daxelId }));
    // Gives each map time to send its requests before the next one replaces it. Without the pause
    // some might never be sent, and no late answers would compete.
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  release();
  await vi.waitUntil(() => listOnMap().length === 2);
  expect(listOnMap()).toEqual(["3 things here", "Issues: Title of two-I2"]);
});

test("a boundary is drawn by keyboard, undone, and saved once the network is back", async () => {
  service.boundaries.clear();
  const first = await render(show({ isOnline: false }));
  const draw = page.getByRole("button", { name: "Draw the boundary" });
  await draw.click();
  // The keys of the map work at once.
  await userEvent.keyboard("{Escape}");
  await draw.click();
  const field = page.getByRole("textbox", { name: "Add a corner by its position" });
  // Positions are typed as latitude, then longitude, so "10, 20" becomes longitude 20 and latitude
  // 10 in what is saved below.
  for (const position of ["10, 20", "10, 21", "11, 21", "11, 25"]) {
    await userEvent.fill(field, position);
    await userEvent.keyboard("{Enter}");
  }
  // People can look at another screen meanwhile, and then go on as if nothing had happened.
  await first.unmount();
  const { rerender } = await render(show({ isOnline: false }));
  // Takes back "11, 25", which leaves three corners, the last of them at "11, 21".
  await page.getByRole("button", { name: /^Undo/ }).click();
  // The edge from latitude 11, longitude 21 to this corner passes latitude 10 at longitude 20.75.
  // That lies on the first edge, which runs from 20 to 21, so the corner is refused and the
  // drawing stays as it was.
  await userEvent.fill(field, "9, 20.5");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Edges can’t cross.")).toBeVisible();
  // The last corner once more closes the polygon.
  await userEvent.fill(field, "11, 21");
  await userEvent.keyboard("{Enter}");
  await page.getByRole("button", { name: "Save boundary" }).click();
  await expect.element(page.getByText(/The boundary is kept here/)).toBeVisible();
  expect(service.saved).toEqual([]);
  // Nobody presses a button here: the change of this property alone has to send the boundary that
  // was kept.
  await rerender(show({ isOnline: true }));
  await vi.waitUntil(() => service.saved.length > 0);
  const corners = [
    [20, 10],
    [21, 10],
    [21, 11],
    [20, 10],
  ];
  // The centre is the middle between the lowest and the highest latitude, 10 and 11. The mean of
  // the three corners would be 10.33.
  expect(service.saved).toMatchObject([
    { coordinates: corners.map(([longitude, latitude]) => ({ longitude, latitude })), center: { latitude: 10.5 } },
  ]);
});

test("without a network the map is as it was last loaded", async () => {
  const first = await render(show());
  await vi.waitUntil(() => listOnMap().length === 2);
  const before = listOnMap();
  await first.unmount();
  service.hold = Promise.reject(new TypeError("Failed to fetch"));
  // Marks the rejection as handled. Otherwise the browser could report it as unhandled before a
  // request waits for it, and the test run would fail for that reason.
  service.hold.catch(() => {});
  await render(show({ isOnline: false }));
  await vi.waitUntil(() => listOnMap().length === 2);
  expect(listOnMap()).toEqual(before);
});

test("opens the pins of a bubble one after the other, without obstacles for anybody", async () => {
  const { container } = await render(show());
  await vi.waitUntil(() => listOnMap().length === 2);
  const bubble = page.getByRole("button", { name: "3 things here" });
  // The bubble needs the focus before Enter can open it, and it is also where the focus has to
  // return after Escape at the end.
  bubble.element().focus();
  await userEvent.keyboard("{Enter}");
  const seen = [];
  for (let i = 1; i <= 3; i++) {
    // The card changes after the click, not during it. Waiting for the new number keeps the next
    // line from reading the title of the former pin.
    await expect.element(page.getByText(`${i} of 3 here`)).toBeVisible();
    seen.push(page.getByRole("heading", { name: /^Title of/ }).element().textContent);
    await page.getByRole("button", { name: "Next one here" }).click();
  }
  // The order of pins within a bubble isn't part of what is promised, so the titles are sorted
  // before they are compared.
  expect(seen.sort()).toEqual(["Title of one-C0", "Title of one-I0", "Title of one-I1"]);
  // The rule "region" wants all content inside landmarks of a page. The map is rendered without
  // such a page around it, so the rule would complain about the test itself.
  const { violations } = await axe.run(container, { rules: { region: { enabled: false } } });
  expect(violations.map(({ id, nodes }) => [id, nodes[0].html])).toEqual([]);
  await userEvent.keyboard("{Escape}");
  await vi.waitUntil(() => document.activeElement === bubble.element());
});

test("the card of a photo points to its marker", async () => {
  await render(show());
  for (const name of ["Photo 0", "Photo 1"]) {
    const marker = page.getByRole("button", { name });
    await marker.click();
    const card = page.getByRole("region", { name });
    await expect.element(card).toBeVisible();
    const { left, width } = marker.element().getBoundingClientRect();
    const box = card.element().getBoundingClientRect();
    const arrow = Number.parseFloat(getComputedStyle(card.element()).getPropertyValue("--mapls-popup-arrow-at"));
    // The position of the arrow counts from the left edge of the card. With a marker at 100 that
    // is 40 wide and a card at 20, the arrow belongs at 100, since 20 + 100 is the marker's
    // middle, 120. Two pixels are left for rounding.
    expect(Math.abs(box.left + arrow - left - width / 2)).toBeLessThan(2);
    await userEvent.keyboard("{Escape}");
  }
});

test("a photo leaves the number of a bubble above it in sight", async () => {
  const photo = {
    id: "p",
    title: "Roof",
    location: toPlace(0, -0.2),
    thumbnailUrl: "/missing/small",
    imageUrl: "/missing/large",
  };
  const layerProviders: GeoIndexingServiceMapProps["layerProviders"] = [
    { type: "symbol", id: "issues", data: [createPin("a", 0), createPin("b", 0)] },
    { type: "thumbnail", id: "photos", data: [photo] },
  ];
  await render(show({ layerProviders }));
  const getBox = (name: string) => page.getByRole("button", { name }).query()?.getBoundingClientRect();
  // While a button is missing its edge becomes NaN, and a comparison with NaN is false, so this
  // goes on waiting. Screen coordinates grow downwards: a smaller bottom means that the bubble
  // ends above the photo.
  await vi.waitUntil(() => Number(getBox("2 things here")?.bottom) < Number(getBox("Roof")?.top), { timeout: 60_000 });
});

test("a pin says what it is under the pointer and when clicked, unless the owner of the map does that", async () => {
  const [onSymbolClick, onPopupShow] = [vi.fn(), vi.fn()];
  const { container, rerender } = await render(show({ onSymbolClick, onPopupShow }));
  const pin = page.getByRole("button", { name: "Issues: Title of one-I2" });
  // Sends the events to the canvas at the middle of the pin's button, because this is about the
  // drawn pin and not the button. MapLibre compares a click with the place of the mousedown before
  // it to rule out a drag, so tests have to send both.
  const act = async (...types: readonly string[]) => {
    await vi.waitUntil(() => pin.query());
    const { left, top, width, height } = pin.element().getBoundingClientRect();
    const place = { bubbles: true, clientX: left + width / 2, clientY: top + height / 2 };
    for (const type of types)
      container.querySelector(".mapls-canvas canvas")?.dispatchEvent(new MouseEvent(type, place));
  };
  const title = page.getByText("Title of one-I2", { exact: true });
  await act("mousemove");
  await expect.element(title).toHaveClass("mapls-tooltip");
  await act("mousedown", "mouseup", "click");
  await expect.element(page.getByRole("heading", { name: "Title of one-I2" })).toBeVisible();
  // The heading of the open card has the same text as the tooltip, so the next check also requires
  // that the card is closed.
  await rerender(show({ onSymbolClick, onPopupShow, isPinTooltipDisabled: true }));
  await expect.element(title).not.toBeInTheDocument();
  // Leaving the canvas first makes the following move count as a new arrival over the pin.
  await act("mouseout", "mousemove", "mousedown", "mouseup", "click");
  expect(onSymbolClick).toHaveBeenCalledTimes(2);
  const symbolId = "one-I2";
  const clicked = { event: "click", layerId: "issues", pinType: "symbol", selectedSymbolId: symbolId };
  expect(onSymbolClick.mock.lastCall).toMatchObject([{ ...clicked, pin: { title: "Title of one-I2" } }]);
  // One opening and one closing for two clicks: the second click is still reported to the owner
  // but opens no card.
  expect(onPopupShow.mock.calls).toEqual([[{ event: "PopupShow", symbolId }], [{ event: "PopupHide", symbolId }]]);
  expect(title.query()).toBeNull();
});

test("the owner of the map says what people can do with a photo", async () => {
  const photo = {
    id: "p",
    title: "Roof",
    location: toPlace(0, 0),
    thumbnailUrl: "/missing/small",
    imageUrl: "/missing/large",
  };
  const [open, enlarge] = [vi.fn(), vi.fn()];
  const popupOptions = { buttons: [{ label: "Open", onClick: open }], onImageClick: enlarge };
  const onSymbolClick = vi.fn();
  const layerProviders = [{ type: "thumbnail", id: "photos", data: [photo], popupOptions }] as const;
  const { rerender } = await render(show({ layerProviders, onSymbolClick }));
  await page.getByRole("button", { name: "Roof" }).click();
  expect(onSymbolClick.mock.calls).toMatchObject([[{ pinType: "thumbnail", pin: photo }]]);
  await userEvent.keyboard("{Escape}");
  await rerender(show({ layerProviders, OpenPopups: [photo.id] }));
  const card = page.getByRole("region", { name: "Roof" });
  await card.getByRole("button", { name: "Open" }).click();
  // A click elsewhere on the card must trigger neither the button nor the enlarged picture. The
  // next line would show it in the recorded calls.
  await card.getByRole("heading").click();
  expect([open.mock.calls, enlarge.mock.calls]).toEqual([[[photo]], []]);
  card.element().querySelector<HTMLElement>(".mapls-photo-button")?.click();
  expect(enlarge).toHaveBeenCalledWith(photo);
});

test("the owner of the map says how its own pictures and tiles are asked for, and in which theme", async () => {
  const server = `${location.origin}/missing`;
  const photo = new ThumbnailPinData("p", toPlace(0, 0), "Roof", new URL(`${server}/small`), `${server}/large`);
  const layerProviders = [
    new ThumbnailLayerProvider("photos", { data: [photo] }),
    new TileLayerProvider("plan", { tiles: [`${server}/{z}/{x}/{y}`] }),
  ];
  const transformRequest = vi.fn((url: string) => ({ url, headers: { Authorization: "Bearer own" } }));
  // The spy still lets requests through. It has to be in place before the map is rendered, or the
  // first ones would be missed.
  const fetched = vi.spyOn(window, "fetch");
  await render(show({ layerProviders, transformRequest, theme: "dark" }));
  await vi.waitFor(() => {
    expect(fetched).toHaveBeenCalledWith(`${server}/small`, { headers: { Authorization: "Bearer own" } });
    // Tiles are requested by MapLibre and not by the code that fetches thumbnails, so they need a
    // check of their own. By then the placeholders in the address have become numbers.
    expect(transformRequest).toHaveBeenCalledWith(expect.stringMatching(/missing\/\d+\/\d+\/\d+$/), "Tile");
  });
  fetched.mockRestore();
  // The provider around the map is light, so "dark" can come from nothing but the map's own
  // property.
  expect(page.getByRole("region", { name: "Site map" }).element().getAttribute("data-dxu-theme")).toBe("dark");
});

test("each turn of the wheel zooms by half a level where the owner of the map wants that", async () => {
  const { container } = await render(show({ isStaticZoomingOn: true }));
  await vi.waitUntil(() => listOnMap().length === 2);
  const getDistance = () => {
    const [left, right] = onMap
      .getByRole("listitem")
      .elements()
      .map((item) => item.getBoundingClientRect().left);
    return Math.abs(right - left);
  };
  const before = getDistance();
  const turn = { deltaY: 7, clientX: 500, clientY: 300, bubbles: true, cancelable: true };
  const canvas = container.querySelector(".mapls-canvas canvas");
  for (let i = 0; i < 2; i++) canvas?.dispatchEvent(new WheelEvent("wheel", turn));
  // Two turns of half a level zoom out by one level, which halves distances on the screen: the
  // ratio is 0.5. After one turn it would be about 0.71. The size of deltaY must not matter.
  await vi.waitUntil(() => Math.abs(getDistance() / before - 0.5) < 0.01);
});

/** Makes a map without its controls. */
async function createMap(
  signal: AbortSignal,
  initialCameraView?: GeoIndexingServiceMapProps["initialCameraView"],
): Promise<SiteMap> {
  // A height of 300 is below half of compactWidth, so a view given by its bounds gets no extra
  // margin for controls, which this map doesn't have.
  const { container } = await render(<div style={{ height: 300 }} />);
  const common = { ...defaults, place: toPlace(50, 0), initialCameraView };
  // SiteMap asks for the network state through a function, so the plain value from the defaults is
  // replaced.
  const props = { ...common, isOnline: () => true, getEvents: () => ({}) };
  return SiteMap.create(container.firstElementChild as HTMLElement, props, signal);
}

test("the map of a project without a boundary begins at its place", async () => {
  service.boundaries.clear();
  const controller = new AbortController();
  const { control } = (await createMap(controller.signal)).map;
  expect([control.getCenter().lng, control.getZoom()]).toEqual([expect.closeTo(toPlace(50, 0).longitude), 12]);
  controller.abort();
});

/**
 * showView adds up opposite sides to see how much room is left, so each side needs a number.
 */
const sides = { top: 0, bottom: 0, left: 0, right: 0 };
// With a map 1100 pixels wide, a left margin of 500 leaves 600 for one degree, which is zoom 8.7.
// The middle of that room is 250 pixels right of the map's middle, so the centre is 0.5 - 250 /
// 600, about 0.08. A margin of 5000 leaves less than minRoom and is dropped: the whole width then
// gives zoom 9.6 around 0.5.
test.each<[string, GeoIndexingServiceMapProps["initialCameraView"], [longitude: number, zoom: number]]>([
  ["a place", { center: [20, 10], zoom: 7 }, [20, 7]],
  ["a box beside a panel", { bounds: [0, 0, 1, 0], padding: { ...sides, left: 500 } }, [0.08, 8.7]],
  [
    "a box on a map without room for the panel",
    { bounds: [0, 0, 1, 0], padding: { ...sides, left: 5000 } },
    [0.5, 9.6],
  ],
])("the map begins with %s", async (_, view, expected) => {
  const controller = new AbortController();
  const { control } = (await createMap(controller.signal, view)).map;
  expect([control.getCenter().lng, control.getZoom()]).toEqual(expected.map((value) => expect.closeTo(value, 1)));
  controller.abort();
});

test("the card of a pin stays open while an app brings the pins up to date, as long as there is the pin", async () => {
  const toLayers = (...pins: readonly Partial<PinRecord>[]) => [
    { type: "symbol" as const, id: "finds", data: pins.map((pin) => ({ ...createPin("a", 0), ...pin })) },
  ];
  const onPopupShow = vi.fn();
  const common = { onPopupShow, OpenPopups: ["a"] };
  const { rerender } = await render(show({ ...common, layerProviders: toLayers({ title: "A hole" }) }));
  await expect.element(page.getByRole("heading", { name: "A hole" })).toBeVisible();
  // The later one counts, also when both come at once.
  await rerender(show({ ...common, layerProviders: toLayers({ title: "A larger hole" }) }));
  // The pin is now second in its list, so the card has to follow it by id and not by position.
  await rerender(show({ ...common, layerProviders: toLayers({ id: "b" }, { title: "A filled hole" }) }));
  await expect.element(page.getByRole("heading", { name: "A filled hole" })).toBeVisible();
  // A card that was closed and opened again for each update would have reported more than this one
  // opening.
  expect(onPopupShow).toHaveBeenCalledTimes(1);
  // The id is still among those to open, but a pin that no longer exists can't keep its card.
  await rerender(show({ ...common, layerProviders: toLayers({ id: "b" }) }));
  await expect.element(page.getByRole("heading", { name: "A filled hole" })).not.toBeInTheDocument();
});

test("layers are as an app describes them", async () => {
  // With no boundary in the service, the polygon found below must come from the provider's own
  // data.
  service.boundaries.clear();
  const controller = new AbortController();
  const siteMap = await createMap(controller.signal);
  const tiles = ["/missing/{z}/{x}/{y}"];
  await siteMap.loadLayers([
    new ProjectBoundaryLayerProvider("outline", { data: { coordinates: square }, parentName: "Site" }),
    new TileLayerProvider("streets", { tiles }),
    new TileLayerProvider("noise", { tiles, showOpacitySlider: true }),
    new TileLayerProvider(LayerProviderType.Weather),
  ]);
  const { layers } = siteMap.store.getState();
  expect(layers.map(({ type, groupName, showOpacitySlider }) => [type, groupName, showOpacitySlider])).toEqual([
    ["boundary", "Site", false],
    ["tile", undefined, false],
    ["tile", undefined, true],
    ["weather", undefined, false],
  ]);
  const outline = siteMap.map.control.getSource<GeoJSONSource>("layer:outline");
  expect(await outline?.getData()).toMatchObject({ features: [{ geometry: { type: "Polygon" } }] });
  controller.abort();
});

test("the map for the place of a model follows the boundary of the project", async () => {
  // ExtentMap doesn't hand out its map. The spy calls the real method and records the promise it
  // returns, through which the test gets at the map.
  const create = vi.spyOn(ExtendedMap, "create");
  const showExtent = (coordinates?: ProjectBoundaryDto["coordinates"]) => (
    <ThemeProvider theme="light" style={{ height: 600, width: 1000 }}>
      <ExtentMap label="" places={square} boundary={coordinates && { coordinates }} onExtentChange={() => {}} />
    </ThemeProvider>
  );
  const { rerender } = await render(showExtent());
  await expect.element(page.getByRole("button", { name: "Zoom in" })).toBeVisible();
  const { control } = await create.mock.results[0].value;
  const countOutlines = async () => (await control.getSource("layer:boundary").getData()).features.length;
  expect(await countOutlines()).toBe(0);
  await rerender(showExtent(square));
  expect(await countOutlines()).toBe(1);
});

test("areas keep their own colour in every theme, also when their lines have none", async () => {
  const controller = new AbortController();
  const siteMap = await createMap(controller.signal);
  // Without a strokeColor the line takes its colour from the theme, and SiteMap remembers the
  // layer for updateColors. That call must change the line and leave the fill alone.
  await siteMap.loadLayers([{ type: "polygon", id: "area", data: square, fillColor: "red", fillOpacity: 0.5 }]);
  siteMap.updateColors();
  const { control } = siteMap.map;
  const paint = (["fill-color", "fill-opacity"] as const).map((name) =>
    control.getPaintProperty("layer:area:fill", name),
  );
  expect(paint).toEqual(["red", 0.5]);
  controller.abort();
});

test("items open that have no priority, and are due to nobody", async () => {
  const openA = ["a"];
  const pin = { id: "a", formId: "A-1", title: "A hole", location: toPlace(0, 0), isSynced: true, isClosed: false };
  await render(show({ layerProviders: [{ type: "symbol", id: "finds", data: [pin] }], OpenPopups: openA }));
  await expect.element(page.getByRole("heading", { name: "A hole" })).toBeVisible();
  // One dash for each of the four texts that createPin would have filled in: assignee, priority,
  // status and due date. The exact match keeps the hyphen in "A-1" from counting.
  expect(page.getByText("-", { exact: true }).elements()).toHaveLength(4);
});

test("the small signs of a pin make way for the larger ones that it has while it is open", async () => {
  const draw = (color: string, width: number) =>
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="9"><rect width="9" height="9" fill="${color}"/></svg>`;
  const controller = new AbortController();
  const siteMap = await createMap(controller.signal);
  const pin = { ...createPin("a", 1), upperRightIconId: draw("red", 9) };
  // The picture of the pin is one pixel wide and green, so that it stays narrow when scaled and
  // can't be mistaken for the red sign beside it.
  await siteMap.loadLayers([{ type: "symbol", id: "finds", data: [pin], pinImage: draw("lime", 1) }]);
  const { control } = siteMap.map;
  /** Returns how red the map is just below the middle of the small sign. */
  const readRed = async () => {
    const { promise, resolve } = Promise.withResolvers<number>();
    // The pixels have to be read while the frame is being drawn, since the browser may clear a
    // WebGL buffer once it has been shown.
    control.once("render", () => {
      const gl = control.getCanvas().getContext("webgl2");
      const { x, y } = control.project([pin.location.longitude, pin.location.latitude]);
      const pixel = new Uint8Array(4);
      const height = control.getCanvas().clientHeight;
      // WebGL counts rows from the bottom, whereas project counts from the top, hence the
      // subtraction from the height.
      gl?.readPixels(x + 14, height - (y - 27), 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
      // Pure red gives 255 - 0 = 255, while white and grey give 0. Red alone couldn't tell a white
      // ground from the sign.
      resolve(pixel[0] - pixel[1]);
    });
    // An idle map draws no frames, so without this the listener above might never be called.
    control.triggerRepaint();
    return promise;
  };
  await vi.waitFor(async () => expect(await readRed()).toBe(255));
  siteMap.pins.openById("a");
  await vi.waitFor(async () => expect(await readRed()).toBeLessThan(20));
  siteMap.pins.close();
  await vi.waitFor(async () => expect(await readRed()).toBe(255));
  controller.abort();
});

test("pins and layers have pictures of an app, by address or as SVG", async () => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="10" height="10"><rect width="10" height="10"/></svg>`;
  const address = URL.createObjectURL(new Blob([svg], { type: "image/svg+xml" }));
  const controller = new AbortController();
  const siteMap = await createMap(controller.signal);
  const pictures = { text: svg, data: `data:image/svg+xml;base64,${btoa(svg)}`, address };
  const layers = Object.entries(pictures).map(([id, pinImage]) => ({
    type: "symbol" as const,
    id,
    data: [],
    pinImage,
  }));
  await siteMap.loadLayers(layers);
  const { control } = siteMap.map;
  // A picture is registered under the very text that names it. SiteMap falls back to the default
  // pin when one can't be loaded, without an error, so the test has to ask the map for each of
  // them.
  expect(Object.entries(pictures).filter(([, picture]) => !control.hasImage(picture))).toEqual([]);
  controller.abort();
  await render(show({ layerProviders: [{ type: "symbol", id: "cranes", name: "Cranes", data: [], icon: svg }] }));
  // An image that failed to load has a natural width of 0. A width of 10 shows that the SVG was
  // really decoded.
  await vi.waitUntil(() => document.querySelector<HTMLImageElement>("img.mapls-api-icon")?.naturalWidth === 10);
});
