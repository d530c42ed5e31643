/*
 * Builds the panel for the map around the models: base map and terrain, layers, and scans. The
 * viewport and its display style hold the state, and the sections change them directly. A change
 * of view or style draws the whole panel again through useMapDisplay. Terrain and scans can arrive
 * or fail without such a change, so the sections that show them also subscribe to rendering or
 * tile loading. Ground and layers need a model with a place on earth, while scans are listed in
 * any 3D view that has them.
 */
import { useCallback, useSyncExternalStore } from "react";
import { RealityDataProvider } from "#common/display/RealityDataSourceKey.ts";
import { getScanAddress } from "#features/maps/access/findServersInViews.ts";
import { rememberOwnServer } from "#features/maps/access/rememberMapServers.ts";
import { mapLayersTexts } from "#features/maps/mapLayersTexts.ts";
import { EyeButton } from "#features/panels/visibility/EyeButton.tsx";
import { AppServices } from "#frontend/AppServices.ts";
import { TileTreeLoadStatus, TileTreeRegistry } from "#frontend/connection/TileTreeRegistry.ts";
import { findGroundHeight } from "#frontend/maps/ground/findGroundHeight.ts";
import { reloadMissingRealityModels } from "#frontend/maps/reloadMissingRealityModels.ts";
import { reloadMissingTerrain } from "#frontend/maps/reloadMissingTerrain.ts";
import { MapTileTree } from "#frontend/maps/tree/MapTileTree.ts";
import type { ContextRealityModelState } from "#frontend/view/ContextRealityModelState.ts";
import type { DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { usePackageTexts } from "#ui/kit/foundation/PackageTexts.ts";
import { SvgAdd } from "#ui/kit/icons/icons.tsx";
import { Button, IconButton } from "#ui/kit/input/Button.tsx";
import { ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import { Select } from "#ui/kit/input/Select.tsx";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { openAddLayerDialog } from "./AddLayerDialog.tsx";
import { findBaseMap, getBaseMaps } from "./baseMaps.ts";
import { MapLayerRow } from "./MapLayerRow.tsx";
import { useMapDisplay } from "./useMapDisplay.ts";
import "./MapPanel.css";

export interface MapPanelProps {
  /** Leads people to where they sign in. Given while nobody is signed in: scans of the cloud can't be had then. */
  readonly onSignIn?: () => void;
}

/** Shows which map lies around the models of the active view, with its layers and scans, and changes that. */
export function MapPanel({ onSignIn }: MapPanelProps) {
  const viewport = useActiveViewport();
  const { translate } = usePackageTexts(mapLayersTexts);
  // Runs before the early return, as React needs the same hooks in the same order each time. It
  // accepts an undefined viewport for that reason.
  useMapDisplay(viewport);
  // Covers two cases with one note: no active viewport, and a view that isn't 3D.
  if (!viewport?.view.is3d()) return <p className="map-panel-note">{translate("MapPanel.only3d")}</p>;
  return (
    <div className="map-panel">
      {viewport.varnix.isGeoLocated ? (
        <>
          <Ground viewport={viewport} />
          <Layers viewport={viewport} />
        </>
      ) : (
        <p className="map-panel-note">{translate("MapPanel.noPlace")}</p>
      )}
      <Scans viewport={viewport} onSignIn={onSignIn} />
    </div>
  );
}

interface SectionProps {
  readonly viewport: ScreenViewport;
}

/**
 * Switches the background map and picks its base map and terrain. The controls for the latter two
 * are disabled while the map is off, yet go on showing what is set.
 */
function Ground({ viewport }: SectionProps) {
  const { translate } = usePackageTexts(mapLayersTexts);
  const { displayStyle, viewFlags } = viewport;
  const isOn = viewFlags.backgroundMap;
  const lacksTerrain = useLacksTerrain(viewport);
  const registry = AppServices.mapLayerFormatRegistry;
  const known = getBaseMaps(registry);
  const current = findBaseMap(displayStyle.backgroundMapBase, known, registry);
  // A style can show a base map that isn't among the known ones. findBaseMap then returns a new
  // object, which the comparison by identity doesn't find, and it is added so that the select has
  // an option for its current value.
  const choices = known.includes(current) ? known : [...known, current];
  // Texts for the two base maps that come without a name of their own, looked up by their id.
  const names: Readonly<Record<string, string>> = {
    world: translate("MapPanel.world"),
    plain: translate("MapPanel.plain"),
  };
  return (
    <section>
      <ToggleSwitch
        className="map-panel-line"
        size="small"
        label={<strong>{translate("MapPanel.title")}</strong>}
        checked={isOn}
        onChange={() => {
          // Only switching on fits the height, and it does so before the flag is set, so the map
          // doesn't appear at the old height first.
          if (!isOn) layGroundBelowModel(displayStyle);
          viewport.viewFlags = viewFlags.with("backgroundMap", !isOn);
        }}
      />
      <div className="map-panel-line">
        <span>{translate("MapPanel.baseMap")}</span>
        <Select
          size="small"
          aria-label={translate("MapPanel.baseMap")}
          disabled={!isOn}
          value={current.id}
          options={choices.map(({ id, name }) => ({ value: id, label: name ?? names[id] }))}
          onChange={(id) => {
            // The select hands back an id alone, so the settings have to be looked up in the same
            // list that made the options.
            const chosen = choices.find((map) => map.id === id);
            if (chosen) displayStyle.backgroundMapBase = chosen.settings;
          }}
        />
      </div>
      <ToggleSwitch
        className="map-panel-line"
        size="small"
        label={translate("MapPanel.terrain")}
        disabled={!isOn}
        checked={displayStyle.backgroundMapSettings.applyTerrain}
        onChange={({ target }) => {
          displayStyle.changeBackgroundMapProps({ applyTerrain: target.checked });
          // Follows the change of the setting, and only when terrain is switched on; switching it
          // off needs nothing loaded.
          if (target.checked) reloadMissingTerrain();
        }}
      />
      {lacksTerrain && <p className="map-panel-hint">{translate("MapPanel.noTerrain")}</p>}
    </section>
  );
}

/** Raises flat ground to the model, unless somebody has said how high it lies. */
function layGroundBelowModel(style: DisplayStyleState): void {
  // A bias of 0 is taken to mean that nobody has set one: 12 stays 12, while 0 is replaced by the
  // height found. With terrain on, the bias is left alone. A found height of 0 stores 0, so the
  // search runs again the next time the map is switched on.
  const { groundBias, applyTerrain, globeMode } = style.backgroundMapSettings;
  if (groundBias === 0 && !applyTerrain)
    style.changeBackgroundMapProps({ groundBias: findGroundHeight(style.varnix, globeMode) });
}

/** Whether the map of a viewport wants terrain, and there is none to be had. It may still come. */
function useLacksTerrain(viewport: ScreenViewport): boolean {
  // The subscription is memoized because React would subscribe anew whenever it gets another
  // function. The listener runs with each rendering of the viewport, but the answer is a boolean,
  // so the component is drawn again only when that flips.
  return useSyncExternalStore(
    useCallback((onChange) => viewport.onRender.addListener(onChange), [viewport]),
    () => {
      const { displayStyle, viewFlags, mapTileTreeRefs } = viewport;
      const wantsTerrain = viewFlags.backgroundMap && displayStyle.backgroundMapSettings.applyTerrain;
      // While the tree is still loading this is undefined, and the answer below is false. The hint
      // thus appears only once a tree is there and its loader has no terrain.
      const tree = wantsTerrain ? mapTileTreeRefs.at(0)?.treeOwner.tileTree : undefined;
      return tree instanceof MapTileTree && !tree.loader.terrain;
    },
  );
}

function Layers({ viewport }: SectionProps) {
  const { translate } = usePackageTexts(mapLayersTexts);
  // Overlays come before ground layers, and each layer gets its index before its group is
  // reversed. Ground layers A and B become the rows B with index 1 and A with index 0, so a place
  // still fits the order in the display style.
  const { displayStyle } = viewport;
  // The topmost first, as they lie over each other.
  const rows = [true, false].flatMap((isOverlay) =>
    displayStyle
      .getMapLayers(isOverlay)
      .map((layer, index) => ({ layer, place: { index, isOverlay } }))
      .reverse(),
  );
  // Row keys are made from the place, so a row belongs to a position: after a move the same rows
  // stay and receive other layers.
  return (
    <section>
      <div className="map-panel-line">
        <h2>{translate("MapPanel.layers")}</h2>
        <IconButton
          styleType="borderless"
          size="small"
          label={translate("MapPanel.addLayer")}
          onClick={() => openAddLayerDialog(viewport)}
        >
          <SvgAdd />
        </IconButton>
      </div>
      {rows.length === 0 && <p className="map-panel-hint">{translate("MapPanel.noLayers")}</p>}
      <ul>
        {rows.map(({ layer, place }) => (
          <MapLayerRow key={`${place.isOverlay} ${place.index}`} viewport={viewport} layer={layer} place={place} />
        ))}
      </ul>
    </section>
  );
}

/**
 * A scan that is still loading, or has no tree reference, doesn't count as missing.
 */
const isMissing = ({ treeRef }: ContextRealityModelState) =>
  treeRef?.treeOwner.loadStatus === TileTreeLoadStatus.NotFound;
/**
 * Stands outside the component so that it is the same function at each drawing, and React keeps
 * one subscription.
 */
const subscribeToTrees = (onChange: () => void) => {
  const removals = [
    TileTreeRegistry.onTreeLoad.addListener(onChange),
    // Tilesets that others name are read with the children of their tiles.
    AppServices.tileAdmin.onTileChildrenLoad.addListener(onChange),
  ];
  return () => {
    for (const remove of removals) remove();
  };
};

/** Returns the key of the text that says why not all of a scan is shown; `undefined` where all of it is. */
function findGap({ treeRef }: ContextRealityModelState): "partlyMissing" | "unknownTiles" | undefined {
  // Missing tilesets take precedence where a scan has both gaps, as the row has room for one hint.
  if (treeRef?.hasMissingTilesets) return "partlyMissing";
  return treeRef?.hasUnknownTiles ? "unknownTiles" : undefined;
}

/**
 * Lists the scans and, if some are missing, gives one reason with the button that may help.
 */
function Scans({ viewport, onSignIn }: SectionProps & MapPanelProps) {
  const { translate } = usePackageTexts(mapLayersTexts);
  // The snapshot below has to be a string, which React compares by value; a fresh array would look
  // changed at every reading. Two scans may give "false undefined,true partlyMissing", and any
  // change in that text draws the section again.
  const models = viewport.displayStyle.contextRealityModelStates;
  // Others mean that one has come, or turned out to be missing.
  useSyncExternalStore(subscribeToTrees, () => models.map((model) => `${isMissing(model)} ${findGap(model)}`).join());
  const missing = models.filter(isMissing);
  // Signing in is offered only if the caller gave a way to do so and at least one missing scan
  // comes from the cloud provider.
  const needsSignIn =
    !!onSignIn && missing.some(({ rdSourceKey }) => rdSourceKey?.provider === RealityDataProvider.Pellora);
  const { servers } = AppServices.mapLayerFormatRegistry;
  // Only missing scans are looked at, so a server that is refused but not needed by any of them
  // isn't offered.
  const refused = missing
    .map(({ url, rdSourceKey }) => getScanAddress({ tilesetUrl: url, rdSourceKey }))
    .filter((address) => servers.isRefused(address));
  const allow = () => {
    // All addresses are allowed before the single reload at the end, because scans asked for
    // earlier would be refused again.
    for (const address of refused) {
      rememberOwnServer(address);
      servers.allow(address);
    }
    reloadMissingRealityModels();
  };
  // Must stay below the hooks above, or their number would change when the first scan is attached.
  if (models.length === 0) return null;
  // Signing in goes first: where one scan needs it and another is refused, the button to allow
  // servers shows up only after no missing scan needs a sign-in.
  const hint = needsSignIn ? "scansNeedSignIn" : refused.length > 0 ? "scansRefused" : "noScans";
  return (
    <section>
      <div className="map-panel-line">
        <h2>{translate("MapPanel.scans")}</h2>
      </div>
      <ul>
        {models.map((model) => (
          <ScanRow key={model.modelId} model={model} isMissing={missing.includes(model)} />
        ))}
      </ul>
      {missing.length > 0 && (
        <div className="map-panel-line">
          <p className="map-panel-hint">{translate(`MapPanel.${hint}`)}</p>
          {needsSignIn && (
            <Button size="small" onClick={onSignIn}>
              {translate("MapPanel.signIn")}
            </Button>
          )}
          {hint === "scansRefused" && (
            <Button size="small" onClick={allow}>
              {translate("MapPanel.allowServers")}
            </Button>
          )}
        </div>
      )}
    </section>
  );
}

interface ScanRowProps {
  readonly model: ContextRealityModelState;
  /** Whether it can't be had: then it isn't in the view, whatever its eye says. */
  readonly isMissing: boolean;
}

/**
 * Draws one scan with its eye. A missing one looks hidden and its eye is disabled, but its stored
 * visibility stays untouched and applies again when the scan arrives.
 */
function ScanRow({ model, isMissing }: ScanRowProps) {
  const { translate } = usePackageTexts(mapLayersTexts);
  const name = model.name || translate("MapPanel.unnamed");
  const gap = findGap(model);
  const tooltip = translate(model.invisible ? "MapPanel.show" : "MapPanel.hide", { name });
  return (
    <li className="map-panel-row" data-hidden={model.invisible || isMissing || undefined}>
      <div className="map-panel-line">
        <EyeButton
          tabIndex={0}
          status={{ state: model.invisible || isMissing ? "hidden" : "visible", tooltip, isDisabled: isMissing }}
          onChange={(isShown) => {
            // The eye reports what is shown and the model stores the opposite, hence the negation.
            model.invisible = !isShown;
          }}
        />
        <span className="map-panel-name" title={model.description || name}>
          {name}
        </span>
      </div>
      {gap && <p className="map-panel-hint">{translate(`MapPanel.${gap}`)}</p>}
    </li>
  );
}
