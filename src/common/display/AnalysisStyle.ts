/*
 * Holds which data channels of a mesh a view uses to show analysis results, as values that can't
 * change once made and that convert to and from JSON. Reading starts at `AnalysisStyle.fromJSON`,
 * which first turns the older flat form into nested records and then lets the constructor build
 * the displacement and thematic parts from them. Writing goes the other way: each part makes its
 * own JSON, and `AnalysisStyle.toJSON` joins those that exist. Copying and comparing whole styles
 * rest on that JSON, so a new member must be added to both the constructor and `toJSON`, or
 * `clone` drops it and `equals` overlooks it.
 */
import {
  ThematicGradientSettings,
  type ThematicGradientSettingsProps,
} from "#common/symbology/ThematicGradientSettings.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range1dProps } from "#geometry/foundation/XYZProps.ts";

export interface AnalysisStyleDisplacementProps {
  readonly channelName: string;
  readonly scale?: number | undefined;
}

export interface AnalysisStyleThematicProps {
  readonly channelName: string;
  readonly range: Range1dProps;
  readonly thematicSettings?: ThematicGradientSettingsProps | undefined;
}

/** The JSON form of an `AnalysisStyle`. */
export interface AnalysisStyleProps {
  readonly normalChannelName?: string | undefined;
  readonly displacement?: AnalysisStyleDisplacementProps | undefined;
  readonly scalar?: AnalysisStyleThematicProps | undefined;
}

/** An older form, without records of its own for displacement and colour. */
interface FlatAnalysisStyleProps extends AnalysisStyleProps {
  readonly displacementChannelName?: string;
  readonly displacementScale?: number;
  readonly scalarChannelName?: string;
  readonly scalarRange?: Range1dProps;
  readonly scalarThematicSettings?: ThematicGradientSettingsProps;
}

/** Moves the vertices of meshes by vectors that the meshes bring. Immutable. */
export class AnalysisStyleDisplacement {
  /** The name of the vectors in the meshes. */
  readonly channelName: string;
  /** How many times the real movement is shown. */
  readonly scale: number;

  /**
   * Only an `undefined` scale becomes 1; a scale of 0 is kept.
   */
  constructor(channelName: string, scale: number = 1) {
    this.channelName = channelName;
    this.scale = scale;
  }

  static fromJSON(json: AnalysisStyleDisplacementProps): AnalysisStyleDisplacement {
    return new AnalysisStyleDisplacement(json.channelName, json.scale);
  }

  equals(other: AnalysisStyleDisplacement): boolean {
    return this.channelName === other.channelName && this.scale === other.scale;
  }

  toJSON(): AnalysisStyleDisplacementProps {
    // A scale of 1 is left out because the constructor restores it: 1 gives just the channel name,
    // while 0 or 5 is written.
    return { channelName: this.channelName, ...(this.scale !== 1 && { scale: this.scale }) };
  }
}

/** Colours meshes by numbers that the meshes bring. Immutable. */
export class AnalysisStyleThematic {
  /** The name of the numbers in the meshes. */
  readonly channelName: string;
  /** The numbers that have the first and the last colour. */
  readonly range: Readonly<Range1d>;
  readonly thematicSettings: ThematicGradientSettings;

  constructor(json: AnalysisStyleThematicProps) {
    this.channelName = json.channelName;
    this.range = Range1d.fromJSON(json.range);
    this.thematicSettings = ThematicGradientSettings.fromJSON(json.thematicSettings);
  }

  static fromJSON(json: AnalysisStyleThematicProps): AnalysisStyleThematic {
    return new AnalysisStyleThematic(json);
  }

  equals(other: AnalysisStyleThematic): boolean {
    // The ends of the ranges are compared one by one, since `===` on two range objects would only
    // tell whether they are the same object.
    return (
      this.channelName === other.channelName &&
      this.range.low === other.range.low &&
      this.range.high === other.range.high &&
      this.thematicSettings.equals(other.thematicSettings)
    );
  }

  toJSON(): AnalysisStyleThematicProps {
    // Settings whose JSON has no members are left out, so reading the result hands `undefined` to
    // `ThematicGradientSettings.fromJSON`.
    const thematicSettings = this.thematicSettings.toJSON();
    return {
      channelName: this.channelName,
      range: this.range.toJSON(),
      ...(Object.keys(thematicSettings).length > 0 && { thematicSettings }),
    };
  }
}

/** Shows results of analyses that meshes bring, such as loads and their effects. Immutable. */
export class AnalysisStyle {
  readonly normalChannelName?: string;
  readonly displacement?: AnalysisStyleDisplacement;
  readonly scalar?: AnalysisStyleThematic;

  /** Shows none. */
  static readonly defaults: AnalysisStyle = new AnalysisStyle({});

  private constructor(json: AnalysisStyleProps) {
    // An empty name is kept, because only `undefined` counts as missing here.
    if (json.normalChannelName !== undefined) this.normalChannelName = json.normalChannelName;
    if (json.displacement) this.displacement = AnalysisStyleDisplacement.fromJSON(json.displacement);
    if (json.scalar) this.scalar = AnalysisStyleThematic.fromJSON(json.scalar);
  }

  /** Also reads the older form. */
  static fromJSON(json?: AnalysisStyleProps): AnalysisStyle {
    return json ? new AnalysisStyle(convertFlatProps(json)) : AnalysisStyle.defaults;
  }

  /**
   * Members are replaced whole, not merged: a new `displacement` without a scale gets 1, whatever
   * the scale was. A member given as `undefined` is removed, since the spread overwrites the old
   * value. The older flat members aren't converted here.
   */
  clone(changes: AnalysisStyleProps): AnalysisStyle {
    return new AnalysisStyle({ ...this.toJSON(), ...changes });
  }

  equals(other: AnalysisStyle): boolean {
    // Comparing text works because `toJSON` adds its members in a fixed order.
    return this === other || JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  toJSON(): AnalysisStyleProps {
    return {
      ...(this.normalChannelName !== undefined && { normalChannelName: this.normalChannelName }),
      ...(this.displacement && { displacement: this.displacement.toJSON() }),
      ...(this.scalar && { scalar: this.scalar.toJSON() }),
    };
  }
}

/**
 * Gives the nested form of flat JSON. For example, `displacementChannelName: "d"` with
 * `displacementScale: 5` becomes `displacement: { channelName: "d", scale: 5 }`, and `scalar`
 * stays `undefined`, which the constructor skips. A scalar channel without a range is dropped, as
 * colours can't be assigned without one.
 */
function convertFlatProps(json: FlatAnalysisStyleProps): AnalysisStyleProps {
  const { displacementChannelName, scalarChannelName, scalarRange } = json;
  // One nested record is enough for the JSON to count as the newer form; any flat members beside
  // it are then ignored.
  if (json.displacement || json.scalar) return json;
  if (displacementChannelName === undefined && scalarChannelName === undefined) return json;
  return {
    normalChannelName: json.normalChannelName,
    displacement:
      displacementChannelName === undefined
        ? undefined
        : { channelName: displacementChannelName, scale: json.displacementScale },
    scalar:
      scalarChannelName === undefined || scalarRange === undefined
        ? undefined
        : { channelName: scalarChannelName, range: scalarRange, thematicSettings: json.scalarThematicSettings },
  };
}
