/** What people may type for a unit besides its label. */
export interface UnitExtraData {
  /** The unit's full name. */
  readonly name: string;
  readonly altDisplayLabels?: readonly string[];
}

const feet = ["'", "′", "’", "foot", "feet"];
const inches = ['"', "''", "″", "”", "inch", "inches"];
const degrees = ["deg", "degree", "degrees", "d", "^", "º"];
const minutes = ["′", "’", "min", "minute", "minutes"];
const seconds = ["''", "″", "”", "sec", "second", "seconds"];
const grads = ["grad", "grads", "gons"];

/**
 * Further labels of standard units: their names, and what is easier to type than their labels. Survey units and
 * imperial ones go by the plain labels too, which mean them where a format has them.
 */
export const UNIT_EXTRA_DATA: readonly UnitExtraData[] = Object.entries({
  M: ["meter", "meters", "metre", "metres"],
  KM: ["kilometer", "kilometers", "kilometre", "kilometres"],
  CM: ["centimeter", "centimeters", "centimetre", "centimetres"],
  MM: ["millimeter", "millimeters", "millimetre", "millimetres"],
  UM: ["um", "micron", "microns"],
  IN: inches,
  FT: feet,
  YRD: ["yard", "yards"],
  MILE: ["mile", "miles"],
  US_SURVEY_IN: ["in", ...inches],
  US_SURVEY_FT: ["usft", "us ft", "ft (us)", "us survey ft", "ft", ...feet],
  US_SURVEY_YRD: ["yd", "yard", "yards"],
  US_SURVEY_MILE: ["mi", "mile", "miles"],
  SQ_M: ["m2", "sq m", "sqm"],
  SQ_KM: ["km2", "sq km"],
  SQ_CM: ["cm2", "sq cm"],
  SQ_MM: ["mm2", "sq mm"],
  HECTARE: ["hectare", "hectares"],
  SQ_IN: ["in2", "sq in"],
  SQ_FT: ["ft2", "sq ft", "sf"],
  SQ_YRD: ["yd2", "sq yd"],
  SQ_MILE: ["mi2", "sq mi"],
  ACRE: ["acre", "acres"],
  SQ_US_SURVEY_FT: ["ft²", "ft2", "sq ft", "sf"],
  US_SURVEY_ACRE: ["ac", "acre", "acres"],
  CUB_M: ["m3", "cu m", "cbm"],
  CUB_CM: ["cm3", "cu cm", "cc"],
  CUB_MM: ["mm3", "cu mm"],
  LITRE: ["liter", "liters", "litre", "litres"],
  CUB_IN: ["in3", "cu in"],
  CUB_FT: ["ft3", "cu ft", "cf"],
  CUB_YRD: ["yd3", "cu yd", "cy"],
  GALLON: ["gallon", "gallons"],
  IMPERIAL_GALLON: ["gal", "gallon", "gallons"],
  ARC_DEG: degrees,
  ARC_MINUTE: minutes,
  ARC_SECOND: seconds,
  GRAD: grads,
  HORIZONTAL_DIR_ARC_DEG: degrees,
  HORIZONTAL_DIR_ARC_MINUTE: minutes,
  HORIZONTAL_DIR_ARC_SECOND: seconds,
  HORIZONTAL_DIR_GRAD: grads,
  CELSIUS: ["c", "° c", "deg c"],
  FAHRENHEIT: ["f", "° f", "deg f"],
}).map(([name, altDisplayLabels]) => ({ name: `Units.${name}`, altDisplayLabels }));
