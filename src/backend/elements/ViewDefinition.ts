/*
 * Keeps saved views as elements and carries their data between database rows, plain props and live
 * objects. On the way in, deserialize turns a row into props, and the constructor turns those into
 * typed members and refuses a view that lacks a reference it needs. On the way out, toJSON gives
 * props and serialize makes a row of them. Subclasses add their own properties to what their base
 * returns, so a new reference has to be handled in these four places. What a view shows is listed
 * in selector elements, to which it points by id.
 */
import type { EntityReferenceSet } from "#backend/db/classes/EntityReferences.ts";
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import { RelatedElement, type RelatedElementProps } from "#common/element/RelatedElement.ts";
import { resolveNavProp } from "#common/element/resolveNavProp.ts";
import type {
  SpatialViewDefinitionProps,
  ViewDefinition2dProps,
  ViewDefinition3dProps,
  ViewDefinitionProps,
} from "#common/element/ViewStateProps.ts";
import { Camera } from "#common/frustum/Camera.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { JsonUtils } from "#core/json/JsonUtils.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import { StandardViewIndex, standardViewRotation } from "#geometry/matrices/StandardViewIndex.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import type { InstanceRow } from "#native/VarnixNative.ts";
import { DefinitionElement } from "./DefinitionElement.ts";
import { toDegrees } from "./toDegrees.ts";
import type { VarnixElementCloneContext } from "./VarnixElementCloneContext.ts";

interface DeserializeArg {
  readonly row: InstanceRow;
  readonly varnix: VarnixDb;
}

/** The element that a view can't do without. Older records have its bare id. */
function requireReference(value: RelatedElementProps | undefined, id: unknown, name: string): RelatedElement {
  // The id inside the reference wins, and the bare one counts just when the reference or its id is
  // missing. An invalid id in the reference isn't replaced by a good bare one: the view is
  // refused.
  const found = Id64.fromJSON(value?.id ?? id);
  if (!Id64.isValidId64(found)) throw new VarnixError(VarnixStatus.BadArg, `${name} is invalid`);
  return new RelatedElement({ id: found, relClassName: value?.relClassName });
}

/** Rows write a relationship's class as "Schema:Class", records as "Schema.Class". */
function readReference(value: unknown): RelatedElementProps | undefined {
  // A row without the reference ends up here too. The result is undefined and not an error, so
  // reading props succeeds and it is the constructor that complains.
  if (!JsonUtils.isObject(value)) return undefined;
  const { id, relClassName } = value as unknown as RelatedElementProps;
  // A string pattern replaces just the first colon, and a name that already has a dot stays as it
  // is. Without a class name the key is left out instead of being set to undefined.
  return relClassName === undefined ? { id } : { id, relClassName: relClassName.replace(":", ".") };
}

/** What a view shows, and how. */
export class ViewDefinition extends DefinitionElement {
  static override readonly className: string = "ViewDefinition";
  categorySelector: RelatedElement;
  displayStyle: RelatedElement;
  /**
   * With `declare` this is a type and no field. A real field could be set to undefined after the
   * base constructor has run, which would wipe out a value assigned there.
   */
  declare description?: string;

  /**
   * Throws BadArg when the category selector or the display style has no valid id, so code that
   * holds a view can rely on both.
   */
  constructor(props: ViewDefinitionProps, varnix: VarnixDb) {
    super(props, varnix);
    this.categorySelector = requireReference(props.categorySelector, props.categorySelectorId, "categorySelectorId");
    this.displayStyle = requireReference(props.displayStyle, props.displayStyleId, "displayStyleId");
  }

  /**
   * Derived from the reference, so the two can't disagree. There is no setter: to change the id,
   * assign a new `categorySelector`.
   */
  get categorySelectorId(): Id64String {
    return this.categorySelector.id;
  }

  get displayStyleId(): Id64String {
    return this.displayStyle.id;
  }

  static override deserialize(arg: DeserializeArg): ViewDefinitionProps {
    const props = super.deserialize(arg) as ViewDefinitionProps;
    props.categorySelector = readReference(arg.row.categorySelector);
    // Both forms are filled from the same reference, for callers that read the bare id and for
    // those that read the whole reference.
    props.categorySelectorId = props.categorySelector?.id;
    props.displayStyle = readReference(arg.row.displayStyle);
    props.displayStyleId = props.displayStyle?.id;
    return props;
  }

  /**
   * Works on props and not on an element, so the constructor's checks haven't necessarily been
   * made. The references come after the base's row and replace what that has under the same names.
   */
  static override serialize(props: ViewDefinitionProps, varnix: VarnixDb): InstanceRow {
    return {
      ...super.serialize(props, varnix),
      categorySelector: resolveNavProp(props.categorySelector, props.categorySelectorId),
      displayStyle: resolveNavProp(props.displayStyle, props.displayStyleId),
    };
  }

  override toJSON(): ViewDefinitionProps {
    // The two ids are getters on the prototype, which a copy of the element's own properties
    // wouldn't include, so they are named here.
    const { categorySelector, categorySelectorId, displayStyle, displayStyleId } = this;
    return { ...super.toJSON(), categorySelector, categorySelectorId, displayStyle, displayStyleId };
  }

  override collectReferenceIds(referenceIds: EntityReferenceSet): void {
    super.collectReferenceIds(referenceIds);
    const acsId = this.getAuxiliaryCoordinateSystemId();
    // This reference sits in the JSON properties, so it has to be dug out by hand. A view that
    // works in the world's coordinates yields the invalid id, which is kept out of the set.
    if (Id64.isValidId64(acsId)) referenceIds.addElement(acsId);
  }

  /** The coordinate system in which people work in the view; the invalid id when that is the world's. */
  getAuxiliaryCoordinateSystemId(): Id64String {
    // The JSON properties are free in form, so `viewDetails` may be missing or something other
    // than an object. Both cases lead to the invalid id.
    const { viewDetails } = this.jsonProperties;
    return Id64.fromJSON(JsonUtils.isObject(viewDetails) ? viewDetails.acs : undefined);
  }

  /** A copy in another model uses the copy of the coordinate system. */
  static override async onCloned(
    context: VarnixElementCloneContext,
    sourceProps: ElementProps,
    targetProps: ElementProps,
  ): Promise<void> {
    await super.onCloned(context, sourceProps, targetProps);
    const viewDetails = targetProps.jsonProperties?.viewDetails;
    // Within one database the id still names the same element and stays as it is. Just a copy into
    // another database needs the id that the coordinate system has there.
    if (!context.isBetweenVarnixs || !JsonUtils.isObject(viewDetails)) return;
    const acsId = Id64.fromJSON(viewDetails.acs);
    // `viewDetails` is the object inside the target's props, so the assignment changes what will
    // be stored for the copy.
    if (Id64.isValidId64(acsId)) viewDetails.acs = context.findTargetElementId(acsId);
  }
}

/** A view of a box in space, or of what a camera sees. */
export class ViewDefinition3d extends ViewDefinition {
  static override readonly className: string = "ViewDefinition3d";
  cameraOn: boolean;
  /** The corner at the lower left, farthest from the viewer. */
  origin: Point3d;
  /** The size along the view's own axes, with a camera at its focus. */
  extents: Vector3d;
  angles: YawPitchRollAngles;
  /**
   * Exists even when `cameraOn` is false, so switching the camera off doesn't lose its lens, eye
   * and focus.
   */
  camera: Camera;

  constructor(props: ViewDefinition3dProps, varnix: VarnixDb) {
    super(props, varnix);
    // Just the literal true switches the camera on. A missing value means off.
    this.cameraOn = props.cameraOn === true;
    this.origin = Point3d.fromJSON(props.origin);
    this.extents = Vector3d.fromJSON(props.extents);
    this.angles = YawPitchRollAngles.fromJSON(props.angles);
    this.camera = new Camera(props.camera);
  }

  static override serialize(props: ViewDefinition3dProps, varnix: VarnixDb): InstanceRow {
    // Missing angles or a missing camera are computed from defaults here, but the conditions below
    // add a part just when the props have it. So props that leave one out don't get a default
    // written in its place.
    const stored = toDegrees(YawPitchRollAngles.fromJSON(props.angles), new Camera(props.camera));
    return {
      ...super.serialize(props, varnix),
      ...(props.angles && { angles: stored.angles }),
      ...(props.camera && { camera: stored.camera }),
    };
  }

  override toJSON(): ViewDefinition3dProps {
    const { cameraOn, origin, extents, angles, camera } = this;
    return {
      ...super.toJSON(),
      cameraOn,
      origin: origin.toJSON(),
      extents: extents.toJSON(),
      ...toDegrees(angles, camera),
    };
  }
}

/** A view of models in space. */
export class SpatialViewDefinition extends ViewDefinition3d {
  static override readonly className: string = "SpatialViewDefinition";
  modelSelector: RelatedElement;

  /**
   * The base checks its two references first, so a view that lacks several is reported for the
   * category selector before the model selector.
   */
  constructor(props: SpatialViewDefinitionProps, varnix: VarnixDb) {
    super(props, varnix);
    this.modelSelector = requireReference(props.modelSelector, props.modelSelectorId, "modelSelectorId");
  }

  get modelSelectorId(): Id64String {
    return this.modelSelector.id;
  }

  static override deserialize(arg: DeserializeArg): SpatialViewDefinitionProps {
    const props = super.deserialize(arg) as SpatialViewDefinitionProps;
    props.modelSelector = readReference(arg.row.modelSelector);
    props.modelSelectorId = props.modelSelector?.id;
    return props;
  }

  /**
   * The model selector is added to the row that already has the base's references, angles and
   * camera.
   */
  static override serialize(props: SpatialViewDefinitionProps, varnix: VarnixDb): InstanceRow {
    const modelSelector = resolveNavProp(props.modelSelector, props.modelSelectorId);
    return { ...super.serialize(props, varnix), modelSelector };
  }

  override toJSON(): SpatialViewDefinitionProps {
    const { modelSelector, modelSelectorId } = this;
    return { ...super.toJSON(), modelSelector, modelSelectorId };
  }

  /** A new view that isn't written yet, whose camera sees just all of `range`. */
  static createWithCamera(
    varnix: VarnixDb,
    definitionModelId: Id64String,
    name: string,
    modelSelectorId: Id64String,
    categorySelectorId: Id64String,
    displayStyleId: Id64String,
    range: Range3dProps,
    standardView: StandardViewIndex = StandardViewIndex.Iso,
    cameraAngle = Math.PI / 2,
  ): SpatialViewDefinition {
    // Turns world directions into the view's, where x goes right, y up and z towards the viewer.
    const rotation = standardViewRotation(standardView);
    // The result is the upright box around the turned range, in view coordinates. For a slanted
    // view such as Iso it is usually larger than the range itself.
    const box = Transform.createOriginAndMatrix(undefined, rotation).multiplyRange(Range3d.fromJSON(range));
    const lens = Angle.createRadians(cameraAngle);
    // What lies at the focus fills the view. All else lies behind it and looks smaller.
    const focusDist = Math.max(box.xLength(), box.yLength()) / 2 / Math.tan(cameraAngle / 2);
    // The transpose of a rotation is its inverse, so this leads from view coordinates back to the
    // world's, in which origin and eye are stored.
    const toWorld = (x: number, y: number, z: number) => rotation.multiplyTransposeXYZ(x, y, z);
    const center = box.center;
    // The eye stands in front of the middle of the box's nearest face. A box from 0 to 8 by 6 by
    // 10 in view coordinates, with a lens of 90 degrees, has a focus distance of 8 / 2 / tan 45° =
    // 4, so the eye is at (4, 3, 14) before it is turned back.
    const eye = toWorld(center.x, center.y, box.high.z + focusDist);
    const props: SpatialViewDefinitionProps = {
      classFullName: this.classFullName,
      model: definitionModelId,
      code: Code.fromJSON(this.makeCode(varnix, FundoCodeSpec.viewDefinition, definitionModelId, name)),
      modelSelector: { id: modelSelectorId },
      categorySelector: { id: categorySelectorId },
      displayStyle: { id: displayStyleId },
      cameraOn: true,
      origin: toWorld(box.low.x, box.low.y, box.low.z).toJSON(),
      extents: [box.xLength(), box.yLength(), box.zLength()],
      angles: (YawPitchRollAngles.createFromMatrix3d(rotation) ?? new YawPitchRollAngles()).toJSON(),
      camera: { lens: lens.toJSON(), focusDist, eye: eye.toJSON() },
    };
    // `this` is the class that the call was made on, so a subclass gets its own kind of view. The
    // constructor checks the three references, so an invalid selector id fails here, before
    // anything is inserted.
    return new this(props, varnix);
  }

  /** Writes a new view, whose camera sees just all of `range`, and returns its id. `cameraAngle` is in radians. */
  static insertWithCamera(
    txnOrDb: EditTxn | VarnixDb,
    definitionModelId: Id64String,
    name: string,
    modelSelectorId: Id64String,
    categorySelectorId: Id64String,
    displayStyleId: Id64String,
    range: Range3dProps,
    standardView: StandardViewIndex = StandardViewIndex.Iso,
    cameraAngle = Math.PI / 2,
  ): Id64String {
    // Accepts a transaction or a database. The view is then built for the transaction's own
    // database, so its code and its insertion belong to the same one.
    const txn = EditTxn.from(txnOrDb);
    return this.createWithCamera(
      txn.varnix,
      definitionModelId,
      name,
      modelSelectorId,
      categorySelectorId,
      displayStyleId,
      range,
      standardView,
      cameraAngle,
    ).insert(txn);
  }
}

/** A spatial view without a camera. */
export class OrthographicViewDefinition extends SpatialViewDefinition {
  /**
   * Differs from its base in the class name alone: the model selector is required here as well.
   */
  static override readonly className: string = "OrthographicViewDefinition";
}

/** A view of one drawing or sheet. */
export class ViewDefinition2d extends ViewDefinition {
  static override readonly className: string = "ViewDefinition2d";
  /**
   * Takes the place of a model selector: a flat view shows one model, so it points to that
   * directly.
   */
  baseModel: RelatedElement;
  /** The corner at the lower left. */
  origin: Point2d;
  /** The size along the view's own axes. */
  delta: Vector2d;
  angle: Angle;

  /**
   * The base model is required like the two references of the base class, and is checked after
   * them.
   */
  constructor(props: ViewDefinition2dProps, varnix: VarnixDb) {
    super(props, varnix);
    this.baseModel = requireReference(props.baseModel, props.baseModelId, "baseModelId");
    this.origin = Point2d.fromJSON(props.origin);
    this.delta = Vector2d.fromJSON(props.delta);
    this.angle = Angle.fromJSON(props.angle);
  }

  get baseModelId(): Id64String {
    return this.baseModel.id;
  }

  static override deserialize(arg: DeserializeArg): ViewDefinition2dProps {
    const props = super.deserialize(arg) as ViewDefinition2dProps;
    props.baseModel = readReference(arg.row.baseModel);
    props.baseModelId = props.baseModel?.id;
    return props;
  }

  static override serialize(props: ViewDefinition2dProps, varnix: VarnixDb): InstanceRow {
    const baseModel = resolveNavProp(props.baseModel, props.baseModelId);
    const row = { ...super.serialize(props, varnix), baseModel };
    // The row takes the angle as a plain number of degrees, in whatever form the props have it.
    // Without an angle nothing is added to the row for it.
    return props.angle ? { ...row, angle: Angle.fromJSON(props.angle).degrees } : row;
  }

  override toJSON(): ViewDefinition2dProps {
    const { baseModel, baseModelId, origin, delta, angle } = this;
    // Geometry objects are turned into plain values, so the result shares no mutable points with
    // the element.
    const place = { origin: origin.toJSON(), delta: delta.toJSON(), angle: angle.toJSON() };
    return { ...super.toJSON(), baseModel, baseModelId, ...place };
  }
}

/**
 * Adds no data of its own. Reading, checks and storage all come from the flat view above.
 */
export class DrawingViewDefinition extends ViewDefinition2d {
  static override readonly className: string = "DrawingViewDefinition";
}

export class SheetViewDefinition extends ViewDefinition2d {
  static override readonly className: string = "SheetViewDefinition";
}

/** The categories that a view shows. */
export class CategorySelector extends DefinitionElement {
  static override readonly className: string = "CategorySelector";
  declare categories: Id64String[];

  override collectReferenceIds(referenceIds: EntityReferenceSet): void {
    super.collectReferenceIds(referenceIds);
    // The type promises a list, but an element may have been made without one, which counts as
    // empty here.
    for (const id of this.categories ?? []) referenceIds.addElement(id);
  }

  static createCode(varnix: VarnixDb, scopeModelId: Id64String, codeValue: string): Code {
    // The scope model is part of the code, so looking a selector up by name takes the same model
    // that it was created with.
    return this.makeCode(varnix, FundoCodeSpec.categorySelector, scopeModelId, codeValue);
  }
}

/** The models that a spatial view shows. */
export class ModelSelector extends DefinitionElement {
  static override readonly className: string = "ModelSelector";
  declare models: Id64String[];

  override collectReferenceIds(referenceIds: EntityReferenceSet): void {
    super.collectReferenceIds(referenceIds);
    // These ids name models, so they go in as models and not as elements, unlike the categories
    // above.
    for (const id of this.models ?? []) referenceIds.addModel(id);
  }

  static createCode(varnix: VarnixDb, scopeModelId: Id64String, codeValue: string): Code {
    return this.makeCode(varnix, FundoCodeSpec.modelSelector, scopeModelId, codeValue);
  }
}
