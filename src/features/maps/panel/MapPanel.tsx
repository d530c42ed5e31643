import { useEffect, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { mapLayersTexts } from "#features/maps/mapLayersTexts.ts";
import { EyeButton } from "#features/panels/visibility/EyeButton.tsx";
import { AppServices } from "#frontend/AppServices.ts";
import { findGroundHeight } from "#frontend/maps/ground/findGroundHeight.ts";
import { MapTileTree } from "#frontend/maps/tree/MapTileTree.ts";
import type { ContextRealityModelState } from "#frontend/view/ContextRealityModelState.ts";
import type { DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { usePackageTexts } from "#ui/kit/foundation/PackageTexts.ts";
import { SvgAdd } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import { Select } from "#ui/kit/input/Select.tsx";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { openAddLayerDialog } from "./AddLayerDialog.tsx";
import { findBaseMap, getBaseMaps } from "./baseMaps.ts";
import { MapLayerRow } from "./MapLayerRow.tsx";
import { useMapDisplay } from "./useMapDisplay.ts";
import "./MapPanel.css";

/** Shows which map lies around the models of the active view, with its layers and scans, and changes that. */
export function MapPanel() {
  const viewport = useActiveViewport();
  const { translate } = usePackageTexts(mapLayersTexts);
  useMapDisplay(viewport);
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
      <Scans viewport={viewport} />
    </div>
  );
}

interface SectionProps {
  readonly viewport: ScreenViewport;
}

function Ground({ viewport }: SectionProps) {
  const { translate } = usePackageTexts(mapLayersTexts);
  const { displayStyle, viewFlags } = viewport;
  const isOn = viewFlags.backgroundMap;
  const lacksTerrain = useLacksTerrain(viewport);
  const registry = AppServices.mapLayerFormatRegistry;
  const known = getBaseMaps(registry);
  const current = findBaseMap(displayStyle.backgroundMapBase, known, registry);
  const choices = known.includes(current) ? known : [...known, current];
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
        onChange={({ target }) => displayStyle.changeBackgroundMapProps({ applyTerrain: target.checked })}
      />
      {lacksTerrain && <p className="map-panel-hint">{translate("MapPanel.noTerrain")}</p>}
    </section>
  );
}

/** Raises flat ground to the model, unless somebody has said how high it lies. */
function layGroundBelowModel(style: DisplayStyleState): void {
  const { groundBias, applyTerrain, globeMode } = style.backgroundMapSettings;
  if (groundBias === 0 && !applyTerrain)
    style.changeBackgroundMapProps({ groundBias: findGroundHeight(style.varnix, globeMode) });
}

/** Whether the map of a viewport wants terrain, and there is none to be had. */
function useLacksTerrain({ displayStyle, viewFlags, mapTileTreeRefs }: ScreenViewport): boolean {
  const [lacksTerrain, setLacksTerrain] = useState(false);
  const wantsTerrain = viewFlags.backgroundMap && displayStyle.backgroundMapSettings.applyTerrain;
  const owner = wantsTerrain ? mapTileTreeRefs.at(0)?.treeOwner : undefined;
  useEffect(() => {
    setLacksTerrain(false);
    let isCurrent = true;
    owner
      ?.loadTree()
      .then((tree) => isCurrent && setLacksTerrain(tree instanceof MapTileTree && !tree.loader.terrain))
      .catch(UnexpectedErrors.handle);
    return () => {
      isCurrent = false;
    };
  }, [owner]);
  return lacksTerrain;
}

function Layers({ viewport }: SectionProps) {
  const { translate } = usePackageTexts(mapLayersTexts);
  const { displayStyle } = viewport;
  // The topmost first, as they lie over each other.
  const rows = [true, false].flatMap((isOverlay) =>
    displayStyle
      .getMapLayers(isOverlay)
      .map((layer, index) => ({ layer, place: { index, isOverlay } }))
      .reverse(),
  );
  return (
    <section>
      <div className="map-panel-line">
        <h3>{translate("MapPanel.layers")}</h3>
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

function Scans({ viewport }: SectionProps) {
  const { translate } = usePackageTexts(mapLayersTexts);
  const models = viewport.displayStyle.contextRealityModelStates;
  if (models.length === 0) return null;
  return (
    <section>
      <div className="map-panel-line">
        <h3>{translate("MapPanel.scans")}</h3>
      </div>
      <ul>
        {models.map((model) => (
          <ScanRow key={model.modelId} model={model} />
        ))}
      </ul>
    </section>
  );
}

function ScanRow({ model }: { readonly model: ContextRealityModelState }) {
  const { translate } = usePackageTexts(mapLayersTexts);
  const name = model.name || translate("MapPanel.unnamed");
  const tooltip = translate(model.invisible ? "MapPanel.show" : "MapPanel.hide", { name });
  return (
    <li className="map-panel-row" data-hidden={model.invisible || undefined}>
      <div className="map-panel-line">
        <EyeButton
          tabIndex={0}
          status={{ state: model.invisible ? "hidden" : "visible", tooltip }}
          onChange={(isShown) => {
            model.invisible = !isShown;
          }}
        />
        <span className="map-panel-name" title={model.description || name}>
          {name}
        </span>
      </div>
    </li>
  );
}
