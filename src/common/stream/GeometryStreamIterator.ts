/*
 * Turns the JSON form of a stream into a sequence of entries, each with one primitive, the
 * appearance in force at that point and the transform to the world. The static factories take
 * stream and placement from an element or a part, and the constructor sets the position behind a
 * header. From there next goes forward once: records about appearance replace the current
 * parameters, and the others go through readPrimitive and are given out. partToWorld depends on
 * that position, since it looks at the entry given out last.
 */
import type { GeometricElement2dProps, GeometricElement3dProps } from "#common/element/ElementProps.ts";
import type {
  BRepDataProps,
  GeometryStreamEntryProps,
  GeometryStreamProps,
  ImageGraphicProps,
} from "#common/element/GeometryStreamProps.ts";
import { AreaPatternParams } from "#common/symbology/AreaPattern.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { type BackgroundFill, type FillDisplay, GeometryParams } from "#common/symbology/GeometryParams.ts";
import { GradientSymb } from "#common/symbology/Gradient.ts";
import { LineStyleInfo, LineStyleModifier } from "#common/symbology/LineStyle.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import { GeometryStreamFlags } from "./GeometryStreamFlags.ts";
import { TextString } from "./TextString.ts";

/**
 * A part reference holds just the id and the place. The geometry of the part is walked by another
 * iterator, made with fromGeometryPart.
 */
export type GeometryStreamPrimitive =
  | { readonly type: "geometryQuery"; readonly geometry: GeometryQuery }
  | { readonly type: "textString"; readonly textString: TextString }
  | { readonly type: "brep"; readonly brep: BRepDataProps }
  | { readonly type: "image"; readonly image: ImageGraphicProps }
  | { readonly type: "partReference"; readonly part: { readonly id: Id64String; readonly toLocal?: Transform } };

/** One piece of geometry of a stream, with how it looks and where it stands. */
export class IteratorEntry {
  /**
   * Entries between two changes of appearance share this object with each other and with the
   * iterator. Clone it before altering it, or later entries change their look too.
   */
  readonly geomParams: GeometryParams;
  /** From the coordinates of the stream to those of the world; absent when they are wanted as they are. */
  readonly localToWorld?: Transform;
  /** The box around the geometry in the coordinates of the stream, where it is known. */
  localRange?: Range3d;
  private _primitive?: GeometryStreamPrimitive;

  constructor(appearance: GeometryParams | Id64String, localToWorld?: Transform) {
    this.geomParams = typeof appearance === "string" ? new GeometryParams(appearance) : appearance;
    if (localToWorld) this.localToWorld = localToWorld;
  }

  /**
   * An entry has a value here once a setter has run. next gives out an entry only after
   * readPrimitive has called one.
   */
  get primitive(): GeometryStreamPrimitive {
    return expectDefined(this._primitive);
  }

  setGeometryQuery(geometry: GeometryQuery): void {
    this._primitive = { type: "geometryQuery", geometry };
  }

  setTextString(textString: TextString): void {
    this._primitive = { type: "textString", textString };
  }

  setBRep(brep: BRepDataProps): void {
    this._primitive = { type: "brep", brep };
  }

  setImage(image: ImageGraphicProps): void {
    this._primitive = { type: "image", image };
  }

  setPartReference(id: Id64String, toLocal?: Transform): void {
    this._primitive = { type: "partReference", part: { id, ...(toLocal && { toLocal }) } };
  }
}

/**
 * Walks over the geometry of an element or a geometry part. Pieces that can't be read are left out.
 *
 *     for (const { primitive, geomParams, localToWorld } of GeometryStreamIterator.fromGeometricElement3d(props)) …
 */
export class GeometryStreamIterator implements IterableIterator<IteratorEntry> {
  readonly geometryStream: GeometryStreamProps;
  readonly flags: GeometryStreamFlags;
  private readonly localToWorld: Transform | undefined;
  private readonly category: Id64String;
  private params: GeometryParams;
  private index: number;
  private entry: IteratorEntry | undefined;

  constructor(
    stream: GeometryStreamProps,
    appearance: Id64String | GeometryParams = Id64.invalid,
    localToWorld?: Transform,
  ) {
    // Only the first record is looked at for a header. With one the walk begins at index 1,
    // without one at 0, and an empty stream ends at once.
    const header = stream[0]?.header;
    this.geometryStream = stream;
    this.flags = header?.flags ?? GeometryStreamFlags.None;
    this.index = header ? 1 : 0;
    this.params = typeof appearance === "string" ? new GeometryParams(appearance) : appearance;
    // Kept for createParams: appearance entries name a sub-category alone, and new parameters need
    // the category as well.
    this.category = this.params.categoryId;
    this.localToWorld = localToWorld;
  }

  static fromGeometricElement3d({ geom, category, placement }: GeometricElement3dProps): GeometryStreamIterator {
    const transform =
      placement &&
      Transform.createOriginAndMatrix(
        Point3d.fromJSON(placement.origin),
        YawPitchRollAngles.fromJSON(placement.angles).toMatrix3d(),
      );
    return new GeometryStreamIterator(expectGeometry(geom, "GeometricElement"), category, transform);
  }

  static fromGeometricElement2d({ geom, category, placement }: GeometricElement2dProps): GeometryStreamIterator {
    const { x, y } = Point2d.fromJSON(placement?.origin);
    // The one angle of a 2d placement goes in as the yaw, a turn about z, which keeps the geometry
    // in its plane.
    const angles = new YawPitchRollAngles(Angle.fromJSON(placement?.angle));
    const transform = placement && Transform.createOriginAndMatrix({ x, y, z: 0 }, angles.toMatrix3d());
    return new GeometryStreamIterator(expectGeometry(geom, "GeometricElement"), category, transform);
  }

  /** `geomParams` and `partTransform` are those of the element's entry that refers to the part. */
  static fromGeometryPart(
    { geom }: { readonly geom?: GeometryStreamProps },
    geomParams?: GeometryParams,
    partTransform?: Transform,
  ): GeometryStreamIterator {
    // The clone keeps the walk over the part from sharing its parameters with the element's entry.
    return new GeometryStreamIterator(expectGeometry(geom, "GeometryPart"), geomParams?.clone(), partTransform);
  }

  /** Where the geometry of the part at hand stands in the world. */
  partToWorld(): Transform | undefined {
    const { entry } = this;
    if (!entry) return this.localToWorld;
    const { primitive, localToWorld } = entry;
    const toLocal = primitive.type === "partReference" ? primitive.part.toLocal : undefined;
    // The product applies toLocal first and the element's placement second. Example: a part moved
    // by (1, 0, 0) in an unturned element at (10, 0, 0) has its origin at (11, 0, 0). With just
    // one of the two that one is the answer, and with neither it is undefined.
    return toLocal && localToWorld ? localToWorld.multiplyTransformTransform(toLocal) : (localToWorld ?? toLocal);
  }

  [Symbol.iterator](): this {
    // The iterator is its own iterable and has a single position: a second loop goes on where the
    // first one stopped and doesn't start again.
    return this;
  }

  next(): IteratorResult<IteratorEntry> {
    while (this.index < this.geometryStream.length) {
      // The index moves on before the record is looked at, so that each continue below goes to the
      // next record instead of trying the same one for ever.
      const props = this.geometryStream[this.index++];
      if (!isRecord(props) || this.changeAppearance(props)) continue;
      const entry = new IteratorEntry(this.params, this.localToWorld);
      if (!readPrimitive(props, entry)) continue;
      this.entry = entry;
      return { done: false, value: entry };
    }
    return { done: true, value: undefined };
  }

  /** Takes on what an entry says of the geometry after it. False for an entry that is geometry itself. */
  private changeAppearance({ appearance, styleMod, fill, pattern, material }: GeometryStreamEntryProps): boolean {
    // One of these members is enough: a record that holds geometry as well counts as appearance,
    // and its geometry isn't read.
    if (!(appearance || styleMod || fill || pattern || material)) return false;
    // Entries that were handed out keep how they look.
    const params = appearance ? this.createParams(appearance.subCategory) : this.params.clone();
    // An appearance starts from new parameters, so fill, pattern and material set earlier end
    // here. Without one the members below build on a clone of what was in force.
    if (appearance) {
      const { color, weight, style, transparency, displayPriority, geometryClass } = appearance;
      if (color !== undefined) params.lineColor = ColorDef.fromJSON(color as number);
      params.weight = weight;
      params.elmTransparency = transparency;
      params.elmPriority = displayPriority;
      params.geometryClass = geometryClass as GeometryClass | undefined;
      if (style !== undefined) params.styleInfo = new LineStyleInfo(style);
    }
    // Has to follow the appearance, whose style creates styleInfo. Modifiers without a line style
    // are dropped, yet the record still counts as read.
    if (styleMod && params.styleInfo) params.styleInfo.styleMod = new LineStyleModifier(styleMod);
    if (fill) {
      // A fill replaces the one before as a whole: what it leaves out becomes undefined and isn't
      // inherited.
      params.fillDisplay = fill.display as FillDisplay;
      params.fillColor = fill.color === undefined ? undefined : ColorDef.fromJSON(fill.color);
      params.fillTransparency = fill.transparency;
      params.backgroundFill = fill.backgroundFill as BackgroundFill | undefined;
      params.gradient = fill.gradient && GradientSymb.fromJSON(fill.gradient);
    }
    if (pattern) params.pattern = AreaPatternParams.fromJSON(pattern);
    if (material) params.materialId = material.materialId;
    this.params = params;
    return true;
  }

  /** Without a sub-category the one before stays; the invalid id means the category's own. */
  private createParams(subCategory: Id64String = this.params.subCategoryId): GeometryParams {
    // Example: after an appearance with sub-category 0x21, one that gives a color alone stays in
    // 0x21, while one with the invalid id passes undefined.
    return new GeometryParams(this.category, Id64.isValid(subCategory) ? subCategory : undefined);
  }
}

function readPrimitive(props: GeometryStreamEntryProps, entry: IteratorEntry): boolean {
  const { textString, brep, image, geomPart } = props;
  if (textString) entry.setTextString(new TextString(textString));
  else if (brep) entry.setBRep(brep);
  else if (image) entry.setImage(image);
  else if (geomPart) {
    const { part, origin, rotation, scale = 1 } = geomPart;
    const matrix = YawPitchRollAngles.fromJSON(rotation).toMatrix3d();
    // Scaling the columns of the rotation means that a point is scaled first, then turned, then
    // moved. Example: with scale 2, no rotation and origin (1, 0, 0), the point (3, 0, 0) of the
    // part lands at (7, 0, 0).
    matrix.scaleColumnsInPlace(scale, scale, scale);
    const toLocal = Transform.createOriginAndMatrix(Point3d.fromJSON(origin), matrix);
    entry.setPartReference(part, toLocal.isIdentity ? undefined : toLocal);
  } else {
    const geometry = VarnixJson.Reader.parse(props);
    // An entry holds a single primitive, so a record that parses to a list is left out, just as
    // one that parses to nothing.
    if (!geometry || Array.isArray(geometry)) return false;
    entry.setGeometryQuery(geometry as GeometryQuery);
  }
  return true;
}

function expectGeometry(geom: GeometryStreamProps | undefined, owner: string): GeometryStreamProps {
  // An empty stream passes and gives an iterator without entries. Only a missing one throws.
  if (geom) return geom;
  throw new VarnixError(VarnixStatus.NoGeometry, `${owner} has no geometry or geometry wasn't requested`);
}
