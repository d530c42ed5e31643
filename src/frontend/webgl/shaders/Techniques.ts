import type { IDisposable } from "#core/disposal/dispose.ts";
import { type DrawParams, type FrameParams, ProgramOutput } from "#frontend/webgl/draw/DrawParams.ts";
import { vertexAttributes } from "#frontend/webgl/gl/attributes.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { CachedGeometry, TechniqueId } from "#frontend/webgl/graphics/CachedGeometry.ts";
import { SurfaceGeometry } from "#frontend/webgl/graphics/SurfaceGeometry.ts";
import { grid } from "./grid.ts";
import { edge, lineSymbology, pointString, polyline } from "./lines.ts";
import { ShaderProgram } from "./ShaderProgram.ts";
import { surface, viewColors } from "./surface.ts";
import { clips, type DrawSnippet, features, instances, outputs, vertexTable, view } from "./vertices.ts";

const common: readonly DrawSnippet[] = [view, vertexTable, instances, features, clips, outputs, viewColors];
const snippetsOf: Readonly<Record<TechniqueId, readonly DrawSnippet[]>> = {
  surface: [...common, surface],
  edge: [...common, lineSymbology, edge],
  polyline: [...common, lineSymbology, polyline],
  "point-string": [...common, lineSymbology, pointString],
  grid: [...common, grid],
};

/** What tells the variants of a program apart. Everything else is a uniform. */
export interface ProgramVariant {
  readonly technique: TechniqueId;
  readonly output: ProgramOutput;
  readonly isInstanced: boolean;
  readonly hasFeatures: boolean;
  readonly hasClip: boolean;
  readonly isTextured: boolean;
  /** Whether edges are drawn as lines of the graphics card. */
  readonly isThin: boolean;
  /** Whether the backs of triangles are left out. */
  readonly isCulled: boolean;
}

export type DrawProgram = ShaderProgram<FrameParams, DrawParams>;

/** The programs that draw graphics. Each variant is made when it is first needed. */
export class Techniques implements IDisposable {
  private readonly context: GlContext;
  private readonly programs = new Map<string, DrawProgram>();
  /** Common variants that haven't been compiled ahead of need. */
  private readonly idleWork: ProgramVariant[] = (["surface", "edge", "polyline"] as const).flatMap((technique) =>
    [false, true].map((hasFeatures) => ({
      technique,
      output: ProgramOutput.Color,
      isInstanced: false,
      hasFeatures,
      hasClip: false,
      isTextured: false,
      isThin: technique === "edge",
      isCulled: technique === "surface",
    })),
  );

  constructor(context: GlContext) {
    this.context = context;
  }

  getProgram(variant: ProgramVariant): DrawProgram {
    const { technique, output, isInstanced, hasFeatures, hasClip, isTextured, isThin, isCulled } = variant;
    const key = `${technique}${output}${isInstanced}${hasFeatures}${hasClip}${isTextured}${isThin}${isCulled}`;
    let program = this.programs.get(key);
    if (!program) {
      const defines = {
        OUTPUT: output,
        INSTANCED: Number(isInstanced),
        FEATURES: Number(hasFeatures),
        CLIP: Number(hasClip),
        TEXTURED: Number(isTextured),
        THIN: Number(isThin),
        CULLED: Number(isCulled),
      };
      program = new ShaderProgram(this.context, technique, snippetsOf[technique], defines, vertexAttributes);
      this.programs.set(key, program);
    }
    return program;
  }

  /** Returns the program for a draw. */
  findProgram(draw: DrawParams): DrawProgram {
    const { primitive, branch } = draw.command;
    const { output } = draw.frame;
    return this.getProgram({
      technique: primitive.geometry.technique,
      output,
      isInstanced: primitive.instances !== undefined,
      hasFeatures: draw.lookup !== undefined,
      hasClip: draw.clip !== undefined,
      isTextured: output <= ProgramOutput.Translucent && isTextured(primitive.geometry, branch),
      isThin: draw.isThin,
      isCulled: output <= ProgramOutput.Translucent && draw.isCulled,
    });
  }

  /** Compiles one more program that is likely to be needed. Returns whether there are others. */
  doIdleWork(): boolean {
    const variant = this.idleWork.shift();
    if (variant) this.getProgram(variant).compile();
    return this.idleWork.length > 0;
  }

  /** Compiles all variants of all programs. Returns whether each can be used. */
  compileAllShaders(): boolean {
    let areAllValid = true;
    for (const technique of Object.keys(snippetsOf) as TechniqueId[]) {
      for (const output of Object.values(ProgramOutput)) {
        // Each bit is a switch.
        for (let bits = 0; bits < 64; bits++) {
          const isTextured = (bits & 8) !== 0;
          const isThin = (bits & 16) !== 0;
          if (isTextured && (technique !== "surface" || output > ProgramOutput.Translucent)) continue;
          const isCulled = (bits & 32) !== 0;
          if (isCulled && (technique !== "surface" || output > ProgramOutput.Translucent)) continue;
          if (isThin && (technique !== "edge" || output > ProgramOutput.Translucent)) continue;
          const program = this.getProgram({
            technique,
            output,
            isInstanced: (bits & 1) !== 0,
            hasFeatures: (bits & 2) !== 0,
            hasClip: (bits & 4) !== 0,
            isTextured,
            isThin,
            isCulled,
          });
          areAllValid = program.compile() && areAllValid;
        }
      }
    }
    return areAllValid;
  }

  dispose(): void {
    for (const program of this.programs.values()) program.dispose();
    this.programs.clear();
  }
}

function isTextured(geometry: CachedGeometry, branch: DrawParams["command"]["branch"]): boolean {
  return geometry instanceof SurfaceGeometry && geometry.wantTextures(branch.viewFlags);
}
