/** One unit, as it passes between providers, formats, the formatter and the parser. */
export interface UnitProps {
  /** The full name, "Units.ARC_DEG". */
  readonly name: string;
  /** Written after a value; empty when the unit has none. */
  readonly label: string;
  /** The full name of what the unit measures, "Units.ANGLE". Units of one phenomenon convert into one another. */
  readonly phenomenon: string;
  /** False for a unit that was not found. */
  readonly isValid: boolean;
  /** The full name of the unit system, "Units.SI"; empty when the unit has none. */
  readonly system: string;
}

/** A unit from its parts. With the name, the label or the phenomenon missing it stays invalid and keeps none of them. */
export class BasicUnit implements UnitProps {
  readonly name: string = "";
  readonly label: string = "";
  readonly phenomenon: string = "";
  readonly isValid: boolean = false;
  readonly system: string = "unknown";

  constructor(name?: string, label?: string, phenomenon?: string, system?: string) {
    if (!name || !label || !phenomenon) return;
    this.name = name;
    this.label = label;
    this.phenomenon = phenomenon;
    this.isValid = true;
    if (system) this.system = system;
  }
}

/** Stands for a unit that was not found. */
export class BadUnit implements UnitProps {
  readonly name = "";
  readonly label = "";
  readonly phenomenon = "";
  readonly isValid = false;
  readonly system = "";
}
