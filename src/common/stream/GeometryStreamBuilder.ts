import type {
  BRepDataProps,
  GeometryStreamEntryProps,
  ImageGraphicProps,
  TextStringProps,
} from "#common/element/GeometryStreamProps.ts";
import { FillDisplay, type GeometryParams } from "#common/symbology/GeometryParams.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d, type LineSegment3dProps } from "#geometry/curves/LineSegment3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import { hasFill } from "./appearanceEntries.ts";
import { GeometryStreamFlags } from "./GeometryStreamFlags.ts";
import { ImageGraphicCorners } from "./ImageGraphicCorners.ts";
import { PlacedGeometryBuilder } from "./PlacedGeometryBuilder.ts";
import { TextString } from "./TextString.ts";

/** One piece of a text block that has been laid out. */
export interface TextBlockGeometryPropsEntry {
  readonly text?: TextStringProps;
  /** For the pieces after it: the number of a colour, or "subcategory" for that of the sub-category. */
  readonly color?: number | "subcategory";
  /** The line between the two parts of a fraction. */
  readonly separator?: LineSegment3dProps;
}

export interface TextBlockGeometryProps {
  readonly entries: readonly TextBlockGeometryPropsEntry[];
}

/**
 * Puts the geometry of an element or a geometry part together. Each `append…` tells whether it has added anything.
 *
 *     const builder = new GeometryStreamBuilder();
 *     builder.appendGeometry(Arc3d.createXY(center, radius));
 *     const props = { ...element, geom: builder.geometryStream };
 */
export class GeometryStreamBuilder extends PlacedGeometryBuilder {
  readonly geometryStream: GeometryStreamEntryProps[] = [];

  // The whole stream

  /** The record at the beginning, made when there is none. */
  obtainHeader(): { flags: number } {
    const header = this.geometryStream[0]?.header;
    if (header) return header;
    const added = { flags: GeometryStreamFlags.None };
    this.geometryStream.unshift({ header: added });
    return added;
  }

  /** Whether the geometry always faces the viewer, turning about the element's origin. */
  get isViewIndependent(): boolean {
    return ((this.geometryStream[0]?.header?.flags ?? 0) & GeometryStreamFlags.ViewIndependent) !== 0;
  }

  set isViewIndependent(isViewIndependent: boolean) {
    if (isViewIndependent === this.isViewIndependent) return;
    const header = this.obtainHeader();
    if (isViewIndependent) header.flags |= GeometryStreamFlags.ViewIndependent;
    else header.flags &= ~GeometryStreamFlags.ViewIndependent;
  }

  // How the geometry after it looks

  /** Sets the sub-category that all that follows looks like. The invalid id means the element's own. */
  appendSubCategoryChange(subCategory: Id64String): boolean {
    this.geometryStream.push({ appearance: { subCategory } });
    return true;
  }

  /** Sets the appearance of all that follows. */
  appendGeometryParamsChange(params: GeometryParams): boolean {
    const { styleInfo, fillDisplay, pattern, materialId } = params;
    this.geometryStream.push({
      appearance: withoutAbsent({
        subCategory: params.subCategoryId,
        color: params.lineColor?.toJSON(),
        weight: params.weight,
        style: styleInfo?.styleId,
        transparency: params.elmTransparency,
        displayPriority: params.elmPriority,
        geometryClass: params.geometryClass,
      }),
    });
    if (styleInfo?.styleMod) this.geometryStream.push({ styleMod: styleInfo.styleMod.toJSON() });
    if (hasFill(params))
      this.geometryStream.push({
        fill: {
          display: fillDisplay ?? FillDisplay.Never,
          ...withoutAbsent({
            color: params.fillColor?.toJSON(),
            transparency: params.fillTransparency,
            backgroundFill: params.backgroundFill,
            gradient: params.gradient?.toJSON(),
          }),
        },
      });
    if (pattern) this.geometryStream.push({ pattern: pattern.toJSON() });
    if (materialId !== undefined) this.geometryStream.push({ material: { materialId } });
    return true;
  }

  // Geometry

  appendGeometry(geometry: GeometryQuery): boolean {
    const local = this.worldToLocal ? geometry.cloneTransformed(this.worldToLocal) : geometry;
    const props = local && VarnixJson.Writer.toVarnixJson(local);
    if (!props) return false;
    this.geometryStream.push(props as GeometryStreamEntryProps);
    return true;
  }

  appendTextString(textString: TextString): boolean {
    const local = this.worldToLocal ? textString.clone() : textString;
    if (this.worldToLocal && !local.transformInPlace(this.worldToLocal)) return false;
    this.geometryStream.push({ textString: local.toJSON() });
    return true;
  }

  /** Ends at the first piece that can't be appended; those before it stay. */
  appendTextBlock({ entries }: TextBlockGeometryProps): boolean {
    return entries.every((entry) => this.appendTextBlockEntry(entry));
  }

  private appendTextBlockEntry({ text, color, separator }: TextBlockGeometryPropsEntry): boolean {
    if (text) return this.appendTextString(new TextString(text));
    if (color === "subcategory") return this.appendSubCategoryChange(Id64.invalid);
    if (color === undefined) return this.appendGeometry(LineSegment3d.fromJSON(separator));
    this.geometryStream.push({ appearance: { color } });
    return true;
  }

  /** Keeps the record itself unless it has to be moved. */
  appendBRepData(brep: BRepDataProps): boolean {
    if (!this.worldToLocal) {
      this.geometryStream.push({ brep });
      return true;
    }
    const { data, type, faceSymbology } = brep;
    const transform = this.worldToLocal.multiplyTransformTransform(Transform.fromJSON(brep.transform));
    this.geometryStream.push({
      brep: {
        ...withoutAbsent({ data, type, faceSymbology }),
        ...(!transform.isIdentity && { transform: transform.toJSON() }),
      },
    });
    return true;
  }

  appendImage(image: ImageGraphicProps): boolean {
    const corners = ImageGraphicCorners.fromJSON(image.corners);
    for (const point of corners.points) this.worldToLocal?.multiplyPoint3d(point, point);
    this.geometryStream.push({ image: { ...image, corners: corners.toJSON() } });
    return true;
  }

  /** Shows a geometry part at a place of the element. Parts hold no other parts: this is for elements alone. */
  appendGeometryPart3d(part: Id64String, origin?: XYAndZ, angles?: YawPitchRollAngles, scale?: number): boolean {
    let place = Transform.createOriginAndMatrix(origin, angles?.toMatrix3d());
    let size = scale ?? 1;
    if (this.worldToLocal) {
      const factors = this.worldToLocal.matrix.factorRigidWithSignedScale();
      if (!factors || factors.scale <= 0) return false;
      size *= factors.scale;
      place = Transform.createOriginAndMatrix(
        this.worldToLocal.multiplyPoint3d(place.getOrigin()),
        factors.rigidAxes.multiplyMatrixMatrix(place.matrix),
      );
    }
    const rotation = YawPitchRollAngles.createFromMatrix3d(place.matrix);
    if (!rotation) return false;
    const at = place.getOrigin();
    this.geometryStream.push({
      geomPart: {
        part,
        ...(!at.isAlmostZero && { origin: at.toJSON() }),
        ...(!rotation.isIdentity() && { rotation: rotation.toJSON() }),
        ...(size !== 1 && { scale: size }),
      },
    });
    return true;
  }
}

/** The record without the members that are `undefined`: JSON has no such value. */
function withoutAbsent<T extends object>(record: T): { [Name in keyof T]?: Exclude<T[Name], undefined> } {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as never;
}
