/*
 * Turns typed text into suggestions and moves the map to the chosen one. Text that reads as a
 * position becomes a single suggestion without asking the service; other text waits for a pause
 * and is then searched. The suggestions carry only a key, and the coordinates wait under that key
 * until one is shown.
 */
import { Marker } from "maplibre-gl";
import { useEffect, useRef } from "react";
import type { CoordinateDto } from "#clients/site/siteRecords.ts";
import { parseLatLong } from "#features/provisioning/geo/parseLatLong.ts";
import { townZoom } from "#features/provisioning/sitemap/SiteMap.ts";
import { useSiteMap } from "#features/provisioning/sitemap/SiteMapContext.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";
import { SvgSearch } from "#ui/kit/icons/icons.tsx";
import { AutoSuggest, type AutoSuggestData } from "#ui/kit/input/AutoSuggest.tsx";

/** Milliseconds that people may pause while they type. */
const delay = 250;

/** Finds a place by its name or its position, and shows it with a marker. */
export function FindPlace() {
  const { map, site } = useSiteMap();
  const { translate } = useSiteMapTranslation();
  const found = useRef(new Map<string, CoordinateDto>());
  const marker = useRef<Marker>(undefined);
  const lastText = useRef("");
  const suggestions = useRef<Promise<readonly AutoSuggestData[]>>(undefined);
  // The marker belongs to the map, not to React, so it has to be removed by hand when this control
  // goes away.
  useEffect(() => () => void marker.current?.remove(), []);
  const suggest = async (text: string): Promise<readonly AutoSuggestData[]> => {
    lastText.current = text;
    const position = parseLatLong(text);
    if (position) {
      const [latitude, longitude] = position;
      // The text itself is the key here, matching the value of the only suggestion.
      found.current = new Map([[text, { latitude, longitude }]]);
      return [{ value: text, label: translate("places.position", { latitude, longitude }) }];
    }
    if (text.trim().length < 2) return [];
    await new Promise((resolve) => setTimeout(resolve, delay));
    // Newer text arrived during the pause, so this call gives up. If "Berl" follows "Ber" within
    // 250 ms, only "Berl" is searched.
    if (lastText.current !== text) return [];
    const places = await site.searchPlaces(text.trim());
    // Keyed by index, as two places can share a name.
    found.current = new Map(places.map(({ location }, index) => [`${index}`, location]));
    const countries = new Intl.DisplayNames(getTextLocale() ?? "en", { type: "region" });
    return places.map(({ name, country }, index) => ({
      value: `${index}`,
      label: `${name}, ${countries.of(country)}`,
    }));
  };
  const show = ({ value }: AutoSuggestData) => {
    // Makes a showFirst that still waits find a different value and leave this choice alone.
    suggestions.current = undefined;
    const place = found.current.get(value);
    if (!place) return;
    marker.current ??= new Marker({ color: "var(--dxu-accent)" });
    marker.current.setLngLat([place.longitude, place.latitude]).addTo(map.control);
    map.control.jumpTo({ center: [place.longitude, place.latitude], zoom: townZoom });
  };
  /** People who haven't chosen a place mean the first one, also when they are quicker than the service. */
  const showFirst = async () => {
    // Remembered before waiting: if people type on or choose meanwhile, the comparison below fails
    // and nothing is shown. A failed search counts as no suggestions.
    const wanted = suggestions.current;
    const [first] = (await wanted?.catch(() => [])) ?? [];
    if (first && suggestions.current === wanted) show(first);
  };
  return (
    <search className="mapls-find-place">
      <SvgSearch />
      <AutoSuggest
        aria-label={translate("places.find")}
        placeholder={translate("places.find")}
        getSuggestions={(text) => {
          suggestions.current = suggest(text);
          return suggestions.current;
        }}
        onSuggestionSelected={show}
        onPressEnter={showFirst}
        onPressEscape={() => marker.current?.remove()}
      />
    </search>
  );
}
