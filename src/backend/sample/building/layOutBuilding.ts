import type { BuildingPart } from "./BuildingPart.ts";
import { layOutEntrance, layOutEnvelope } from "./layOutEnvelope.ts";
import { layOutFurniture, layOutRoofPlant } from "./layOutEquipment.ts";
import { layOutServices } from "./layOutServices.ts";
import { layOutStructure } from "./layOutStructure.ts";

/**
 * An office building of four storeys, by the names of the models that hold its parts. One corner is still being built,
 * so that one can look inside. The same building each time.
 */
export function layOutBuilding(): Readonly<Record<string, readonly BuildingPart[]>> {
  return {
    Structure: layOutStructure(),
    Envelope: layOutEnvelope(),
    Services: layOutServices(),
    "Roof plant": layOutRoofPlant(),
    Interior: layOutFurniture(),
    Surroundings: layOutEntrance(),
  };
}
