/*
 * Writes the saved views of the sample building into a model of definitions, each with a camera
 * worked out from two points. The selectors of models and categories and the first display style
 * are inserted first, since the views refer to them by id. Each view then merges these shared
 * values with its own place from `lookAt`, and the map view also brings a style of its own. Codes
 * and GUIDs come from fixed names, so renaming a view or style changes both. The last step makes
 * one of the new views the default.
 */
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { toDegrees } from "#backend/elements/toDegrees.ts";
import { CategorySelector, ModelSelector, SpatialViewDefinition } from "#backend/elements/ViewDefinition.ts";
import type { DisplayStyle3dSettingsProps } from "#common/display/DisplayStyleSettingsProps.ts";
import { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import type {
  CategorySelectorProps,
  ModelSelectorProps,
  SpatialViewDefinitionProps,
} from "#common/element/ViewStateProps.ts";
import { Camera } from "#common/frustum/Camera.ts";
import { ViewFlags, type ViewFlagsProperties } from "#common/render/ViewFlags.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { guidOf } from "./guidOf.ts";
import { sampleRealityModels } from "./realityData.ts";

/**
 * Each list goes unchanged into one selector, and all views share the two selectors. An id left
 * out here is therefore missing from every view.
 */
export interface ViewContents {
  readonly models: Id64String[];
  readonly categories: Id64String[];
}

/** The building stands this high above the ellipsoid, on which maps lie otherwise. */
const groundBias = 520;

/** The saved views of the building. The first one is shown when the model opens. */
export function insertViews(txn: EditTxn, definitionModel: Id64String, { models, categories }: ViewContents): void {
  const { varnix } = txn;
  const modelSelector: ModelSelectorProps = {
    classFullName: ModelSelector.classFullName,
    model: definitionModel,
    code: ModelSelector.createCode(varnix, definitionModel, "All models"),
    federationGuid: guidOf("model selector"),
    models,
  };
  const categorySelector: CategorySelectorProps = {
    classFullName: CategorySelector.classFullName,
    model: definitionModel,
    code: CategorySelector.createCode(varnix, definitionModel, "All categories"),
    federationGuid: guidOf("category selector"),
    categories,
  };
  // The spec keeps equal names apart: "On the map" is the name of both a style and a view in the
  // same model.
  const codeOf = (spec: FundoCodeSpec, value: string) =>
    new Code({ spec: varnix.codeSpecs.getByName(spec).id, scope: definitionModel, value });
  const insertStyle = (name: string, flags: Partial<ViewFlagsProperties>, settings: DisplayStyle3dSettingsProps) => {
    // `flags` are merged one by one over the three defaults, but `settings` replaces whole entries
    // at the top level. Passing an `environment`, for example, would drop all the sky colours
    // below.
    const styles: DisplayStyle3dSettingsProps = {
      viewflags: new ViewFlags({ visibleEdges: true, ambientOcclusion: true, shadows: true, ...flags }).toJSON(),
      backgroundColor: ColorDef.from(243, 247, 251).toJSON(),
      solarShadows: { color: { r: 178, g: 184, b: 196 } },
      environment: {
        sky: {
          display: true,
          zenithColor: ColorDef.from(205, 221, 236).toJSON(),
          skyColor: ColorDef.from(243, 247, 251).toJSON(),
          groundColor: ColorDef.from(249, 251, 253).toJSON(),
          nadirColor: ColorDef.from(255, 255, 255).toJSON(),
        },
      },
      ...settings,
    };
    // "Rendered" takes its GUID from "display style" alone, while other styles append their name,
    // which keeps their GUIDs apart.
    const props: ElementProps = {
      classFullName: "FundoCore:DisplayStyle3d",
      model: definitionModel,
      code: codeOf(FundoCodeSpec.displayStyle, name),
      federationGuid: guidOf(name === "Rendered" ? "display style" : `display style ${name}`),
      jsonProperties: { styles },
    };
    return { id: txn.insertElement(props) };
  };
  // Building this object inserts the elements, once, before the first view needs their ids.
  const shared = {
    classFullName: SpatialViewDefinition.classFullName,
    model: definitionModel,
    modelSelector: { id: txn.insertElement(modelSelector) },
    categorySelector: { id: txn.insertElement(categorySelector) },
    displayStyle: insertStyle("Rendered", { grid: true }, {}),
    // Few lines, with a strong one each 50 m: the grid only shows where the ground is.
    jsonProperties: { viewDetails: { gridSpaceX: 5, gridSpaceY: 5, gridPerRef: 10 } },
  };
  const insert = (name: string, place: Partial<SpatialViewDefinitionProps>) => {
    const code = codeOf(FundoCodeSpec.viewDefinition, name);
    // The order of the spreads matters: `place` comes after `shared`, so a view can bring its own
    // `displayStyle`.
    const props: SpatialViewDefinitionProps = { ...shared, ...place, code, federationGuid: guidOf(`view ${name}`) };
    return txn.insertElement(props);
  };
  const overview = insert("Overview", lookAt(Point3d.create(-19, -31, 20), Point3d.create(16, 7, 6), 46));
  insert("Roof plant", lookAt(Point3d.create(20, -9, 26), Point3d.create(26, 9, 14), 50));
  insert("Open storeys", lookAt(Point3d.create(-3, -15, 13), Point3d.create(10, 8, 8), 55));
  // The style is inserted while the argument is evaluated, so its id exists before the view does.
  // The flag turns the map on; the settings say how it lies and add the reality models.
  insert("On the map", {
    ...lookAt(Point3d.create(-70, -110, 60), Point3d.create(16, 7, 4), 46),
    displayStyle: insertStyle(
      "On the map",
      { backgroundMap: true },
      { backgroundMap: { groundBias, useDepthBuffer: true }, contextRealityModels: [...sampleRealityModels] },
    ),
  });
  // The default is chosen by id, so the order of the calls above doesn't decide it.
  varnix.views.setDefaultViewId(overview);
}

/** What a camera sees from one point towards another. The lens is in degrees, from left to right. */
function lookAt(eye: Point3d, target: Point3d, lens: number): Partial<SpatialViewDefinitionProps> {
  // It points backwards, from target to eye, because the z axis of a view points at the viewer.
  const toViewer = Vector3d.createStartEnd(target, eye);
  // The z axis keeps the line of sight exactly. The cross product is level and points to the right
  // of the picture, which keeps the horizon straight, and y follows from both.
  const rotation = Matrix3d.createRigidFromColumns(toViewer, Vector3d.unitZ().crossProduct(toViewer), AxisOrder.ZXY);
  // The cross product is zero if the eye is straight above or below the target, or at the same
  // point.
  if (!rotation) throw new Error("A camera that looks straight up or down has no upright picture");
  const focusDist = toViewer.magnitude();
  // The width is measured at the target's distance. For "Overview" the eye is about 53.5 m away,
  // and a lens of 46 degrees gives about 45.4 m.
  const width = 2 * focusDist * Math.tan(Angle.degreesToRadians(lens / 2));
  // The nearest that is seen lies in front of the eye.
  const nearest = 0.5;
  // The target lies halfway between the eye and the far side. In "Overview" the box is about 45.4
  // m wide, 29.5 m high and 106.6 m deep.
  const extents = Vector3d.create(width, width * 0.65, 2 * focusDist - nearest);
  // From the eye to the middle of the far side, and on to its corner at the lower left.
  const [x, y, z] = [rotation.columnX(), rotation.columnY(), rotation.columnZ()];
  // Going back by the full `2 * focusDist`, while the depth is shorter by `nearest`, leaves the
  // front side 0.5 m before the eye.
  const origin = eye.plus3Scaled(x, -extents.x / 2, y, -extents.y / 2, z, -2 * focusDist);
  // The columns hold the axes of the view in world coordinates. The transpose has them as rows and
  // turns world directions into view directions, which is what the angles describe.
  const angles = YawPitchRollAngles.createFromMatrix3d(rotation.transpose()) ?? new YawPitchRollAngles();
  return {
    cameraOn: true,
    origin: origin.toJSON(),
    extents: extents.toJSON(),
    ...toDegrees(angles, new Camera({ lens, focusDist, eye })),
  };
}
