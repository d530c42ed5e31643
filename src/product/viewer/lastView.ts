import type { DisplayStyleSettingsProps } from "#common/display/DisplayStyleSettingsProps.ts";
import type { ViewDefinitionProps } from "#common/element/ViewStateProps.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Id64 } from "#core/ids/Id64.ts";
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

/** The maps that views had before those that people had chosen were put in their place, as JSON. */
const ownMaps = new WeakMap<ViewState, string>();

/** Notes the saved view that people are in, where they look from, and the map that they have chosen. Returns what ends that. */
export function followLastView(viewport: ScreenViewport): () => void {
  const { varnixId } = viewport.varnix;
  let ownMap = "";
  let timer: ReturnType<typeof setTimeout> | undefined;
  let last: ViewState | undefined;
  const save = () => {
    clearTimeout(timer);
    timer = undefined;
    const isSaved = last !== undefined && Id64.isValid(last.id);
    if (!varnixId || !last || !(isSaved || last.isSpatialView())) return;
    const props: Readonly<Partial<Record<string, unknown>>> = { ...last.toJSON() };
    const place = Object.fromEntries(placeNames.map((name) => [name, props[name]]));
    const map = readMap(last);
    // Otherwise, it may be another one by the next time.
    const chosen = JSON.stringify(map) !== ownMap && { map };
    const [namespace, setting] = isSaved
      ? [settingNamespace, { id: last.id, place, ...chosen }]
      : [placeNamespace, { ...place, ...chosen }];
    getUiStateStorage().saveSetting(namespace, varnixId, setting).catch(UnexpectedErrors.handle);
  };
  const finish = () => timer !== undefined && save();
  const noteOwnMap = () => {
    ownMap = ownMaps.get(viewport.view) ?? JSON.stringify(readMap(viewport.view));
  };
  const noteView = (_: Viewport, previous: ViewState) => {
    // Screens come back to it, with the map that it has by then.
    ownMaps.set(previous, ownMap);
    noteOwnMap();
  };
  const noteChange = () => {
    last = viewport.view;
    timer ??= setTimeout(save, savingInterval);
  };
  noteOwnMap();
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
  const saved = (await varnix.views.getViewList()).find(({ id }) => id === setting.id);
  if (!saved) return undefined;
  const props = await varnix.views.getViewStateProps(saved.id);
  const viewDefinitionProps: ViewDefinitionProps = { ...props.viewDefinitionProps, ...setting.place };
  const view = await varnix.views.convertViewStatePropsToViewState({ ...props, viewDefinitionProps });
  applyMap(view, setting.map);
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
  applyMap(found, map);
  await found.load();
  return found;
}

/** What people choose of the map around a model. */
function readMap({ displayStyle }: ViewState): DisplayStyleSettingsProps {
  const { viewflags, backgroundMap, mapImagery } = displayStyle.settings.toOverrides({ includeBackgroundMap: true });
  return { viewflags: { backgroundMap: viewflags?.backgroundMap === true }, backgroundMap, mapImagery };
}

/** Puts the same map around a view as around another one. */
export function copyMap(from: ViewState, to: ViewState): void {
  to.displayStyle.settings.applyOverrides(readMap(from));
}

function applyMap(view: ViewState, map: unknown): void {
  if (!isRecord(map)) return;
  ownMaps.set(view, JSON.stringify(readMap(view)));
  view.displayStyle.settings.applyOverrides(map);
}
