/*
 * Draws the list of layers from the map's state and sends each change to the layer manager of the
 * map. The switches and sliders hold no values of their own: they show what the state says and
 * change when the state does. Only whether the box is open and whether a group is unfolded is kept
 * here. Layers with a group name are gathered under one switch, the others stand directly in the
 * list.
 */
import { useState } from "react";
import type { LayerState } from "#features/provisioning/sitemap/model/LayerState.ts";
import { compactWidth } from "#features/provisioning/sitemap/SiteMap.ts";
import { useMapSelector, useSiteMap } from "#features/provisioning/sitemap/SiteMapContext.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import { SvgChevronDown, SvgChevronRight, SvgClose, SvgLayers, SvgStatusWarning } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import { Slider } from "#ui/kit/input/Slider.tsx";
import { Spinner } from "#ui/kit/progress/ProgressBar.tsx";
import { LayerLabelIcon } from "./icons.tsx";
import { Picture } from "./Picture.tsx";
import "./LayerInputsBox.css";

/** Lists the layers, each with a switch. It folds into a button. */
export function LayerInputsBox() {
  const { translate } = useSiteMapTranslation();
  const layers = useMapSelector((state) => state.layers);
  const { control } = useSiteMap().map;
  // Measured once, on the first render. Later changes of the width neither open nor close the box.
  const [isOpen, setOpen] = useState(() => control.getContainer().clientWidth >= compactWidth);
  // A map without layers shows neither the box nor its button.
  if (layers.length === 0) return null;
  if (!isOpen)
    return (
      <div className="mapls-float mapls-layers-button">
        <IconButton
          styleType="borderless"
          label={translate("common.layers")}
          aria-expanded={false}
          onClick={() => setOpen(true)}
        >
          <SvgLayers />
        </IconButton>
      </div>
    );
  // Groups stand where their first layer stands, and layers keep their order within. Layers named
  // A, none, A give group A with two layers, then the single one. All layers without a group share
  // the key undefined, so they come together as well.
  const groups = Map.groupBy(layers, ({ groupName }) => groupName);
  return (
    <section className="mapls-float mapls-layer-inputs-box" aria-label={translate("common.layers")}>
      <header>
        <h2>{translate("common.layers")}</h2>
        <IconButton styleType="borderless" label={translate("common.close")} onClick={() => setOpen(false)}>
          <SvgClose />
        </IconButton>
      </header>
      <ul className="mapls-layer-inputs-content">
        {[...groups].map(([name, members]) =>
          name === undefined ? (
            members.map((layer) => <LayerInput key={layer.id} layer={layer} />)
          ) : (
            <GroupLayerInput key={`group ${name}`} name={name} layers={members} />
          ),
        )}
      </ul>
    </section>
  );
}

/**
 * One switch for several layers, above a list that can be folded. Folding only hides the rows and
 * doesn't touch the visibility of the layers.
 */
function GroupLayerInput({ name, layers }: { readonly name: string; readonly layers: readonly LayerState[] }) {
  const { layers: manager } = useSiteMap();
  const [isExpanded, setExpanded] = useState(true);
  // One visible layer turns the switch of the group on.
  const isVisible = layers.some((layer) => layer.isVisible);
  return (
    <li>
      <div className="mapls-layer-input-content">
        <button
          type="button"
          className="mapls-layer-group"
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
        >
          {isExpanded ? <SvgChevronDown /> : <SvgChevronRight />}
          {name}
        </button>
        <ToggleSwitch
          className="mapls-switch"
          aria-label={name}
          checked={isVisible}
          onChange={() => {
            // All layers get the same new value, taken from the last render, instead of each being
            // flipped. With one of three visible, the first press hides all and the next shows all
            // three, so an earlier mix isn't restored.
            for (const { id } of layers) manager.setVisible(id, !isVisible);
          }}
        />
      </div>
      {isExpanded && (
        <ul>
          {layers.map((layer) => (
            <LayerInput key={layer.id} layer={layer} />
          ))}
        </ul>
      )}
    </li>
  );
}

/**
 * One row: icon, name, loading and failure signs, and the switch. Loading and failure are
 * independent of each other and of the switch, so a hidden layer can show them too. The slider
 * appears only while the layer is visible and asks for one; it runs from 0 to 1 in steps of 0.01.
 */
function LayerInput({ layer }: { readonly layer: LayerState }) {
  const { layers: manager } = useSiteMap();
  const { translate } = useSiteMapTranslation();
  const { id, iconSrc, isVisible, isLoaded, failure, opacity } = layer;
  // A layer without a name is called by the text for its type. The slider's label uses the same
  // name.
  const name = layer.name ?? translate(`layerTypes.${layer.type}`);
  return (
    <li>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is inside */}
      <label className="mapls-layer-input-content">
        {iconSrc ? <Picture imageId={iconSrc} className="mapls-api-icon" /> : <LayerLabelIcon {...layer} />}
        <span className="mapls-layer-name" title={name}>
          {name}
        </span>
        {!isLoaded && <Spinner size="small" alt={translate("common.loading")} />}
        {failure !== undefined && (
          <span role="img" aria-label={failure} title={failure}>
            <SvgStatusWarning fill="var(--dxu-warning)" />
          </span>
        )}
        <ToggleSwitch
          className="mapls-switch"
          checked={isVisible}
          onChange={() => manager.setVisible(id, !isVisible)}
        />
      </label>
      {isVisible && layer.showOpacitySlider && (
        <Slider
          className="mapls-slider"
          aria-label={translate("opacity", { name })}
          values={[opacity]}
          min={0}
          max={1}
          step={0.01}
          minLabel=""
          maxLabel=""
          onUpdate={([value]) => manager.setOpacity(id, value)}
        />
      )}
    </li>
  );
}
