import { DefaultMarkerIcon } from "#features/maps/symbols/DefaultMarkerIcon.ts";
import { type AnyEsriSymbol, EsriPMS, EsriSFS, EsriSLS } from "#features/maps/symbols/EsriSymbol.ts";

const line = { type: "esriSLS", style: "esriSLSSolid", color: [0, 110, 160, 255], width: 1.5 };
const area = { type: "esriSFS", style: "esriSFSSolid", color: [0, 174, 239, 90], outline: line };

/** Returns the look of features whose server doesn't say it. Its picture still has to be loaded. */
export function createDefaultSymbol(kind: "point" | "path" | "area"): AnyEsriSymbol {
  if (kind === "path") return EsriSLS.fromJSON(line);
  if (kind === "area") return EsriSFS.fromJSON(area);
  // The tip of the pin is at the place.
  return EsriPMS.fromJSON({ type: "esriPMS", ...DefaultMarkerIcon.getContent(), width: 15, height: 23, yoffset: 11.5 });
}
