/** What people may type for a unit besides its label. */
export interface UnitExtraData {
  /** The unit's full name. */
  readonly name: string;
  readonly altDisplayLabels?: readonly string[];
}

/** Further labels of standard units: their names, and what is easier to type than their labels. */
export const UNIT_EXTRA_DATA: readonly UnitExtraData[] = Object.entries({
  M: ["meter", "meters", "metre", "metres"],
  KM: ["kilometer", "kilometers", "kilometre", "kilometres"],
  CM: ["centimeter", "centimeters", "centimetre", "centimetres"],
  MM: ["millimeter", "millimeters", "millimetre", "millimetres"],
  UM: ["um", "micron", "microns"],
  IN: ['"', "''", "″", "inch", "inches"],
  FT: ["'", "′", "foot", "feet"],
  YRD: ["yard", "yards"],
  MILE: ["mile", "miles"],
  US_SURVEY_FT: ["usft", "us ft", "ft (us)"],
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
  CUB_M: ["m3", "cu m", "cbm"],
  CUB_CM: ["cm3", "cu cm", "cc"],
  CUB_MM: ["mm3", "cu mm"],
  LITRE: ["liter", "liters", "litre", "litres"],
  CUB_IN: ["in3", "cu in"],
  CUB_FT: ["ft3", "cu ft", "cf"],
  CUB_YRD: ["yd3", "cu yd", "cy"],
  GALLON: ["gallon", "gallons"],
  ARC_DEG: ["deg", "degree", "degrees", "^"],
  ARC_MINUTE: ["′", "min", "minute", "minutes"],
  ARC_SECOND: ["''", "″", "sec", "second", "seconds"],
  GRAD: ["grad", "grads", "gons"],
  HORIZONTAL_DIR_ARC_DEG: ["deg", "degree", "degrees", "^"],
  HORIZONTAL_DIR_ARC_MINUTE: ["′", "min", "minute", "minutes"],
  HORIZONTAL_DIR_ARC_SECOND: ["''", "″", "sec", "second", "seconds"],
  HORIZONTAL_DIR_GRAD: ["grad", "grads", "gons"],
  CELSIUS: ["c"],
  FAHRENHEIT: ["f"],
}).map(([name, altDisplayLabels]) => ({ name: `Units.${name}`, altDisplayLabels }));
