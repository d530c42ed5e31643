/*
 * Two buttons that zoom the map out and in by one level per press. The control keeps no state and
 * leaves the animation and the limits of the zoom to the map.
 */
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import { SvgAdd, SvgMinimize } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { ButtonGroup } from "#ui/kit/input/ButtonGroup.tsx";

/**
 * Takes the map as a property, so it doesn't read it from the context.
 */
export function ZoomControl({ map: { control } }: { readonly map: ExtendedMap }) {
  const { translate } = useSiteMapTranslation();
  return (
    <ButtonGroup className="mapls-float mapls-zoom-buttons">
      <IconButton styleType="borderless" label={translate("common.zoomOut")} onClick={() => control.zoomOut()}>
        <SvgMinimize />
      </IconButton>
      <IconButton styleType="borderless" label={translate("common.zoomIn")} onClick={() => control.zoomIn()}>
        <SvgAdd />
      </IconButton>
    </ButtonGroup>
  );
}
