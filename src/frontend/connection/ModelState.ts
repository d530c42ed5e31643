import type { GeometricModel2dProps, GeometricModelProps, ModelProps } from "#common/element/ModelProps.ts";
import { RelatedElement } from "#common/element/RelatedElement.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { EntityState } from "./EntityState.ts";
import { SpatialClassifiersState } from "./SpatialClassifiersState.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** A model as the page knows it. */
export class ModelState extends EntityState {
  static override readonly className: string = "Model";

  /** The element that the model details. */
  readonly modeledElement: RelatedElement;
  readonly name: string;
  /** The model that holds the modeled element. */
  readonly parentModel: Id64String;
  readonly isPrivate: boolean;
  readonly isTemplate: boolean;

  constructor(props: ModelProps, varnix: VarnixConnection) {
    super(props, varnix);
    this.modeledElement = RelatedElement.fromJSON(props.modeledElement) ?? RelatedElement.none;
    this.name = props.name ?? "";
    this.parentModel = Id64.fromJSON(props.parentModel);
    this.isPrivate = props.isPrivate === true;
    this.isTemplate = props.isTemplate === true;
  }

  get isGeometricModel(): boolean {
    return false;
  }

  get asGeometricModel(): GeometricModelState | undefined {
    return undefined;
  }

  get asGeometricModel3d(): GeometricModel3dState | undefined {
    return undefined;
  }

  get asGeometricModel2d(): GeometricModel2dState | undefined {
    return undefined;
  }

  get asSpatialModel(): SpatialModelState | undefined {
    return undefined;
  }

  override toJSON(): ModelProps {
    return {
      ...super.toJSON(),
      modeledElement: this.modeledElement.toJSON(),
      name: this.name,
      parentModel: this.parentModel,
      ...(this.isPrivate && { isPrivate: true }),
      ...(this.isTemplate && { isTemplate: true }),
    };
  }
}

/** A model whose elements have geometry. */
export abstract class GeometricModelState extends ModelState {
  static override readonly className: string = "GeometricModel";

  /** Another one whenever geometry in the model changes. */
  geometryGuid?: string;
  private range: Promise<Range3d> | undefined;

  constructor(props: GeometricModelProps, varnix: VarnixConnection) {
    super(props, varnix);
    this.geometryGuid = props.geometryGuid;
  }

  abstract get is3d(): boolean;

  get is2d(): boolean {
    return !this.is3d;
  }

  override get isGeometricModel(): boolean {
    return true;
  }

  override get asGeometricModel(): GeometricModelState {
    return this;
  }

  /** Returns the box around all elements of the model; a null range for an empty one. */
  queryModelRange(): Promise<Range3d> {
    if (!this.range) {
      const range = this.varnix.models.queryRange(this.id);
      this.range = range;
      // The next caller asks again.
      range.catch(() => {
        this.range = undefined;
      });
    }
    return this.range;
  }

  /** Called when the model's geometry has changed. */
  resetRange(): void {
    this.range = undefined;
  }
}

/** A drawing, a sheet, or another model in the plane. */
export class GeometricModel2dState extends GeometricModelState {
  static override readonly className: string = "GeometricModel2d";

  /** The actual coordinates of the model's (0, 0). */
  readonly globalOrigin: Point2d;

  constructor(props: GeometricModel2dProps, varnix: VarnixConnection) {
    super(props, varnix);
    this.globalOrigin = Point2d.fromJSON(props.globalOrigin);
  }

  override get is3d(): boolean {
    return false;
  }

  override get asGeometricModel2d(): GeometricModel2dState {
    return this;
  }

  override toJSON(): GeometricModel2dProps {
    return { ...super.toJSON(), globalOrigin: this.globalOrigin.toJSON() };
  }
}

export class GeometricModel3dState extends GeometricModelState {
  static override readonly className: string = "GeometricModel3d";

  /** Whether elements lie in planes that are drawn in the order of their sub-categories' priorities. */
  readonly isPlanProjection: boolean;

  constructor(props: GeometricModelProps & { readonly isPlanProjection?: boolean }, varnix: VarnixConnection) {
    super(props, varnix);
    this.isPlanProjection = props.isPlanProjection === true;
  }

  override get is3d(): boolean {
    return true;
  }

  override get asGeometricModel3d(): GeometricModel3dState {
    return this;
  }

  override toJSON(): GeometricModelProps {
    return { ...super.toJSON(), ...(this.isPlanProjection && { isPlanProjection: true }) };
  }
}

export class SheetModelState extends GeometricModel2dState {
  static override readonly className: string = "SheetModel";
}

export class DrawingModelState extends GeometricModel2dState {
  static override readonly className: string = "DrawingModel";
}

class SectionDrawingModelState extends DrawingModelState {
  static override readonly className: string = "SectionDrawingModel";
}

/** A model in the coordinates of the project. */
export class SpatialModelState extends GeometricModel3dState {
  static override readonly className: string = "SpatialModel";

  private classifiersOfReality: SpatialClassifiersState | undefined;

  /** Whether the model shows reality data, such as a scanned terrain, in place of elements. */
  get isRealityModel(): boolean {
    const { tilesetUrl, rdSourceKey, tarsiBlob } = this.jsonProperties;
    return Boolean(tilesetUrl || rdSourceKey || tarsiBlob);
  }

  /** What colours the reality data by elements; `undefined` for a model of elements. */
  get classifiers(): SpatialClassifiersState | undefined {
    if (this.isRealityModel) this.classifiersOfReality ??= new SpatialClassifiersState(this.jsonProperties);
    return this.classifiersOfReality;
  }

  override get asSpatialModel(): SpatialModelState {
    return this;
  }
}

export class PhysicalModelState extends SpatialModelState {
  static override readonly className: string = "PhysicalModel";
}

class SpatialLocationModelState extends SpatialModelState {
  static override readonly className: string = "SpatialLocationModel";
}

/** The classes of models that the page knows, for the registry of entity classes. */
export const modelStateClasses = [
  ModelState,
  GeometricModel2dState,
  GeometricModel3dState,
  SheetModelState,
  DrawingModelState,
  SectionDrawingModelState,
  SpatialModelState,
  PhysicalModelState,
  SpatialLocationModelState,
] as const;
