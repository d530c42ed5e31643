/*
 * Inserts a plan, a section and a front of the building as 2d drawings, and a sheet that shows the
 * front. `DrawingBoard` holds what the documents share, such as categories, styles and the
 * transaction, and creates documents and views; a `Drawing` fills the model of one document with
 * graphics and texts. Building parts pass through `drawBuilding` first, then notes, heights and
 * ground are added over them, and views are saved last. Drawings use the building's metres,
 * whereas the sheet uses metres of paper. GUIDs come from names and running counts, so the order
 * of additions matters.
 */
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { AnnotationTextStyle } from "#backend/elements/AnnotationTextStyle.ts";
import { LineStyleDefinition } from "#backend/elements/LineStyleDefinition.ts";
import { DocumentListModel } from "#backend/elements/models/informationModels.ts";
import { TextAnnotation2d } from "#backend/elements/TextAnnotationElement.ts";
import {
  CategorySelector,
  DrawingViewDefinition,
  SheetViewDefinition,
  type ViewDefinition2d,
} from "#backend/elements/ViewDefinition.ts";
import type { BuildingPart } from "#backend/sample/building/BuildingPart.ts";
import {
  bay,
  baysLong,
  baysWide,
  depth,
  floorOf,
  roofHeight,
  storeyHeight,
  storeys,
} from "#backend/sample/building/grid.ts";
import { guidOf } from "#backend/sample/guidOf.ts";
import { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import { FillDisplay } from "#common/symbology/GeometryParams.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import type { RunProps } from "#common/text/Run.ts";
import type { TextAnnotationAnchor } from "#common/text/TextAnnotation.ts";
import type { TextStyleSettingsProps } from "#common/text/TextStyleSettings.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { type DrawingPlane, drawBuilding } from "./drawBuilding.ts";

type XY = readonly [x: number, y: number];

/** Drawings are printed at 1:100. */
const scaleFactor = 100;
/**
 * Measured between the outer axes; slabs and walls may stand out beyond them.
 */
const [length, width] = [baysLong * bay, baysWide * depth];
/**
 * The id of the root subject: the parent of the document list and the source of the project's name
 * on the sheet.
 */
const subjectId = "0x1";

/** The plan, the section and the sheet of the building, with their saved views. */
export function insertDrawings(txn: EditTxn, definitionModel: Id64String, parts: readonly BuildingPart[]): void {
  // The id stands for the partition element and for the model that holds the documents.
  const documents = DocumentListModel.insert(txn, subjectId, "Drawings");
  txn.updateElement({ id: documents, federationGuid: guidOf("drawings partition") });
  const board = new DrawingBoard(txn, definitionModel, documents);

  const storey = 2;
  // Moves the level 1.2 above the floor to z = 0, where the cut is. The depth of 1.4 reaches 0.2
  // below the floor, so the slab, whose top is at -1.2, is still shown.
  const plan = board.addDrawing("Storey 2, plan", parts, {
    toDrawing: Transform.createTranslationXYZ(0, 0, -floorOf(storey) - 1.2),
    depth: 1.4,
  });
  drawPlanNotes(plan);
  // The lower left corner, then the size: starting at -8, a width of `length + 14` leaves 6 on the
  // right. The room on the left and below is taken by dimensions and names.
  plan.addView("Storey 2, plan", [-8, -6], [length + 14, width + 11]);

  // Looks north from the middle of the second row of bays.
  const section = board.addDrawing("Section A–A", parts, {
    toDrawing: Transform.createRowValues(1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 1.5 * depth),
    depth: width,
  });
  drawGround(section, length);
  drawHeights(section);
  section.addView("Section A–A", [-10.5, -3], [length + 21, roofHeight + 9]);

  // Looks east, so that south is on the right.
  const front = board.addDrawing("West front", parts, {
    toDrawing: Transform.createRowValues(0, -1, 0, width, 0, 0, 1, 0, -1, 0, 0, -1.5),
    depth: 12,
  });
  drawGround(front, width);
  drawHeights(front);
  const frontView = front.addView("West front", [-7, -2], [width + 14, roofHeight + 6], true);
  // The view's size in the building divided by the scale is its size on paper. Both must change
  // together with the size passed to `addView`.
  board.addSheet("Sheet 04, west front", frontView, [(width + 14) / scaleFactor, (roofHeight + 6) / scaleFactor]);
}

/** Grid lines with their names, dimensions along two sides, and what the rooms are. */
function drawPlanNotes(plan: Drawing): void {
  // There is one axis more than there are bays, so dimensions start with the second axis. Letters
  // and numbers match those in the columns' labels.
  for (let i = 0; i <= baysLong; i++) {
    plan.addAxis("ABCDEF"[i], [i * bay, width + 1.2], [i * bay, -1.2]);
    if (i > 0) plan.addDimension([(i - 1) * bay, -2], [i * bay, -2]);
  }
  for (let j = 0; j <= baysWide; j++) {
    plan.addAxis(String(j + 1), [-1.2, j * depth], [length + 1.2, j * depth]);
    if (j > 0) plan.addDimension([-2, (j - 1) * depth], [-2, j * depth]);
  }
  // The total dimensions lie at -3.2, outside those of the single bays at -2.
  plan.addDimension([0, -3.2], [length, -3.2]);
  plan.addDimension([-3.2, 0], [-3.2, width]);
  // Name, centre of the text, and area. Areas are reckoned between axes: the open office takes two
  // bays by two depths.
  const rooms: [string, XY, number][] = [
    ["Open office", [1.5 * bay, 1.55 * depth], 2 * bay * 2 * depth],
    ["Control room", [3.5 * bay, 1.5 * depth], 2 * bay * depth],
    ["Server room", [4.5 * bay, 2.5 * depth], bay * depth],
  ];
  for (const [name, at, area] of rooms)
    plan.addText(
      at,
      [
        { type: "text", content: name },
        { type: "linebreak" },
        { type: "text", content: `${area.toFixed(0)} m²`, styleOverrides: { isBold: false } },
      ],
      {
        ...{
          anchor: centered,
          isBold: true,
          frame: { shape: "roundedRectangle", fillColor: "background", borderColor: 0xd8cfc6 },
          margins: { left: 0.5, right: 0.5 },
          justification: "center",
        },
      },
    );
  // The height replaces the 0.0045 of the shared text style.
  plan.addText([0, -4.2], [{ type: "text", content: "Storey 2   1:100" }], { textHeight: 0.007, isBold: true });
}

/** Covers what lies in the ground. */
function drawGround(drawing: Drawing, buildingLength: number): void {
  // A strip from 0 down to -1 that goes 6 beyond the building on both sides.
  const [left, right, bottom] = [-6, buildingLength + 6, -1];
  const corners = [
    [left, 0],
    [left, bottom],
    [right, bottom],
    [right, 0],
    [left, 0],
  ].map(([x, y]) => [x, y, 0]);
  // Goes to the category of lines by default. Its priority of 8000 is above the 5000 of cut parts,
  // which is why the ground covers them.
  drawing.addGraphic("Ground", [
    { appearance: { color: 0xe4ded8 } },
    { fill: { display: FillDisplay.Always, color: 0xe4ded8 } },
    { loop: [{ lineString: corners }] },
  ]);
}

/** The heights of all floors, beside the building. */
function drawHeights(drawing: Drawing): void {
  // Includes `storeys` itself, so that the level above the last storey is marked too.
  for (let storey = 0; storey <= storeys; storey++) {
    const y = floorOf(storey);
    drawing.addGraphic(`Level +${y.toFixed(2)}`, [
      {
        lineSegment: [
          [-2.4, y, 0],
          [-1.2, y, 0],
        ],
      },
    ]);
    drawing.addText([-2.6, y], [{ type: "text", content: `+${y.toFixed(2)}` }], {
      anchor: { vertical: "middle", horizontal: "right" },
    });
    // Level 0 has none below it. Measuring down by `storeyHeight` relies on floors being evenly
    // spaced.
    if (storey > 0) drawing.addDimension([-1.6, y - storeyHeight], [-1.6, y]);
  }
}

const centered: TextAnnotationAnchor = { vertical: "middle", horizontal: "center" };

interface TextOptions extends TextStyleSettingsProps {
  /**
   * `addText` takes out the anchor and the angle; what remains is passed on as overrides of the
   * text style.
   */
  readonly anchor?: TextAnnotationAnchor;
  /** In degrees. */
  readonly angle?: number;
}

/** Where the drawings of the building are made: their categories, styles and views. */
class DrawingBoard {
  /**
   * Everything is inserted through this one transaction, which the caller opens and ends.
   */
  readonly txn: EditTxn;
  readonly documents: Id64String;
  readonly definitionModel: Id64String;
  readonly categories: Readonly<Record<"parts" | "lines" | "texts", Id64String>>;
  readonly textStyle: Id64String;
  readonly axisStyle: Id64String;
  /**
   * Shared by the views, so each shows all three categories in the same style.
   */
  private readonly selector: Id64String;
  private readonly displayStyle: Id64String;

  constructor(txn: EditTxn, definitionModel: Id64String, documents: Id64String) {
    this.txn = txn;
    this.documents = documents;
    this.definitionModel = definitionModel;
    // Needs the transaction and the definition model set above, and the selector below needs these
    // ids. The priorities put dimensions above parts, and texts above both.
    this.categories = {
      parts: this.insertCategory("Drawn parts", { color: 0x6b5b4a }),
      lines: this.insertCategory("Dimensions", { color: 0xa06a2c, priority: 8000 }),
      texts: this.insertCategory("Texts", { color: 0x3c2e22, priority: 9000 }),
    };
    const { varnix } = txn;
    const settings = { textHeight: 0.0045 };
    const style = AnnotationTextStyle.create(varnix, { definitionModelId: definitionModel, name: "Notes", settings });
    // The text style gets its GUID before it is inserted. The line style below is inserted by the
    // library's helper, so its GUID can only be set afterwards.
    style.federationGuid = guidOf("text style");
    this.textStyle = style.insert(txn);
    const { Utils } = LineStyleDefinition;
    this.axisStyle = Utils.getOrCreateLinePixelsStyle(varnix, definitionModel, LinePixels.Code4, txn);
    txn.updateElement({ id: this.axisStyle, federationGuid: guidOf("axis style") });
    this.selector = this.insertDefinition(CategorySelector.classFullName, FundoCodeSpec.categorySelector, "Drawings", {
      categories: Object.values(this.categories),
    });
    // With the reversal switched off, white graphics stay white on the white background.
    this.displayStyle = this.insertDefinition("FundoCore:DisplayStyle2d", FundoCodeSpec.displayStyle, "Drawings", {
      jsonProperties: {
        styles: { backgroundColor: 0xffffff, viewflags: new ViewFlags({ whiteOnWhiteReversal: false }).toJSON() },
      },
    });
  }

  insertDefinition(classFullName: string, codeSpec: FundoCodeSpec, name: string, props: object): Id64String {
    const { txn, definitionModel: model } = this;
    const code = new Code({ spec: txn.varnix.codeSpecs.getByName(codeSpec).id, scope: model, value: name });
    // The class is part of the GUID's source because names repeat: the selector and the display
    // style are both called "Drawings".
    const federationGuid = guidOf(`${classFullName} ${name}`);
    return txn.insertElement<ElementProps>({ classFullName, model, code, federationGuid, ...props });
  }

  private insertCategory(name: string, appearance: object): Id64String {
    const id = this.insertDefinition("FundoCore:DrawingCategory", FundoCodeSpec.drawingCategory, name, {});
    // As in the 3d categories, the look belongs to the default subcategory, which exists once the
    // category is inserted.
    this.txn.updateElement({ id: defaultSubCategoryId(id), properties: JSON.stringify(appearance) });
    return id;
  }

  /** Adds a drawing with a model of its own, and what the plane shows of the building. */
  addDrawing(name: string, parts: readonly BuildingPart[], plane: DrawingPlane): Drawing {
    const drawing = new Drawing(this, this.addDocument("Drawing", name, { scaleFactor }), name);
    // `drawBuilding` lists the parts from far to near and the cut ones last, and the graphics are
    // inserted and counted in that order.
    for (const { label, geom } of drawBuilding(parts, plane)) drawing.addGraphic(label, geom, this.categories.parts);
    return drawing;
  }

  addDocument(kind: "Drawing" | "Sheet", name: string, props: object): Id64String {
    const { txn, documents: model } = this;
    // Drawings and sheets take their codes from different specs, so one name could serve both.
    const spec = txn.varnix.codeSpecs.getByName(kind === "Sheet" ? FundoCodeSpec.sheet : FundoCodeSpec.drawing).id;
    const id = txn.insertElement<ElementProps>({
      classFullName: `FundoCore:${kind}`,
      model,
      code: new Code({ spec, scope: model, value: name }),
      federationGuid: guidOf(`${kind} ${name}`),
      ...props,
    });
    // The model takes the id of the document it details, so the id returned serves as element, as
    // model for graphics and as base model for views.
    txn.insertModel({ classFullName: `FundoCore:${kind}Model`, modeledElement: { id } });
    return id;
  }

  /**
   * The origin is the lower left corner of what is shown and `delta` its size, both in the units
   * of the base model.
   */
  insertView(
    viewClass: typeof ViewDefinition2d,
    name: string,
    [baseModel, origin, delta, isPrivate]: readonly [Id64String, XY, XY, boolean],
  ): Id64String {
    return this.insertDefinition(viewClass.classFullName, FundoCodeSpec.viewDefinition, name, {
      ...{ baseModel: { id: baseModel }, origin, delta, angle: 0, isPrivate },
      categorySelector: { id: this.selector },
      displayStyle: { id: this.displayStyle },
    });
  }

  /** Adds a sheet of the size A3 with a view on it. */
  addSheet(name: string, view: Id64String, [viewWidth, viewHeight]: XY): void {
    const size: XY = [0.42, 0.297];
    const id = this.addDocument("Sheet", name, { width: size[0], height: size[1] });
    const sheet = new Drawing(this, id, name);
    // Repeats the first corner to close the rectangle.
    const frame = (x0: number, y0: number, x1: number, y1: number) => ({
      lineString: [
        [x0, y0, 0],
        [x1, y0, 0],
        [x1, y1, 0],
        [x0, y1, 0],
        [x0, y0, 0],
      ],
    });
    // The margin is 20 mm on the left and 10 mm on the other sides, so the border spans 0.02 to
    // 0.41 across and 0.01 to 0.287 upwards.
    const [left, bottom, right, top] = [0.02, 0.01, size[0] - 0.01, size[1] - 0.01];
    // The title block fills the lower right corner of the border, 130 by 45 mm: from 0.28 to 0.41
    // and up to 0.055.
    const title = { left: right - 0.13, top: bottom + 0.045 };
    // A weight holds for the lines that follow it: 2 for the border, 1 for the title block and its
    // dividing line.
    sheet.addGraphic("Border", [
      { appearance: { weight: 2 } },
      frame(left, bottom, right, top),
      { appearance: { weight: 1 } },
      frame(title.left, bottom, right, title.top),
      {
        lineSegment: [
          [title.left, bottom + 0.015, 0],
          [right, bottom + 0.015, 0],
        ],
      },
    ]);
    // Centres the view between the side borders and sets it 10 mm above the title block, at 0.065.
    // To stay inside the border it may be at most 0.39 wide and 0.222 high, which at 1:100 is 39
    // by 22.2 m.
    const origin: XY = [left + (right - left - viewWidth) / 2, title.top + 0.01];
    // The box has the view's size on paper, and the scale must be the one that size was divided
    // by, or the content would not fill it.
    this.txn.insertElement({
      classFullName: "FundoCore:ViewAttachment",
      model: id,
      code: Code.createEmpty(),
      federationGuid: guidOf(`${name} attachment`),
      category: this.categories.parts,
      placement: { origin, angle: 0, bbox: { low: [0, 0], high: [viewWidth, viewHeight] } },
      view: { id: view },
      jsonProperties: { scale: scaleFactor },
    });
    // Measures from the lower left corner of the title block: `at(0.126, 0.012)` is (0.406,
    // 0.022), so the sheet number, aligned to the right, ends 4 mm before the border.
    const at = (x: number, y: number): XY => [title.left + x, bottom + y];
    // The title is a field that reads the code value of the root subject. The cached text equals
    // the name that the subject gets when the file is created, and the two should be changed
    // together.
    const project = { elementId: subjectId, schemaName: "FundoCore", className: "Subject" };
    sheet.addText(
      at(0.004, 0.041),
      [
        {
          type: "field",
          propertyHost: project,
          propertyPath: { propertyName: "CodeValue" },
          cachedContent: "Sample building",
        },
      ],
      { textHeight: 0.005, isBold: true },
    );
    sheet.addText(at(0.004, 0.028), [{ type: "text", content: "West front" }], { textHeight: 0.0045 });
    sheet.addText(at(0.004, 0.012), [{ type: "text", content: "Scale 1:100" }], {});
    sheet.addText(at(0.126, 0.012), [{ type: "text", content: "04" }], {
      textHeight: 0.005,
      isBold: true,
      anchor: { vertical: "top", horizontal: "right" },
    });
    // A table around the sheet, so that no toolbar covers it.
    const [marginX, marginY] = size.map((length) => length * 0.09);
    const delta: XY = [size[0] + 2 * marginX, size[1] + 2 * marginY];
    this.insertView(SheetViewDefinition, name, [id, [-marginX, -marginY], delta, false]);
  }
}

/** A drawing or a sheet that is being filled. */
class Drawing {
  private readonly board: DrawingBoard;
  /**
   * The id of the document, which is also that of its model.
   */
  private readonly model: Id64String;
  private readonly name: string;
  /**
   * The counts are part of the GUIDs. An addition in the middle shifts those of all later
   * graphics, or texts, in the same drawing.
   */
  private graphicCount = 0;
  private textCount = 0;

  constructor(board: DrawingBoard, model: Id64String, name: string) {
    this.board = board;
    this.model = model;
    this.name = name;
  }

  addGraphic(label: string, geom: GeometryStreamProps, category: Id64String = this.board.categories.lines): void {
    // Placed at the origin without a turn, so the geometry is given in the drawing's own
    // coordinates.
    this.board.txn.insertElement<ElementProps & { category: Id64String; placement: object; geom: GeometryStreamProps }>(
      {
        classFullName: "FundoCore:DrawingGraphic",
        model: this.model,
        code: Code.createEmpty(),
        federationGuid: guidOf(`${this.name}: graphic ${++this.graphicCount}`),
        userLabel: label,
        category,
        placement: { origin: [0, 0], angle: 0 },
        geom,
      },
    );
  }

  addText(at: XY, children: readonly RunProps[], { anchor, angle = 0, ...styleOverrides }: TextOptions = {}): void {
    const { txn, textStyle, categories } = this.board;
    // The runs form a single paragraph. The anchor is passed on only if there is one, which leaves
    // the default to the library.
    const annotation = TextAnnotation2d.create(txn.varnix, {
      textAnnotationProps: { textBlock: { styleOverrides, children: [{ children }] }, ...(anchor && { anchor }) },
      defaultTextStyleId: textStyle,
      placement: { origin: at, angle },
      model: this.model,
      category: categories.texts,
    });
    // Set before the insert, as is the label, which repeats the text in plain form so that the
    // element can be recognised.
    annotation.federationGuid = guidOf(`${this.name}: text ${++this.textCount}`);
    annotation.userLabel = annotation.getAnnotation()?.textBlock.stringify() ?? "";
    annotation.insert(txn);
  }

  /** A line of the building's grid, with its name at the first end. */
  addAxis(name: string, [x0, y0]: XY, [x1, y1]: XY): void {
    this.addGraphic(`Axis ${name}`, [
      { appearance: { style: this.board.axisStyle } },
      {
        lineSegment: [
          [x0, y0, 0],
          [x1, y1, 0],
        ],
      },
    ]);
    // Puts the name 0.6 beyond the first end: above an upright axis, to the left of a level one.
    // The first end must therefore be the upper or the left one, as in the plan, where the name of
    // axis 1 stands at (-1.8, 0).
    const away = x0 === x1 ? ([x0, y0 + 0.6] as const) : ([x0 - 0.6, y0] as const);
    this.addText(away, [{ type: "text", content: name }], {
      ...{ anchor: centered, frame: { shape: "circle", fillColor: "background" } },
    });
  }

  /** The distance between two points on a horizontal or upright line. */
  addDimension([x0, y0]: XY, [x1, y1]: XY): void {
    // Half the extent of the slanting strokes at both ends, in each direction.
    const tick = 0.12;
    const ticks = [
      [x0, y0],
      [x1, y1],
    ].map(([x, y]) => ({
      lineSegment: [
        [x - tick, y - tick, 0],
        [x + tick, y + tick, 0],
      ],
    }));
    // In metres with two decimals, whichever end comes first.
    const text = Math.hypot(x1 - x0, y1 - y0).toFixed(2);
    this.addGraphic(`Dimension ${text}`, [
      {
        lineSegment: [
          [x0, y0, 0],
          [x1, y1, 0],
        ],
      },
      ...ticks,
    ]);
    // An exact comparison is enough, because callers pass the same value for both ends. The text
    // is turned by 90 degrees along an upright line, and its bottom anchor keeps it beside the
    // line, not on it.
    const isUpright = x0 === x1;
    this.addText([(x0 + x1) / 2, (y0 + y1) / 2], [{ type: "text", content: text }], {
      ...{ anchor: { vertical: "bottom", horizontal: "center" }, angle: isUpright ? 90 : 0 },
    });
  }

  /**
   * The id returned is needed to put the view on a sheet; other callers can ignore it.
   */
  addView(name: string, origin: XY, delta: XY, isPrivate = false): Id64String {
    return this.board.insertView(DrawingViewDefinition, name, [this.model, origin, delta, isPrivate]);
  }
}
