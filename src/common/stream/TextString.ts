/*
 * Holds a piece of text with its members filled in from JSON, and can place it anew or write it
 * back. The constructor puts defaults where the JSON is silent and toJSON leaves those defaults
 * out again, so the two have to agree; clone relies on both.
 */
import type { TextStringProps } from "#common/element/GeometryStreamProps.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";

/** A run of text in one font and size, as it stands in the geometry of an element. */
export class TextString implements TextStringProps {
  text: string;
  font: number;
  height: number;
  widthFactor: number;
  bold: boolean;
  italic: boolean;
  underline: boolean;
  readonly origin: Point3d;
  rotation: YawPitchRollAngles;

  constructor(props: TextStringProps) {
    this.text = props.text;
    this.font = props.font;
    this.height = props.height;
    this.widthFactor = props.widthFactor ?? 1;
    this.bold = props.bold === true;
    this.italic = props.italic === true;
    this.underline = props.underline === true;
    this.origin = Point3d.fromJSON(props.origin);
    this.rotation = YawPitchRollAngles.fromJSON(props.rotation);
  }

  clone(): TextString {
    return new TextString(this.toJSON());
  }

  /** Moves, turns and scales the text. False, and nothing changed, when the transform would shear or mirror it. */
  transformInPlace(transform: Transform): boolean {
    const factors = transform.matrix.factorRigidWithSignedScale();
    // Checked before the first assignment, which is what leaves the text untouched on failure. A
    // scale of zero is turned down too.
    if (!factors || factors.scale <= 0) return false;
    const rotation = factors.rigidAxes.multiplyMatrixMatrix(this.rotation.toMatrix3d());
    this.rotation = YawPitchRollAngles.createFromMatrix3d(rotation) ?? this.rotation;
    // Changes the origin object itself, so whoever holds it sees the move.
    transform.multiplyPoint3d(this.origin, this.origin);
    // Size lives in the height alone: with scale 2 a height of 3 becomes 6, and widthFactor stays.
    this.height *= factors.scale;
    return true;
  }

  toJSON(): TextStringProps {
    const { text, font, height, widthFactor, bold, italic, underline, origin, rotation } = this;
    return {
      text,
      font,
      height,
      ...(widthFactor !== 1 && { widthFactor }),
      ...(bold && { bold }),
      ...(italic && { italic }),
      ...(underline && { underline }),
      ...(!origin.isAlmostZero && { origin: origin.toJSON() }),
      ...(!rotation.isIdentity() && { rotation: rotation.toJSON() }),
    };
  }
}
