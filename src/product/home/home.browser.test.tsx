/*
 * Renders the real ProjectsScreen in a browser against a made-up host and service, and checks what
 * people see. The bridge plays the root process, and a spy on fetch leads requests for api.example
 * to answer(), which goes by the switches varnixCount, areModelsFailing, areRightsFailing and
 * isGone. Tests turn these switches or set the app's stores, and often ask the lists to load
 * again. Lists and stores are shared by the tests, so beforeEach resets a part of them, and
 * several tests put back what they have changed.
 */
import axe from "axe-core";
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import type { HostBridge } from "#common/host/HostBridge.ts";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { NotificationManager } from "#frontend/services/NotificationManager.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useAuthorizationState } from "#product/state/useAuthorizationState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { findDraft } from "#product/state/useDraftState.ts";
import { useLocalModels } from "#product/state/useLocalModels.ts";
import { loadTexts } from "#product/texts.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import "#product/page.css";

const daxelId = "9c9bbb4f-5a3e-4c2d-8a55-0d1d5ba0f001";
/**
 * The first project has the fixed id that the models, the favourites and the chosen project use;
 * the second becomes other-1.
 */
const daxels = ["Harbour crossing", "Ring road"].map((displayName, i) => ({
  id: i === 0 ? daxelId : `other-${i}`,
  displayName,
  number: `HC-${i}`,
  modelCount: 9,
}));

/** The announcements that people have dismissed. */
const dismissed: string[] = [];

/** The root, which knows little but a token. */
const bridge: HostBridge = {
  _rootProcess: {
    initOptions: { env: {}, services: getLocalServiceAddresses("https://api.example") } as never,
    // Tokens and questions about announcements get a fitting answer, other calls an empty list.
    // signIn stays pending for good, so that the sign-in never ends by itself.
    invoke: async (name, ...args) => {
      if (name === "onUserInteractionWithAnnouncement") dismissed.push(String(args[0]));
      if (name === "hasUserInteractedWithAnnouncement") return { result: dismissed.includes(String(args[0])) };
      // Nobody comes back from the browser.
      return name === "signIn" ? new Promise(() => {}) : { result: name === "getAccessToken" ? "Bearer abc" : [] };
    },
    addListener: () => () => {},
    onHandshake: () => () => {},
  },
  _rootProcessEvents: new Proxy({} as HostBridge["_rootProcessEvents"], { get: () => () => () => {} }),
  _rootProcessCalls: { cleanupForClose: () => () => {}, waitForShutdown: () => () => {} },
};

/**
 * The same index gives the same id, so that a test can make a local copy of a listed model: the id
 * for index 2 ends in 000000000002.
 */
const createVarnix = (index: number): VarnixRecord => ({
  id: `00000000-0000-4000-8000-${String(index).padStart(12, "0")}`,
  name: `Model ${index}`,
  daxelId,
  state: "initialized",
  createdDateTime: "2026-12-01T10:00:00Z",
  latestChangesetIndex: 5,
  size: 340_000_000,
});

/**
 * How many models the service has. beforeEach leaves it as it is, so a value lasts into the next
 * tests.
 */
let varnixCount = 0;
let areModelsFailing = false;
let areRightsFailing = false;
/** The list of projects waits for it. */
let projectsHold = Promise.resolve();
/** Whether somebody else has deleted the chosen project. */
let isGone = false;
/**
 * Taken before the spy replaces fetch, or requests passed on would end up in the spy again.
 */
const realFetch = globalThis.fetch.bind(globalThis);

/**
 * Goes by path and parameters, whatever the method, and gives a 404 for what it doesn't know.
 */
function answer(url: URL): Response {
  // A missing parameter reads as 0, as Number(null) is 0; without $top there are thus no models.
  const read = (name: string) => Number(url.searchParams.get(name));
  if (url.pathname.startsWith("/daxels/favorites") || url.pathname.startsWith("/varnixs/favorites"))
    return Response.json({ daxels: [{ id: daxelId }], varnixs: [] });
  // All projects and the recent ones get the same answer, narrowed by $search. The chosen project
  // is the first, so slicing off one takes it away.
  if (url.pathname === "/daxels/" || url.pathname.startsWith("/daxels/recents"))
    return Response.json({
      daxels: daxels
        .slice(isGone ? 1 : 0)
        .filter(({ displayName }) => displayName.includes(url.searchParams.get("$search") ?? "")),
    });
  if (url.pathname.endsWith("/authorizationinformation"))
    return areRightsFailing ? new Response("{}", { status: 503 }) : Response.json({ isAuthorized: true });
  // Models of a deleted project give a 404, unlike a project without models, which gives an empty
  // list.
  const isOfGone = isGone && url.searchParams.get("daxelId") === daxelId;
  if (url.pathname !== "/varnixs/" || isOfGone) return new Response("{}", { status: 404 });
  if (areModelsFailing)
    return Response.json({ error: { code: "Busy", message: "The service rests." } }, { status: 400 });
  const [skip, top] = [read("$skip"), read("$top")];
  // With 250 models, $skip 200 and $top 100 give 50; behind the end, the negative rest becomes 0.
  const count = Math.max(Math.min(varnixCount - skip, top), 0);
  return Response.json({ varnixs: Array.from({ length: count }, (_, i) => createVarnix(skip + i)) });
}

/**
 * Only types are imported up here; the modules themselves come in beforeAll, when the bridge is in
 * place.
 */
let Home: typeof import("./ProjectsScreen.tsx").ProjectsScreen;
let lists: typeof import("./lists.ts");

beforeAll(async () => {
  await loadTexts("en", async (language, name) => (await realFetch(`/locales/${language}/${name}.json`)).json());
  Object.assign(globalThis, bridge);
  vi.spyOn(globalThis, "fetch").mockImplementation(async (input, init) => {
    const url = new URL(input instanceof Request ? input.url : input, location.href);
    // Holds back the lists of projects only: "/daxels/" and "/daxels/recents" match,
    // "/daxels/favorites" doesn't.
    if (/^\/daxels\/(recents|$)/.test(url.pathname)) await projectsHold;
    return url.hostname === "api.example" ? answer(url) : realFetch(input, init);
  });
  // They look for the host when they are loaded.
  [{ ProjectsScreen: Home }, lists] = await Promise.all([import("./ProjectsScreen.tsx"), import("./lists.ts")]);
});

beforeEach(async () => {
  await page.viewport(1200, 800);
  areModelsFailing = false;
  isGone = false;
  useConnectivityStatus.setState({ isOnline: true });
  useLocalModels.setState({ isKnown: true, copies: new Map(), opened: [] });
  useAppState.setState({ user: { id: "ann" }, isUserKnown: true, daxel: { daxelId, name: "Harbour crossing" } });
  // The lists outlive each test, so they are asked again once the switches and stores are reset.
  lists.daxelList.refetch();
  lists.varnixList.refetch();
});
afterEach(() => localStorage.clear());

const show = () =>
  render(
    <ThemeProvider themeOptions={{ applyBackground: true }} style={{ height: "100vh" }}>
      <main style={{ height: "100%" }}>
        <Home />
      </main>
    </ThemeProvider>,
  );

test("10,000 models scroll like a few: only the tiles in sight are drawn", async () => {
  varnixCount = 10_000;
  const screen = await show();
  await expect.element(screen.getByText("Model 0", { exact: true })).toBeVisible();
  const scroller = document.querySelector(".model-scroller") as HTMLElement;
  // Each step goes to the end of what is loaded, which has to bring more items before the next
  // step.
  for (let step = 0; step < 5; step++) {
    const before = lists.varnixList.state.items.length;
    scroller.scrollTop = scroller.scrollHeight;
    await vi.waitUntil(() => lists.varnixList.state.items.length > before);
  }
  expect(document.querySelectorAll(".model-tile").length).toBeLessThan(150);
});

test("tiles don't cover each other when the window gets broader", async () => {
  varnixCount = 9;
  const screen = await show();
  await expect.element(screen.getByText("Model 8")).toBeVisible();
  // Finds by a part of the text, which is clear only with few models: "Model 1" would match "Model
  // 10", too.
  const find = (name: string) =>
    Array.from(document.querySelectorAll(".model-rows > li"))
      .find(({ textContent }) => textContent.includes(name))
      ?.getBoundingClientRect();
  const before = find("Model 0")?.height ?? 0;
  await page.viewport(1300, 800);
  // The broader window makes the tiles taller, and only then could rows placed for the old height
  // overlap.
  await vi.waitUntil(() => (find("Model 0")?.height ?? 0) > before);
  // A missing first tile fails here, as nothing is greater than Infinity.
  await vi.waitFor(() => expect(find("Model 3")?.top).toBeGreaterThan(find("Model 0")?.bottom ?? Infinity));
});

test("people who come back see what the lists are still narrowed to", async () => {
  varnixCount = 3;
  const first = await show();
  await first.getByRole("searchbox", { name: "Find a project" }).fill("Harbour");
  await first.getByRole("searchbox", { name: "Find a model" }).fill("Model");
  // Unmounting before the text has reached both queries would prove nothing.
  await vi.waitUntil(() => lists.varnixList.state.query.searchText !== "" && lists.daxelList.state.query.filterText);
  await first.unmount();
  const screen = await show();
  await expect.element(screen.getByRole("searchbox", { name: "Find a project" })).toHaveValue("Harbour");
  await expect.element(screen.getByRole("searchbox", { name: "Find a model" })).toHaveValue("Model");
  // The queries live in the shared lists, so they are emptied, and that is awaited, before the
  // next test.
  for (const name of ["Find a project", "Find a model"]) await screen.getByRole("searchbox", { name }).fill("");
  await vi.waitUntil(() => !lists.varnixList.state.query.searchText && !lists.daxelList.state.query.filterText);
});

test("models that don't load say why, and come after another try", async () => {
  varnixCount = 3;
  areModelsFailing = true;
  // beforeEach has asked already while the service was well, so the failure needs another request.
  lists.varnixList.refetch();
  const screen = await show();
  await expect.element(screen.getByRole("alert")).toMatchTextContent("The service rests.");
  areModelsFailing = false;
  await screen.getByRole("button", { name: "Try again" }).click();
  await expect.element(screen.getByText("Model 2")).toBeVisible();
});

test("while the services are slow, people see that their projects are on the way, and then the projects", async () => {
  // Resolving it later lets the requests go on; from then on the hold is settled and delays no
  // other test.
  const { promise, resolve } = Promise.withResolvers<void>();
  projectsHold = promise;
  lists.daxelList.setQuery({ ...lists.daxelList.state.query, requestType: "", filterText: "" });
  lists.daxelList.refetch();
  const screen = await show();
  const outlines = screen.getByRole("status", { name: "The projects are loading" });
  // Comes after the 5,000 ms that useServiceTrouble waits while a request is pending.
  await vi.waitUntil(() => useConnectivityStatus.getState().trouble === "slow");
  expect(outlines.query()).not.toBeNull();
  resolve();
  // With no request pending, useServiceTrouble takes the note back.
  await vi.waitUntil(() => useConnectivityStatus.getState().trouble === undefined);
  await expect.element(screen.getByRole("option", { name: /Harbour crossing/ })).toBeVisible();
  expect(outlines.query()).toBeNull();
});

test("buttons stay where they are when people get one more", async () => {
  varnixCount = 1;
  // Without rights there is no button for a new model yet, which gives the place to compare with.
  useAppState.setState({ daxelPermissions: [] });
  const screen = await show();
  const settings = screen.getByRole("button", { name: "Project settings" });
  await expect.element(screen.getByText("Model 0", { exact: true })).toBeVisible();
  const place = settings.element().getBoundingClientRect().x;
  useAppState.setState({ daxelPermissions: ["varnixs_read", "varnixs_write"] });
  await expect.element(screen.getByRole("button", { name: "New model" })).toBeVisible();
  expect(settings.element().getBoundingClientRect().x).toBe(place);
});

test("people learn what they may do soon after the services have failed", async () => {
  const { DaxelService } = await import("#product/models/DaxelService.ts");
  // setInterval stays real and drives the faked setTimeout: 1,000 ms pass with each 10 ms, so that
  // a wait of 30 s takes about 0.3 s.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const clock = setInterval(() => vi.advanceTimersByTime(1000), 10);
  onTestFinished(() => {
    clearInterval(clock);
    vi.useRealTimers();
  });
  areRightsFailing = true;
  await DaxelService.initialize();
  expect(useAppState.getState().canCreateDaxel).toBe(false);
  areRightsFailing = false;
  // Nobody calls initialize again: the service has to ask anew by itself.
  await vi.waitUntil(() => useAppState.getState().canCreateDaxel);
});

test("what somebody has begun for a new model is gone once they choose a project", async () => {
  const { DaxelService } = await import("#product/models/DaxelService.ts");
  findDraft("ann").getState().setName("Annexe");
  expect(findDraft("ann").getState().name).toBe("Annexe");
  // It is the project that is chosen already, and choosing it still drops the draft.
  await DaxelService.setDaxel({ daxelId, name: "Harbour crossing" });
  expect(findDraft("ann").getState().name).toBeUndefined();
});

test("a project that somebody else has deleted gives way to another one, and people learn why", async () => {
  const notifications = new NotificationManager(new EmptyLocalization());
  const tell = vi.spyOn(notifications, "outputMessage");
  AppServices.set({ notifications });
  isGone = true;
  // Kept to be put back at the end, as the list goes on into the next test.
  const { query } = lists.daxelList.state;
  // What people search finds nothing else.
  lists.daxelList.setQuery({ ...query, requestType: "", filterText: "Harbour" });
  lists.varnixList.refetch();
  const screen = await show();
  await expect.element(screen.getByRole("heading", { name: "Ring road" })).toBeVisible();
  // The whole array is compared, so a second message would fail, too.
  expect(tell.mock.calls.map(([{ briefMessage }]) => briefMessage)).toEqual([
    expect.stringContaining("“Harbour crossing” isn’t there any more."),
  ]);
  expect(screen.getByRole("option", { name: /Harbour crossing/ }).elements()).toEqual([]);
  lists.daxelList.setQuery(query);
  AppServices.clear();
});

test("changes that were never sent stay in reach when the service doesn't list their model or project any more", async () => {
  varnixCount = 3;
  const screen = await show();
  await expect.element(screen.getByText("Model 2")).toBeVisible();
  const varnixId = "gone";
  // The service doesn't list this id, so the tile can come only from the local state. It shows the
  // name from opened, "Old quay", and not "Harbour".
  const copy = { varnixId, daxelId, name: "Harbour", changesetIndex: 5, changedElementCount: 12 };
  const varnixs = { gone: { varnixId, displayName: "Old quay", description: "", bimFiles: { default: "" } } };
  const opened = [{ daxelId, displayName: "Harbour crossing", daxelNumber: "", varnixs }];
  useLocalModels.setState({ copies: new Map([[varnixId, copy]]), opened });
  lists.varnixList.refetch();
  await expect.element(screen.getByText("Old quay")).toBeVisible();
  await expect.element(screen.getByText("Model 2")).toBeVisible();
  // In the test before, a deleted project without copies gives way; here the unsent changes keep
  // it and its model in the lists.
  isGone = true;
  const { query } = lists.daxelList.state;
  lists.daxelList.setQuery({ ...query, requestType: "" });
  lists.varnixList.refetch();
  await expect.element(screen.getByText("Model 2")).not.toBeInTheDocument();
  await expect.element(screen.getByText("12 changes to send")).toBeVisible();
  await expect.element(screen.getByRole("option", { name: /Harbour crossing/ })).toBeVisible();
  lists.daxelList.setQuery(query);
});

test("without a network, what is on this computer comes first and opens, and the rest says why it doesn't", async () => {
  varnixCount = 3;
  const screen = await show();
  await expect.element(screen.getByText("Model 2")).toBeVisible();
  // Made like the third model of the service, so that the copy belongs to a listed tile. Changeset
  // 5 is also the latest there, so nothing counts as newer.
  const { id: varnixId, name } = createVarnix(2);
  const copy = { varnixId, daxelId, name, changesetIndex: 5, changedElementCount: 12 };
  useLocalModels.setState({ copies: new Map([[varnixId, copy]]) });
  useConnectivityStatus.setState({ isOnline: false });
  await expect.element(screen.getByText("You’re offline.", { exact: false })).toBeVisible();
  const tiles = () => Array.from(document.querySelectorAll(".model-tile"), (tile) => tile.textContent);
  // Model 2 is third in the service's list and has to move to the front, which may take a moment.
  await vi.waitFor(() => expect(tiles()[0]).toMatch(/Model 2.*12 changes to send/));
  expect(tiles()[1]).toContain("Not on this computer");
  await expect.element(screen.getByRole("button", { name: /^Model 0/ })).toHaveAttribute("aria-disabled", "true");
  const { violations } = await axe.run(document.querySelector("main") ?? document);
  // Turned into rule and markup, so that a failed check says where the trouble is.
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
});

test("once people have signed out, nothing is left of what only they may see", async () => {
  const stopFollowing = lists.followUserOfLists();
  const screen = await show();
  await expect.element(screen.getByRole("option", { name: /Ring road/ })).toBeVisible();
  // Lists that were empty before would prove nothing.
  await expect.poll(() => lists.varnixList.state.items.length).toBeGreaterThan(0);
  useAppState.setState({ user: undefined });
  // Checked without a wait: the lists have to be empty as soon as the user is gone.
  expect([lists.daxelList.state.items, lists.varnixList.state.items]).toEqual([[], []]);
  // Otherwise later changes of the user would go on emptying the lists in other tests.
  stopFollowing();
});

test("as long as the services give out no token, people see what was listed before", async () => {
  varnixCount = 3;
  const screen = await show();
  await expect.element(screen.getByText("Model 2")).toBeVisible();
  useAuthorizationState.setState({ accessToken: "" });
  lists.varnixList.refetch();
  // Checked right after the refetch, which must not empty the list first.
  expect(lists.varnixList.state.items).toHaveLength(3);
});

test("favourites come with the token, which people get a moment after their name", async () => {
  const { useFavorites } = await import("./favorites.ts");
  // Earlier tests may have loaded the favourite, so it is taken out first.
  useFavorites.setState({ daxels: new Set() });
  useAuthorizationState.setState({ accessToken: "" });
  varnixCount = 3;
  const screen = await show();
  await expect.element(screen.getByText("Model 2")).toBeVisible();
  // The models are there, but useLoadedFavorites still waits for a token.
  expect(useFavorites.getState().daxels.size).toBe(0);
  useAuthorizationState.setState({ accessToken: "Bearer abc" });
  await expect.element(screen.getByRole("button", { name: /^Remove Harbour crossing/ })).toBeVisible();
});

test("people who work offline are told where their sign-in goes on", async () => {
  const { signIn, workOffline } = await import("./account.ts");
  useAppState.setState({ user: undefined });
  workOffline();
  const screen = await show();
  await expect.element(screen.getByRole("heading", { name: "Projects" })).toBeVisible();
  // Not awaited, as the bridge never settles it. It also ends working offline, so the screen turns
  // to the sign-in.
  void signIn();
  await expect.element(screen.getByText("Go on in your browser")).toBeVisible();
});

test("an app's announcement stands above the models until somebody dismisses it, and stays away then", async () => {
  const { announce } = await import("#product/state/useAnnouncements.ts");
  const news = { id: "inspections:photos", label: "New", message: "Notes can have photos now." };
  await announce(news);
  const screen = await show();
  const message = screen.getByText(news.message);
  await expect.element(message).toBeVisible();
  await screen.getByRole("button", { name: "Close" }).click();
  await expect.element(message).not.toBeInTheDocument();
  // The bridge has kept the id in dismissed and says so when it is asked now.
  await announce(news);
  await expect.element(message).not.toBeInTheDocument();
});

test("an app that chooses the project itself spares people the screen for it", async () => {
  const { registerHomeScreens } = await import("./homeScreens.tsx");
  const { useSidebarState } = await import("#product/state/useSidebarState.ts");
  const { initOptions } = bridge._rootProcess;
  const listButtons = (appConfig?: object) => {
    // Without an argument this sets appConfig to undefined, which means a host without an app.
    Object.assign(initOptions, { appConfig });
    useSidebarState.setState({ sidebarItems: [] });
    // The first call returns the function that fills the sidebar.
    registerHomeScreens()();
    return useSidebarState.getState().sidebarItems.map(({ id }) => id);
  };
  expect(listButtons()).toContain("lumaro:projects");
  const own = listButtons({ appId: "own", daxelManagement: { isSelectionDisabled: true } });
  // Put back before the check, so that a failure doesn't leave the app's settings behind.
  Object.assign(initOptions, { appConfig: undefined });
  expect(own).toEqual(["lumaro:siteMap", "lumaro:samples"]);
});
