/*
 * Draws one map layer as a list row with an eye, a menu and an opacity slider, and below it the
 * sublayers where a service offers a choice. The components keep no state: they read what they
 * show from the layer settings and send changes to the display style of the viewport. A change
 * becomes visible here once the parent draws the row again with the new settings.
 */
import { ImageMapLayerSettings, type ModelMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { MapSubLayerSettings } from "#common/display/MapSubLayerSettings.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { mapLayersTexts } from "#features/maps/mapLayersTexts.ts";
import { EyeButton } from "#features/panels/visibility/EyeButton.tsx";
import type { MapLayerIndex } from "#frontend/view/MapDisplayState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { usePackageTexts } from "#ui/kit/foundation/PackageTexts.ts";
import { SvgMore } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { Slider } from "#ui/kit/input/Slider.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";

/** Formats that draw one of a service's layers at a time. */
const singleLayerFormats: readonly string[] = ["WMTS", "ArcGISFeature", "OgcApiFeatures"];

/**
 * Changes are addressed by place and not by the layer object, so both must come from the same
 * reading of the display style.
 */
interface MapLayerRowProps {
  readonly viewport: ScreenViewport;
  readonly layer: ImageMapLayerSettings | ModelMapLayerSettings;
  readonly place: MapLayerIndex;
}

/** A layer of the map, with all that people can do to it. */
export function MapLayerRow({ viewport, layer, place }: MapLayerRowProps) {
  const { translate } = usePackageTexts(mapLayersTexts);
  const { displayStyle } = viewport;
  const { index, isOverlay } = place;
  // An empty name counts as none, hence the fallback with || instead of ??.
  const name = layer.name || translate("MapPanel.unnamed");
  // Moves stay within the layer's own group, overlays or ground layers, since the index counts in
  // that group alone.
  const move = (toIndex: number) => displayStyle.moveMapLayerToIndex(index, toIndex, isOverlay);
  // The labels double as React keys of the menu items, so no two entries may have the same text.
  const items = [
    {
      label: translate("MapPanel.goThere"),
      // Nothing waits for the promise behind a menu click, so a failure has to be passed on here.
      run: () => viewport.viewMapLayerRange(place, viewport).catch(UnexpectedErrors.handle),
    },
    {
      label: translate("MapPanel.moveUp"),
      isDisabled: index === displayStyle.getMapLayers(isOverlay).length - 1,
      // Up means a higher index. Of three layers the topmost has index 2, which equals length - 1,
      // so this entry is disabled for it.
      run: () => move(index + 1),
    },
    { label: translate("MapPanel.moveDown"), isDisabled: index === 0, run: () => move(index - 1) },
    {
      label: translate(isOverlay ? "MapPanel.layOnGround" : "MapPanel.layOverModels"),
      run: () => {
        // Detaching comes first, while the place still names this layer. The same settings then
        // join the other group, so that name, visibility and opacity come along.
        displayStyle.detachMapLayerByIndex(place);
        displayStyle.attachMapLayer({ settings: layer, mapLayerIndex: { index: -1, isOverlay: !isOverlay } });
      },
    },
    { label: translate("MapPanel.remove"), run: () => displayStyle.detachMapLayerByIndex(place) },
  ];
  // The slider shows opacity in percent while the settings hold transparency from 0 to 1: a
  // transparency of 0.25 shows as 75, and choosing 40 stores 0.6. The data-hidden attribute falls
  // back to undefined because React would write false out as text, and the attribute would then
  // exist on visible rows too.
  return (
    <li className="map-panel-row" data-hidden={!layer.visible || undefined}>
      <div className="map-panel-line">
        <EyeButton
          tabIndex={0}
          status={{
            state: layer.visible ? "visible" : "hidden",
            tooltip: translate(layer.visible ? "MapPanel.hide" : "MapPanel.show", { name }),
          }}
          onChange={(visible) => displayStyle.changeMapLayerProps({ visible }, place)}
        />
        <span className="map-panel-name" title={layer instanceof ImageMapLayerSettings ? layer.url : name}>
          {name}
        </span>
        <DropdownMenu
          placement="bottom-end"
          menuItems={items.map(({ label, isDisabled, run }) => (
            <MenuItem key={label} disabled={isDisabled} onClick={run}>
              {label}
            </MenuItem>
          ))}
        >
          <IconButton styleType="borderless" size="small" label={translate("MapPanel.more", { name })}>
            <SvgMore />
          </IconButton>
        </DropdownMenu>
      </div>
      <Slider
        aria-label={translate("MapPanel.opacity", { name })}
        minLabel=""
        maxLabel=""
        disabled={!layer.visible}
        values={[Math.round(100 * (1 - layer.transparency))]}
        tooltipProps={(_, value) => ({ content: `${value} %` })}
        onUpdate={([opacity]) => displayStyle.changeMapLayerProps({ transparency: 1 - opacity / 100 }, place)}
      />
      {layer instanceof ImageMapLayerSettings && <SubLayers viewport={viewport} layer={layer} place={place} />}
    </li>
  );
}

/**
 * Narrows the layer to image layers, whose sublayers are read below. MapLayerRow checks for that
 * class before it draws this component.
 */
interface SubLayersProps extends MapLayerRowProps {
  readonly layer: ImageMapLayerSettings;
}

/** What a service lets people choose from. A single one is the layer itself. */
function SubLayers({ viewport, layer, place }: SubLayersProps) {
  const { translate } = usePackageTexts(mapLayersTexts);
  // Only leaves get an eye of their own; groups stay in the settings and are dealt with in show.
  const choices = layer.subLayers.filter((subLayer) => subLayer.isLeaf);
  if (choices.length < 2) return null;
  const show = ({ id, name }: MapSubLayerSettings, visible: boolean) => {
    // Goes through all sublayers and not just the choices, so that groups are kept in the new list
    // and can be switched off.
    const subLayers = layer.subLayers.map((other) => {
      const isMeant = other.id === id && other.name === name;
      // Groups with a name draw all that they hold.
      const isHidden =
        !isMeant && ((visible && singleLayerFormats.includes(layer.formatId)) || (other.isNamed && !other.isLeaf));
      // Later spreads win over the stored values. In a WMTS with A visible, showing B turns B on
      // and A off, while hiding B leaves A as it was. A sublayer is never both meant and hidden,
      // so the order of the last two doesn't matter.
      return { ...other.toJSON(), ...(isMeant && { visible }), ...(isHidden && { visible: false }) };
    });
    viewport.displayStyle.changeMapLayerProps({ subLayers }, place);
  };
  return (
    <ul>
      {choices.map((subLayer) => {
        const name = subLayer.title ?? subLayer.name;
        return (
          <li key={subLayer.idString} className="map-panel-line" data-hidden={!subLayer.visible || undefined}>
            <EyeButton
              tabIndex={0}
              status={{
                state: subLayer.visible ? "visible" : "hidden",
                tooltip: translate(subLayer.visible ? "MapPanel.hide" : "MapPanel.show", { name }),
              }}
              onChange={(visible) => show(subLayer, visible)}
            />
            <span className="map-panel-name">{name}</span>
          </li>
        );
      })}
    </ul>
  );
}
