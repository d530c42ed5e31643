import type { IDisposable } from "#core/disposal/dispose.ts";
import { type DrawParams, type FrameParams, ProgramOutput } from "#frontend/webgl/draw/DrawParams.ts";
import { vertexAttributes } from "#frontend/webgl/gl/attributes.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { TechniqueId } from "#frontend/webgl/graphics/CachedGeometry.ts";
import { SurfaceGeometry } from "#frontend/webgl/graphics/SurfaceGeometry.ts";
import { AttributeFormats } from "./AttributeFormats.ts";
import { animation } from "./animation.ts";
import { classification } from "./classification.ts";
import { contours } from "./contours.ts";
import { grid } from "./grid.ts";
import { layers } from "./layers.ts";
import { edge, lineSymbology, pointString, polyline } from "./lines.ts";
import { pointCloud } from "./pointCloud.ts";
import { ShaderProgram } from "./ShaderProgram.ts";
import { isBare, isFaceted, isPlain, isShiny, surface, viewColors } from "./surface.ts";
import { thematic } from "./thematic.ts";
import { clips, type DrawSnippet, features, instances, outputs, vertexTable, view } from "./vertices.ts";

const common: readonly DrawSnippet[] = [
  view,
  vertexTable,
  animation,
  instances,
  features,
  clips,
  classification,
  layers,
  outputs,
  viewColors,
];
const snippetsOf: Readonly<Record<TechniqueId, readonly DrawSnippet[]>> = {
  surface: [...common, thematic, contours, surface],
  edge: [...common, lineSymbology, edge],
  polyline: [...common, lineSymbology, polyline],
  "point-string": [...common, lineSymbology, pointString],
  "point-cloud": [...common, thematic, pointCloud],
  grid: [...common, grid],
};
const techniqueIds = Object.keys(snippetsOf) as TechniqueId[];

/** What tells the variants of a program apart, as bits. Everything else is a uniform. */
const ProgramSwitch = {
  Instanced: 1,
  /** Features that are drawn otherwise than their geometry says. */
  Features: 2,
  Clip: 4,
  Textured: 8,
  /** Lines and edges as lines of the graphics card. */
  Thin: 16,
  /** Only the fronts of triangles. */
  Culled: 32,
  /** Surfaces coloured by values, such as heights. */
  Thematic: 64,
  /** Vertices that move or change colour with time. */
  Animated: 128,
  /** Surfaces that lie within elements of a classifier, or below a mask. */
  Classified: 256,
  /** Surfaces that pictures lie on. */
  Layered: 512,
  /** Surfaces with lines at even heights. */
  Contoured: 1024,
  /** Surfaces that are as uneven as a picture says. */
  NormalMapped: 2048,
  /** Lit surfaces in their own colours, see `isPlain`. */
  Plain: 4096,
  /** Lines that surfaces hide only where these lie above them, see `isBelowSurface`. */
  Held: 8192,
  /** Surfaces whose highlights are worked out for each pixel, see `isShiny`. */
  Shiny: 16384,
  /** Surfaces whose vertices don't say where their picture lies. */
  Projected: 32768,
  /** Surfaces with a picture that looks equally large at each distance. */
  ConstantLod: 65536,
  /** Surfaces whose vertices say which picture they show. */
  Pictures: 131072,
  /** Closed bodies that a clip may have opened, see `FrameParams.openings`. */
  Opened: 262144,
  /** Plain surfaces with a picture on triangles that are lit all over alike, see `isFaceted`. */
  Faceted: 524288,
  /** Plain surfaces with more colours than uniforms take, see `VertexLookup.fewColors`. */
  ManyColors: 1048576,
  /** Surfaces that show nothing but a picture, see `isBare`. */
  Bare: 2097152,
} as const;
const allSwitches = Object.values(ProgramSwitch).reduce((all, bit) => all | bit, 0);
/** Normal maps are read as textures are, and the others say how. */
const picturedSwitches =
  ProgramSwitch.NormalMapped |
  ProgramSwitch.Projected |
  ProgramSwitch.ConstantLod |
  ProgramSwitch.Pictures |
  ProgramSwitch.Bare;

export type DrawProgram = ShaderProgram<FrameParams, DrawParams>;
type Variant = readonly [TechniqueId, ProgramOutput, switches: number];

/** What nearly all models are drawn with. */
const commonVariant: Variant = ["surface", ProgramOutput.Color, ProgramSwitch.Plain];
const lineVariant: Variant = ["polyline", ProgramOutput.Color, ProgramSwitch.Held | ProgramSwitch.Thin];
/** What draws closed bodies faster than the first of those. */
const bodyVariant: Variant = ["surface", ProgramOutput.Color, ProgramSwitch.Culled | ProgramSwitch.Plain];

/** What draws pictures on signs, and those of materials on walls. */
const texturedVariants: readonly Variant[] = [
  ["surface", ProgramOutput.Color, ProgramSwitch.Textured | ProgramSwitch.Pictures | ProgramSwitch.Bare],
  [
    "surface",
    ProgramOutput.Color,
    ProgramSwitch.Textured | ProgramSwitch.Projected | ProgramSwitch.Plain | ProgramSwitch.Faceted,
  ],
];

/** The programs that draw graphics. Each variant is made when it is first needed. */
export class Techniques implements IDisposable {
  private readonly context: GlContext;
  private readonly programs = new Map<number, DrawProgram>();
  /** Set before each list of draws where the processor draws. */
  readonly attributeFormats: AttributeFormats;
  /** Whether closed bodies are drawn as open surfaces are: that is a little slower, but takes no program of their own. */
  drawsBodiesAsOpen = false;
  /** Whether highlights are worked out at corners alone, which takes no program of its own either. */
  omitsShine = false;
  private _hasBegunTextured = false;
  /** Common variants that the graphics card is given while nothing else is to do. */
  private readonly idleWork: Variant[] = [
    commonVariant,
    lineVariant,
    bodyVariant,
    ["surface", ProgramOutput.Color, ProgramSwitch.Culled],
    ["surface", ProgramOutput.Color, 0],
    ["edge", ProgramOutput.Color, ProgramSwitch.Thin],
    ["edge", ProgramOutput.Color, ProgramSwitch.Held | ProgramSwitch.Thin],
    ["surface", ProgramOutput.Translucent, 0],
    ["surface", ProgramOutput.Pick, 0],
    ["edge", ProgramOutput.Pick, ProgramSwitch.Held | ProgramSwitch.Thin],
    ["surface", ProgramOutput.Emphasis, ProgramSwitch.Features],
    ["edge", ProgramOutput.Emphasis, ProgramSwitch.Features],
  ];

  constructor(context: GlContext) {
    this.context = context;
    this.attributeFormats = new AttributeFormats(context);
  }

  /** Returns the program for a draw. */
  findProgram(draw: DrawParams): DrawProgram {
    const { command, frame, lookup, clip, classification: map, thematic, contours: lines, animation } = draw;
    const { isThin, isCulled, isOpened } = draw;
    const { primitive, branch } = command;
    const { geometry } = primitive;
    const surface = geometry instanceof SurfaceGeometry && !thematic ? geometry : undefined;
    const isNormalMapped = frame.displayNormalMaps && surface?.wantNormalMap(branch.viewFlags);
    const isTextured = isNormalMapped || surface?.wantTextures(branch.viewFlags);
    const isPlainSurface = isPlain(draw);
    const switches =
      (primitive.instances ? ProgramSwitch.Instanced : 0) |
      (lookup ? ProgramSwitch.Features : 0) |
      (clip ? ProgramSwitch.Clip : 0) |
      (isTextured ? ProgramSwitch.Textured : 0) |
      (isTextured && surface?.isTextureProjected ? ProgramSwitch.Projected : 0) |
      (isTextured && surface?.hasConstantLod ? ProgramSwitch.ConstantLod : 0) |
      (isTextured && surface?.texture?.hasLayers ? ProgramSwitch.Pictures : 0) |
      (thematic ? ProgramSwitch.Thematic : 0) |
      (lines ? ProgramSwitch.Contoured : 0) |
      (isNormalMapped ? ProgramSwitch.NormalMapped : 0) |
      (animation ? ProgramSwitch.Animated : 0) |
      (primitive.layers ? ProgramSwitch.Layered : 0) |
      (map ? ProgramSwitch.Classified : 0) |
      (isThin ? ProgramSwitch.Thin : 0) |
      // Instances and what is cut take no program of their own.
      (isCulled && !clip && !primitive.instances && !this.drawsBodiesAsOpen ? ProgramSwitch.Culled : 0) |
      (isOpened ? ProgramSwitch.Opened : 0) |
      (isPlainSurface ? ProgramSwitch.Plain : 0) |
      (isPlainSurface && !geometry.vertices.fewColors ? ProgramSwitch.ManyColors : 0) |
      (isPlainSurface && isTextured && !isNormalMapped && isFaceted(draw) ? ProgramSwitch.Faceted : 0) |
      (isTextured && !isNormalMapped && isBare(draw) ? ProgramSwitch.Bare : 0) |
      (frame.sceneDepth ? ProgramSwitch.Held : 0) |
      (!isNormalMapped && !this.omitsShine && isShiny(draw) ? ProgramSwitch.Shiny : 0);
    return this.getProgram(geometry.technique, frame.output, switches);
  }

  /** Starts compiling what draws nearly all models. */
  beginCompiling(): void {
    this.getProgram(...commonVariant).beginCompiling();
  }

  /** Starts compiling what draws lines. */
  beginCompilingLines(): void {
    this.getProgram(...lineVariant).beginCompiling();
  }

  /** Starts compiling what draws closed bodies. */
  beginCompilingBodies(): void {
    this.getProgram(...bodyVariant).beginCompiling();
  }

  /** Starts compiling what draws most textures. Returns false if that has been done. */
  beginCompilingTextured(): boolean {
    if (this._hasBegunTextured) return false;
    this._hasBegunTextured = true;
    for (const variant of texturedVariants) this.getProgram(...variant).beginCompiling();
    this.context.gl.flush();
    return true;
  }

  /** Whether `beginCompilingTextured` was called. */
  get hasBegunTextured(): boolean {
    return this._hasBegunTextured;
  }

  get isCompiling(): boolean {
    return this.programs.values().some((program) => program.isCompiling);
  }

  /** Whether anything has been drawn. */
  get isInUse(): boolean {
    return this.programs.values().some((program) => program.isCompiled);
  }

  /** Waits for what `beginCompiling` has begun. */
  finishCompiling(): void {
    for (const program of this.programs.values()) program.compile();
  }

  /** Compiles one more program that is likely to be needed. Returns whether there are others. */
  doIdleWork(): boolean {
    const variant = this.idleWork.shift();
    if (variant) this.getProgram(...variant).beginCompiling();
    this.context.gl.flush();
    return this.idleWork.length > 0;
  }

  /**
   * Compiles all programs plain and with all switches, and the most important ones with each switch alone. Returns whether
   * each can be used.
   */
  compileAllShaders(): boolean {
    const programs = new Set<DrawProgram>();
    for (const technique of techniqueIds) {
      for (const output of Object.values(ProgramOutput)) {
        const isImportant = output === ProgramOutput.Color || output === ProgramOutput.Pick;
        // Bare programs are the same with nearly all other switches.
        const most = allSwitches & ~ProgramSwitch.Bare;
        for (const switches of [0, ...(isImportant ? Object.values(ProgramSwitch) : []), most]) {
          programs.add(this.getProgram(technique, output, switches));
        }
      }
    }
    for (const program of programs) program.beginCompiling();
    return [...programs].map((program) => program.compile()).every((isValid) => isValid);
  }

  dispose(): void {
    for (const program of this.programs.values()) program.dispose();
    this.programs.clear();
    this.attributeFormats.dispose();
  }

  private getProgram(technique: TechniqueId, output: ProgramOutput, wantedSwitches: number): DrawProgram {
    const possible = wantedSwitches & getPossibleSwitches(technique, output);
    const switches = possible & picturedSwitches ? possible | ProgramSwitch.Textured : possible;
    const key = ((techniqueIds.indexOf(technique) << 3) | output) * (allSwitches + 1) + switches;
    let program = this.programs.get(key);
    if (!program) {
      const isOn = (bit: number) => Number((switches & bit) !== 0);
      const { isSoftware } = this.context.capabilities;
      const hasFewColors = isSoftware && isOn(ProgramSwitch.Plain) > isOn(ProgramSwitch.ManyColors);
      const defines = {
        OUTPUT: output,
        ATTRIBUTES: Number(technique === "surface" || technique === "point-cloud"),
        POINTS: Number(technique === "point-cloud"),
        INSTANCED: isOn(ProgramSwitch.Instanced),
        FEATURES: isOn(ProgramSwitch.Features),
        CLIP: isOn(ProgramSwitch.Clip),
        TEXTURED: isOn(ProgramSwitch.Textured),
        THIN: isOn(ProgramSwitch.Thin),
        CULLED: isOn(ProgramSwitch.Culled),
        THEMATIC: isOn(ProgramSwitch.Thematic),
        LAYERED: isOn(ProgramSwitch.Layered),
        CLASSIFIED: isOn(ProgramSwitch.Classified),
        ANIMATED: isOn(ProgramSwitch.Animated),
        CONTOURED: isOn(ProgramSwitch.Contoured),
        NORMAL_MAPPED: isOn(ProgramSwitch.NormalMapped),
        PLAIN: isOn(ProgramSwitch.Plain),
        HELD: isOn(ProgramSwitch.Held),
        SHINY: isOn(ProgramSwitch.Shiny),
        PROJECTED: isOn(ProgramSwitch.Projected),
        CONSTANT_LOD: isOn(ProgramSwitch.ConstantLod),
        PICTURES: isOn(ProgramSwitch.Pictures),
        OPENED: isOn(ProgramSwitch.Opened),
        FACETED: isOn(ProgramSwitch.Faceted),
        BARE: isOn(ProgramSwitch.Bare),
        FEW_COLORS: Number(hasFewColors),
        SUBPIXELS: 2 ** this.context.capabilities.subpixelBits,
      };
      program = new ShaderProgram(this.context, technique, snippetsOf[technique], defines, vertexAttributes);
      this.programs.set(key, program);
    }
    return program;
  }
}

/** Returns the switches that change anything. */
function getPossibleSwitches(technique: TechniqueId, output: ProgramOutput): number {
  const {
    Instanced,
    Features,
    Clip,
    Textured,
    Thin,
    Culled,
    Thematic,
    Animated,
    Classified,
    Layered,
    Contoured,
    NormalMapped,
    Plain,
    Held,
    Shiny,
    Projected,
    ConstantLod,
    Pictures,
    Opened,
    Faceted,
    ManyColors,
    Bare,
  } = ProgramSwitch;
  if (technique === "grid") return Clip;
  const mayBeClassified = output <= ProgramOutput.Emphasis;
  if (technique === "point-cloud") return Features | Clip | Thematic | (mayBeClassified ? Classified : 0);
  const isColor = output <= ProgramOutput.Translucent;
  const isSeen = output === ProgramOutput.Color || output === ProgramOutput.Pick;
  return (
    Instanced |
    Features |
    Clip |
    Animated |
    (technique === "surface" && output === ProgramOutput.Color ? Plain | Faceted | ManyColors | Bare : 0) |
    (technique === "surface" && output === ProgramOutput.Translucent ? Opened : 0) |
    (technique === "surface" && isColor ? Textured | Projected | ConstantLod | Pictures : 0) |
    (technique === "surface" && isColor ? Culled | Thematic | Contoured | NormalMapped | Shiny : 0) |
    (technique === "surface" && output <= ProgramOutput.Pick ? Layered : 0) |
    (technique === "surface" && mayBeClassified ? Classified : 0) |
    ((technique === "edge" || technique === "polyline") && output <= ProgramOutput.Pick ? Thin : 0) |
    (technique !== "surface" && isSeen ? Held : 0)
  );
}
