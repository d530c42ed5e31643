import type { DisplayStyleSettingsProps } from "#common/display/DisplayStyleSettingsProps.ts";
import type { MapImagerySettings } from "#common/display/MapImagerySettings.ts";
import { getBaseHeight, moveGround } from "#common/display/moveGround.ts";
import type { ViewDefinitionProps } from "#common/element/ViewStateProps.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { getUiStateStorage } from "#ui/stage/state/uiStateStorage.ts";

const settingNamespace = "lumaro-lastView";
/** For models without saved views. */
const placeNamespace = "lumaro-lastPlace";
/** How long a view may move before its place is saved, in milliseconds. */
const savingInterval = 1000;
/** What changes of a saved view when people move in it: in space, and in drawings. */
const placeNames = ["cameraOn", "origin", "extents", "angles", "camera", "delta", "angle"] as const;

interface ChosenMap {
  readonly props: DisplayStyleSettingsProps;
  /** That of the model: its flat ground follows when it gets another place. */
  readonly baseHeight?: number;
  /** Has also what isn't saved, such as passwords. */
  readonly imagery?: MapImagerySettings;
}

/** The maps that views had before people chose others, as JSON. */
const ownMaps = new WeakMap<ViewState, string>();
/** The maps that people have chosen around saved views, by the ids of the views. */
const chosenMaps = new WeakMap<VarnixConnection, Map<Id64String, ChosenMap>>();

/**
 * Notes the saved view that people are in, where they look from, and the maps that they have chosen. Each saved view keeps its
 * own. Returns what ends that.
 */
export function followLastView(viewport: ScreenViewport): () => void {
  const { varnix } = viewport;
  const { varnixId } = varnix;
  const maps = getChosenMaps(varnix);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let last: ViewState | undefined;
  const save = () => {
    clearTimeout(timer);
    timer = undefined;
    const isSaved = last !== undefined && Id64.isValid(last.id);
    if (!varnixId || !last || !(isSaved || last.isSpatialView())) return;
    const props: Readonly<Partial<Record<string, unknown>>> = { ...last.toJSON() };
    const place = Object.fromEntries(placeNames.map((name) => [name, props[name]]));
    noteMap(last);
    const toSave = (map: ChosenMap | undefined) => map && { props: map.props, baseHeight: map.baseHeight };
    const savedMaps = Object.fromEntries([...maps].map(([id, map]) => [id, toSave(map)]));
    const [namespace, setting] = isSaved
      ? [settingNamespace, { id: last.id, place, maps: savedMaps }]
      : [placeNamespace, { ...place, map: toSave(readChosenMap(last)) }];
    getUiStateStorage().saveSetting(namespace, varnixId, setting).catch(UnexpectedErrors.handle);
  };
  const finish = () => timer !== undefined && save();
  const noteMap = (view: ViewState) => {
    const map = readChosenMap(view);
    if (map && Id64.isValid(view.id)) maps.set(view.id, map);
    else maps.delete(view.id);
  };
  const restoreMap = () => {
    const { view } = viewport;
    // Screens come back to a view with the map that it has by then.
    if (!ownMaps.has(view)) applyMap(view, maps.get(view.id));
  };
  const noteView = (_: Viewport, previous: ViewState) => {
    noteMap(previous);
    restoreMap();
  };
  const noteChange = () => {
    last = viewport.view;
    timer ??= setTimeout(save, savingInterval);
  };
  restoreMap();
  const removals = [
    viewport.onChangeView.addListener(noteView),
    viewport.onViewChanged.addListener(noteChange),
    viewport.onDisplayStyleChanged.addListener(noteChange),
  ];
  addEventListener("pagehide", finish);
  return () => {
    for (const remove of removals) remove();
    removeEventListener("pagehide", finish);
    finish();
  };
}

/** Loads the view that people have left a model with; `undefined` if there is none, or not any more. */
export async function loadLastView(varnix: VarnixConnection): Promise<ViewState | undefined> {
  if (!varnix.varnixId) return undefined;
  const { setting } = await getUiStateStorage().getSetting(settingNamespace, varnix.varnixId);
  if (!isRecord(setting) || !isRecord(setting.place)) return undefined;
  const maps = getChosenMaps(varnix);
  for (const [id, saved] of Object.entries(isRecord(setting.maps) ? setting.maps : {})) {
    const map = readSavedMap(saved);
    if (map && !maps.has(id)) maps.set(id, map);
  }
  const saved = (await varnix.views.getViewList()).find(({ id }) => id === setting.id);
  if (!saved) return undefined;
  const props = await varnix.views.getViewStateProps(saved.id);
  const viewDefinitionProps: ViewDefinitionProps = { ...props.viewDefinitionProps, ...setting.place };
  const view = await varnix.views.convertViewStatePropsToViewState({ ...props, viewDefinitionProps });
  applyMap(view, maps.get(saved.id));
  await view.load();
  return view;
}

/** Returns a new view of everything from where people have last looked at the model, with the map that they have chosen. */
export async function returnToLastPlace(view: SpatialViewState): Promise<SpatialViewState> {
  const { varnix } = view;
  if (!varnix.varnixId) return view;
  const { setting } = await getUiStateStorage().getSetting(placeNamespace, varnix.varnixId);
  if (!isRecord(setting)) return view;
  const { map, ...place } = setting;
  const props = view.toProps();
  const viewDefinitionProps: ViewDefinitionProps = { ...props.viewDefinitionProps, ...place };
  const moved = SpatialViewState.createFromProps({ ...props, viewDefinitionProps }, varnix);
  const found = moved.calculateFrustum() ? moved : view;
  applyMap(found, readSavedMap(map));
  await found.load();
  return found;
}

function getChosenMaps(varnix: VarnixConnection): Map<Id64String, ChosenMap> {
  const maps = chosenMaps.get(varnix) ?? new Map<Id64String, ChosenMap>();
  chosenMaps.set(varnix, maps);
  return maps;
}

function readSavedMap(map: unknown): ChosenMap | undefined {
  if (!isRecord(map) || !isRecord(map.props)) return undefined;
  const { props, baseHeight } = map;
  return { props, baseHeight: typeof baseHeight === "number" ? baseHeight : undefined };
}

/** What people choose of the map around a model. */
function readMap({ displayStyle }: ViewState): DisplayStyleSettingsProps {
  const { viewflags, backgroundMap, mapImagery } = displayStyle.settings.toOverrides({ includeBackgroundMap: true });
  return { viewflags: { backgroundMap: viewflags?.backgroundMap === true }, backgroundMap, mapImagery };
}

/** Returns the map around a view with which it didn't come. */
function readChosenMap(view: ViewState): ChosenMap | undefined {
  const props = readMap(view);
  if (JSON.stringify(props) === ownMaps.get(view)) return undefined;
  return { props, baseHeight: getBaseHeight(view.varnix), imagery: view.displayStyle.settings.mapImagery };
}

/** Puts the same map around a view as around another one. */
export function copyMap(from: ViewState, to: ViewState): void {
  applyMap(to, { props: readMap(from), imagery: from.displayStyle.settings.mapImagery });
}

function applyMap(view: ViewState, map: ChosenMap | undefined): void {
  ownMaps.set(view, JSON.stringify(readMap(view)));
  if (!map) return;
  const { settings } = view.displayStyle;
  settings.applyOverrides(map.props);
  settings.backgroundMap = moveGround(settings.backgroundMap, map.baseHeight, getBaseHeight(view.varnix));
  if (map.imagery) settings.mapImagery = map.imagery;
}
