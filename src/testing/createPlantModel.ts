/*
 * Generates a building-like plant of any size for tests that need many elements. One transaction
 * inserts the categories, then the physical model, then the bays, and last a view fitted to the
 * extents of what was inserted. Small shape functions each return geometry together with its
 * bounding box, and the builder turns one or more of these into an element. The shapes vary by
 * numbers drawn from a seeded generator, so the order of the draws is part of the result.
 */
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { DefinitionModel } from "#backend/elements/models/informationModels.ts";
import { PhysicalModel } from "#backend/elements/models/spatialModels.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { toDegrees } from "#backend/elements/toDegrees.ts";
import { CategorySelector, ModelSelector, SpatialViewDefinition } from "#backend/elements/ViewDefinition.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import type {
  CategorySelectorProps,
  ModelSelectorProps,
  SpatialViewDefinitionProps,
} from "#common/element/ViewStateProps.ts";
import { Camera } from "#common/frustum/Camera.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { StandardViewIndex, standardViewRotation } from "#geometry/matrices/StandardViewIndex.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";

registerCoreClasses();

/** Each bay has twelve or thirteen elements: 8,000 bays make 100,000. */
export interface PlantSize {
  /**
   * Bays repeat every 6 units along x, so 40 columns reach over 240.
   */
  readonly columns: number;
  /**
   * Bays repeat every 5 units along z.
   */
  readonly levels: number;
  /**
   * Bays repeat every 6 units along y.
   */
  readonly rows: number;
}

/**
 * 40 × 8 × 25 gives 8,000 bays. Every second column has the thirteenth element, so 4,000 × 12 +
 * 4,000 × 13 = 100,000.
 */
export const plantOf100000: PlantSize = { columns: 40, levels: 8, rows: 25 };

/** Colours in the byte order transparency, blue, green, red. */
const colors = {
  Steel: 0xafa096,
  Concrete: 0xb9c3c8,
  Wall: 0xaacde1,
  Water: 0xc88246,
  Gas: 0x3cbeeb,
  Steam: 0x505ac8,
  Valve: 0x3232be,
  Vessel: 0x82aa6e,
} as const;
/**
 * Taken from the keys of the colours, so that a new colour is a new category and a misspelt name
 * in addBay does not compile.
 */
type CategoryName = keyof typeof colors;

type Point = readonly [x: number, y: number, z: number];

/**
 * Makes a model file of a plant of steel, walls and pipes, one bay after the other, through the same inserts as any
 * application. The same size gives the same plant. Returns the id of its physical model.
 */
export function createPlantModel(path: string, { columns, levels, rows }: PlantSize = plantOf100000): Id64String {
  const db = StandaloneDb.createEmpty(path, { rootSubject: { name: "Plant" } });
  try {
    // Set inside the callback and returned after it, which is why it is declared out here.
    let model = "";
    withEditTxn(db, "Build the plant", (txn) => {
      const categories = insertCategories(txn);
      model = PhysicalModel.insert(txn, StandaloneDb.rootSubjectId, "Plant");
      const builder = new PlantBuilder(txn, model, categories);
      // All bays draw from the same random sequence, so another nesting of these loops would give
      // each bay other shapes.
      for (let level = 0; level < levels; level++)
        for (let row = 0; row < rows; row++)
          for (let column = 0; column < columns; column++)
            builder.addBay([6 * column, 6 * row, 5 * level], column % 2 === 1);
      // Has to come after the last bay, since the extents are computed from the elements. The view
      // below is fitted to them too.
      const { extents } = db.computeProjectExtents();
      txn.updateProjectExtents(extents.toJSON());
      insertView(txn, model, [...categories.values()], extents);
    });
    // Removes the recorded transactions once the edit is done, so the file does not start with the
    // whole plant as a change.
    db.nativeDb.txns.deleteAllTxns();
    return model;
  } finally {
    db.close();
  }
}

function insertCategories(txn: EditTxn): ReadonlyMap<CategoryName, Id64String> {
  const model = DefinitionModel.insert(txn, StandaloneDb.rootSubjectId, "Definitions");
  const spec = txn.varnix.codeSpecs.getByName(FundoCodeSpec.spatialCategory).id;
  const categories = new Map<CategoryName, Id64String>();
  for (const [name, color] of Object.entries(colors)) {
    const code = new Code({ spec, scope: model, value: name });
    const id = txn.insertElement({ classFullName: "FundoCore:SpatialCategory", model, code });
    // The colour belongs to the default sub-category, which exists as soon as its category has
    // been inserted. Its properties are stored as JSON text, hence the stringify.
    txn.updateElement({ id: defaultSubCategoryId(id), properties: JSON.stringify({ color }) });
    categories.set(name as CategoryName, id);
  }
  return categories;
}

/** The whole plant from above one corner, without perspective. */
function insertView(txn: EditTxn, modelId: Id64String, categories: Id64String[], plant: Range3d): void {
  const { varnix } = txn;
  const model = DefinitionModel.insert(txn, StandaloneDb.rootSubjectId, "Views");
  // The display style and the view share the value "Overview" in the same scope. They do not
  // clash, because each has a code spec of its own.
  const codeOf = (spec: FundoCodeSpec) =>
    new Code({ spec: varnix.codeSpecs.getByName(spec).id, scope: model, value: "Overview" });
  const modelSelector: ModelSelectorProps = {
    classFullName: ModelSelector.classFullName,
    model,
    code: ModelSelector.createCode(varnix, model, "Plant"),
    models: [modelId],
  };
  const categorySelector: CategorySelectorProps = {
    classFullName: CategorySelector.classFullName,
    model,
    code: CategorySelector.createCode(varnix, model, "All"),
    categories,
  };
  const styles = { viewflags: new ViewFlags({ visibleEdges: true }).toJSON(), backgroundColor: 0xfbf7f3 };
  const displayStyle = {
    classFullName: "FundoCore:DisplayStyle3d",
    model,
    code: codeOf(FundoCodeSpec.displayStyle),
    jsonProperties: { styles },
  };
  // Turns coordinates of the model into those of the view.
  const rotation = standardViewRotation(StandardViewIndex.Iso);
  // The view has to hold the turned plant, so all corners are turned and a new range is put around
  // them. Turning just the low and high corners would miss how far the others reach.
  const seen = Range3d.createArray(plant.corners().map((corner) => rotation.multiplyXYZ(corner.x, corner.y, corner.z)));
  // The selectors and the style are inserted while this object is built, so their ids exist before
  // the view that refers to them. The origin is the low corner of the seen range, brought back to
  // model coordinates: the transpose of a rotation is its inverse. The extents stay in the axes of
  // the view.
  const view: SpatialViewDefinitionProps = {
    classFullName: SpatialViewDefinition.classFullName,
    model,
    code: codeOf(FundoCodeSpec.viewDefinition),
    modelSelector: { id: txn.insertElement(modelSelector) },
    categorySelector: { id: txn.insertElement(categorySelector) },
    displayStyle: { id: txn.insertElement(displayStyle) },
    cameraOn: false,
    origin: rotation.multiplyTransposeVector(Vector3d.createFrom(seen.low)).toJSON(),
    extents: seen.diagonal().toJSON(),
    ...toDegrees(YawPitchRollAngles.createFromMatrix3d(rotation) ?? new YawPitchRollAngles(), new Camera()),
  };
  varnix.views.setDefaultViewId(txn.insertElement(view));
}

/**
 * A shape with its bounds, both relative to the origin of the element. The bounds go into the
 * placement as they are, so whoever changes the geometry must change them too.
 */
interface Body {
  readonly geometry: GeometryProps;
  readonly low: Point;
  readonly high: Point;
}

class PlantBuilder {
  private readonly txn: EditTxn;
  private readonly model: Id64String;
  private readonly categories: ReadonlyMap<CategoryName, Id64String>;
  /**
   * The fixed seed makes every run alike. Adding, removing or moving a draw changes all shapes
   * after it.
   */
  private readonly random = seededRandom(1);

  constructor(txn: EditTxn, model: Id64String, categories: ReadonlyMap<CategoryName, Id64String>) {
    this.txn = txn;
    this.model = model;
    this.categories = categories;
  }

  /**
   * Fills the bay whose low corner is given. Beams and pipes along x and y are 6 long, so they
   * meet those of the next bay. Arguments are evaluated from left to right, so even the order of
   * origin and shape within a call decides which draw goes where.
   */
  addBay([x, y, z]: Point, hasSupport: boolean): void {
    const { random } = this;
    const between = (low: number, high: number) => random.between(low, high);
    // A whole number from 0 to count - 1. Sizes made with it go in steps: the columns below are
    // 0.3 to 0.5 wide, in six steps of 0.04.
    const one = (count: number) => random.integer(0, count - 1);
    // Keeps an origin at least 1 away from the sides of a bay of 6.
    const inside = () => between(1, 5);
    this.add("Steel", [x, y, z], [profile(0.3 + 0.04 * one(6), 5, "z")]);
    this.add("Steel", [x, y, z + 4.8], [profile(0.2 + 0.03 * one(10), 6, "x")]);
    this.add("Steel", [x, y, z + 4.8], [profile(0.2 + 0.03 * one(10), 6, "y")]);
    // At most 5.9, so the floor stays within its bay. The height is for the wall, and at most 4
    // keeps that below the beams at 4.8.
    const [width, depth, height] = [between(2, 5.9), between(2, 5.9), between(1, 4)];
    // The inner corner lies at 30 to 80 percent of each side, which keeps the L shape from
    // collapsing.
    const floor = corner(width, depth, width * between(0.3, 0.8), depth * between(0.3, 0.8), between(0.05, 0.25), "z");
    this.add("Concrete", [x, y, z], [floor]);
    const wall = between(1, 5.5);
    const notch = wall * between(0.3, 0.9);
    // Swept along y, so the plate stands upright. Its upper half is the narrower one, as the notch
    // starts at half the height.
    this.add("Wall", [x + 0.3, y + 0.3, z], [corner(wall, height, notch, height * 0.5, between(0.1, 0.3), "y")]);
    for (const medium of ["Water", "Gas"] as const)
      this.add(medium, [x, y + inside(), z + between(3, 4.5)], [pipe(0.05 + 0.01 * one(20), 6, "x")]);
    this.add("Steam", [x + inside(), y, z + between(3, 4.5)], [pipe(0.05 + 0.01 * one(20), 6, "y")]);
    this.add("Water", [x + inside(), y + inside(), z + between(2, 3)], [elbow(0.06 + 0.03 * one(6), 0.5)]);
    // A flat disc that starts 0.6 above the origin, while the body of the valve ends at 0.5. It is
    // drawn before the position of the valve.
    const wheel = pipe(0.2 + 0.04 * one(4), 0.05, "z", 0.6);
    this.add("Valve", [x + inside(), y + inside(), z + 1], [pipe(0.15 + 0.03 * one(6), 0.5, "z"), wheel]);
    this.add("Steel", [x + inside(), y + inside(), z + 0.2], [box([0.1 + 0.05 * one(4), 0.1, 0.6])]);
    // One draw sets both radius and length, so vessels grow in proportion: 0 gives 0.5 by 1.5, and
    // 3 gives 0.95 by 2.7.
    const vessel = one(4);
    this.add("Vessel", [x + inside(), y + inside(), z + 0.2], [pipe(0.5 + 0.15 * vessel, 1.5 + 0.4 * vessel, "z")]);
    // Without a support nothing is drawn for it, so the flag also shifts the numbers that later
    // bays get.
    if (hasSupport) this.add("Gas", [x + inside(), y + inside(), z + 2], [box([0.6, 0.1 + 0.05 * one(4), 0.1])]);
  }

  private add(category: CategoryName, origin: Point, bodies: readonly Body[]): void {
    // Joins the bounds of all bodies, axis by axis. A valve of radius 0.15 and length 0.5 with a
    // wheel of radius 0.2 from 0.6 to 0.65 gets the box from (-0.2, -0.2, 0) to (0.2, 0.2, 0.65).
    // Without bodies the result would be infinite.
    const edge = (pick: (...values: number[]) => number, end: "low" | "high") =>
      [0, 1, 2].map((axis) => pick(...bodies.map((body) => body[end][axis])));
    this.txn.insertElement({
      classFullName: "Generic:PhysicalObject",
      model: this.model,
      code: Code.createEmpty(),
      category: this.categories.get(category),
      placement: { origin, angles: {}, bbox: { low: edge(Math.min, "low"), high: edge(Math.max, "high") } },
      geom: bodies.map(({ geometry }) => geometry),
    });
  }
}

type Axis = "x" | "y" | "z";

/** Takes a point whose z leads along an axis there. */
function turn([x, y, z]: Point, axis: Axis): Point {
  // The coordinates move round in a circle: (0, 0, 6) becomes (6, 0, 0) for x and (0, 6, 0) for y.
  // Nothing is mirrored and no sign changes, so a turned low corner is still the low one.
  return axis === "z" ? [x, y, z] : axis === "x" ? [z, x, y] : [y, z, x];
}

function sweep(outline: readonly (readonly [number, number])[], length: number, axis: Axis): Body {
  // The loop must end where it starts, so the first point is repeated here. Callers give each
  // point once.
  const lineString = [...outline, outline[0]].map(([x, y]) => turn([x, y, 0], axis));
  // All first coordinates, then all second ones, to take the bounds from before turning.
  const ends = [0, 1].map((i) => outline.map((point) => point[i]));
  return {
    geometry: {
      linearSweep: { contour: { loop: [{ lineString }] }, capped: true, vector: turn([0, 0, length], axis) },
    },
    low: turn([Math.min(...ends[0]), Math.min(...ends[1]), 0], axis),
    high: turn([Math.max(...ends[0]), Math.max(...ends[1]), length], axis),
  };
}

/** An I beam. */
function profile(size: number, length: number, axis: Axis): Body {
  // The web is measured from the middle to one side, so it is as thick as a flange: a size of 0.3
  // gives flanges of 0.03 and a web of 2 × 0.015.
  const [half, flange, web] = [size / 2, size / 10, size / 20];
  // The right half, from the bottom to the top.
  const right = [
    [half, -half],
    [half, flange - half],
    [web, flange - half],
    [web, half - flange],
    [half, half - flange],
    [half, half],
  ] as const;
  // Half a turn gives the left half from the top to the bottom, so it goes on where the right one
  // ended. Mirrored points would run the wrong way and cross the outline.
  return sweep([...right, ...right.map(([x, y]) => [-x, -y] as const)], length, axis);
}

/** A plate like an L: a rectangle without its upper right part. */
function corner(width: number, height: number, x: number, y: number, thickness: number, axis: "y" | "z"): Body {
  // The inner corner (x, y) must lie within width and height. With 4 by 3 and (2, 1), the part
  // from (2, 1) to (4, 3) is left out.
  const outline = [
    [0, 0],
    [width, 0],
    [width, y],
    [x, y],
    [x, height],
    [0, height],
  ] as const;
  // Standing plates have the height along z: the first coordinate of what is turned to y is z.
  return sweep(axis === "z" ? outline : outline.map(([a, b]) => [b, a] as const), thickness, axis);
}

function pipe(radius: number, length: number, axis: Axis, from = 0): Body {
  // The axis of the pipe runs through the origin, and `from` moves both ends along it.
  const [start, end] = [turn([0, 0, from], axis), turn([0, 0, from + length], axis)];
  return {
    geometry: { cylinder: { start, end, radius, capped: true } },
    low: turn([-radius, -radius, from], axis),
    high: turn([radius, radius, from + length], axis),
  };
}

function elbow(minorRadius: number, majorRadius: number): Body {
  // The outer side of the bend: 0.5 + 0.06 = 0.56 for the thinnest elbow. The origin is the centre
  // of the bend, not a point in the pipe.
  const reach = majorRadius + minorRadius;
  return {
    geometry: { torusPipe: { center: [0, 0, 0], majorRadius, minorRadius, sweepAngle: 90, capped: true } },
    low: [-minorRadius, -minorRadius, -minorRadius],
    high: [reach, reach, minorRadius],
  };
}

/**
 * Starts with a corner at the origin, unlike a pipe, which is centred on it.
 */
function box([x, y, z]: Point): Body {
  return {
    geometry: { box: { origin: [0, 0, 0], baseX: x, baseY: y, topOrigin: [0, 0, z], capped: true } },
    low: [0, 0, 0],
    high: [x, y, z],
  };
}
